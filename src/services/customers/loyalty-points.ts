import type { BatchStatement, Query } from '@/db/database';
import { IS_UNDONE_SALE_SQL, REFUNDED_QTY_SQL } from '@/db/order-status';
import { insertRow } from '@/db/statements';
import { pointsFor, tierBasisOf } from '@/lib/people/loyalty-rules';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import {
  getLoyaltyProgram,
  getLoyaltyTiers,
  tierMoveStatements,
  type LoyaltyProgram,
  type LoyaltyTier,
  type TieredMember,
} from './loyalty.service';

/** What a change of points depends on, for one member and one order. */
export interface PointFacts {
  member: TieredMember | null;
  program: LoyaltyProgram | null;
  tiers: readonly LoyaltyTier[];
  /** What the order has brought so far, and what of that was taken back. */
  earned: number;
  reversed: number;
  /** Another order has had this year's birthday discount. */
  hasClaimed: boolean;
}

export async function readPointFacts(
  read: Query,
  { memberId, orderId, outletId }: { memberId: string; orderId: string; outletId: string },
): Promise<PointFacts> {
  const [members, program, tiers, [logged], hasClaimed] = await Promise.all([
    read<TieredMember>(
      'SELECT id, total_points, total_spend, visit_count, tier_id FROM loyalty_members WHERE id = ?',
      [memberId],
    ),
    getLoyaltyProgram(outletId, read),
    getLoyaltyTiers(outletId, read),
    read<{ earned: number | null; reversed: number | null }>(
      `SELECT SUM(CASE WHEN reason = 'purchase' THEN points_delta END) AS earned,
         -SUM(CASE WHEN reason IN ('refund', 'void') THEN points_delta END) AS reversed
       FROM loyalty_point_logs WHERE order_id = ?`,
      [orderId],
    ),
    hasClaimedThisYear(read, memberId, orderId),
  ]);
  return {
    member: members[0] ?? null,
    program,
    tiers,
    earned: logged?.earned ?? 0,
    reversed: logged?.reversed ?? 0,
    hasClaimed,
  };
}

/** Whoever gives a sale back, at once or dish by dish, has had no discount: the next sale takes the claim over. */
const IS_FREE_AGAIN_SQL = `EXISTS (SELECT 1 FROM orders WHERE id = loyalty_birthday_claims.order_id
  AND (${IS_UNDONE_SALE_SQL} OR (EXISTS (SELECT 1 FROM refunds WHERE order_id = orders.id) AND NOT EXISTS (
    SELECT 1 FROM order_items AS oi WHERE oi.order_id = orders.id AND oi.cancelled = 0
      AND oi.quantity - ${REFUNDED_QTY_SQL} > 0.0005))))`;

export interface EarnPointsRequest {
  memberId: string;
  orderId: string;
  /** What points, spend and visits are counted on, in whole rupiah. */
  orderTotal: number;
  isBirthdayClaim: boolean;
}

/** What credits a member for one paid order. An order earns once. */
export function earnPointsStatements(facts: PointFacts, request: EarnPointsRequest): BatchStatement[] {
  const { memberId, orderId, orderTotal } = request;
  const points = facts.program ? pointsFor(orderTotal, facts.program.points_per_rupiah) : 0;
  const now = nowIso();
  const credited =
    facts.earned > 0 ? { points: 0, spend: 0, visits: 0 } : { points, spend: orderTotal, visits: 1 };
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
              VALUES (?, ?, ?, ?, ?, 1) ON CONFLICT (member_id, claim_year) DO UPDATE
              SET order_id = excluded.order_id, claimed_at = excluded.claimed_at, is_dirty = 1
              WHERE ${IS_FREE_AGAIN_SQL}`,
            values: [newId(), memberId, claimYear(), orderId, now],
          },
        ]
      : []),
    ...tierMove(facts, credited),
  ];
}

/** The tier that the member's balance reaches after this change of points. */
export function tierUpdateStatements(facts: PointFacts, change = 0): BatchStatement[] {
  return tierMove(facts, { points: change, spend: 0, visits: 0 });
}

/** Reckoned from the values to come, since the statements have not run yet. */
function tierMove(
  { member, program, tiers }: PointFacts,
  change: { points: number; spend: number; visits: number },
): BatchStatement[] {
  if (!member) return [];
  const standing = {
    total_points: Math.max(0, member.total_points + change.points),
    total_spend: member.total_spend + change.spend,
    visit_count: member.visit_count + change.visits,
  };
  return tierMoveStatements({ ...member, ...standing }, tiers, tierBasisOf(program));
}

export async function hasClaimedThisYear(read: Query, memberId: string, exceptFor = ''): Promise<boolean> {
  const claims = await read(
    `SELECT 1 FROM loyalty_birthday_claims WHERE member_id = ? AND claim_year = ? AND order_id IS NOT ?
       AND NOT ${IS_FREE_AGAIN_SQL}`,
    [memberId, claimYear(), exceptFor],
  );
  return claims.length > 0;
}

/** Birthday discounts are claimed once in each year of this calendar. */
function claimYear(): number {
  return Number(todayWib().slice(0, 4));
}
