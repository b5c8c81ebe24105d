import { useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import { unitPriceOf } from '@/lib/menu/unit-price';
import { isSoldByMeasure } from '@/lib/money/quantity';
import { levelPricesQuery, menuMetaQuery, type MenuItem } from '@/services/menu/sale-menu.queries';
import { useCartStore } from '@/stores/cart.store';
import { ItemOptionsSheet, type ChosenOptions } from './ItemOptionsSheet';
import { tellAdded } from './JustAdded';
import { useIsLevelSettled } from './OrderSettling';

/** The way of a dish into the cart: at once, or through its options, whose sheet has to be shown. */
export function usePickDish(priceLevelId: string | null) {
  const { data: meta } = useQuery(menuMetaQuery);
  const levelPrices = useQuery(levelPricesQuery(priceLevelId));
  const { levels, isSettled: isLevelSettled } = useIsLevelSettled();
  const arePricesKnown = isLevelSettled && (priceLevelId === null || levelPrices.isSuccess);
  const [opened, setOpened] = useState<MenuItem | null>(null);
  const [waiting, setWaiting] = useState<readonly MenuItem[]>([]);
  const prices = levelPrices.data;
  const priceOf = useCallback(
    (item: MenuItem, variant?: { price: number } | null) => unitPriceOf(item, prices, variant),
    [prices],
  );
  const open = useCallback((item: MenuItem) => {
    if (!isBillLocked()) setOpened(item);
  }, []);
  const pick = useCallback(
    (item: MenuItem) => {
      if (isBillLocked()) return;
      if (!arePricesKnown) return setWaiting((before) => [...before, item]);
      if (!meta || meta.has(item.id) || isSoldByMeasure(item)) return setOpened(item);
      addToCart(item, priceOf(item));
      tellAdded(item.name);
    },
    [arePricesKnown, meta, priceOf],
  );
  // At a wrong price the line would be refused at payment, so taps wait for the level's prices.
  useEffect(() => {
    if (!arePricesKnown || waiting.length === 0) return;
    // eslint-disable-next-line react/set-state-in-effect
    setWaiting([]);
    waiting.forEach(pick);
  }, [arePricesKnown, waiting, pick]);
  return {
    pick,
    open,
    priceOf,
    /** Whether the next one can be picked: what was picked before it may still ask for its options. */
    isReady: arePricesKnown && !opened,
    /** Taps wait for them. */
    prices: [levels, levelPrices] as const,
    meta,
    sheet: opened && arePricesKnown && (
      <ItemOptionsSheet
        item={opened}
        priceOf={(variant) => priceOf(opened, variant)}
        onCancel={() => setOpened(null)}
        onConfirm={(chosen) => {
          addToCart(opened, priceOf(opened, chosen.variant), chosen);
          setOpened(null);
        }}
      />
    ),
  };
}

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
