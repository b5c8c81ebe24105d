import type { Query } from '@/db/database';

const PESAN_DIPEGANG_LAIN =
  'Nota ini sedang dipegang perangkat lain. Buka lewat daftar meja atau pesanan tersimpan saat daring untuk mengambil alihnya.';

/**
 * Every tablet of an outlet sees all its bills, and only the one that holds a bill changes it. A bill that was
 * never sent belongs to this tablet, and a tablet that isn't registered holds all it has.
 */
export async function isHeldElsewhere(read: Query, orderId: string): Promise<boolean> {
  const rows = await read(
    `SELECT 1 FROM orders JOIN app_settings AS perangkat ON perangkat.key = 'device_id' AND perangkat.value <> ''
     WHERE orders.id = ? AND COALESCE(owner_device_id, perangkat.value) NOT IN ('', perangkat.value)`,
    [orderId],
  );
  return rows.length > 0;
}

export function assertOrderHeldHere({ isElsewhere }: { isElsewhere: boolean }): void {
  if (isElsewhere) throw new Error(PESAN_DIPEGANG_LAIN);
}
