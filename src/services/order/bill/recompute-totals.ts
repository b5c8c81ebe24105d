import { readOutlet } from '@/db/current-outlet';
import type { BatchStatement } from '@/db/database';
import { updateRow } from '@/db/statements';
import { calculateOrderTotals, type PricedLine, type Tariff } from '@/lib/money/order-totals';
import type { OrderRow } from '@/services/order/ground/order-row';
import { bacaIsiNota } from '@/services/order/ground/bill-content';
import { totalsColumns } from '@/services/order/bill/totals-columns';
import { readLockedTariff, resolveTariff } from '@/services/order/price/tariff';

/** Prices a stored order again from its lines, the member's discount too; null when its outlet is gone. */
export async function recomputeOrderTotalsStatement(order: OrderRow): Promise<BatchStatement | null> {
  const outlet = await readOutlet(order.outlet_id);
  return outlet && updateRow('orders', order.id, shownTotals(order, await bacaIsiNota(order.id), outlet));
}

interface Content {
  items: readonly PricedLine[];
  orderDiscount: { amount: number } | null;
}

/** The totals of an order with this content, its member's discount and its delivery, as they are stored. */
export function orderTotalsColumns(order: OrderRow, content: Content, outlet: Tariff) {
  // What the member was given stands, also while fewer dishes leave no room for all of it.
  const { loyalty_discount_amount: _, ...totals } = shownTotals(order, content, outlet);
  return totals;
}

/**
 * The same with as much of the member's discount as these dishes take. The central server's own row comes here, too,
 * before what it has left empty in it is filled.
 */
export function shownTotals(order: OrderRow, { items, orderDiscount }: Content, outlet: Tariff) {
  const tariff = resolveTariff(outlet, readLockedTariff(order), order);
  const member = order.loyalty_discount_amount ?? 0;
  const totals = calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : [], member);
  return {
    ...totalsColumns({ ...totals, total: totals.total + Math.max(0, order.delivery_fee ?? 0) }),
    loyalty_discount_amount: totals.loyaltyDiscountAmount,
  };
}
