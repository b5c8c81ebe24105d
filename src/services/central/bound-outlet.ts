import { readSetting, readSettings } from '@/db/settings';

export const PESAN_TABLET_TERIKAT_OUTLET =
  'Tablet ini terdaftar di pusat untuk satu outlet dan tidak bisa berpindah ke outlet lain. Untuk outlet lain, daftarkan tablet lain ke outlet itu.';

/** The outlet that the central server has bound this tablet to, null when there is none. */
export async function readBoundServerOutletId(): Promise<string | null> {
  const { sync_server_ready: ready, outlet_pusat_id: bound } = await readSettings([
    'sync_server_ready',
    'outlet_pusat_id',
  ]);
  return ready === '1' ? bound || null : null;
}

/** The server's outlet whose data is here. A backup brings it to a tablet that the server doesn't know yet. */
export async function readOutletOfData(): Promise<string | null> {
  return (await readSetting('outlet_pusat_id')) || null;
}
