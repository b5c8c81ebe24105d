import { query as read } from '@/db/background';
import { revenueExTaxSumSql } from '@/db/pembayaran-nota';
import { groupBy } from '@/lib/group-by';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import { lineSalesCte } from './line-sales';
import { readOutletTerms } from './outlet-terms';
import { addUp, readInPieces, sumOf } from './read-in-pieces';
import { ORDER_COGS_SQL, PAID_ORDER_REFUNDS_SQL, refundTotalsByDate } from './refunds';

export interface ProfitFigures {
  /** Without tax and delivery fee, less what was given back that day. */
  revenue: number;
  hpp: number;
  gross_profit: number;
  /** None without revenue. */
  margin_pct: number | null;
}

export interface TopItemRow extends ProfitFigures {
  /** With its price level in brackets. */
  name: string;
  qty: number;
  satuan: string;
  kategori: string;
  merek: string;
}

export interface ProfitReport {
  daily_profit: ({ date: string } & ProfitFigures)[];
  total_revenue: number;
  total_hpp: number;
  retur_pendapatan: number;
  retur_hpp: number;
  total_gross_profit: number;
  avg_margin_pct: number | null;
  top_items: TopItemRow[];
}

const TOP_ITEMS = 20;

/** Gross profit by day and by product, of which there are 20 unless all are asked for. */
export async function localProfitReport({
  semuaProduk = false,
  ...query
}: ReportQuery & { semuaProduk?: boolean }): Promise<ProfitReport> {
  const [sold, refunds, items] = await Promise.all([
    readSales<{ date: string; revenue: number; hpp: number }>(
      query,
      (sale) => `SELECT ${wibDaySql('created_at')} AS date, ${revenueExTaxSumSql('orders')} AS revenue,
          SUM(${ORDER_COGS_SQL}) AS hpp
        FROM orders WHERE ${sale} GROUP BY 1`,
    ),
    refundTotalsByDate(query),
    readProductSales(query),
  ]);
  const returned = refunds.map(({ date, pendapatan, hpp }) => ({ date, revenue: -pendapatan, hpp: -hpp }));
  const days = addUp([...sold, ...returned], 'date').toSorted((a, b) => (a.date < b.date ? -1 : 1));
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
    top_items: semuaProduk ? items : items.slice(0, TOP_ITEMS),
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

interface ProductSales {
  name: string;
  price_level_id: string | null;
  satuan: string | null;
  menu_item_id: string | null;
  qty: number;
  revenue: number;
  hpp: number;
}

/** What a line is worth without the tax and service inside its price. */
const LINE_REVENUE_SQL = `CASE WHEN COALESCE(price_mode_snapshot, ?5) = 'include' THEN ROUND(bagian
    / (1 + CASE WHEN is_service_charged = 0 THEN 0 ELSE COALESCE(service_charge_rate_snapshot, ?6) / 100.0 END)
    / (1 + CASE WHEN is_taxable = 0 THEN 0 ELSE COALESCE(tax_rate_snapshot, ?7) / 100.0 END))
  ELSE bagian END`;
const ORDER_COLUMNS = [
  'price_level_id',
  'price_mode_snapshot',
  'service_charge_rate_snapshot',
  'tax_rate_snapshot',
] as const;
const PRODUCT_SQL = 'name, price_level_id, satuan, menu_item_id';

/** What was sold of each product, less what came back in the period, the best first. */
async function readProductSales(query: ReportQuery): Promise<TopItemRow[]> {
  const { price_mode, service_charge_rate, tax_rate } = await readOutletTerms(query.outletId);
  const terms = [price_mode, service_charge_rate, tax_rate];
  const { outletId, ...period } = query;
  const [sold, returned] = await Promise.all([
    readSales<ProductSales>(
      query,
      (sale) => `${lineSalesCte(sale, ...ORDER_COLUMNS)}
        SELECT ${PRODUCT_SQL}, SUM(quantity) AS qty, SUM(${LINE_REVENUE_SQL}) AS revenue,
          SUM(quantity * COALESCE(hpp_snapshot, 0)) AS hpp
        FROM baris GROUP BY ${PRODUCT_SQL}`,
      ...terms,
    ),
    readInPieces<ProductSales>(period, (ask, from, before) =>
      ask(
        `${lineSalesCte(`orders.id IN (SELECT r.order_id FROM ${PAID_ORDER_REFUNDS_SQL})`, ...ORDER_COLUMNS)}
         SELECT ${PRODUCT_SQL}, -SUM(kembali) AS qty,
           -SUM(CASE WHEN jenis = 'sebagian' THEN ROUND(nilai * kembali / quantity) ELSE nilai END) AS revenue,
           -SUM(kembali * COALESCE(hpp_snapshot, 0)) AS hpp
         FROM (SELECT baris.*, ${LINE_REVENUE_SQL} AS nilai, r.jenis,
             CASE WHEN r.jenis = 'sebagian' THEN ri.quantity ELSE baris.quantity END AS kembali
           FROM baris JOIN refunds AS r ON r.order_id = baris.order_id
             AND r.outlet_id = ?1 AND r.refund_at >= ?2 AND r.refund_at < ?3
           LEFT JOIN refund_items AS ri ON ri.refund_id = r.id AND ri.order_item_id = baris.id
           WHERE (r.jenis <> 'sebagian' OR ri.id IS NOT NULL) AND baris.quantity <> 0)
         GROUP BY ${PRODUCT_SQL}`,
        [outletId, from, before, null, ...terms],
      ),
    ),
  ]);
  return arrangeProducts([...sold, ...returned]);
}

/** One row for a name at a price level in a unit, whichever dishes stand behind it. */
async function arrangeProducts(moved: readonly ProductSales[]): Promise<TopItemRow[]> {
  const [levels, details] = await Promise.all([
    readByIds<{ id: string; name: string }>(
      'SELECT id, name FROM price_levels WHERE id',
      moved.map((row) => row.price_level_id),
    ),
    readByIds<{ id: string; merek: string | null; kategori: string | null }>(
      `SELECT m.id, m.merek, k.name AS kategori
       FROM menu_items AS m LEFT JOIN menu_categories AS k ON k.id = m.category_id WHERE m.id`,
      moved.map((row) => row.menu_item_id),
    ),
  ]);
  const products = groupBy(moved, (row) => [row.name, row.price_level_id, row.satuan].join('\n'));
  return [...products.values()]
    .map((rows) => {
      const { name, price_level_id: levelId, satuan } = rows[0]!;
      const level = levels.get(levelId ?? '')?.name;
      const greatest = (field: 'kategori' | 'merek') =>
        rows
          .map((row) => details.get(row.menu_item_id ?? '')?.[field] ?? '')
          .reduce((a, b) => (a > b ? a : b));
      return {
        name: level ? `${name} [${level}]` : name,
        qty: sumOf(rows, (row) => row.qty),
        satuan: satuan ?? '',
        ...profitOf(
          sumOf(rows, (row) => row.revenue),
          sumOf(rows, (row) => row.hpp),
        ),
        kategori: greatest('kategori'),
        merek: greatest('merek'),
      };
    })
    .toSorted((a, b) => b.revenue - a.revenue);
}

async function readByIds<Row extends { id: string }>(
  question: string,
  ids: readonly (string | null)[],
): Promise<Map<string, Row>> {
  const rows = await read<Row>(`${question} IN (SELECT value FROM json_each(?))`, [
    JSON.stringify([...new Set(ids)]),
  ]);
  return new Map(rows.map((row) => [row.id, row]));
}
