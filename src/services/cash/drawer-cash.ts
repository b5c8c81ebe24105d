import type { Obstacle } from '@/db/checked-change';
import { query, type Query, type SqlValue } from '@/db/database';
import { paymentRowsCte } from '@/db/pembayaran-nota';

/** The orders of a shift; bound twice with its id. */
export const SHIFT_ORDERS_SQL = '(shift_id = ? OR (shift_id IS NULL AND shift_id_asal = ?))';
/** The plus keeps SQLite from reading all orders ever paid instead of the shift's. */
export const SHIFT_PAID_SQL = `${SHIFT_ORDERS_SQL} AND +status = 'paid'`;

/** What a shift's drawer should hold now. A deposit entered it when it was received, not with its receipt. */
const EXPECTED_CASH_SQL = `(
    COALESCE((SELECT opening_cash FROM shifts WHERE id = ?), 0)
    + COALESCE((${paymentRowsCte(SHIFT_PAID_SQL)} SELECT SUM(nilai - dp) FROM bn_bayar WHERE metode = 'cash'), 0)
    + COALESCE((SELECT SUM(tip_amount) FROM orders WHERE ${SHIFT_PAID_SQL} AND payment_method = 'cash'), 0)
    + COALESCE((SELECT SUM(CASE type WHEN 'cash_in' THEN amount WHEN 'cash_out' THEN -amount END)
      FROM cash_mutations WHERE shift_id = ?), 0))`;
const expectedCashValues = (shiftId: string): SqlValue[] => Array<string>(6).fill(shiftId);

export async function readExpectedCash(shiftId: string | null, read: Query = query): Promise<number> {
  if (!shiftId) return 0;
  const [row] = await read<{ cash: number }>(
    `SELECT ${EXPECTED_CASH_SQL} AS cash`,
    expectedCashValues(shiftId),
  );
  return row?.cash ?? 0;
}

/** Nothing leaves a drawer that shouldn't be in it. The way is what can be done about it. */
export function assertWithinDrawerCash(expected: number, amount: number, label: string, way = ''): void {
  if (amount <= expected) return;
  throw new Error(`${label} melebihi uang yang seharusnya ada di laci. ${way}`.trim());
}

/** For money that a guest has to get: whoever doesn't hold the drawer can't put anything into it. */
export function wayToMoreCash(isOwnDrawer: boolean): string {
  return isOwnDrawer
    ? 'Tambah dulu uang laci lewat Mutasi Kas (Cash In).'
    : 'Minta pemegang laci menambah uangnya dulu dengan Cash In.';
}

/** Money has come or gone since the drawer was reckoned. */
export function drawerChanged(shiftId: string, expected: number): Obstacle {
  return {
    condition: `ABS(${EXPECTED_CASH_SQL} - ?) > 0.01`,
    values: [...expectedCashValues(shiftId), expected],
  };
}

/** The same while it is written: two may take the last of it at once. */
export function drawerTooEmpty(shiftId: string, amount: number): Obstacle {
  return { condition: `${EXPECTED_CASH_SQL} < ?`, values: [...expectedCashValues(shiftId), amount] };
}

/** A sync may have closed the shift after it was checked; money moves only while it is open. */
export function shiftClosed(shiftId: string): Obstacle {
  return { condition: "(SELECT status FROM shifts WHERE id = ?) IS NOT 'open'", values: [shiftId] };
}
