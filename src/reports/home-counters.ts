/*
 * Counts open bills and taken tables in one query that isn't tied to the date, and adds that day's
 * sales on request; without them revenue and bills read 0.
 */
import { getFirst } from '@/db/database';
import { IS_BILL_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import { loadTodayStats } from './today';

export interface HomeCounters {
  omzetHariIni: number;
  notaHariIni: number;
  notaTerbuka: number;
  mejaTerisi: number;
}

/** The live numbers on the home screen's tiles. */
export async function loadHomeCounters(
  outletId: string,
  date: string,
  withSales: boolean,
): Promise<HomeCounters> {
  // The CASE is null for orders that aren't dine-in, and COUNT skips nulls. Two open bills at one
  // table make one table.
  const open = await getFirst<{ orders: number; tables: number }>(
    `SELECT COUNT(*) AS orders, COUNT(DISTINCT CASE WHEN order_type = 'dine_in' THEN table_id END) AS tables
     FROM orders AS o WHERE outlet_id = ? AND ${UNPAID_STATUS_SQL} AND ${IS_BILL_SQL}`,
    [outletId],
  );
  const sales = withSales ? await loadTodayStats(outletId, date) : null;
  return {
    omzetHariIni: sales?.todayRevenue ?? 0,
    notaHariIni: sales?.todayTransactionCount ?? 0,
    notaTerbuka: open?.orders ?? 0,
    mejaTerisi: open?.tables ?? 0,
  };
}
