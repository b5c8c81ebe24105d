import type { CheckedChange } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { readCancellationFacts } from '@/services/accounts/rights/order-approval';
import { adoptOrderForKitchen } from '@/services/kitchen/outside-orders';
import { changeOrder } from '@/services/order/change-order';
import { belumLunas, type OrderRow } from '@/services/order/money-rules';
import { assertOrderHeldHere } from '@/services/order/order-holder';
import { readStoredBill, type StoredBill } from '@/services/order/stored-bill';
import { assertNotPriceLocked } from '@/services/order/tariff';
import { copyLineStatements, moveKitchenMarksStatement } from './copy-lines';
import { mergeDiscounts } from './merged-discounts';

const AMOUNTS = [
  'subtotal',
  'discount_amount',
  'service_charge_amount',
  'tax_amount',
  'rounding_amount',
  'total',
] as const;

/**
 * The dishes of one unpaid order go to another, and the first is cancelled. With `takesTable`, an order that
 * has no table gets the other's: its guests still sit there.
 */
export async function mergeOpenOrders(
  targetId: string,
  sourceId: string,
  { takesTable = false } = {},
): Promise<void> {
  if (targetId === sourceId) throw new Error('Order tidak bisa digabung ke dirinya sendiri.');
  // The kitchen must not get dishes again that another tablet has printed for it.
  for (const id of [targetId, sourceId]) await adoptOrderForKitchen(id).catch(() => undefined);
  await changeOrder(
    [targetId, sourceId],
    async (read) => ({ target: await readMerged(read, targetId), source: await readMerged(read, sourceId) }),
    (facts) => merge(facts, takesTable),
  );
}

type MergedBill = StoredBill & { isInherited: boolean };

async function readMerged(read: Query, orderId: string): Promise<MergedBill> {
  const [bill, { isInherited }] = await Promise.all([
    readStoredBill(read, orderId),
    readCancellationFacts(read, '', { orderId }),
  ]);
  return { ...bill, isInherited };
}

function merge(
  { target, source }: { target: MergedBill; source: MergedBill },
  takesTable: boolean,
): CheckedChange<void> {
  const bills = [target, source];
  if (!bills.every(({ order }) => belumLunas(order.status))) {
    throw new Error('Hanya order yang belum lunas yang bisa digabung.');
  }
  bills.forEach(assertOrderHeldHere);
  bills.forEach(({ order }) => assertNotPriceLocked(order));
  if (hasDeposit(source.order)) {
    throw new Error(
      'Nota reservasi atau pesanan ber-DP tidak bisa digabung ke nota lain. Gabungkan nota lain ke nota itu.',
    );
  }
  if (bills.some(({ isInherited }) => isInherited)) {
    throw new Error('Pesanan dari shift sebelumnya tidak bisa digabung. Selesaikan pembayarannya dulu.');
  }
  const reason = `Digabung ke nota ${target.order.local_order_number}`;
  const { id: sourceId, table_id: table } = source.order;
  const discounts = mergeDiscounts(target, source);
  const live = discounts.source.lines.filter((line) => line.cancelled !== 1);
  const now = nowIso();
  const isSeated = takesTable && table !== null && !target.order.table_id && !target.order.arena_sesi_id;
  return {
    statements: [
      ...live.flatMap((line) => movedLine(line, discounts.source, target.order.id, now)),
      ...discounts.statements,
      { statement: 'DELETE FROM order_discounts WHERE order_id = ?', values: [sourceId] },
      ...live.map(({ id }) =>
        updateRow('order_items', id, { cancelled: 1, cancel_reason: reason, discount_amount: 0 }),
      ),
      updateRow('orders', sourceId, {
        status: 'cancelled',
        void_reason: reason,
        ...Object.fromEntries(AMOUNTS.map((column) => [column, 0])),
      }),
      updateRow('orders', target.order.id, {
        ...addedAmounts(target.order, source.order),
        ...(isSeated ? { table_id: table, order_type: 'dine_in' as const } : {}),
      }),
      ...(table ? [refreshTableStatusStatement(table, sourceId)] : []),
    ],
    result: undefined,
  };
}

/** Only the side that stays may have one. */
export function hasDeposit({
  reservation_id,
  deposit_amount,
}: Pick<OrderRow, 'reservation_id' | 'deposit_amount'>): boolean {
  return Boolean(reservation_id) || (deposit_amount ?? 0) > 0;
}

function movedLine(line: Tables['order_items'], bill: StoredBill, orderId: string, now: string) {
  const { quantity, subtotal } = line;
  const copy = { id: newId(), orderId, quantity, subtotal, keepsDiscount: true, made: null };
  return [...copyLineStatements(line, bill, copy, now), moveKitchenMarksStatement(line.id, copy)];
}

function addedAmounts(target: OrderRow, source: OrderRow): Partial<OrderRow> {
  return Object.fromEntries(AMOUNTS.map((column) => [column, (target[column] ?? 0) + (source[column] ?? 0)]));
}
