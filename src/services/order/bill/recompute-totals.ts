import { readOutlet } from '@/db/current-outlet';
import type { BatchStatement } from '@/db/database';
import { updateRow } from '@/db/statements';
import { calculateOrderTotals, type PricedLine, type Tariff } from '@/lib/money/order-totals';
import type { OrderRow } from '@/services/order/ground/order-row';
import { bacaIsiNota } from '@/services/order/ground/bill-content';
import { totalsColumns } from '@/services/order/bill/order-statements';
import { readLockedTariff, resolveTariff } from '@/services/order/price/tariff';

/** Prices a stored order again from its lines; null when its outlet is gone. */
export async function recomputeOrderTotalsStatement(order: OrderRow): Promise<BatchStatement | null> {
  const outlet = await readOutlet(order.outlet_id);
  return (
    outlet && updateRow('orders', order.id, orderTotalsColumns(order, await bacaIsiNota(order.id), outlet))
  );
}

/** The totals of an order with this content, its member's discount and its delivery. */
export function orderTotalsColumns(
  order: OrderRow,
  { items, orderDiscount }: { items: readonly PricedLine[]; orderDiscount: { amount: number } | null },
  outlet: Tariff,
) {
  const tariff = resolveTariff(outlet, readLockedTariff(order), order);
  const member = order.loyalty_discount_amount ?? 0;
  const totals = calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : [], member);
  return {
    ...totalsColumns({ ...totals, total: totals.total + Math.max(0, order.delivery_fee ?? 0) }),
    loyalty_discount_amount: totals.loyaltyDiscountAmount,
  };
}
