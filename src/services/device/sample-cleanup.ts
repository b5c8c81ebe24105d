import { bacaSerentak, getFirst, runBatch, type BatchStatement, type Query } from '@/db/database';
import { buildChildReferenceMap, type ChildReferenceMap } from '@/db/foreign-keys';
import type { Tables } from '@/db/rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { factsOf } from '@/db/tables';
import { totalOf } from '@/lib/counts';
import { nowIso } from '@/lib/time';
import {
  builtInCredentialsForRole,
  checkBuiltInCredentials,
  usesBuiltInCredentials,
} from '@/services/accounts/akun-bawaan';
import {
  changeRows,
  keepWhatIsNeeded,
  readCandidates,
  rowids,
  SAMPLE_DATA_TABLES,
  type Candidate,
  type Candidates,
} from './sample-rows';

const DONE_KEY = 'data_contoh_dibersihkan_pada';

export interface SampleCleanupReport {
  dihapus: Record<string, number>;
  dinonaktifkan: Record<string, number>;
  /** Unsent orders with dishes that the server will never know. */
  notaTerdampak: number;
}

export interface SampleCleanupPlan {
  pernyataan: BatchStatement[];
  laporan: SampleCleanupReport;
}

/**
 * At the first registration: what the app brought along as an example makes room for the real business. What else
 * has to become of it is changed in the same moment.
 */
export async function cleanSampleDataOnce(
  also: readonly BatchStatement[] = [],
): Promise<SampleCleanupReport | null> {
  if (await readSetting(DONE_KEY)) return null;
  const report = await cleanSampleData(also);
  await runBatch([settingUpsertStatement(DONE_KEY, nowIso())]);
  return report;
}

export async function cleanSampleData(also: readonly BatchStatement[] = []): Promise<SampleCleanupReport> {
  const { pernyataan, laporan } = await planSampleDataCleanup();
  await runBatch([...pernyataan, ...also]);
  return { ...laporan, notaTerdampak: await countAffectedOrders().catch(() => 0) };
}

export async function countRemainingSampleRows(): Promise<{
  total: number;
  perTabel: Record<string, number>;
}> {
  const { dihapus, dinonaktifkan } = (await planRows(await buildChildReferenceMap())).laporan;
  const perTabel = { ...dihapus };
  for (const [table, count] of Object.entries(dinonaktifkan))
    perTabel[table] = (perTabel[table] ?? 0) + count;
  return { total: totalOf(perTabel), perTabel };
}

/** Reads only. Rows that people made, changed or build upon are no samples. */
export async function planSampleDataCleanup(): Promise<SampleCleanupPlan> {
  const plan = await planRows(await buildChildReferenceMap());
  const accounts = await findReplacedSampleAccounts();
  if (accounts.length === 0) return plan;
  const { laporan } = plan;
  return {
    pernyataan: [...plan.pernyataan, deactivate('users', 'id', accounts)],
    laporan: { ...laporan, dinonaktifkan: { ...laporan.dinonaktifkan, users: accounts.length } },
  };
}

export function sampleCleanupMessage({ dihapus, dinonaktifkan, notaTerdampak }: SampleCleanupReport): string {
  const [deleted, deactivated] = [totalOf(dihapus), totalOf(dinonaktifkan)];
  const parts = [
    ...(deleted > 0 ? [`${deleted} baris data contoh dihapus`] : []),
    ...(deactivated > 0 ? [`${deactivated} baris dinonaktifkan karena masih dipakai riwayat`] : []),
  ];
  const done = parts.length > 0 ? `${parts.join(', ')}.` : 'Tidak ada data contoh yang tersisa.';
  if (notaTerdampak === 0) return done;
  return `${done} ${notaTerdampak} nota lama memakai menu contoh dan tidak bisa dikirim ke pusat.`;
}

