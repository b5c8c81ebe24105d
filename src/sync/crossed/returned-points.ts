import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { BatchStatement } from '@/db/database';
import { SETTLES_ORDER_SQL } from '@/db/order-status';
import { insertRow } from '@/db/statements';
import { derivedId } from '@/lib/derived-id';
import { nowIso } from '@/lib/time';
import { readPointFacts, tierUpdateStatements, type PointFacts } from '@/services/customers/loyalty-points';
import type { PulledTables } from '@/sync/ground/statement';
import { lately } from './returned-goods';

const UNDONE = ['refund', 'void'];

interface UndoneSale {
  orderId: string;
  memberId: string;
  outletId: string;
  number: string;
  /** How often points have come and gone. */
  changes: number;
}

/** A sale that was undone on two tablets costs its member the points that it brought, and none besides. */
export async function giveBackPoints({ loyalty_point_logs: changes = [] }: PulledTables): Promise<void> {
  const undone = lately(changes).filter(({ reason }) => UNDONE.includes(String(reason)));
  if (undone.length === 0) return;
  await writeChecked(
    async (read) => {
      const sales = await read<UndoneSale>(
        `SELECT nota.id AS orderId, catatan.member_id AS memberId, nota.outlet_id AS outletId,
           nota.local_order_number AS number, COUNT(*) AS changes
         FROM loyalty_point_logs AS catatan
         CROSS JOIN (SELECT * FROM orders WHERE ${SETTLES_ORDER_SQL}) AS nota ON nota.id = catatan.order_id
         WHERE catatan.order_id IN (SELECT value FROM json_each(?)) GROUP BY nota.id
         HAVING SUM(reason = 'purchase') > 0 AND SUM(IIF(reason IN ('purchase', 'refund', 'void'), points_delta, 0)) < 0`,
        [JSON.stringify(undone.map(({ order_id }) => order_id))],
      );
      return Promise.all(sales.map(async (sale) => ({ sale, facts: await readPointFacts(read, sale) })));
    },
    (sales) => ({
      statements: sales.length > 0 ? sales.flatMap(({ sale, facts }) => backStatements(sale, facts)) : null,
      result: undefined,
    }),
    background,
  );
}

function backStatements(
  { orderId, memberId, number, changes }: UndoneSale,
  facts: PointFacts,
): BatchStatement[] {
  const points = facts.reversed - facts.earned;
  return [
    {
      statement: 'UPDATE loyalty_members SET total_points = total_points + ? WHERE id = ?',
      values: [points, memberId],
    },
    insertRow('loyalty_point_logs', {
      // The same on all tablets that know of the same changes.
      id: derivedId(orderId, 'poin kembali', String(changes)),
      member_id: memberId,
      order_id: orderId,
      points_delta: points,
      reason: 'refund',
      note: `Sudah ditarik di perangkat lain ${number}`,
      created_at: nowIso(),
    }),
    ...tierUpdateStatements(facts, points),
  ];
}
