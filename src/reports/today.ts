/*
 * Reads one day's paid orders and the open drawer of an outlet in two queries that run side by
 * side, and works out the average order from the first.
 */
import { query } from '@/db/background';
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import { todayWib, wibDayBounds } from '@/lib/time';

export interface TodayStats {
  todayRevenue: number;
  todayTransactionCount: number;
  /** In whole rupiah. */
  avgOrderValue: number;
  activeShift: OpenShift | null;
}

export interface OpenShift {
  shiftId: string;
  cashierName: string;
  openingCash: number;
}

/** What the outlet's till has taken on one business day, and whose drawer is open. */
export async function loadTodayStats(outletId: string, date = todayWib()): Promise<TodayStats> {
  // The plus before status keeps SQLite from using an index on that column for this condition.
  const [[sales], activeShift] = await Promise.all([
    query<{ revenue: number; count: number }>(
      `SELECT ${REVENUE_SUM_SQL} AS revenue, COUNT(*) AS count FROM orders
       WHERE created_at >= ? AND created_at < ? AND outlet_id = ? AND +status = 'paid'`,
      [...wibDayBounds(date), outletId],
    ),
    loadOpenShift(outletId),
  ]);
  // An aggregate without GROUP BY returns one row even when no order matches, so sales is there.
  const { revenue, count } = sales!;
  // The check on count avoids 0 / 0, which is NaN. A revenue of 100,000 from 3 orders gives
  // 33,333.
  return {
    todayRevenue: revenue,
    todayTransactionCount: count,
    avgOrderValue: count > 0 ? Math.round(revenue / count) : 0,
    activeShift,
  };
}

/** The drawer that was opened last. */
export async function loadOpenShift(outletId: string): Promise<OpenShift | null> {
  const [shift = null] = await query<OpenShift>(
    `SELECT s.id AS shiftId, u.name AS cashierName, COALESCE(s.opening_cash, 0) AS openingCash
     FROM shifts AS s JOIN users AS u ON u.id = s.user_id
     WHERE s.outlet_id = ? AND s.status = 'open' ORDER BY s.opened_at DESC LIMIT 1`,
    [outletId],
  );
  return shift;
}
