import { useQuery } from '@tanstack/react-query';
import { memo, useCallback, useMemo, useState, type ReactNode } from 'react';
import { QueryView } from '@/components/QueryView';
import { TabBar } from '@/components/ui/TabBar';
import { showToast } from '@/components/ui/Toast';
import type { CartLine } from '@/lib/order/cart-line';
import { menuCategoriesQuery, sellableItemsQuery, type MenuItem } from '@/services/menu/sale-menu.queries';
import { hasMenuPhotosQuery, menuPhotosQuery } from '@/services/menu/menu-photos';
import { useCartStore } from '@/stores/cart.store';
import { FoundDishes } from './FoundDishes';
import { DensityButtons, useIsMenuCompact } from './menu-density';
import { promotionBadges, type BadgingPromotion, type PromotionBadge } from './promotion-badges';
import { quickTaps } from './quick-taps';
import { usePickDish } from './use-pick-dish';
import { useSteadyMenu } from './use-steady-menu';

const ALL = 'all';
const SOLD_OUT: PromotionBadge = { label: 'Habis', tone: 'awas' };

export const MenuGrid = memo(function MenuGrid({
  priceLevelId,
  promotions,
  columns,
  above,
}: {
  priceLevelId: string | null;
  /** Those that run now. */
  promotions: readonly BadgingPromotion[];
  /** Fixed by a low window. */
  columns?: number;
  /** Scrolls away with the menu, where that needs the height. How the menu looks is chosen there, too. */
  above?: ReactNode;
}) {
  const { data: categories = [] } = useQuery(menuCategoriesQuery);
  const { data: hasPhotos = false } = useQuery(hasMenuPhotosQuery);
  const sellable = useQuery(sellableItemsQuery);
  const { items, soldOut } = useSteadyMenu(sellable.data);
  const { data: photos } = useQuery(menuPhotosQuery);
  const { pick, open, priceOf, prices, meta, sheet } = usePickDish(priceLevelId);
  const [category, setCategory] = useState(ALL);
  const isCompact = useIsMenuCompact((menu) => menu.isCompact);

  const badges = useMemo(() => {
    const all = new Map(promotionBadges(promotions, items));
    for (const id of soldOut) all.set(id, SOLD_OUT);
    return all;
  }, [promotions, items, soldOut]);
  const categoryNames = useMemo(() => new Map(categories.map(({ id, name }) => [id, name])), [categories]);
  // A letter typed into the search changes nothing here.
  const categoryTabs = useMemo(
    () => (
      <TabBar
        label="Kategori"
        look="isi"
        value={category}
        onChange={setCategory}
        tabs={[{ id: ALL, label: 'Semua' }, ...categories.map(({ id, name }) => ({ id, label: name }))]}
      />
    ),
    [category, categories],
  );
  const unlessGone = useCallback(
    (take: (item: MenuItem) => void) => (item: MenuItem) => {
      if (soldOut.has(item.id)) showToast(`${item.name} sudah habis.`, { failed: true });
      else take(item);
    },
    [soldOut],
  );
  const onTap = useMemo(() => unlessGone(pick), [unlessGone, pick]);
  const onLongPress = useMemo(() => unlessGone(open), [unlessGone, open]);

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {/* Above a keyboard the room belongs to what is found, unless a category explains why so little is. */}
      <div
        className={`flex items-center gap-2 px-3 pb-2 tegak:px-4 ${category === ALL ? 'group-data-mencari/kasir:hidden' : ''}`}
      >
        <div className="min-w-0 flex-1">{categoryTabs}</div>
        {!above && <DensityButtons />}
      </div>
      <div
        data-gulir
        ref={quickTaps}
        // The strip of promotions takes as much below it: when that goes, the last dishes stay where they were.
        className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-3 pt-1 pb-14 group-data-promo/kasir:pb-4 tegak:px-4"
      >
        {above}
        <QueryView query={prices} loading={null} />
        <FoundDishes
          sellable={sellable}
          items={items}
          category={category === ALL ? null : category}
          categoryNames={categoryNames}
          meta={meta}
          badges={badges}
          photos={photos}
          hasPhotos={hasPhotos}
          priceOf={priceOf}
          isCompact={isCompact}
          columns={columns}
          onTap={onTap}
          onLongPress={onLongPress}
          onMinus={takeOneOff}
        />
      </div>
      {sheet}
    </div>
  );
});

/** Takes back what was added last of the item; saved lines and gifts stay. */
function takeOneOff(item: MenuItem): void {
  const { items, updateQty, removeItem } = useCartStore.getState();
  const isNew = (line: CartLine) =>
    line.menu_item_id === item.id && line.jumlah_tersimpan === undefined && !line.added_by_promo;
  const line = items.findLast(isNew);
  if (!line) return;
  if (line.quantity > 1 && !line.satuan) updateQty(line.line_id, line.quantity - 1);
  else removeItem(line.line_id);
}
