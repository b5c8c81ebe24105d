import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { tierUpdateStatements } from '@/services/customers/loyalty-points';
import type { UndoFacts } from './undo-facts';

/** Takes back the given share of the points that the order earned, less what was taken back before. */
export function reversePoints(
  { order, points: facts }: Pick<UndoFacts, 'order' | 'points'>,
  reason: 'refund' | 'void',
  note: string,
  share = 1,
): BatchStatement[] {
  const memberId = order.loyalty_member_id;
  if (!memberId || !facts) return [];
  const due = share >= 1 ? facts.earned : Math.floor(facts.earned * share + 1e-9);
  const points = Math.max(0, due - facts.reversed);
  if (points === 0) return [];
  return [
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
    ...tierUpdateStatements(facts, -points),
  ];
}
