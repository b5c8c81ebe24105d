import { useMemo, useState } from 'react';
import type { MenuItem } from '@/services/menu/sale-menu.queries';
import { useCartStore } from '@/stores/cart.store';

/**
 * The menu with every dish at its place until the sale is over, whatever a sync brings: what is sold out stays
 * where it was, and what is new comes last.
 */
export function useSteadyMenu(items: readonly MenuItem[] | undefined) {
  const isSelling = useCartStore((cart) => cart.items.length > 0);
  const [held, setHeld] = useState(items);
  if (held !== items && !(isSelling && held)) setHeld(items);
  return useMemo(() => keepDishes(held ?? [], items ?? []), [held, items]);
}

export function keepDishes(shown: readonly MenuItem[], now: readonly MenuItem[]) {
  const current = new Map(now.map((item) => [item.id, item]));
  const places = new Set(shown.map(({ id }) => id));
  return {
    items: [...shown.map((item) => current.get(item.id) ?? item), ...now.filter(({ id }) => !places.has(id))],
    soldOut: new Set(shown.filter(({ id }) => !current.has(id)).map(({ id }) => id)),
  };
}
