import { useQuery } from '@tanstack/react-query';
import { LayoutGrid, Rows3 } from 'lucide-react';
import { memo, useCallback, useEffect, useMemo, useState, type ReactNode } from 'react';
import { QueryView } from '@/components/QueryView';
import { IconButton } from '@/components/ui/IconButton';
import { TabBar } from '@/components/ui/TabBar';
import { showToast } from '@/components/ui/Toast';
import { useViewport } from '@/components/use-viewport';
import type { CartLine } from '@/lib/order/cart-line';
import { unitPriceOf } from '@/lib/menu/unit-price';
import { findMenuItemByCode, matchesMenuSearch } from '@/lib/menu/item-search';
import { isSoldByMeasure } from '@/lib/money/quantity';
import {
  levelPricesQuery,
  menuCategoriesQuery,
  menuMetaQuery,
  sellableItemsQuery,
  type MenuItem,
} from '@/services/menu/sale-menu.queries';
import { menuPhotosQuery } from '@/services/menu/menu-photos';
import { useCartStore } from '@/stores/cart.store';
import { ItemOptionsSheet, type ChosenOptions } from './ItemOptionsSheet';
import { tellAdded } from './JustAdded';
import { ListStretch } from './ListStretch';
import { useFollowedSearch } from './menu-search';
import { MenuItemCard } from './MenuItemCard';
import { useIsLevelSettled } from './OrderSettling';
import { promotionBadges, type BadgingPromotion, type PromotionBadge } from './promotion-badges';
import { quickTaps } from './quick-taps';
import { useSteadyMenu } from './use-steady-menu';
import { useGrowingList } from '@/components/use-growing-list';

const DENSITY_KEY = 'sv_menu_density';
const ALL = 'all';
/** Full rows, whether they hold two, three or four cards. */
const STRETCH = 12;
const SOLD_OUT: PromotionBadge = { label: 'Habis', tone: 'awas' };

export interface ScanRequest {
  kode: string;
  /** Tells one scan from the next. */
  n: number;
}

