import { useMemo } from 'react';
import { calculateOrderTotals, type OrderTotals, type Tariff } from '@/lib/money/order-totals';
import { useAppStore } from '@/stores/app.store';
import { cartTariff } from '@/services/order/bill/cart-content';
import { useCartStore } from '@/stores/cart.store';

export function useCartTariff(): Tariff | null {
  const outlet = useAppStore((state) => state.outlet);
  return useCartStore((cart) => cartTariff(cart, outlet));
}

export function useCartTotals(): OrderTotals | null {
  const tariff = useCartTariff();
  const items = useCartStore((cart) => cart.items);
  const orderDiscount = useCartStore((cart) => cart.orderDiscount);
  return useMemo(
    () =>
      tariff && items.length > 0
        ? calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : [])
        : null,
    [tariff, items, orderDiscount],
  );
}
