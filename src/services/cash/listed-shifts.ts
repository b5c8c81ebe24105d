import { query, type Query } from '@/db/database';
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';

export interface ListedShift {
  shift_id: string;
  outlet_id: string;
  user_id: string;
  user_name: string | null;
  name: string | null;
  opened_at: string;
  closed_at: string | null;
  opening_cash: number;
  sales_total: number;
  transaction_count: number;
  closing_cash_expected: number | null;
  closing_cash_actual: number | null;
  cash_difference: number | null;
  status: string;
}

/** The shifts opened between two moments, newest first. */
export function listShifts(
  {
    outletId,
    fromIso,
    toIso,
    userId = null,
  }: {
    outletId: string;
    fromIso: string;
    toIso: string;
    userId?: string | null;
  },
  read: Query = query,
): Promise<ListedShift[]> {
  const salesOf = (what: string) =>
    ['shift_id = s.id', 'shift_id IS NULL AND shift_id_asal = s.id']
      .map((isItsOwn) => `(SELECT ${what} FROM orders WHERE ${isItsOwn} AND +orders.status = 'paid')`)
      .join(' + ');
  return read(
    `SELECT s.id AS shift_id, s.outlet_id, s.user_id, u.name AS user_name, s.name, s.opened_at, s.closed_at,
       s.opening_cash, s.closing_cash_expected, s.closing_cash_actual, s.cash_difference, s.status,
       ${salesOf(REVENUE_SUM_SQL)} AS sales_total, ${salesOf('COUNT(*)')} AS transaction_count
     FROM shifts AS s LEFT JOIN users AS u ON u.id = s.user_id
     WHERE s.outlet_id = ? AND s.opened_at >= ? AND s.opened_at <= ? AND (? IS NULL OR s.user_id = ?)
     ORDER BY s.opened_at DESC`,
    [outletId, fromIso, toIso, userId, userId],
  );
}
