import { useQuery } from '@tanstack/react-query';
import { memo, useCallback, useEffect, useMemo, useState, type ReactNode } from 'react';
import { QueryView } from '@/components/QueryView';
import { TabBar } from '@/components/ui/TabBar';
import { showToast } from '@/components/ui/Toast';
import type { CartLine } from '@/lib/order/cart-line';
import { unitPriceOf } from '@/lib/menu/unit-price';
import { isSoldByMeasure } from '@/lib/money/quantity';
import {
  levelPricesQuery,
  menuCategoriesQuery,
  menuMetaQuery,
  sellableItemsQuery,
  type MenuItem,
} from '@/services/menu/sale-menu.queries';
import { hasMenuPhotosQuery, menuPhotosQuery } from '@/services/menu/menu-photos';
import { useCartStore } from '@/stores/cart.store';
import { FoundDishes } from './FoundDishes';
import { ItemOptionsSheet, type ChosenOptions } from './ItemOptionsSheet';
import { tellAdded } from './JustAdded';
import { useIsLevelSettled } from './OrderSettling';
import { DensityButtons, useIsMenuCompact } from './menu-density';
import { promotionBadges, type BadgingPromotion, type PromotionBadge } from './promotion-badges';
import { quickTaps } from './quick-taps';
import { useScanIntoCart, type ScanRequest } from './scanned-articles';
import { useSteadyMenu } from './use-steady-menu';

const ALL = 'all';
const SOLD_OUT: PromotionBadge = { label: 'Habis', tone: 'awas' };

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
  /** Scrolls away with the menu, where that needs the height. How the menu looks is chosen there, too. */
  above?: ReactNode;
  scan?: ScanRequest;
  /** Told whether the search is done with the code. */
  onScanned?: (isDone: boolean) => void;
}) {
  const { data: categories = [] } = useQuery(menuCategoriesQuery);
  const { data: hasPhotos = false } = useQuery(hasMenuPhotosQuery);
  const sellable = useQuery(sellableItemsQuery);
  const { items, soldOut } = useSteadyMenu(sellable.data);
  const { data: meta } = useQuery(menuMetaQuery);
  const { data: photos } = useQuery(menuPhotosQuery);
  const levelPrices = useQuery(levelPricesQuery(priceLevelId));
  const [category, setCategory] = useState(ALL);
  const isCompact = useIsMenuCompact((menu) => menu.isCompact);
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
      if (isBillLocked() || isGone(item)) return;
      if (!arePricesKnown) return setWaiting((before) => [...before, item]);
      if (!meta || meta.has(item.id) || isSoldByMeasure(item)) return setOpened(item);
      addToCart(item, priceOf(item));
      tellAdded(item.name);
    },
    [arePricesKnown, isGone, meta, priceOf],
  );
  const open = useCallback(
    (item: MenuItem) => {
      if (!isBillLocked() && !isGone(item)) setOpened(item);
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

  useScanIntoCart(scan, {
    items: sellable.data,
    // What was scanned before it may still ask for its options.
    isReady: arePricesKnown && !opened,
    pick,
    onScanned,
  });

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
        {/* Taps wait for the right prices. */}
        <QueryView query={[levels, levelPrices]} loading={null} />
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
          onTap={pick}
          onLongPress={open}
          onMinus={takeOneOff}
        />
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
function isBillLocked(): boolean {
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
