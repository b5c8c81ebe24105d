import { revenueExTaxSumSql } from '@/db/pembayaran-nota';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import { addUp, sumOf } from './read-in-pieces';
import { COGS_SNAPSHOT_SQL, ORDER_COGS_SQL, refundTotalsByDate } from './refunds';

export interface CogsHistory {
  rows: {
    date: string;
    revenue: number;
    cogs: number;
    gross_profit: number;
    margin_pct: number;
    transaction_count: number;
    /** Something sold that day had a cost. */
    uses_snapshot: boolean;
  }[];
  totalRevenue: number;
  totalCogs: number;
  totalGrossProfit: number;
  avgMarginPct: number;
  hasSnapshotData: boolean;
  /** Sold without a cost, so that all of it looks like profit. */
  omzetTanpaHpp: number;
  barisTanpaHpp: number;
  menuTanpaHpp: { nama: string; omzet: number }[];
}

/** What the sold goods have cost, day by day, and which of them had no cost. */
export async function localCogsHistory(query: ReportQuery): Promise<CogsHistory> {
  const [sold, refunds, costless] = await Promise.all([
    readSales<{ date: string; revenue: number; cogs: number; transaction_count: number; stamped: number }>(
      query,
      (sale) => `SELECT ${wibDaySql('created_at')} AS date, ${revenueExTaxSumSql('orders')} AS revenue,
          SUM(${ORDER_COGS_SQL}) AS cogs, COUNT(*) AS transaction_count,
          SUM(EXISTS (SELECT 1 FROM order_items AS oi WHERE oi.order_id = orders.id AND oi.cancelled = 0
            AND oi.hpp_snapshot IS NOT NULL)) AS stamped
        FROM orders WHERE ${sale} GROUP BY 1`,
    ),
    refundTotalsByDate(query),
    readCostlessLines(query),
  ]);
  const soldOn = new Set(sold.map(({ date }) => date));
  const returned = refunds.map(({ date, pendapatan, hpp }) => ({
    date,
    revenue: -pendapatan,
    cogs: -hpp,
    transaction_count: 0,
    // A day that only took goods back lacks no cost.
    stamped: soldOn.has(date) ? 0 : 1,
  }));
  const rows = addUp([...sold, ...returned], 'date')
    .toSorted((a, b) => (a.date < b.date ? -1 : 1))
    .map(({ stamped, ...day }) => ({ ...day, ...grossOf(day), uses_snapshot: stamped > 0 }));
  const total = { revenue: sumOf(rows, (row) => row.revenue), cogs: sumOf(rows, (row) => row.cogs) };
  const { gross_profit: profit, margin_pct: margin } = grossOf(total);
  return {
    rows,
    totalRevenue: total.revenue,
    totalCogs: total.cogs,
    totalGrossProfit: profit,
    avgMarginPct: margin,
    hasSnapshotData: rows.some((row) => row.uses_snapshot),
    omzetTanpaHpp: sumOf(costless, (row) => row.omzet),
    barisTanpaHpp: sumOf(costless, (row) => row.baris),
    menuTanpaHpp: costless.map(({ nama, omzet }) => ({ nama, omzet })),
  };
}

function grossOf({ revenue, cogs }: { revenue: number; cogs: number }) {
  const profit = revenue - cogs;
  return { gross_profit: profit, margin_pct: revenue > 0 ? Math.round((profit * 1000) / revenue) / 10 : 0 };
}

async function readCostlessLines(query: ReportQuery) {
  const rows = await readSales<{ nama: string; omzet: number; baris: number }>(
    query,
    // In whole numbers: a price and a quantity with three decimals, rounded half up.
    (sale) => `SELECT COALESCE(menu.name, oi.name) AS nama, COUNT(*) AS baris,
        SUM((CAST(oi.unit_price AS INTEGER) * CAST(ROUND(oi.quantity * 1000) AS INTEGER) + 500) / 1000) AS omzet
      FROM orders CROSS JOIN order_items AS oi ON oi.order_id = orders.id
        AND oi.cancelled = 0 AND ${COGS_SNAPSHOT_SQL} = 0
      LEFT JOIN menu_items AS menu ON menu.id = oi.menu_item_id
      WHERE ${sale} GROUP BY 1`,
  );
  return addUp(rows, 'nama').toSorted((a, b) => b.omzet - a.omzet);
}
