import { logAction } from '@/db/audit';
import { dalamTransaksiTanpaKunciAsing, getFirst, query, runBatch, tuntaskanWal } from '@/db/database';
import { rotateDataEpochStatements } from '@/db/data-epoch';
import { forgetAccounts } from '@/db/remembered-accounts';
import { canDeleteLocalData, PESAN_TANPA_HAK_HAPUS_DATA_LOKAL } from '@/lib/people/hak-akses';
import { sinkronSedangBerjalan, stopAutoSync } from '@/lib/sync-request';
import { requireRight } from '@/services/accounts/rights/person';
import { rememberDeviceBusinessAtStart } from '@/services/central/device-business';
import { removeOwnFiles, type SavedFile } from './backup-folder';
import { forgetBackupKey } from './backup-keys';
import { removeLeftCopy } from './backup-worker';
import { createBackup } from './backup.service';
import {
  countUnsentByTable,
  hitungBelumTerkirim,
  LOCAL_DATA_TABLES,
  unsentDataMessage,
} from './unsent-counts';

export const PESAN_SINKRON_BERJALAN =
  'Sinkronisasi sedang berjalan. Tunggu sampai selesai lalu ulangi reset.';

export const pesanKarantinaMenunggu = (count: number) =>
  `Masih ada ${count} data dari sebelum outlet dikosongkan yang menunggu keputusan Anda. Buka pemberitahuan data karantina lalu pilih Kirim atau Abaikan sebelum mereset tablet.`;

/** Without its identity the tablet has to be registered again; without the cursor it then fetches everything. */
const FORGOTTEN_SETTINGS = [
  'device_token',
  'auth_token',
  'device_id',
  'device_code',
  'pull_transaksi_since',
  'last_sync_at',
];

interface Request {
  userId: string;
  outletId: string;
}

/** Deletes the transactions of this tablet and lets it go from the server. Only what the server has is deleted. */
export async function deleteLocalData({ userId, outletId }: Request): Promise<void> {
  await requireRight(userId, canDeleteLocalData, PESAN_TANPA_HAK_HAPUS_DATA_LOKAL);
  refuseDuringSync();
  const unsent = await countUnsentByTable(outletId);
  if (unsent.total > 0) throw new Error(unsentDataMessage(unsent));
  await rememberDeviceBusinessAtStart();
  await logAction({
    category: 'setting',
    action: 'local_data_delete',
    userId,
    detail: { tabel: LOCAL_DATA_TABLES },
  });
  await runBatch([
    ...LOCAL_DATA_TABLES.map((table) => ({ statement: `DELETE FROM ${table}` })),
    // The tables' bills are gone, and come back with the next pull.
    { statement: "UPDATE dining_tables SET status = 'available', current_order_id = NULL" },
    ...rotateDataEpochStatements(),
    {
      statement: `DELETE FROM app_settings
        WHERE key IN (SELECT value FROM json_each(?)) OR key LIKE 'hitung\\_laci:%' ESCAPE '\\'`,
      values: [JSON.stringify(FORGOTTEN_SETTINGS)],
    },
  ]);
}

/** Empties the tablet for another business. What was never sent is saved in a file first. */
export async function resetPenuh(
  { userId, outletId }: Request,
  onProgress?: (share: number) => void,
): Promise<{ cadangan: SavedFile | null; belumTerkirim: number }> {
  await requireRight(userId, canDeleteLocalData, PESAN_TANPA_HAK_HAPUS_DATA_LOKAL);
  const waiting = await getFirst<{ n: number }>(
    'SELECT COUNT(*) AS n FROM karantina_kosong WHERE keputusan IS NULL',
  );
  if (waiting && waiting.n > 0) throw new Error(pesanKarantinaMenunggu(waiting.n));
  const { total } = await hitungBelumTerkirim();
  refuseDuringSync();
  const cadangan = total > 0 ? await createBackup(outletId, userId, onProgress) : null;
  // While the daily backup is being made, a readable copy of everything lies beside it.
  await removeLeftCopy().catch(() => undefined);
  refuseDuringSync();
  stopAutoSync();
  await forgetAccounts();
  // The next business must never find it, even if the app ends right after the deletion.
  await forgetBackupKey();
  await deleteEverything();
  // What was deleted would go on lying in the file, names and numbers of guests too, and keep its room.
  await query('VACUUM').catch(() => undefined);
  await tuntaskanWal();
  // Whoever restores the backup here finds its photos again, which it doesn't hold itself.
  if (!cadangan) await removeOwnFiles().catch(() => undefined);
  return { cadangan, belumTerkirim: total };
}

/** Whoever has mistyped too often must not get new tries by a reset. */
export function setelanBertahanReset(key: string): boolean {
  return key.startsWith('rem_percobaan:');
}

function refuseDuringSync(): void {
  if (sinkronSedangBerjalan()) throw new Error(PESAN_SINKRON_BERJALAN);
}

async function deleteEverything(): Promise<void> {
  await dalamTransaksiTanpaKunciAsing(async ({ query, runBatch: runAll }) => {
    const tables = await query<{ name: string }>(
      `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
         AND name <> 'app_settings'`,
    );
    const settings = await query<{ key: string }>('SELECT key FROM app_settings');
    const gone = settings.map(({ key }) => key).filter((key) => !setelanBertahanReset(key));
    await runAll([
      ...tables.map(({ name }) => ({ statement: `DELETE FROM "${name}"` })),
      {
        statement: 'DELETE FROM app_settings WHERE key IN (SELECT value FROM json_each(?))',
        values: [JSON.stringify(gone)],
      },
    ]);
  });
}
