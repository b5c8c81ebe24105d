import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import type { OrderType } from '@/lib/order/order-values';
import { readSales, type ReportQuery } from './counted-sales';
import { addUp } from './read-in-pieces';

export interface ChannelReport {
  channels: { order_type: OrderType; cnt: number; revenue: number }[];
  /** Hours of the business's clock, without those in which nothing was sold. */
  hourly: { hour: number; cnt: number; revenue: number }[];
}

/** How guests order, and when. */
export async function localChannelReport(query: ReportQuery): Promise<ChannelReport> {
  const rows = await readSales<{ order_type: OrderType; hour: number; cnt: number; revenue: number }>(
    query,
    (sale) => `SELECT order_type, CAST(strftime('%H', created_at, '+7 hours') AS INTEGER) AS hour,
        COUNT(*) AS cnt, ${REVENUE_SUM_SQL} AS revenue
      FROM orders WHERE ${sale} GROUP BY 1, 2`,
  );
  return {
    channels: addUp(
      rows.map(({ hour: _hour, ...row }) => row),
      'order_type',
    ).toSorted((a, b) => b.revenue - a.revenue),
    hourly: addUp(
      rows.map(({ order_type: _type, ...row }) => row),
      'hour',
    ).toSorted((a, b) => a.hour - b.hour),
  };
}
