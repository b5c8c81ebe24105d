import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { waitsForOwner } from '@/services/central/owner-decides';
import {
  PESAN_HARGA_DI_PUSAT,
  priceLevelItemsQuery,
  resetPriceLevelOverrides,
  setPriceLevelItemPrice,
  type PriceLevelItemPrice,
} from '@/services/menu/price-level.service';

const SAVE_AFTER_MS = 500;
const SAVED_SHOWN_MS = 2000;

export type SaveState = 'menyimpan' | 'tersimpan' | 'menunggu' | 'gagal';

/**
 * The prices of one level, each saved by itself shortly after the last key. A price on its way outlives the
 * screen, and no reload overwrites it.
 */
export function useOverridePrices(levelId: string) {
  const cache = useQueryClient();
  const stored = priceLevelItemsQuery(levelId);
  const items = useQuery(stored);
  /** Typed and not yet stored. */
  const [typed, setTyped] = useState<Readonly<Record<string, string>>>({});
  const [states, setStates] = useState<Readonly<Record<string, SaveState>>>({});
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>());
  const left = useRef(new Set<string>());

  const forget = <Value>(values: Readonly<Record<string, Value>>, itemId: string) => {
    const { [itemId]: _gone, ...others } = values;
    return others;
  };
  /** An emptied field shows the price that still stands, but never to somebody who goes on typing in it. */
  const showStored = (itemId: string) => {
    setTyped((before) => (before[itemId] === '' ? forget(before, itemId) : before));
    setStates((before) => (before[itemId] === 'gagal' ? forget(before, itemId) : before));
  };
  const save = async ({ item_id: itemId, override_id }: PriceLevelItemPrice, digits: string) => {
    setStates((before) => ({ ...before, [itemId]: 'menyimpan' }));
    const price = digits === '' ? null : Number(digits);
    let done: SaveState;
    try {
      await setPriceLevelItemPrice(levelId, itemId, price);
      done = (await waitsForOwner('price_level_prices', override_id)) ? 'menunggu' : 'tersimpan';
    } catch (error) {
      setStates((before) => ({ ...before, [itemId]: 'gagal' }));
      showToast(messageOf(error), { failed: true });
      if (price === null && left.current.has(itemId)) showStored(itemId);
      return;
    }
    // At once, so that the field doesn't show the old price until the list is read anew.
    cache.setQueryData(stored.queryKey, (rows) =>
      rows?.map((row) => (row.item_id === itemId ? { ...row, override_price: price } : row)),
    );
    // Only an unchanged text is released; a newer one waits for its own save.
    setTyped((before) => (before[itemId] === digits ? forget(before, itemId) : before));
    setStates((before) => ({ ...before, [itemId]: done }));
    setTimeout(
      () => setStates((before) => (before[itemId] === done ? forget(before, itemId) : before)),
      SAVED_SHOWN_MS,
    );
  };

  return {
    items,
    states,
    digitsOf: ({ item_id, override_price }: PriceLevelItemPrice) =>
      typed[item_id] ?? (override_price === null ? '' : String(override_price)),
    change: (item: PriceLevelItemPrice, digits: string) => {
      const { item_id: itemId, di_pusat } = item;
      left.current.delete(itemId);
      setTyped((before) => ({ ...before, [itemId]: digits }));
      clearTimeout(timers.current.get(itemId));
      // Emptied to be typed anew: whether it is meant to go shows when the field is left.
      if (di_pusat && digits === '') return;
      timers.current.set(
        itemId,
        setTimeout(() => void save(item, digits), SAVE_AFTER_MS),
      );
    },
    leave: ({ item_id: itemId, di_pusat }: PriceLevelItemPrice) => {
      left.current.add(itemId);
      if (typed[itemId] !== '' || (!di_pusat && states[itemId] !== 'gagal')) return;
      showStored(itemId);
      if (di_pusat) showToast(PESAN_HARGA_DI_PUSAT, { failed: true });
    },
    reset: async (userId: string) => {
      for (const timer of timers.current.values()) clearTimeout(timer);
      await resetPriceLevelOverrides(levelId, userId);
      setTyped({});
    },
  };
}
