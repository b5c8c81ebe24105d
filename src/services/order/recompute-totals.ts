/*
 * Recalculates the totals of a stored order and returns the update for the caller to run. The
 * outlet and the order settle the tariff, which then prices the stored lines and discount.
 */
import { readOutlet } from '@/db/current-outlet';
import type { BatchStatement } from '@/db/database';
import { updateRow } from '@/db/statements';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import type { OrderRow } from './money-rules';
import { bacaIsiNota } from './open-orders';
import { totalsColumns } from './order-statements';
import { lockedTariff, resolveTariff } from './tariff';

/** Prices a stored order again from its lines; null when its outlet is gone. */
export async function recomputeOrderTotalsStatement(order: OrderRow): Promise<BatchStatement | null> {
  const outlet = await readOutlet(order.outlet_id);
  if (!outlet) return null;
  const tariff = resolveTariff(outlet, lockedTariff(order), order);
  const { items, orderDiscount } = await bacaIsiNota(order.id);
  const member = order.loyalty_discount_amount ?? 0;
  const totals = calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : [], member);
  // The delivery fee joins after the calculation, so no tax or discount touches it: 50000 plus a
  // fee of 8000 gives 58000. A negative fee counts as 0.
  return updateRow('orders', order.id, {
    ...totalsColumns({ ...totals, total: totals.total + Math.max(0, order.delivery_fee ?? 0) }),
    loyalty_discount_amount: totals.loyaltyDiscountAmount,
  });
}
