import type { SqlValue } from '@/db/database';
import { ORDER_SHIFT_OWNER_SQL } from '@/db/order-shift-owner';
import { toRangeEndIso, toRangeStartIso, type Period } from '@/lib/report-period';
import { readInPieces } from './read-in-pieces';

/** Whose sales a report tells of. */
export interface ReportQuery extends Period {
  outletId: string;
}

/** The business day of a stored time. */
export const wibDaySql = (column: string) => `date(${column}, '+7 hours')`;

/** What every report means by a sale, as a condition on `orders`. A refund leaves the order among them. */
export const SOLD_HERE_SQL = "orders.outlet_id = ?1 AND +orders.status = 'paid'";
const COUNTED_SALE_SQL = `${SOLD_HERE_SQL}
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

const DAY_MS = 24 * 3_600_000;

/**
 * Asks about what happened in a period, piece by piece, where the server may have written the times in another zone or
 * form: they count as times. Their texts lie within a day of ours. The question is given the condition for such a
 * column; the outlet is ?1, and values of its own begin with ?6.
 */
export function readByTime<Row>(
  { outletId, from, to }: ReportQuery,
  question: (inPeriod: (column: string) => string) => string,
  ...own: SqlValue[]
): Promise<Row[]> {
  const [start, end] = [toRangeStartIso(from), toRangeEndIso(to)];
  const beside = (time: string, days: number) => new Date(Date.parse(time) + days * DAY_MS).toISOString();
  const sql = question(
    (column) => `(${column} >= ?2 AND ${column} < ?3
      AND julianday(${column}) BETWEEN julianday(?4) AND julianday(?5))`,
  );
  return readInPieces({ from: beside(start, -1), to: beside(end, 1) }, (read, first, before) =>
    read<Row>(sql, [outletId, first, before, start, end, ...own]),
  );
}
