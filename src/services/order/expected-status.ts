import { runBatch, type BatchStatement } from '@/db/database';
import { getOrderOrFail, type OrderRow } from './money-rules';

/**
 * Runs the batch only while the order is still in the expected state. A sync may change it between the
 * checks and the batch; nothing of the batch may then be written, and the refusal names the new state.
 */
export async function runBatchWhile(
  orderId: string,
  expected: 'unpaid' | 'paid' | 'paid and not refunded',
  statements: readonly BatchStatement[],
  refusal: (order: OrderRow) => string,
): Promise<void> {
  const conditions = {
    unpaid: "status IN ('open', 'ready')",
    paid: "status = 'paid'",
    'paid and not refunded': "status = 'paid' AND refunded_at IS NULL",
  };
  // The column takes no NULL, so an order that has moved on breaks the whole transaction.
  const guard = {
    statement: `UPDATE orders SET local_order_number = NULL WHERE id = ? AND NOT COALESCE(${conditions[expected]}, 0)`,
    values: [orderId],
  };
  try {
    await runBatch([guard, ...statements]);
  } catch (error) {
    const order = await getOrderOrFail(orderId);
    const isUnpaid = order.status === 'open' || order.status === 'ready';
    const holds =
      expected === 'unpaid'
        ? isUnpaid
        : order.status === 'paid' && (expected === 'paid' || order.refunded_at === null);
    throw holds ? error : new Error(refusal(order), { cause: error });
  }
}
