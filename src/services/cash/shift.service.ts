import { getFirst, query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';

export type ShiftRow = Tables['shifts'];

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
       SELECT id FROM audit_log WHERE target_id = s.id AND +category = 'shift' AND +action = 'close'
       ORDER BY created_at DESC LIMIT 1)
     LEFT JOIN users AS penutup ON penutup.id = a.user_id
     LEFT JOIN users AS penyetuju ON penyetuju.id = a.approved_by
     WHERE s.id = ?`,
    [shiftId],
  );
  return people ?? { kasir: null, outlet: null, penutup: null, penyetuju: null };
}
