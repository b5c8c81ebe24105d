import { getFirst } from '@/db/database';
import type { TablesWith } from '@/db/tables';
import { readServerConnection } from './server-connection';

/** The owner decides about changes of these; until then the central server brings its own rows back. */
type Proposed = TablesWith<{ sent: 'proposal' }>;

/** Stands wherever such rows are changed on a connected tablet. */
export const PESAN_TUNGGU_OWNER =
  'Yang diubah baru berlaku setelah disetujui owner di dashboard (Cek Data Tablet)';

/** Stands where a connected tablet has no menu: whoever enters it here as well has each dish twice. */
export const MENU_TUNGGU_OWNER =
  'Belum ada menu. Yang ada di tablet lain muncul di sini setelah disetujui owner di dashboard (Cek Data Tablet).';

/** Said instead of "tersimpan" where the change isn't there to stay yet. */
export function waitingText(name: string): string {
  return `Perubahan ${name} menunggu persetujuan owner di dashboard.`;
}

/**
 * Whether a change of this row waits for the owner. One that the server has yet to let in works here at once, however
 * often it is changed: its proposal outlives the lists that the server sends.
 */
export async function waitsForOwner(table: Proposed, id: string | null | undefined): Promise<boolean> {
  if (!id || !(await readServerConnection()).tersambung) return false;
  const known = await getFirst(
    `SELECT 1 FROM ${table} WHERE id = ?1 AND synced_at IS NOT NULL AND NOT EXISTS (
       SELECT 1 FROM usulan_tertunda WHERE tabel = ?2 AND baris_id = ?1 AND status = 'menunggu'
         AND dikirim_pada < (SELECT updated_at FROM app_settings WHERE key = 'pull_transaksi_since'))`,
    [id, table],
  );
  return known !== null;
}
