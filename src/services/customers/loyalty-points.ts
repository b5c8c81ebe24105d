import { getFirst, query, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';

type Member = Pick<Tables['loyalty_members'], 'total_points' | 'total_spend' | 'visit_count' | 'tier_id'>;

export interface EarnPointsRequest {
  memberId: string;
  orderId: string;
  /** What points, spend and visits are counted on, in whole rupiah. */
  orderTotal: number;
  isBirthdayClaim: boolean;
  outletId: string;
}

/** A ratio kept as a fraction: Rp 22.000 at "Rp 22.000 = 1 poin" must earn the point. */
export function pointsFor(amount: number, pointsPerRupiah: number): number {
  return Math.floor(amount * pointsPerRupiah + 1e-9);
}

/** What credits a member for one paid order. An order earns once. */
export async function earnPointsStatements(request: EarnPointsRequest): Promise<BatchStatement[]> {
  const { memberId, orderId, orderTotal, outletId } = request;
  const program = await readProgram(outletId);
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
            is_dirty: 1,
          }),
        ]
      : []),
    ...(request.isBirthdayClaim
      ? [
          {
            statement: `INSERT INTO loyalty_birthday_claims (id, member_id, claim_year, order_id, claimed_at, is_dirty)
              SELECT ?, ?, ?, ?, ?, 1 WHERE NOT EXISTS (
                SELECT 1 FROM loyalty_birthday_claims WHERE member_id = ? AND claim_year = ?)`,
            values: [newId(), memberId, thisYear(), orderId, now, memberId, thisYear()],
          },
        ]
      : []),
    ...(await tierMove(memberId, outletId, credited)),
  ];
}

/** The tier that the member's balance reaches after this change of points. */
export function tierUpdateStatements(
  memberId: string,
  outletId: string,
  change = 0,
): Promise<BatchStatement[]> {
  return tierMove(memberId, outletId, { points: change, spend: 0, visits: 0 });
}

export function tierThreshold(tier: Tables['loyalty_tiers'], basis: string): number {
  if (basis === 'spend') return tier.min_spend ?? 0;
  return (basis === 'visits' ? tier.min_visits : tier.min_points) ?? 0;
}

export function pickTierForValue(
  value: number,
  tiers: readonly Tables['loyalty_tiers'][],
  basis: string,
): Tables['loyalty_tiers'] | null {
  const highestFirst = tiers.toSorted(
    (a, b) => tierThreshold(b, basis) - tierThreshold(a, basis) || b.tier_order - a.tier_order,
  );
  return highestFirst.find((tier) => tierThreshold(tier, basis) <= value) ?? tiers[0] ?? null;
}

/** Reckoned from the values to come, since the statements have not run yet. */
async function tierMove(
  memberId: string,
  outletId: string,
  change: { points: number; spend: number; visits: number },
): Promise<BatchStatement[]> {
  const member = await getFirst<Member>(
    'SELECT total_points, total_spend, visit_count, tier_id FROM loyalty_members WHERE id = ?',
    [memberId],
  );
  if (!member) return [];
  const tiers = await query<Tables['loyalty_tiers']>(
    'SELECT * FROM loyalty_tiers WHERE outlet_id = ? ORDER BY tier_order',
    [outletId],
  );
  const basis = (await readProgram(outletId))?.tier_basis ?? 'points';
  const values: Record<string, number> = {
    spend: member.total_spend + change.spend,
    visits: member.visit_count + change.visits,
  };
  const value = values[basis] ?? Math.max(0, member.total_points + change.points);
  const tierId = pickTierForValue(value, tiers, basis)?.id ?? null;
  if (tierId === member.tier_id) return [];
  return [{ statement: 'UPDATE loyalty_members SET tier_id = ? WHERE id = ?', values: [tierId, memberId] }];
}

function readProgram(outletId: string): Promise<Tables['loyalty_programs'] | null> {
  return getFirst<Tables['loyalty_programs']>('SELECT * FROM loyalty_programs WHERE outlet_id = ?', [
    outletId,
  ]);
}

function thisYear(): number {
  return Number(todayWib().slice(0, 4));
}
