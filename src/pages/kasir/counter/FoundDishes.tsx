import { memo, useEffect, useMemo } from 'react';
import { NoMenu } from '@/components/NoMenu';
import { QueryView, type Reading } from '@/components/QueryView';
import { prepareDishDrawings } from '@/components/ui/dish-drawing';
import { plateLetters } from '@/components/ui/dish-picture';
import { useGrowingList } from '@/components/use-growing-list';
import { useViewport } from '@/components/use-viewport';
import { matchesMenuSearch } from '@/lib/menu/item-search';
import { narrowingSearch } from '@/lib/narrowing-search';
import type { MenuItem } from '@/services/menu/sale-menu.queries';
import { ListStretch } from './ListStretch';
import { useMenuSearch } from './menu-search';
import { MenuItemCard } from './MenuItemCard';
import type { PromotionBadge } from './promotion-badges';

/** Full rows, whether they hold two, three or four cards. */
const STRETCH = 12;

interface FoundDishesProps {
  /** Whether there is a menu yet. */
  sellable: Reading;
  items: readonly MenuItem[];
  category: string | null;
  categoryNames: ReadonlyMap<string, string>;
  /** Dishes with something to choose. */
  meta: { has: (itemId: string) => boolean } | undefined;
  badges: ReadonlyMap<string, PromotionBadge>;
  photos: ReadonlyMap<string, string> | undefined;
  hasPhotos: boolean;
  priceOf: (item: MenuItem) => number;
  isCompact: boolean;
  columns: number | undefined;
  onTap: (item: MenuItem) => void;
  onLongPress: (item: MenuItem) => void;
  onMinus: (item: MenuItem) => void;
}

/** The dishes of a category that the search has found. A key and scrolling draw these alone, nothing around them. */
export const FoundDishes = memo(function FoundDishes({
  sellable,
  items,
  category,
  categoryNames,
  meta,
  badges,
  photos,
  hasPhotos,
  priceOf,
  isCompact,
  columns,
  onTap,
  onLongPress,
  onMinus,
}: FoundDishesProps) {
  const { width } = useViewport();
  useEffect(() => void prepareDishDrawings(items.map(({ name }) => name)), [items]);
  const lettersOf = useMemo(() => plateLetters(items.map(({ name }) => name)), [items]);
  const sought = useMenuSearch((search) => search.sought);
  const search = useMemo(() => {
    const inCategory = category === null ? items : items.filter((item) => item.category_id === category);
    return narrowingSearch(inCategory, matchesMenuSearch);
  }, [items, category]);
  const found = search(sought);
  // Where a price changes, it is still the same list, and stays where it was scrolled to.
  const { visible, end } = useGrowingList(found, `${category} ${sought}`);

  const gap = isCompact ? 'gap-2' : 'gap-3';
  const grid = isCompact
    ? `${columns ? '' : 'tegak:grid-cols-2'} lebar:grid-cols-2`
    : 'grid-cols-2 tegak:grid-cols-3 lebar:grid-cols-4';
  const stretches = Array.from({ length: Math.ceil(visible.length / STRETCH) }, (_, index) =>
    visible.slice(index * STRETCH, (index + 1) * STRETCH),
  );
  return (
    <QueryView
      query={sellable}
      shown={found}
      empty={
        items.length > 0 ? (
          'Tidak ada menu yang cocok.'
        ) : (
          <NoMenu
            alone="Belum ada menu yang dijual. Tambahkan lewat Menu → Produk."
            first="Menu baru ditambahkan lewat Menu → Produk."
          />
        )
      }
    >
      {() => (
        <div className={`relative flex flex-col ${gap}`}>
          {stretches.map((stretch, index) => (
            <ListStretch
              // Another width gives other heights.
              key={`${isCompact} ${width} ${index}`}
              className={`grid ${gap} ${grid}`}
              style={
                columns && !isCompact
                  ? { gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }
                  : undefined
              }
            >
              {stretch.map((item) => (
                <MenuItemCard
                  key={item.id}
                  item={item}
                  category={categoryNames.get(item.category_id ?? '') ?? ''}
                  price={priceOf(item)}
                  hasOptions={meta?.has(item.id) ?? false}
                  badge={badges.get(item.id)}
                  photo={photos?.get(item.id)}
                  isCompact={isCompact}
                  isNarrow={columns !== undefined}
                  hasPhotos={hasPhotos}
                  plateLetters={lettersOf(item.name)}
                  onTap={onTap}
                  onLongPress={onLongPress}
                  onMinus={onMinus}
                />
              ))}
            </ListStretch>
          ))}
          {end}
        </div>
      )}
    </QueryView>
  );
});
