import { getFirst, type BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { tierUpdateStatements } from '@/services/customers/loyalty-points';
import type { OrderRow } from './money-rules';

/** The points that the order earned, and those already taken back. */
async function readOrderPoints(orderId: string): Promise<{ earned: number; reversed: number }> {
  const row = await getFirst<{ earned: number | null; reversed: number | null }>(
    `SELECT SUM(CASE WHEN reason = 'purchase' THEN points_delta END) AS earned,
       -SUM(CASE WHEN reason IN ('refund', 'void') THEN points_delta END) AS reversed
     FROM loyalty_point_logs WHERE order_id = ?`,
    [orderId],
  );
  return { earned: row?.earned ?? 0, reversed: row?.reversed ?? 0 };
}

export interface PointsReversal {
  /** Where the points are written off. */
  statements: BatchStatement[];
  /** The member's tier, to be settled last. */
  tier: BatchStatement[];
}

/** Takes back the given share of what the order earned, less what was taken back before. */
export async function reversePoints(
  order: OrderRow,
  reason: 'refund' | 'void',
  note: string,
  share = 1,
): Promise<PointsReversal> {
  const memberId = order.loyalty_member_id;
  if (!memberId) return { statements: [], tier: [] };
  const { earned, reversed } = await readOrderPoints(order.id);
  const due = share >= 1 ? earned : Math.floor(earned * share + 1e-9);
  const points = Math.max(0, due - reversed);
  if (points === 0) return { statements: [], tier: [] };
  return {
    statements: [
      {
        statement: 'UPDATE loyalty_members SET total_points = MAX(0, total_points - ?) WHERE id = ?',
        values: [points, memberId],
      },
      insertRow('loyalty_point_logs', {
        id: newId(),
        member_id: memberId,
        order_id: order.id,
        points_delta: -points,
        reason,
        note: `${note} ${order.local_order_number}`,
        created_at: nowIso(),
      }),
    ],
    tier: await tierUpdateStatements(memberId, order.outlet_id ?? '', -points),
  };
}
