import { logAction } from '@/db/audit';
import { getFirst, query, run, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import type { Approval } from '@/lib/people/approval';
import { isSuperior } from '@/lib/people/hak-akses';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { userMay } from '@/services/accounts/rights/person';
import {
  drawerDeviceLabel,
  findOtherDeviceDrawer,
  ShiftMasihTerbukaDiPerangkatLain,
} from './other-device-drawer';

export type ShiftRow = Tables['shifts'];

export interface OpenShiftRequest {
  userId: string;
  outletId: string;
  name: string;
  openingCash: number;
  notes?: string | null;
  /** The cashier has declared to have received the unpaid orders of earlier shifts. */
  terimaWarisan?: boolean;
  /** Allows it while another device still holds the cashier's drawer. */
  approvedBy?: Approval | null;
}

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

/** Opens the cashier's drawer and returns the id of its shift. */
export async function openShift({
  userId,
  outletId,
  name,
  openingCash,
  notes,
  terimaWarisan = false,
  approvedBy = null,
}: OpenShiftRequest): Promise<string> {
  const own = await getOpenShiftOfUser(userId, outletId);
  if (own) {
    throw new Error(
      `Shift "${own.name || '(tanpa nama)'}" masih terbuka untuk user ini. Tutup dulu sebelum buka shift baru.`,
    );
  }
  const elsewhere = await findOtherDeviceDrawer(userId, outletId);
  if (elsewhere && !approvedBy) throw new ShiftMasihTerbukaDiPerangkatLain(elsewhere);
  if (elsewhere && !(await userMay(approvedBy, isSuperior))) {
    throw new Error('Penyetuju buka shift harus owner atau manajer yang aktif.');
  }
  if (!(openingCash >= 0)) throw new Error('Modal awal tidak boleh negatif.');
  const { listOpenOrders } = await import('@/services/order/made-portions');
  const inherited = (await listOpenOrders(outletId)).filter((order) => order.warisan === 1);
  if (inherited.length > 0 && !terimaWarisan) {
    throw new Error(
      `Ada ${inherited.length} pesanan belum dibayar dari shift sebelumnya. Nyatakan dulu bahwa daftarnya sudah diterima.`,
    );
  }

  const id = newId();
  const { statement, values } = insertRow('shifts', {
    id,
    outlet_id: outletId,
    user_id: userId,
    name: name.trim() || null,
    opened_at: nowIso(),
    opening_cash: openingCash,
    status: 'open',
    notes: notes?.trim() || null,
  });
  await run(statement, values);
  await logAction({
    category: 'shift',
    action: 'open',
    userId,
    targetId: id,
    targetType: 'shift',
    approvedBy: elsewhere ? approvedBy : null,
    detail: {
      openingCash,
      name,
      ...(elsewhere && {
        shiftLainMasihTerbuka: {
          id: elsewhere.id,
          perangkat: drawerDeviceLabel(elsewhere),
          dibuka: elsewhere.opened_at,
        },
      }),
      pesananDiterima: inherited.map((order) => ({ nomor: order.local_order_number, total: order.total })),
    },
  });
  return id;
}

/** The shifts opened between two moments, newest first. */
export function listShifts({
  outletId,
  fromIso,
  toIso,
  userId = null,
}: {
  outletId: string;
  fromIso: string;
  toIso: string;
  userId?: string | null;
}): Promise<ListedShift[]> {
  const salesOf = (condition: string) =>
    `COALESCE((SELECT SUM(total) FROM orders WHERE ${condition} AND +orders.status = 'paid'), 0)`;
  return query(
    `SELECT s.id AS shift_id, s.outlet_id, s.user_id, u.name AS user_name, s.name, s.opened_at, s.closed_at,
       s.opening_cash, s.closing_cash_expected, s.closing_cash_actual, s.cash_difference, s.status,
       ${salesOf('shift_id = s.id')} + ${salesOf('shift_id IS NULL AND shift_id_asal = s.id')} AS sales_total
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
