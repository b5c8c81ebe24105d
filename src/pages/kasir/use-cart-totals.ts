import { useMemo } from 'react';
import type { OrderTotals, Tariff } from '@/lib/money/order-totals';
import { useAppStore } from '@/stores/app.store';
import { cartTariff, cartTotals } from '@/services/order/bill/cart-content';
import { useCartStore } from '@/stores/cart.store';

export function useCartTariff(): Tariff | null {
  const outlet = useAppStore((state) => state.outlet);
  return useCartStore((cart) => cartTariff(cart, outlet));
}

/** What the guest is asked for, with the benefits of the member who was found. */
export function useCartTotals(): OrderTotals | null {
  const outlet = useAppStore((state) => state.outlet);
  const cart = useCartStore();
  return useMemo(() => totalsNow(cart, outlet), [outlet, cart]);
}

/** The same, at the moment of the question. */
export function readCartTotals(): OrderTotals | null {
  return totalsNow(useCartStore.getState(), useAppStore.getState().outlet);
}

function totalsNow(
  cart: ReturnType<typeof useCartStore.getState>,
  outlet: ReturnType<typeof useAppStore.getState>['outlet'],
): OrderTotals | null {
  return outlet && cartTotals({ ...cart, memberDiscount: cart.loyaltyDiscountAmount }, outlet);
}
