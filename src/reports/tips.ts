/*
 * Sums tips and served sales per waiter in each piece of the period, joins the pieces and ranks
 * the waiters. The totals are taken from the rows returned, so the two agree.
 */
import { readByTime, SOLD_HERE_SQL, type ReportQuery } from './counted-sales';
import { addUp, sumOf } from './read-in-pieces';

export interface TipsReport {
  rows: {
    waiter_id: string | null;
    waiter_name: string | null;
    order_count: number;
    tips_cash: number;
    tips_non_cash: number;
    tips_total: number;
    sales_served: number;
  }[];
  total_tips: number;
  total_cash_tips: number;
}

/** What each waiter was given. Only who gets all of their money back takes the tip along. */
export async function localTipsReport(query: ReportQuery): Promise<TipsReport> {
  // An order with a refund of jenis 'penuh' drops out of the count and the sales too; any other
  // refund leaves its tip and total whole.
  const pieces = await readByTime<TipsReport['rows'][number]>(
    query,
    (
      inPeriod,
    ) => `SELECT waiter_id, COALESCE(u.name, '(tanpa pelayan)') AS waiter_name, COUNT(*) AS order_count,
        COALESCE(SUM(CASE WHEN payment_method = 'cash' THEN tip_amount END), 0) AS tips_cash,
        COALESCE(SUM(CASE WHEN payment_method <> 'cash' THEN tip_amount END), 0) AS tips_non_cash,
        COALESCE(SUM(tip_amount), 0) AS tips_total, COALESCE(SUM(total), 0) AS sales_served
      FROM orders LEFT JOIN users AS u ON u.id = orders.waiter_id
      WHERE ${SOLD_HERE_SQL} AND ${inPeriod('orders.created_at')}
        AND NOT EXISTS (SELECT 1 FROM refunds WHERE order_id = orders.id AND jenis = 'penuh')
      GROUP BY waiter_id`,
  );
  // Ranked after joining, since a waiter can occur in several pieces. Orders without a waiter are
  // shown only if they brought tips.
  const rows = addUp(pieces, 'waiter_id')
    .filter((row) => row.waiter_id || row.tips_total > 0)
    .toSorted((a, b) => b.tips_total - a.tips_total || b.sales_served - a.sales_served);
  return {
    rows,
    total_tips: sumOf(rows, (row) => row.tips_total),
    total_cash_tips: sumOf(rows, (row) => row.tips_cash),
  };
}
