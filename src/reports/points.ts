/*
 * Reports on loyalty points, as balances and as movements. The balances are read as they stand now
 * and have no period; the movements are read by time and added up by day. In both, the totals are
 * summed from the very rows that are returned, so they agree with the list.
 */
import { query } from '@/db/background';
import { readByTime, wibDaySql, type ReportQuery } from './counted-sales';
import { addUp, sumOf } from './read-in-pieces';

export interface MemberPointsList {
  rows: {
    member_id: string;
    member_name: string;
    phone: string | null;
    tier_name: string | null;
    total_points: number;
    last_transaction_at: string | null;
    /** None at the top. */
    points_to_next: number | null;
    next_tier_name: string | null;
  }[];
  total_points: number;
  member_count: number;
}

/** What the outlet's members have collected, and what the next tier still takes. */
export async function memberPointsReport(outletId: string): Promise<MemberPointsList> {
  // Ends both subqueries below, so that the distance and the name speak of the same tier. A member
  // with 120 points and tiers at 100 and 300 lacks 180. A tier reached exactly is no longer the
  // next, and above the last one both are null.
  const next = `FROM loyalty_tiers AS lanjut WHERE lanjut.outlet_id = m.outlet_id AND lanjut.min_points > m.total_points
    ORDER BY lanjut.min_points LIMIT 1`;
  const rows = await query<MemberPointsList['rows'][number]>(
    `SELECT m.id AS member_id, m.name AS member_name, m.phone, t.name AS tier_name, m.total_points,
       m.last_transaction_at, (SELECT lanjut.min_points - m.total_points ${next}) AS points_to_next,
       (SELECT lanjut.name ${next}) AS next_tier_name
     FROM loyalty_members AS m LEFT JOIN loyalty_tiers AS t ON t.id = m.tier_id
     WHERE m.outlet_id = ? AND m.is_active = 1 ORDER BY m.total_points DESC, m.name`,
    [outletId],
  );
  return { rows, total_points: sumOf(rows, (row) => row.total_points), member_count: rows.length };
}

export interface PointsFlow {
  daily: {
    date: string;
    points_earned: number;
    points_spent: number;
    net: number;
    event_count: number;
  }[];
  total_earned: number;
  total_spent: number;
  active_members: number;
}

/** Points that came and went, day by day. */
export async function pointsFlowReport(query: ReportQuery): Promise<PointsFlow> {
  // Grouped by day and member, as the members are counted later. Gains of 50 and a loss of 20 give
  // 50 earned, 20 spent as a positive number, and 30 net. The plus before `m.outlet_id` keeps
  // SQLite from choosing an index on it.
  const rows = await readByTime<PointsFlow['daily'][number] & { member_id: string }>(
    query,
    (inPeriod) =>
      `SELECT ${wibDaySql('poin.created_at')} AS date, poin.member_id, SUM(MAX(points_delta, 0)) AS points_earned,
           -SUM(MIN(points_delta, 0)) AS points_spent, SUM(points_delta) AS net, COUNT(*) AS event_count
         FROM loyalty_point_logs AS poin JOIN loyalty_members AS m ON m.id = poin.member_id AND +m.outlet_id = ?1
         WHERE ${inPeriod('poin.created_at')} GROUP BY 1, 2`,
  );
  // Without the member, the rows of one day fall together into one.
  const daily = addUp(
    rows.map(({ member_id: _id, ...day }) => day),
    'date',
  ).toSorted((a, b) => a.date.localeCompare(b.date));
  return {
    daily,
    total_earned: sumOf(daily, (day) => day.points_earned),
    total_spent: sumOf(daily, (day) => day.points_spent),
    active_members: new Set(rows.map((row) => row.member_id)).size,
  };
}
