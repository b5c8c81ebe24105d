import { writeChecked, type CheckedChange, type Obstacle } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { createSequences } from '@/lib/one-at-a-time';
import { COUNTED_DEPOSIT_SQL } from '@/services/order/ground/deposit';

/** All of a stored order that the checks of a change rely on. */
const ORDER_STATE_SQL = `SELECT json_array(o.status, o.updated_at, o.refunded_at, ${COUNTED_DEPOSIT_SQL}, o.owner_device_id,
    (SELECT status FROM shifts WHERE id = o.shift_id),
    (SELECT COUNT(*) FROM refunds WHERE order_id = o.id),
    CASE o.payment_method WHEN 'credit' THEN (SELECT SUM(paid_amount) FROM receivables WHERE order_id = o.id) END,
    (SELECT json_group_array(json_array(id, quantity, cancelled, status, jumlah_dibuat, jumlah_diantar))
      FROM order_items WHERE order_id = o.id))
  FROM orders AS o WHERE o.id = ?`;

const inSequence = createSequences();

/**
 * One change of a stored order at a time: a second tap waits, and then sees what the first one did. A sync that
 * changes the order between the checks and the commit makes the change start anew. For a change of several
 * orders, all their ids.
 */
export function changeOrder<Facts, Result>(
  orderIds: string | readonly string[],
  read: (query: Query) => Promise<Facts>,
  decide: (facts: Facts) => CheckedChange<Result>,
): Promise<Result> {
  const ids = [orderIds].flat();
  return inSequence(ids, () =>
    writeChecked(
      async (query) => ({ states: await readStates(query, ids), facts: await read(query) }),
      ({ states, facts }) => {
        const change = decide(facts);
        return { ...change, obstacles: [...states, ...(change.obstacles ?? [])] };
      },
    ),
  );
}

/** What stands in the way of a change once one of the orders is no longer as it was read. */
export async function readStates(read: Query, ids: readonly string[]): Promise<Obstacle[]> {
  const condition = `(${ORDER_STATE_SQL}) IS NOT ?`;
  return Promise.all(
    ids.map(async (id) => {
      const [row] = await read<{ state: string | null }>(`SELECT (${ORDER_STATE_SQL}) AS state`, [id]);
      return { condition, values: [id, row?.state ?? null] };
    }),
  );
}