async function planRows(references: ChildReferenceMap): Promise<SampleCleanupPlan> {
  return bacaSerentak(async (query) => {
    const rows = await readCandidates(query);
    const kept = keepWhatIsNeeded(rows);
    const plan: SampleCleanupPlan = {
      pernyataan: [...kept].flatMap(([table, samples]) =>
        // From now on it is the business's own, for the server to hear of.
        factsOf(table).sent === 'proposal'
          ? [changeRows(`UPDATE ${table} SET is_dirty = 1`, 'rowid', rowids(samples))]
          : [],
      ),
      laporan: { dihapus: {}, dinonaktifkan: {}, notaTerdampak: 0 },
    };
    for (const table of SAMPLE_DATA_TABLES) {
      const all = rows.get(table) ?? [];
      const samples = all.filter(({ isSample }) => isSample);
      if (samples.length === 0) continue;
      const inUse = await idsInUse(query, table, samples, rows, references);
      const used = samples.filter(({ id }) => id !== null && inUse.has(id));
      const unused = samples.filter((sample) => !used.includes(sample));
      if (unused.length > 0) {
        rows.set(
          table,
          all.filter((row) => !unused.includes(row)),
        );
        plan.pernyataan.push(changeRows(`DELETE FROM ${table}`, 'rowid', rowids(unused)));
        plan.laporan.dihapus[table] = unused.length;
      }
      const active = used.filter(({ row }) => 'is_active' in row && row.is_active !== 0);
      if (active.length > 0) {
        plan.pernyataan.push(deactivate(table, 'rowid', rowids(active)));
        plan.laporan.dinonaktifkan[table] = active.length;
      }
    }
    return plan;
  });
}

/** Which of these samples rows outside of the clean-up still name, or samples that themselves have to stay. */
async function idsInUse(
  query: Query,
  table: string,
  samples: Candidate[],
  rows: Candidates,
  references: ChildReferenceMap,
): Promise<Set<unknown>> {
  const ids = samples.flatMap(({ id }) => id ?? []);
  const inUse = new Set<unknown>();
  for (const { tabel, kolom, lepas } of references.get(table) ?? []) {
    if (lepas || tabel === table) continue;
    const remaining = rows.get(tabel);
    const named = remaining
      ? remaining.map(({ row }) => row[kolom])
      : (
          await query<{ id: string }>(
            `SELECT value AS id FROM json_each(?) WHERE value IN (SELECT "${kolom}" FROM "${tabel}")`,
            [JSON.stringify(ids)],
          )
        ).map(({ id }) => id);
    for (const id of named) inUse.add(id);
  }
  return inUse;
}

/**
 * The built-in accounts that a real one of their kind makes superfluous. One that somebody has given a
 * secret of its own is a person's, and whoever has a drawer open must still be able to close it.
 */
async function findReplacedSampleAccounts(): Promise<string[]> {
  const replaced: string[] = [];
  for (const { roles, secret } of [
    { roles: "'owner', 'manager'", secret: 'password_hash' },
    { roles: "'cashier', 'waiter'", secret: 'pin_hash' },
  ]) {
    const neverSynced = 'synced_at IS NULL AND COALESCE(is_dirty, 0) = 0';
    const [samples, successor] = await bacaSerentak(async (query) => [
      await query<Tables['users']>(
        `SELECT * FROM users WHERE is_active = 1 AND role IN (${roles}) AND ${neverSynced}
           AND NOT EXISTS (SELECT 1 FROM shifts WHERE user_id = users.id AND status = 'open')`,
      ),
      await query(
        `SELECT 1 FROM users WHERE is_active = 1 AND role IN (${roles}) AND NOT (${neverSynced})
           AND COALESCE(${secret}, '') <> '' LIMIT 1`,
      ),
    ]);
    if (successor.length === 0) continue;
    for (const user of samples) {
      const status = builtInCredentialsForRole(user.role, await checkBuiltInCredentials(user));
      if (usesBuiltInCredentials(status)) replaced.push(user.id);
    }
  }
  return replaced;
}

/** The business's own dishes are unknown to the server too, but it will hear of them. */
async function countAffectedOrders(): Promise<number> {
  const row = await getFirst<{ n: number }>(
    `SELECT COUNT(DISTINCT o.id) AS n FROM orders AS o JOIN order_items AS i ON i.order_id = o.id
     WHERE o.is_dirty = 1
       AND i.menu_item_id IN (SELECT id FROM menu_items WHERE synced_at IS NULL AND is_dirty = 0)`,
  );
  return row?.n ?? 0;
}

/** The server never heard of these rows, so nothing of it is marked for it. */
function deactivate(table: string, key: string, keys: readonly (string | number)[]): BatchStatement {
  return changeRows(`UPDATE ${table} SET is_active = 0`, key, keys);
}
