import { getFirst, query, type Query } from '@/db/database';
import { DEVICE_ID_SQL } from '@/db/order-status';
import { PerluPersetujuan } from '@/lib/people/approval';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { formatDateTime, parseStoredTime } from '@/lib/time';

export interface OtherDeviceDrawer {
  id: string;
  opened_at: string;
  device_name: string | null;
  device_id: string | null;
}

/** The cashier's drawer that the central server knows to be open elsewhere. Superiors are never blocked. */
export async function findOtherDeviceDrawer(
  userId: string,
  outletId: string,
  read: Query = query,
): Promise<OtherDeviceDrawer | null> {
  const [user] = await read<{ role: string }>('SELECT role FROM users WHERE id = ?', [userId]);
  if (!user || isOwnerOrManager(user.role)) return null;
  const [drawer] = await read<OtherDeviceDrawer>(
    `SELECT id, opened_at, device_name, device_id FROM laci_terbuka_pusat
     WHERE user_id = ? AND outlet_id = ? AND id NOT IN (SELECT id FROM shifts)
     ORDER BY opened_at LIMIT 1`,
    [userId, outletId],
  );
  return drawer ?? null;
}

/** Where else this drawer is open, as far as the server has told. */
export function findOtherDeviceOf(shiftId: string): Promise<OtherDeviceDrawer | null> {
  return getFirst<OtherDeviceDrawer>(
    `SELECT id, opened_at, device_name, device_id FROM laci_terbuka_pusat
     WHERE id = ? AND device_id <> ${DEVICE_ID_SQL}`,
    [shiftId],
  );
}

export function drawerDeviceLabel({
  device_name: name,
  device_id: id,
}: Pick<OtherDeviceDrawer, 'device_name' | 'device_id'>): string {
  return name || (id ? 'perangkat lain' : 'Kasir web');
}

export function drawerOpenedText({ opened_at: opened }: Pick<OtherDeviceDrawer, 'opened_at'>): string {
  const time = parseStoredTime(opened ?? '');
  return Number.isNaN(time.getTime()) ? '' : formatDateTime(time);
}

export class ShiftMasihTerbukaDiPerangkatLain extends PerluPersetujuan {
  override readonly name = 'ShiftMasihTerbukaDiPerangkatLain';

  constructor(
    readonly shift: OtherDeviceDrawer,
    cashier: string,
  ) {
    const [device, opened] = [drawerDeviceLabel(shift), drawerOpenedText(shift)];
    super(
      `Shift Anda di ${device} masih terbuka${opened && ` sejak ${opened}`}. Tutup dulu shift itu. Bila tidak bisa ditutup, minta owner atau manajer menyetujui dengan PIN.`,
      {
        title: 'Persetujuan Buka Shift',
        question:
          'Kasir ini masih punya shift yang belum ditutup. Dengan PIN ini shift baru tetap dibuka dan kejadiannya tercatat.',
        details: [
          ['Kasir', cashier || '-'],
          ['Shift lama di', device],
          ['Dibuka', opened || '-'],
        ],
      },
    );
  }
}
