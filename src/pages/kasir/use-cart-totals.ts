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
  const memberDiscount = cart.loyaltyDiscountAmount;
  return useMemo(
    () => outlet && cartTotals({ ...cart, memberDiscount }, outlet),
    [outlet, cart, memberDiscount],
  );
}
