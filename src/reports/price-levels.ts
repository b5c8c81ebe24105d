/*
 * Works out sales, cost of goods and gross profit for each pair of price level and order type.
 * Sales and refunds are read side by side, the refunds as rows with negative amounts, and both are
 * folded into one row per pair. Profit and margin come last, from the folded sums, since margins
 * of single pieces can't be added.
 */
import { refundExTaxSql, revenueExTaxSumSql, REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import type { OrderType } from '@/lib/order/order-values';
import { readSales, type ReportQuery } from './counted-sales';
import { profitOf } from './profit';
import { addUp, readInPieces } from './read-in-pieces';
import { ORDER_COGS_SQL, PAID_ORDER_REFUNDS_SQL, REFUND_COGS_SQL } from './refunds';

export interface PriceLevelRow {
  /** None for the normal price. */
  price_level_id: string | null;
  price_level_name: string;
  order_type: OrderType;
  transaction_count: number;
  gross_revenue: number;
  net_revenue: number;
  /** Without tax and delivery fee, less what was given back. */
  net_sales_ex_tax: number;
  hpp: number;
  gross_profit: number;
  margin_pct: number | null;
}

const GROUP_SQL = 'orders.price_level_id, orders.order_type';
const NAME_SQL = `COALESCE((SELECT name FROM price_levels WHERE id = orders.price_level_id), 'Harga Normal')
  AS price_level_name`;

/** What each price list brings, by the way in which guests order. */
export async function localPriceLevelReport(query: ReportQuery): Promise<PriceLevelRow[]> {
  const { outletId, ...period } = query;
  const [sold, returned] = await Promise.all([
    readSales<PriceLevelRow>(
      query,
      (sale) => `SELECT ${GROUP_SQL}, ${NAME_SQL}, COUNT(*) AS transaction_count,
          COALESCE(SUM(subtotal), 0) AS gross_revenue, ${REVENUE_SUM_SQL} AS net_revenue,
          ${revenueExTaxSumSql('orders')} AS net_sales_ex_tax, SUM(${ORDER_COGS_SQL}) AS hpp
        FROM orders WHERE ${sale} GROUP BY ${GROUP_SQL}`,
    ),
    readInPieces<PriceLevelRow>(period, (read, from, before) =>
      read(
        `SELECT ${GROUP_SQL}, ${NAME_SQL}, 0 AS transaction_count, 0 AS gross_revenue, 0 AS net_revenue,
           -SUM(${refundExTaxSql()}) AS net_sales_ex_tax, -SUM(${REFUND_COGS_SQL}) AS hpp
         FROM ${PAID_ORDER_REFUNDS_SQL} GROUP BY ${GROUP_SQL}`,
        [outletId, from, before],
      ),
    ),
  ]);
  // A pair that only had refunds in the period keeps its row, with no transactions and negative
  // sales. Sales of 100000 at a cost of 40000 and a refund of -20000 and -8000 become 80000 and
  // 32000: a profit of 48000 and a margin of 60.
  return addUp([...sold, ...returned], 'price_level_id', 'order_type')
    .toSorted((a, b) => b.net_revenue - a.net_revenue)
    .map((row) => {
      // The row already holds this figure as net_sales_ex_tax, so the second name for it is
      // dropped.
      const { revenue: _revenue, ...profit } = profitOf(row.net_sales_ex_tax, row.hpp);
      return { ...row, ...profit };
    });
}
