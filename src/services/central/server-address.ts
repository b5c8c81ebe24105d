import { ALAMAT_SERVER_BAWAAN, alamatServerDiizinkan, asalServer } from '@/lib/web/alamat-server';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';

/** Where requests to the central server go; null on a tablet that isn't connected. */
export async function alamatServerSah(): Promise<string | null> {
  const stored = await readSetting('server_url');
  return alamatServerDiizinkan(stored) ? asalServer(stored) : null;
}

/** For questions that are asked before the tablet is connected too. */
export async function resolveServerBaseUrl(): Promise<string> {
  return (await alamatServerSah()) ?? ALAMAT_SERVER_BAWAAN;
}

/** Puts a foreign stored address back to the built-in one. True when it did. */
export async function rapikanAlamatServerTersimpan(): Promise<boolean> {
  const stored = await readSetting('server_url');
  if (!stored) return false;
  if (alamatServerDiizinkan(stored)) {
    if (stored !== ALAMAT_SERVER_BAWAAN)
      await runBatch([settingUpsertStatement('server_url', ALAMAT_SERVER_BAWAAN)]);
    return false;
  }
  await runBatch([
    settingUpsertStatement('server_url', ALAMAT_SERVER_BAWAAN),
    insertRow('audit_log', {
      id: newId(),
      category: 'setting',
      action: 'server_url_reset',
      detail: JSON.stringify({ sebelumnya: asalServer(stored) ?? 'tidak sah' }),
      created_at: nowIso(),
    }),
  ]);
  return true;
}
