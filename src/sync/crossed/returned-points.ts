import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import { derivedId } from '@/lib/derived-id';
import { nowIso } from '@/lib/time';
import { readPointFacts, tierUpdateStatements, type PointFacts } from '@/services/customers/loyalty-points';
import { wantWholeMastersStatement } from '@/sync/ground/whole-masters';

const DAYS_MS = 2 * 24 * 60 * 60_000;

interface UndoneSale {
  orderId: string;
  memberId: string;
  outletId: string;
  number: string;
}

/** A sale that was undone on two tablets costs its member the points that it brought, and none besides. */
export async function giveBackPoints(): Promise<void> {
  await writeChecked(
    async (read) => {
      const sales = await read<UndoneSale>(
        `SELECT orders.id AS orderId, catatan.member_id AS memberId, orders.outlet_id AS outletId,
           orders.local_order_number AS number
         FROM loyalty_point_logs AS catatan CROSS JOIN orders ON orders.id = catatan.order_id
         WHERE catatan.order_id IN (SELECT order_id FROM loyalty_point_logs
           WHERE created_at > ? AND reason IN ('refund', 'void'))
         GROUP BY orders.id
         HAVING SUM(reason = 'purchase') > 0 AND SUM(IIF(reason IN ('purchase', 'refund', 'void'), points_delta, 0)) < 0`,
        [new Date(Date.now() - DAYS_MS).toISOString()],
      );
      return Promise.all(sales.map(async (sale) => ({ sale, facts: await readPointFacts(read, sale) })));
    },
    (sales) => ({
      statements:
        sales.length > 0
          ? [...sales.flatMap(({ sale, facts }) => backStatements(sale, facts)), wantWholeMastersStatement()]
          : null,
      result: undefined,
    }),
    background,
  );
}

function backStatements({ orderId, memberId, number }: UndoneSale, facts: PointFacts): BatchStatement[] {
  const points = facts.reversed - facts.earned;
  return [
    {
      statement: 'UPDATE loyalty_members SET total_points = total_points + ? WHERE id = ?',
      values: [points, memberId],
    },
    insertRow('loyalty_point_logs', {
      // The same wherever it is noticed.
      id: derivedId(orderId, 'poin kembali', String(facts.reversed)),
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
