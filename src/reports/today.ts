import { getFirst } from '@/db/database';
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import { todayWib, wibDayBounds } from '@/lib/time';

export interface TodayStats {
  todayRevenue: number;
  todayTransactionCount: number;
  avgOrderValue: number;
}

/** What the outlet's till has taken on one business day. */
export async function loadTodayStats(outletId: string, date = todayWib()): Promise<TodayStats> {
  const row = await getFirst<{ revenue: number; count: number }>(
    `SELECT ${REVENUE_SUM_SQL} AS revenue, COUNT(*) AS count FROM orders
     WHERE created_at >= ? AND created_at < ? AND outlet_id = ? AND +status = 'paid'`,
    [...wibDayBounds(date), outletId],
  );
  const { revenue, count } = row ?? { revenue: 0, count: 0 };
  return { todayRevenue: revenue, todayTransactionCount: count, avgOrderValue: count ? revenue / count : 0 };
}
