import { getFirst, type BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import { pointsFor, tierBasisOf } from '@/lib/people/loyalty-rules';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import {
  getLoyaltyProgram,
  getLoyaltyTiers,
  tierMoveStatements,
  type LoyaltyProgram,
  type TieredMember,
} from './loyalty.service';

export interface EarnPointsRequest {
  memberId: string;
  orderId: string;
  /** What points, spend and visits are counted on, in whole rupiah. */
  orderTotal: number;
  isBirthdayClaim: boolean;
  outletId: string;
}

/** What credits a member for one paid order. An order earns once. */
export async function earnPointsStatements(request: EarnPointsRequest): Promise<BatchStatement[]> {
  const { memberId, orderId, orderTotal, outletId } = request;
  const program = await getLoyaltyProgram(outletId);
  const points = program ? pointsFor(orderTotal, program.points_per_rupiah) : 0;
  const hasEarned = await getFirst(
    `SELECT 1 FROM loyalty_point_logs WHERE order_id = ? AND reason = 'purchase'
     GROUP BY order_id HAVING SUM(points_delta) > 0`,
    [orderId],
  );
  const now = nowIso();
  const credited = hasEarned ? { points: 0, spend: 0, visits: 0 } : { points, spend: orderTotal, visits: 1 };
  return [
    {
      statement: `UPDATE loyalty_members SET total_points = total_points + ?, total_spend = total_spend + ?,
        visit_count = visit_count + ?, last_transaction_at = ? WHERE id = ?`,
      values: [credited.points, credited.spend, credited.visits, now, memberId],
    },
    ...(credited.points > 0
      ? [
          insertRow('loyalty_point_logs', {
            id: newId(),
            member_id: memberId,
            order_id: orderId,
            points_delta: points,
            reason: 'purchase',
            created_at: now,
          }),
        ]
      : []),
    ...(request.isBirthdayClaim
      ? [
          {
            statement: `INSERT INTO loyalty_birthday_claims (id, member_id, claim_year, order_id, claimed_at, is_dirty)
              SELECT ?, ?, ?, ?, ?, 1 WHERE NOT EXISTS (
                SELECT 1 FROM loyalty_birthday_claims WHERE member_id = ? AND claim_year = ?)`,
            values: [newId(), memberId, claimYear(), orderId, now, memberId, claimYear()],
          },
        ]
      : []),
    ...(await tierMove(memberId, outletId, program, credited)),
  ];
}

/** The tier that the member's balance reaches after this change of points. */
export async function tierUpdateStatements(
  memberId: string,
  outletId: string,
  change = 0,
): Promise<BatchStatement[]> {
  const program = await getLoyaltyProgram(outletId);
  return tierMove(memberId, outletId, program, { points: change, spend: 0, visits: 0 });
}

/** Reckoned from the values to come, since the statements have not run yet. */
async function tierMove(
  memberId: string,
  outletId: string,
  program: LoyaltyProgram | null,
  change: { points: number; spend: number; visits: number },
): Promise<BatchStatement[]> {
  const member = await getFirst<TieredMember>(
    'SELECT id, total_points, total_spend, visit_count, tier_id FROM loyalty_members WHERE id = ?',
    [memberId],
  );
  if (!member) return [];
  const standing = {
    total_points: Math.max(0, member.total_points + change.points),
    total_spend: member.total_spend + change.spend,
    visit_count: member.visit_count + change.visits,
  };
  return tierMoveStatements(
    { ...member, ...standing },
    await getLoyaltyTiers(outletId),
    tierBasisOf(program),
  );
}

/** Birthday discounts are claimed once in each year of this calendar. */
export function claimYear(): number {
  return Number(todayWib().slice(0, 4));
}
