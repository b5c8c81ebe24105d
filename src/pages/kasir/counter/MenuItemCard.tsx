import { Clock, Gift } from 'lucide-react';
import { memo } from 'react';
import { Amount } from '@/components/ui/Amount';
import { OneLine } from '@/components/ui/OneLine';
import { dishDrawing } from '@/components/ui/dish-drawing';
import { DISH_GROUNDS, dishPicture } from '@/components/ui/dish-picture';
import { newUnitsByMenuItem, type CartLine } from '@/lib/order/cart-line';
import { itemBrandShelfText } from '@/lib/menu/item-search';
import { isSoldByMeasure } from '@/lib/money/quantity';
import type { MenuItem } from '@/services/menu/sale-menu.queries';
import { useCartStore } from '@/stores/cart.store';
import { DishCount } from './DishCount';
import type { PromotionBadge } from './promotion-badges';
import { useLongPress } from './use-long-press';

interface MenuItemCardProps {
  item: MenuItem;
  category: string;
  price: number;
  hasOptions: boolean;
  badge: PromotionBadge | undefined;
  photo: string | undefined;
  isCompact: boolean;
  /** Its name and price need the whole width, below the picture. */
  isNarrow: boolean;
  /** Some dishes have photos: then all cards look like theirs. */
  hasPhotos: boolean;
  /** For a plate or glass that shows no dish of its own. */
  plateLetters: string;
  onTap: (item: MenuItem) => void;
  onLongPress: (item: MenuItem) => void;
  onMinus: (item: MenuItem) => void;
}

/** Drawn in the middle of what the badge and the count leave free: neither hides what cashiers look for. */
const BESIDE_SIGNS = {
  narrow: { picture: 'bg-position-[6px_center]!', letters: 'ml-1.5' },
  wide: { picture: 'bg-position-[calc(50%-40px)_center]!', letters: 'ml-[calc(25.5cqw-40px)]' },
};

/** Where letters are set so large that the price fills its row. A row without that much room has no picture, either. */
const ABOVE_PRICE = '@max-[9em]:top-1 @max-[9em]:bottom-auto';

