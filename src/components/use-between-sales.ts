import { useState } from 'react';
import { useCartStore } from '@/stores/cart.store';
import type { Reading } from './QueryView';

/**
 * What was read before the sale began, until it is over. Strips above the menu come and go between two sales
 * only: a menu that moves puts another dish under the finger.
 */
export function useBetweenSales<Data>(read: Reading<Data> & { dataUpdatedAt: number }, aboveMenu = true) {
  const isSelling = useCartStore((cart) => aboveMenu && cart.items.length > 0);
  const { data, isError, dataUpdatedAt, refetch } = read;
  const [held, setHeld] = useState({ data, isError, dataUpdatedAt });
  const isNew = held.data !== data || held.isError !== isError || held.dataUpdatedAt !== dataUpdatedAt;
  if (isNew && !isSelling) setHeld({ data, isError, dataUpdatedAt });
  return { ...held, refetch };
}
