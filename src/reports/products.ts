/*
 * Reads what was sold and what came back per product, and arranges both into one list for display.
 * Sold rows carry positive figures and returned rows negative ones, so a caller can put them in
 * one array and let arrangeProducts net them. Both reads value a line with the same SQL, whose
 * numbered parameters are filled from the outlet's terms. Names of price levels, brands and
 * categories are looked up only at the end, by id.
 */
import { query as read } from '@/db/background';
import type { SqlValue } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import { lineSalesCte } from './line-sales';
import { readOutletTerms } from './outlet-terms';
import { readInPieces, sumOf } from './read-in-pieces';
import { PAID_ORDER_REFUNDS_SQL } from './refunds';

export interface ProductFigures {
  /** With its price level in brackets. */
  name: string;
  qty: number;
  satuan: string;
  kategori: string;
  merek: string;
  revenue: number;
  hpp: number;
}

/**
 * One product within a day or a piece of the period, so the same product can come several times.
 * The cost is for the whole quantity, not for one unit.
 */
export interface ProductSales {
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
/**
 * What the lines need from their order: the price level to group by, and the three snapshots from
 * which LINE_REVENUE_SQL takes tax and service out of the price.
 */
const OF_ORDER = {
  price_level_id: 'orders.price_level_id',
  price_mode_snapshot: 'orders.price_mode_snapshot',
  service_charge_rate_snapshot: 'orders.service_charge_rate_snapshot',
  tax_rate_snapshot: 'orders.tax_rate_snapshot',
};
/**
 * Finer than the finished list, which leaves the dish out of its key: the dish's id is still
 * needed there to find brand and category.
 */
const PRODUCT_SQL = 'name, price_level_id, satuan, menu_item_id';

/** What was sold of each product, day by day. */
export async function readSoldProducts(query: ReportQuery): Promise<(ProductSales & { date: string })[]> {
  return readSales(
    query,
    (sale) => `${lineSalesCte(sale, { ...OF_ORDER, date: wibDaySql('orders.created_at') })}
      SELECT date, ${PRODUCT_SQL}, SUM(quantity) AS qty, SUM(${LINE_REVENUE_SQL}) AS revenue,
        SUM(quantity * COALESCE(hpp_snapshot, 0)) AS hpp
      FROM baris GROUP BY date, ${PRODUCT_SQL}`,
    ...(await termsOf(query)),
  );
}

/** What came back in the period, whenever it was sold, as less than nothing. */
export async function readReturnedProducts(query: ReportQuery): Promise<ProductSales[]> {
  const { outletId, ...period } = query;
  const terms = await termsOf(query);
  // A partial refund ('sebagian') takes back the quantity of its refund item, and lines that it
  // doesn't name drop out; any other kind takes back the whole line. One of 3 pieces worth 30000
  // together gives -1 and -10000. Lines without quantity are left out, as the share divides by it.
  // The join repeats outlet and period because an order found through one refund may have another
  // outside them. The null only fills ?4, so that the terms land on ?5 to ?7.
  return readInPieces(period, (ask, from, before) =>
    ask(
      `${lineSalesCte(`orders.id IN (SELECT r.order_id FROM ${PAID_ORDER_REFUNDS_SQL})`, OF_ORDER)}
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
  );
}

/** For orders that haven't kept their own. */
async function termsOf({ outletId }: ReportQuery): Promise<SqlValue[]> {
  // The order must match ?5, ?6 and ?7 in LINE_REVENUE_SQL. With prices that include everything, 5
  // percent service and 10 percent tax, a line of 115500 is worth 115500 / 1.05 / 1.10 = 100000.
  const { price_mode, service_charge_rate, tax_rate } = await readOutletTerms(outletId);
  return [price_mode, service_charge_rate, tax_rate];
}

/** One row for a name at a price level in a unit, whichever dishes stand behind it; the best first. */
export async function arrangeProducts(moved: readonly ProductSales[]): Promise<ProductFigures[]> {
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
  // Sales and returns of a product share a key and so cancel out here: 5 sold and -2 returned
  // leave 3. A product that only came back keeps a row with negative figures.
  const products = groupBy(moved, (row) => [row.name, row.price_level_id, row.satuan].join('\n'));
  return [...products.values()]
    .map((rows) => {
      const { name, price_level_id: levelId, satuan } = rows[0]!;
      // Without a price level, or with one that isn't found, the name stays without brackets.
      const level = levels.get(levelId ?? '')?.name;
      // The dishes behind one row may differ in brand or category. Taking the greatest text gives
      // the same answer in whatever order the rows arrive.
      const greatest = (field: 'kategori' | 'merek') =>
        rows
          .map((row) => details.get(row.menu_item_id ?? '')?.[field] ?? '')
          .reduce((a, b) => (a > b ? a : b));
      return {
        name: level ? `${name} [${level}]` : name,
        qty: sumOf(rows, (row) => row.qty),
        satuan: satuan ?? '',
        revenue: sumOf(rows, (row) => row.revenue),
        hpp: sumOf(rows, (row) => row.hpp),
        kategori: greatest('kategori'),
        merek: greatest('merek'),
      };
    })
    .toSorted((a, b) => b.revenue - a.revenue);
}

/**
 * The question has to end with the id column, as the IN list is appended to it. Ids that aren't
 * found are simply missing from the map.
 */
async function readByIds<Row extends { id: string }>(
  question: string,
  ids: readonly (string | null)[],
): Promise<Map<string, Row>> {
  // The list travels as one JSON parameter, so its length doesn't change the statement. A null
  // among the ids matches no row.
  const rows = await read<Row>(`${question} IN (SELECT value FROM json_each(?))`, [
    JSON.stringify([...new Set(ids)]),
  ]);
  return new Map(rows.map((row) => [row.id, row]));
}
