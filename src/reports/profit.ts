import { getFirst } from '@/db/background';
import { revenueExTaxSumSql } from '@/db/pembayaran-nota';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import {
  arrangeProducts,
  readReturnedProducts,
  readSoldProducts,
  type ProductFigures,
  type ProductSales,
} from './products';
import { addUp, sumOf } from './read-in-pieces';
import { refundTotalsByDate } from './refunds';

export interface ProfitFigures {
  /** Without tax and delivery fee, less what was given back that day. */
  revenue: number;
  hpp: number;
  gross_profit: number;
  /** None without revenue. */
  margin_pct: number | null;
}

export type TopItemRow = ProductFigures & ProfitFigures;

export interface ProfitReport {
  daily_profit: ({ date: string } & ProfitFigures)[];
  total_revenue: number;
  total_hpp: number;
  retur_pendapatan: number;
  retur_hpp: number;
  total_gross_profit: number;
  avg_margin_pct: number | null;
  top_items: TopItemRow[];
  /**
   * How many of the sold dishes have a recipe, but no cost: all of their income looks like profit. Only where the
   * tablet reckons itself, as the server takes costs from recipes.
   */
  resep_tanpa_hpp?: number;
}

const TOP_ITEMS = 20;

/** Gross profit by day and by product, of which there are 20 unless all are asked for. */
export async function localProfitReport({
  semuaProduk = false,
  ...query
}: ReportQuery & { semuaProduk?: boolean }): Promise<ProfitReport> {
  const [earned, products, returned, refunds] = await Promise.all([
    readSales<{ date: string; revenue: number }>(
      query,
      (sale) => `SELECT ${wibDaySql('created_at')} AS date, ${revenueExTaxSumSql('orders')} AS revenue
        FROM orders WHERE ${sale} GROUP BY 1`,
    ),
    readSoldProducts(query),
    readReturnedProducts(query),
    refundTotalsByDate(query),
  ]);
  const [items, costless] = await Promise.all([
    arrangeProducts([...products, ...returned]),
    countCostlessRecipes(products),
  ]);
  // A look at every line is most of the work: it tells what the goods of a day have cost, too.
  const days = addUp(
    [
      ...earned.map((day) => ({ ...day, hpp: 0 })),
      ...products.map(({ date, hpp }) => ({ date, revenue: 0, hpp })),
      ...refunds.map(({ date, pendapatan, hpp }) => ({ date, revenue: -pendapatan, hpp: -hpp })),
    ],
    'date',
  ).toSorted((a, b) => (a.date < b.date ? -1 : 1));
  const total = profitOf(
    sumOf(days, (day) => day.revenue),
    sumOf(days, (day) => day.hpp),
  );
  return {
    daily_profit: days.map(({ date, revenue, hpp }) => ({ date, ...profitOf(revenue, hpp) })),
    total_revenue: total.revenue,
    total_hpp: total.hpp,
    retur_pendapatan: sumOf(refunds, (day) => day.pendapatan),
    retur_hpp: sumOf(refunds, (day) => day.hpp),
    total_gross_profit: total.gross_profit,
    avg_margin_pct: total.margin_pct,
    top_items: (semuaProduk ? items : items.slice(0, TOP_ITEMS)).map(({ revenue, hpp, ...item }) => ({
      ...item,
      ...profitOf(revenue, hpp),
    })),
    ...(costless > 0 && { resep_tanpa_hpp: costless }),
  };
}

export function profitOf(revenue: number, hpp: number): ProfitFigures {
  const profit = revenue - hpp;
  return { revenue, hpp, gross_profit: profit, margin_pct: marginPercent(revenue, profit) };
}

/** With two decimals. */
export function marginPercent(revenue: number, profit: number): number | null {
  return revenue > 0 ? Math.round((profit * 10_000) / revenue) / 100 : null;
}

/** A bundle has the recipes of its dishes. */
async function countCostlessRecipes(sold: readonly ProductSales[]): Promise<number> {
  const costless = new Set(sold.filter(({ hpp }) => hpp === 0).map((row) => row.menu_item_id));
  const row = await getFirst<{ n: number }>(
    `SELECT COUNT(*) AS n FROM json_each(?) AS menu WHERE EXISTS (
       SELECT 1 FROM item_recipes AS r WHERE r.dicabut = 0 AND r.item_id IN (
         SELECT menu.value UNION ALL SELECT child_item_id FROM menu_item_components
         WHERE parent_item_id = menu.value))`,
    [JSON.stringify([...costless])],
  );
  return row?.n ?? 0;
}
