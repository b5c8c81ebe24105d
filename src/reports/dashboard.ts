/*
 * Reads the dashboard's figures: revenue by business day, the dishes ordered most and the latest
 * paid orders. The first two hand readSales a builder of SQL, which puts the given condition for
 * counted sales into its WHERE, and then let addUp join rows with the same key. Recent orders take
 * a plain query instead, without a period.
 */
import { query } from '@/db/background';
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import type { Tables } from '@/db/rows';
import { reportDateRange, wibDayPeriod } from '@/lib/report-period';
import { todayWib } from '@/lib/time';
import type { TopItem } from './central-answers';
import { readSales, wibDaySql } from './counted-sales';
import { lineSalesCte } from './line-sales';
import { addUp } from './read-in-pieces';

const SHOWN = 5;

/** The last seven business days; those without a sale are left out. */
export async function loadWeeklyRevenue(outletId: string): Promise<{ date: string; revenue: number }[]> {
  const rows = await readSales<{ date: string; revenue: number }>(
    { outletId, ...reportDateRange('7d') },
    (sale) => `SELECT ${wibDaySql('created_at')} AS date, ${REVENUE_SUM_SQL} AS revenue
      FROM orders WHERE ${sale} GROUP BY 1 ORDER BY 1`,
  );
  return addUp(rows, 'date');
}

/** What guests order most on a business day, by number. The same dish in another unit stands by itself. */
export async function loadTopItems(outletId: string, date = todayWib(), limit = SHOWN): Promise<TopItem[]> {
  // A line without a menu item is grouped by its own name, so it still gets a place. Where the
  // menu knows the dish, its name there wins over the one on the line.
  const rows = await readSales<TopItem & { produk: string }>(
    { outletId, ...wibDayPeriod(date) },
    (sale) => `${lineSalesCte(sale)}
      SELECT COALESCE(menu_item_id, baris.name) AS produk, menu_item_id, COALESCE(menu.name, MAX(baris.name)) AS name,
        SUM(quantity) AS qty, satuan, SUM(bagian) AS revenue
      FROM baris LEFT JOIN menu_items AS menu ON menu.id = baris.menu_item_id GROUP BY produk, satuan`,
  );
  // Ranking waits for the joined sums: 3 in one row and 4 in another make 7, which beats a dish
  // with 6. A LIMIT in the SQL could drop both halves. The grouping key goes last, as TopItem has
  // no place for it.
  return addUp(rows, 'produk', 'satuan')
    .toSorted((a, b) => b.qty - a.qty)
    .slice(0, limit)
    .map(({ produk: _key, ...item }) => item);
}

export type RecentOrder = Pick<
  Tables['orders'],
  'id' | 'local_order_number' | 'total' | 'payment_method' | 'created_at'
>;

/** Of any day. */
export function loadRecentPaidOrders(outletId: string, limit = SHOWN): Promise<RecentOrder[]> {
  // The unary plus keeps SQLite from using an index on status here, so it may pick one that suits
  // the outlet and the order by time; the rows are the same.
  return query(
    `SELECT id, local_order_number, total, payment_method, created_at FROM orders
     WHERE outlet_id = ? AND +status = 'paid' ORDER BY created_at DESC LIMIT ?`,
    [outletId, limit],
  );
}
