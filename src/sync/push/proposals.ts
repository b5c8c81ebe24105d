import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { nowIso } from '@/lib/time';
import { isProposalTable } from '@/sync/ground/synced-tables';
import type { PushRecord } from './units';

const FIRST_SENT = 'usulan_pertama_dikirim';

/** When this batch left for the first time: after a lost answer, the same one goes again. */
export async function firstSentAt(batchKey: string, records: readonly PushRecord[]): Promise<string> {
  const now = nowIso();
  if (!records.some(({ table }) => isProposalTable(table))) return now;
  const [key, time] = (await readSetting(FIRST_SENT, query))?.split('|') ?? [];
  if (key === batchKey && time) return time;
  await runBatch([settingUpsertStatement(FIRST_SENT, `${batchKey}|${now}`)]);
  return now;
}

/**
 * The owner decides anew on what has been corrected since a refusal. But where the server only repeats its answer, the
 * refusal of this very sending may already be here.
 */
export function proposalStatement(table: string, rowId: string, repeatedSince?: string): BatchStatement {
  return {
    statement: `INSERT INTO usulan_tertunda (tabel, baris_id, dikirim_pada, status) VALUES (?1, ?2, ?3, 'menunggu')
      ON CONFLICT (tabel, baris_id) DO UPDATE SET dikirim_pada = excluded.dikirim_pada,
        status = 'menunggu', catatan = NULL, diputus_pada = NULL
      WHERE ?4 IS NULL OR COALESCE(usulan_tertunda.diputus_pada, '') < ?4`,
    values: [table, rowId, nowIso(), repeatedSince ?? null],
  };
}