export const MenuGrid = memo(function MenuGrid({
  priceLevelId,
  promotions,
  columns,
  above,
  scan,
  onScanned,
}: {
  priceLevelId: string | null;
  /** Those that run now. */
  promotions: readonly BadgingPromotion[];
  /** Fixed by a low window. */
  columns?: number;
  /** Scrolls away with the menu, where that needs the height. */
  above?: ReactNode;
  scan?: ScanRequest | null;
  onScanned?: (found: boolean) => void;
}) {
  const { data: categories = [] } = useQuery(menuCategoriesQuery);
  const sellable = useQuery(sellableItemsQuery);
  const { items, soldOut } = useSteadyMenu(sellable.data);
  const { data: meta } = useQuery(menuMetaQuery);
  const { data: photos } = useQuery(menuPhotosQuery);
  const levelPrices = useQuery(levelPricesQuery(priceLevelId));
  const [category, setCategory] = useState(ALL);
  const { width } = useViewport();
  const [density, setDensity] = useDensity();
  const [opened, setOpened] = useState<MenuItem | null>(null);
  const [waiting, setWaiting] = useState<readonly MenuItem[]>([]);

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
  const wanted = useFollowedSearch();
  const filtered = useMemo(
    () =>
      items.filter(
        (item) => (category === ALL || item.category_id === category) && matchesMenuSearch(item, wanted),
      ),
    [items, category, wanted],
  );
  const { visible, hasMore, endRef } = useGrowingList(filtered);

  const { levels, isSettled: isLevelSettled } = useIsLevelSettled();
  const arePricesKnown = isLevelSettled && (priceLevelId === null || levelPrices.isSuccess);
  const prices = levelPrices.data;
  const priceOf = useCallback(
    (item: MenuItem, variant?: { price: number } | null) => unitPriceOf(item, prices, variant),
    [prices],
  );

  const isGone = useCallback(
    ({ id, name }: MenuItem) => {
      if (soldOut.has(id)) showToast(`${name} sudah habis.`, { failed: true });
      return soldOut.has(id);
    },
    [soldOut],
  );
  const pick = useCallback(
    (item: MenuItem) => {
      if (isRefused() || isGone(item)) return;
      if (!arePricesKnown) return setWaiting((before) => [...before, item]);
      if (!meta || meta.has(item.id) || isSoldByMeasure(item)) return setOpened(item);
      addToCart(item, priceOf(item));
      tellAdded(item.name);
    },
    [arePricesKnown, isGone, meta, priceOf],
  );
  const open = useCallback(
    (item: MenuItem) => {
      if (!isRefused() && !isGone(item)) setOpened(item);
    },
    [isGone],
  );
  // At a wrong price the line would be refused at payment, so taps wait for the level's prices.
  useEffect(() => {
    if (!arePricesKnown || waiting.length === 0) return;
    // eslint-disable-next-line react/set-state-in-effect
    setWaiting([]);
    waiting.forEach(pick);
  }, [arePricesKnown, waiting, pick]);

  useEffect(() => {
    if (!scan || !sellable.data || !arePricesKnown) return;
    const found = findMenuItemByCode(sellable.data, scan.kode);
    // eslint-disable-next-line react/set-state-in-effect
    if (found) pick(found);
    onScanned?.(found !== null);
    // Each request is answered once, also when it came before the items.
    // eslint-disable-next-line react/exhaustive-deps
  }, [scan, sellable.data, arePricesKnown]);

  const isCompact = density === 'compact';
  const gap = isCompact ? 'gap-2' : 'gap-3';
  const grid = isCompact
    ? `${columns ? '' : 'tegak:grid-cols-2'} lebar:grid-cols-2`
    : 'grid-cols-2 tegak:grid-cols-3 lebar:grid-cols-4';
  const stretches = Array.from({ length: Math.ceil(visible.length / STRETCH) }, (_, index) =>
    visible.slice(index * STRETCH, (index + 1) * STRETCH),
  );
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {/* Above a keyboard the room belongs to what is found, unless a category explains why so little is. */}
      <div
        className={`flex items-center gap-2 px-3 pb-2 tegak:px-4 ${category === ALL ? 'group-data-mencari/kasir:hidden' : ''}`}
      >
        <div className="min-w-0 flex-1">{categoryTabs}</div>
        <IconButton
          label="Tampilan kartu foto"
          icon={<LayoutGrid />}
          pressed={!isCompact}
          onClick={() => setDensity('photo')}
        />
        <IconButton
          label="Tampilan daftar kompak"
          icon={<Rows3 />}
          pressed={isCompact}
          onClick={() => setDensity('compact')}
        />
      </div>
      <div
        data-gulir
        ref={quickTaps}
        className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-3 pt-1 pb-4 tegak:px-4"
      >
        {above}
        {/* Taps wait for the right prices. */}
        <QueryView query={[levels, levelPrices]} loading={null} />
        <QueryView query={sellable} shown={filtered} empty="Tidak ada menu yang cocok.">
          {() => (
            <div className={`relative flex flex-col ${gap}`}>
              {stretches.map((stretch, index) => (
                <ListStretch
                  // Another width gives other heights.
                  key={`${density} ${width} ${index}`}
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
                      onTap={pick}
                      onLongPress={open}
                      onMinus={takeOneOff}
                    />
                  ))}
                </ListStretch>
              ))}
              {hasMore && (
                <div ref={endRef} aria-hidden className="pointer-events-none absolute bottom-0 h-160 w-px" />
              )}
            </div>
          )}
        </QueryView>
      </div>
      {opened && arePricesKnown && (
        <ItemOptionsSheet
          item={opened}
          priceOf={(variant) => priceOf(opened, variant)}
          onCancel={() => setOpened(null)}
          onConfirm={(chosen) => {
            addToCart(opened, priceOf(opened, chosen.variant), chosen);
            setOpened(null);
          }}
        />
      )}
    </div>
  );
});

/** A bill with a deposit takes nothing more, which must not look as if it did. */
function isRefused(): boolean {
  const isLocked = useCartStore.getState().kunciHarga !== null;
  if (isLocked) showToast('Nota pesanan ber-DP. Tambahan dibuat sebagai nota baru.', { failed: true });
  return isLocked;
}

function addToCart(item: MenuItem, price: number, chosen?: ChosenOptions): void {
  useCartStore.getState().addItem({
    menu_item_id: item.id,
    variant_id: chosen?.variant?.id ?? null,
    name: chosen?.variant ? `${item.name} (${chosen.variant.name})` : item.name,
    base_unit_price: price,
    modifiers: chosen?.modifiers ?? [],
    quantity: chosen?.quantity ?? 1,
    notes: chosen?.notes.trim() || null,
    is_taxable: item.is_taxable,
    is_service_charged: item.is_service_charged,
    satuan: isSoldByMeasure(item) ? item.satuan_jual : null,
  });
}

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

function useDensity(): ['photo' | 'compact', (density: 'photo' | 'compact') => void] {
  const [density, setDensity] = useState<'photo' | 'compact'>(() => {
    const chosen = localStorage.getItem(DENSITY_KEY);
    if (chosen === 'compact' || chosen === 'photo') return chosen;
    // A phone shows twice as many rows as cards.
    return window.innerWidth < 640 ? 'compact' : 'photo';
  });
  return [
    density,
    (next) => {
      setDensity(next);
      try {
        localStorage.setItem(DENSITY_KEY, next);
      } catch {
        // The choice then holds for this visit.
      }
    },
  ];
}
