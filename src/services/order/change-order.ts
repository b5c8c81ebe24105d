import { getFirst, runBatch, type BatchStatement } from '@/db/database';
import { breakIf } from '@/db/statements';
import { shiftNotaTerbuka, whileShiftIsOpen } from './money-rules';

/** Writes the change, all of it or nothing. Money moves only while the shift that it goes through is open. */
export type Commit = (statements: readonly BatchStatement[], shiftId?: string | null) => Promise<void>;

/** All of a stored order that the checks of a change rely on. */
const ORDER_STATE_SQL = `SELECT json_array(o.status, o.updated_at, o.refunded_at, o.deposit_amount,
    (SELECT status FROM shifts WHERE id = o.shift_id),
    (SELECT COUNT(*) FROM refunds WHERE order_id = o.id),
    CASE o.payment_method WHEN 'credit' THEN (SELECT SUM(paid_amount) FROM receivables WHERE order_id = o.id) END,
    (SELECT json_group_array(json_array(id, quantity, cancelled, status)) FROM order_items WHERE order_id = o.id))
  FROM orders AS o WHERE o.id = ?`;
const ATTEMPTS = 3;

const queues = new Map<string, Promise<unknown>>();

/**
 * One change of a stored order at a time: a second tap waits, and then sees what the first one did.
 * A sync may still change the order between the checks and the commit. Then nothing is written, and the
 * change starts anew, so that its own checks tell what has become of the order.
 */
export function changeOrder<T>(orderId: string, change: (commit: Commit) => Promise<T>): Promise<T> {
  const result = (queues.get(orderId) ?? Promise.resolve()).then(() => attempt(orderId, change, ATTEMPTS));
  const tail = result.then(
    () => {},
    () => {},
  );
  queues.set(orderId, tail);
  void tail.then(() => {
    if (queues.get(orderId) === tail) queues.delete(orderId);
  });
  return result;
}

class OrderHasMoved extends Error {}

async function attempt<T>(
  orderId: string,
  change: (commit: Commit) => Promise<T>,
  attempts: number,
): Promise<T> {
  const checked = await readState(orderId);
  const commit: Commit = async (statements, shiftId = null) => {
    try {
      await runBatch([
        breakIf(`(${ORDER_STATE_SQL}) IS NOT ?`, [orderId, checked]),
        ...(shiftId ? [whileShiftIsOpen(shiftId)] : []),
        ...statements,
      ]);
    } catch (error) {
      const isShiftGone = shiftId !== null && !(await shiftNotaTerbuka(shiftId));
      if (!isShiftGone && (await readState(orderId)) === checked) throw error;
      throw new OrderHasMoved('Nota ini sedang diubah di perangkat lain. Coba lagi.', { cause: error });
    }
  };
  try {
    return await change(commit);
  } catch (error) {
    if (!(error instanceof OrderHasMoved) || attempts <= 1) throw error;
    return attempt(orderId, change, attempts - 1);
  }
}

async function readState(orderId: string): Promise<string | null> {
  const row = await getFirst<{ state: string }>(`SELECT (${ORDER_STATE_SQL}) AS state`, [orderId]);
  return row?.state ?? null;
}
