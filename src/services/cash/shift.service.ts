import { getFirst, query, type Query } from '@/db/database';
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import type { Tables } from '@/db/rows';

export type ShiftRow = Tables['shifts'];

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

export async function getOpenShiftOfUser(
  userId: string,
  outletId: string,
  read: Query = query,
): Promise<ShiftRow | null> {
  const [shift] = await read<ShiftRow>(
    `SELECT * FROM shifts WHERE user_id = ? AND outlet_id = ? AND status = 'open'
     ORDER BY opened_at DESC LIMIT 1`,
    [userId, outletId],
  );
  return shift ?? null;
}

export function getShiftById(shiftId: string): Promise<ShiftRow | null> {
  return getFirst('SELECT * FROM shifts WHERE id = ?', [shiftId]);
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

/** The names on a shift's recap. The closer is named only when it wasn't the drawer's owner. */
export async function shiftRecapPeople(
  shiftId: string,
): Promise<Record<'kasir' | 'outlet' | 'penutup' | 'penyetuju', string | null>> {
  const people = await getFirst<Record<'kasir' | 'outlet' | 'penutup' | 'penyetuju', string | null>>(
    `SELECT kasir.name AS kasir, COALESCE(NULLIF(o.receipt_business_name, ''), o.name) AS outlet,
       CASE WHEN a.user_id IS NOT s.user_id THEN COALESCE(penutup.name, a.user_name) END AS penutup,
       penyetuju.name AS penyetuju
     FROM shifts AS s
     LEFT JOIN users AS kasir ON kasir.id = s.user_id
     LEFT JOIN outlets AS o ON o.id = s.outlet_id
     LEFT JOIN audit_log AS a ON a.id = (
       SELECT id FROM audit_log WHERE target_id = s.id AND category = 'shift' AND action = 'close'
       ORDER BY created_at DESC LIMIT 1)
     LEFT JOIN users AS penutup ON penutup.id = a.user_id
     LEFT JOIN users AS penyetuju ON penyetuju.id = a.approved_by
     WHERE s.id = ?`,
    [shiftId],
  );
  return people ?? { kasir: null, outlet: null, penutup: null, penyetuju: null };
}