export const MenuItemCard = memo(function MenuItemCard({
  item,
  category,
  price,
  hasOptions,
  badge,
  photo,
  isCompact,
  isNarrow,
  hasPhotos,
  plateLetters,
  onTap,
  onLongPress,
  onMinus,
}: MenuItemCardProps) {
  // Followed here, so that a tap draws only the card that it changes.
  const count = useCartStore((cart) => newUnitsOf(cart.items, item.id));
  const press = useLongPress(
    () => onTap(item),
    () => onLongPress(item),
  );
  const { drawing, letters, ground } = dishPicture(item.name, category);
  const brand = itemBrandShelfText(item);
  const unit = isSoldByMeasure(item) ? ` per ${item.satuan_jual}` : '';
  const outline = count > 0 ? 'ring-3 ring-pilih' : 'shadow-kartu';
  const frame = isCompact ? '@container flex min-h-16 items-stretch text-label' : '';
  const isPlain = !hasPhotos && !isCompact && !isNarrow;
  const place = isCompact
    ? 'relative shrink-0 rounded-r-kartu'
    : isPlain
      ? `absolute -right-px -bottom-px h-12 rounded-tl-kartu rounded-br-kartu ${ABOVE_PRICE}`
      : `absolute -top-px -right-px rounded-tr-kartu rounded-bl-kartu ${isNarrow ? '' : 'h-12'}`;
  const mark = count > 0 && (
    <DishCount
      name={item.name}
      count={count}
      isUpright={isNarrow && !isCompact}
      className={place}
      onMinus={() => onMinus(item)}
    />
  );
  if (isPlain) {
    return (
      <div
        data-lawan
        className={`@container relative min-w-0 rounded-kartu text-label ${DISH_GROUNDS[ground]} ${outline}`}
      >
        <button
          type="button"
          data-menu={item.id}
          className="grid size-full min-h-24.5 min-w-0 grid-cols-[minmax(0,1fr)_auto] grid-rows-[1fr_auto] gap-x-1 rounded-kartu text-left select-none"
          {...press}
        >
          <span className="min-w-0 pt-1.5 pl-3">
            <span
              className={`font-tebal wrap-anywhere ${brand ? 'line-clamp-1' : 'line-clamp-2'} text-label @min-[170px]:text-isi @min-[170px]:leading-[1.18]! @min-[210px]:text-judul @min-[210px]:leading-[1.1]! ${letters ? 'pr-2' : ''}`}
            >
              {item.name}
            </span>
            {brand && <span className="block truncate text-kecil">{brand}</span>}
          </span>
          {/* High up, so that neither the badge nor the count hides what cashiers look for. */}
          {!letters && (
            <span
              aria-hidden
              className={`mt-1 mr-1 size-11 bg-contain @min-[170px]:mr-2 ${dishDrawing(drawing)}`}
            />
          )}
          <span
            className={`col-span-full mb-2 ml-3 flex h-[1.2lh] flex-wrap items-center gap-x-2 overflow-hidden text-label ${badge || count > 0 ? '@min-[9em]:mr-18 @min-[9em]:@min-[210px]:mr-20' : 'mr-2'}`}
          >
            {/* On the narrowest cards a long price would end under the count: a lost digit is another price. */}
            <Price value={price} className={price >= 100_000 ? '@max-[11.35em]:text-kecil!' : ''} />
            {unit && <span className="-ml-1 text-kecil">{unit}</span>}
            {hasOptions && (
              <span className={`text-kecil ${badge || count > 0 ? '@max-[210px]:hidden' : ''}`}>Opsi</span>
            )}
          </span>
        </button>
        {badge && count === 0 && (
          <span
            className={`pointer-events-none absolute right-2 bottom-2 @max-[210px]:right-1 @max-[210px]:[&_svg]:hidden ${ABOVE_PRICE}`}
          >
            <PromotionSign badge={badge} />
          </span>
        )}
        {mark}
      </div>
    );
  }
  const beside = BESIDE_SIGNS[isNarrow ? 'narrow' : 'wide'];
  return (
    <div data-lawan className={`relative min-w-0 rounded-kartu bg-kertas ${outline} ${frame}`}>
      <button
        type="button"
        data-menu={item.id}
        className={`w-full min-w-0 text-left select-none ${isCompact ? 'flex items-center gap-3 rounded-kartu after:absolute after:inset-0 @max-[16em]:pl-3' : 'block rounded-kartu'}`}
        {...press}
      >
        <span
          aria-hidden
          className={`relative grid place-items-center ${DISH_GROUNDS[ground]} ${photo ? '' : dishDrawing(drawing)} ${isCompact ? 'h-full w-20 shrink-0 rounded-l-kartu bg-size-[3.25rem] text-[1rem] @max-[16em]:hidden' : `@container aspect-15/8 justify-items-start rounded-t-kartu bg-size-[auto_92%] ${beside.picture}`}`}
        >
          {photo ? (
            <img
              src={photo}
              alt=""
              loading="lazy"
              decoding="async"
              className="absolute size-full rounded-[inherit] object-cover"
            />
          ) : (
            <span className={isCompact ? '' : `w-[49cqw] text-center text-[14.7cqw] ${beside.letters}`}>
              {letters && plateLetters}
            </span>
          )}
        </span>
        <span className={`block min-w-0 ${isCompact ? 'flex-1 py-1 pr-2' : 'px-3 py-2'}`}>
          <span
            className={`text-label font-tegas ${isCompact ? 'block truncate' : 'line-clamp-2 wrap-anywhere'}`}
          >
            {item.name}
          </span>
          {brand && <span className="block truncate text-kecil text-tinta-2">{brand}</span>}
          {/* The price is always whole: what has no room beside it drops out of sight. */}
          <span className="flex h-[1.2lh] flex-wrap items-center gap-x-2 overflow-hidden text-label">
            <Price value={price} />
            {unit && <span className="-ml-1 text-kecil text-tinta-2">{unit}</span>}
            <span className="ml-auto flex items-center gap-2 text-kecil text-tinta-2">
              {isCompact && badge && <PromotionSign badge={badge} />}
              {hasOptions && 'Opsi'}
            </span>
          </span>
        </span>
      </button>
      {!isCompact && badge && !(isNarrow && count > 0) && (
        <span
          className={`pointer-events-none absolute ${isNarrow ? 'top-1 right-1 *:px-1 [&_svg]:hidden' : 'inset-x-0 top-0 flex aspect-15/8 items-end justify-end p-2'}`}
        >
          <PromotionSign badge={badge} />
        </span>
      )}
      {mark}
    </div>
  );
});

/** Only one with many digits may have to get smaller, which costs the card some work. */
function Price({ value, className = '' }: { value: number; className?: string }) {
  const price = <Amount value={value} size="baris" className={`font-tebal ${className}`} />;
  return value >= 1_000_000 ? <OneLine>{price}</OneLine> : price;
}

/** Counted once for each state of the cart, whichever card asks first. */
const unitsOfCarts = new WeakMap<readonly CartLine[], ReadonlyMap<string, number>>();

function newUnitsOf(lines: readonly CartLine[], itemId: string): number {
  let units = unitsOfCarts.get(lines);
  if (!units) {
    units = newUnitsByMenuItem(lines);
    unitsOfCarts.set(lines, units);
  }
  return units.get(itemId) ?? 0;
}

const BADGE_TONES = {
  utama: 'bg-pilih text-pada-pilih',
  awas: 'bg-awas-muda text-awas',
  baik: 'bg-baik-muda text-baik',
};

export function PromotionSign({ badge }: { badge: PromotionBadge }) {
  const Sign = badge.icon === 'jam' ? Clock : badge.icon === 'hadiah' ? Gift : null;
  return (
    <span
      className={`inline-flex items-center gap-1 rounded-tanda px-2 py-[3px] text-kecil font-tebal ${BADGE_TONES[badge.tone]}`}
    >
      {Sign && <Sign className="size-4" strokeWidth={2.5} aria-hidden />}
      {badge.label}
    </span>
  );
}
