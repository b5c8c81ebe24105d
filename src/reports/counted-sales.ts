import type { SqlValue } from '@/db/database';
import { ORDER_SHIFT_OWNER_SQL } from '@/db/order-shift-owner';
import type { Period } from '@/lib/report-period';
import { readInPieces } from './read-in-pieces';

/** Whose sales a report tells of. */
export interface ReportQuery extends Period {
  outletId: string;
}

/** The business day of a stored time. */
export const wibDaySql = (column: string) => `date(${column}, '+7 hours')`;

/** What every report means by a sale, as a condition on `orders`. A refund leaves the order among them. */
const COUNTED_SALE_SQL = `orders.outlet_id = ?1 AND +orders.status = 'paid'
  AND orders.created_at >= ?2 AND orders.created_at < ?3`;

/**
 * Asks about the sales of a period, piece by piece: the same group may come back several times. The question is
 * given the condition for `orders`, which it may use more than once, and may ask for values of its own from ?5 on.
 */
export function readSales<Row>(
  { outletId, kasirId = null, ...period }: ReportQuery & { kasirId?: string | null },
  question: (countedSale: string) => string,
  ...values: SqlValue[]
): Promise<Row[]> {
  // Whose drawer it was takes a look into other tables for each order.
  const sale = kasirId ? `${COUNTED_SALE_SQL} AND ${ORDER_SHIFT_OWNER_SQL} = ?4` : COUNTED_SALE_SQL;
  const sql = question(`(${sale})`);
  const own = values.length > 0 || kasirId ? [kasirId, ...values] : [];
  return readInPieces(period, (read, from, before) => read<Row>(sql, [outletId, from, before, ...own]));
}
