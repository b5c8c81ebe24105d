import { bacaSerentak, getFirst, runBatch, type BatchStatement, type Query, type Row } from '@/db/database';
import { buildChildReferenceMap, type ChildReferenceMap } from '@/db/foreign-keys';
import type { Tables } from '@/db/rows';
import { SAMPLE_FLOOR, SAMPLE_GUEST } from '@/db/sample-data';
import { SAMPLE_NAMES } from '@/db/sample-menu';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { totalOf } from '@/lib/counts';
import { nowIso } from '@/lib/time';
import {
  builtInCredentialsForRole,
  checkBuiltInCredentials,
  usesBuiltInCredentials,
} from '@/services/accounts/akun-bawaan';

/** Children before their parents: a parent can go only after the last row that names it. */
export const SAMPLE_DATA_TABLES = [
  'menu_item_components',
  'item_modifiers',
  'menu_images',
  'modifier_options',
  'item_variants',
  'price_level_prices',
  'menu_items',
  'modifiers',
  'category_printer_map',
  'category_label_map',
  'menu_categories',
  'price_levels',
  'vouchers',
  'promotions',
  'dining_reservations',
  'dining_tables',
  'dining_rooms',
] as const;

type SampleTable = (typeof SAMPLE_DATA_TABLES)[number];

/** What a row needs to be of any use. Where it says `both`, the named row is of no use without this one either. */
const NEEDS: readonly [table: string, column: string, needed: SampleTable, both?: 'both'][] = [
  ['menu_item_components', 'parent_item_id', 'menu_items', 'both'],
  ['menu_item_components', 'child_item_id', 'menu_items'],
  ['item_modifiers', 'item_id', 'menu_items', 'both'],
  ['item_modifiers', 'modifier_id', 'modifiers'],
  ['menu_images', 'item_id', 'menu_items', 'both'],
  ['modifier_options', 'modifier_id', 'modifiers', 'both'],
  ['item_variants', 'item_id', 'menu_items', 'both'],
  ['price_level_prices', 'item_id', 'menu_items', 'both'],
  ['price_level_prices', 'level_id', 'price_levels'],
  ['menu_items', 'category_id', 'menu_categories'],
  ['category_printer_map', 'category_id', 'menu_categories', 'both'],
  ['category_label_map', 'category_id', 'menu_categories', 'both'],
  ['vouchers', 'promotion_id', 'promotions'],
  ['promotions', 'category_id', 'menu_categories'],
  ['promotions', 'item_id', 'menu_items'],
  ['promotions', 'get_item_id', 'menu_items'],
  ['dining_tables', 'room_id', 'dining_rooms', 'both'],
  ['item_recipes', 'item_id', 'menu_items'],
  ['resep_varian', 'variant_id', 'item_variants'],
  ['resep_varian', 'item_id', 'menu_items'],
  ['resep_tambahan', 'modifier_option_id', 'modifier_options'],
];

/** Kept samples of these tables become the business's own, for the server to hear of. */
const SENT_WHEN_KEPT = new Set<string>([
  'menu_categories',
  'menu_items',
  'modifiers',
  'modifier_options',
  'item_variants',
  'price_levels',
  'price_level_prices',
  'promotions',
  'vouchers',
]);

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

/** At the first registration: what the app brought along as an example makes room for the real business. */
export async function cleanSampleDataOnce(): Promise<SampleCleanupReport | null> {
  if (await readSetting(DONE_KEY)) return null;
  const report = await cleanSampleData();
  await runBatch([settingUpsertStatement(DONE_KEY, nowIso())]);
  return report;
}

export async function cleanSampleData(): Promise<SampleCleanupReport> {
  const { pernyataan, laporan } = await planSampleDataCleanup();
  await runBatch(pernyataan);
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

/** A row of the clean-up, known by its rowid: links between two tables have no id. */
interface Candidate {
  rowid: number;
  id: string | null;
  row: Row;
  isSample: boolean;
}

type Candidates = Map<string, Candidate[]>;

async function planRows(references: ChildReferenceMap): Promise<SampleCleanupPlan> {
  return bacaSerentak(async (query) => {
    const rows = await readCandidates(query);
    const kept = keepWhatIsNeeded(rows);
    const plan: SampleCleanupPlan = {
      pernyataan: [...kept].flatMap(([table, samples]) =>
        SENT_WHEN_KEPT.has(table)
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

async function readCandidates(query: Query): Promise<Candidates> {
  const rows: Candidates = new Map();
  const floor = await findUntouchedRooms(query);
  const sold = new Set(
    (await query<{ id: string }>('SELECT DISTINCT menu_item_id AS id FROM order_items')).map(({ id }) => id),
  );
  for (const table of new Set([...SAMPLE_DATA_TABLES, ...NEEDS.map(([needing]) => needing)])) {
    const found = await query<Row & { rowid: number }>(`SELECT rowid AS rowid, * FROM ${table}`);
    rows.set(
      table,
      found.map((row) => ({
        rowid: row.rowid,
        id: typeof row.id === 'string' ? row.id : null,
        row,
        isSample:
          isNeverSynced(table, row, floor) || (isDeletedSample(table, row) && !sold.has(String(row.id))),
      })),
    );
  }
  return rows;
}

/** Made by the first start and left alone since: people's changes are marked, the server's rows have a time. */
function isNeverSynced(table: string, row: Row, untouchedRooms: ReadonlySet<unknown>): boolean {
  if (!(SAMPLE_DATA_TABLES as readonly string[]).includes(table)) return false;
  // Changes of the floor aren't marked.
  if (table === 'dining_rooms') return untouchedRooms.has(row.id);
  if (table === 'dining_tables') return untouchedRooms.has(row.room_id);
  const isUntouched = !row.synced_at && !row.is_dirty;
  return table === 'dining_reservations'
    ? isUntouched && String(row.customer_name).startsWith(SAMPLE_GUEST)
    : isUntouched;
}

/** Deleting marks a row as the business's own, and only hides it. What was sold is the history's. */
function isDeletedSample(table: string, { synced_at, is_active, name }: Row): boolean {
  return !synced_at && is_active === 0 && Boolean(SAMPLE_NAMES[table]?.includes(String(name)));
}

/** The rooms that still are what the first start made of them, and at whose tables nobody has ever sat. */
async function findUntouchedRooms(query: Query): Promise<Set<unknown>> {
  const rooms = await query<{ id: string; name: string; sort_order: number; tables: string }>(
    `SELECT r.id, r.name, r.sort_order, json_group_array(json_array(t.table_number, t.capacity)) AS tables
     FROM dining_rooms AS r JOIN dining_tables AS t ON t.room_id = r.id
     WHERE r.synced_at IS NULL AND COALESCE(r.is_dirty, 0) = 0 AND r.is_active = 1 AND r.denah_versi = 0
     GROUP BY r.id
     HAVING MIN(t.is_active = 1 AND t.synced_at IS NULL AND t.pos_x IS NULL AND t.qr_token IS NULL
       AND t.current_order_id IS NULL
       AND NOT EXISTS (SELECT 1 FROM orders WHERE table_id = t.id)
       AND NOT EXISTS (SELECT 1 FROM dining_reservations WHERE table_id = t.id)) = 1`,
  );
  const untouched = rooms.filter(({ name, sort_order, tables }) => {
    const [sampleName, sampleTables] = SAMPLE_FLOOR[sort_order] ?? [];
    return name === sampleName && sorted(JSON.parse(tables)) === sorted(sampleTables ?? []);
  });
  return new Set(untouched.map(({ id }) => id));
}

function sorted(tables: readonly (readonly [string, number])[]): string {
  return JSON.stringify([...tables].toSorted(([a], [b]) => (a < b ? -1 : 1)));
}

/** Takes out of the samples what rows of the business need, and what those need in turn. Returns them. */
function keepWhatIsNeeded(rows: Candidates): Candidates {
  const kept: Candidates = new Map();
  const byId = new Map(
    [...rows].map(([table, all]) => [table, new Map(all.map((candidate) => [candidate.id, candidate]))]),
  );
  const keep = (table: string, sample: Candidate | undefined): boolean => {
    if (!sample?.isSample) return false;
    sample.isSample = false;
    kept.set(table, [...(kept.get(table) ?? []), sample]);
    return true;
  };
  // A business with levels of its own, but not the one that it sells at, would sell all at one of those.
  const levels = rows.get('price_levels') ?? [];
  const own = levels.filter(({ isSample, row }) => !isSample && row.is_active !== 0);
  if (own.some(({ row }) => !row.synced_at) && !own.some(({ row }) => row.is_default === 1)) {
    for (const level of levels) if (level.row.is_default === 1) keep('price_levels', level);
  }
  for (let found = true; found;) {
    found = false;
    for (const [table, column, needed, both] of NEEDS) {
      for (const candidate of rows.get(table) ?? []) {
        const other = byId.get(needed)?.get(String(candidate.row[column]));
        if (!other) continue;
        if (!candidate.isSample && keep(needed, other)) found = true;
        if (both && !other.isSample && keep(table, candidate)) found = true;
      }
    }
  }
  return kept;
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
            `SELECT DISTINCT "${kolom}" AS id FROM "${tabel}" WHERE "${kolom}" IN (SELECT value FROM json_each(?))`,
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

function changeRows(change: string, key: string, keys: readonly (string | number)[]): BatchStatement {
  return {
    statement: `${change} WHERE ${key} IN (SELECT value FROM json_each(?))`,
    values: [JSON.stringify(keys)],
  };
}

function rowids(samples: readonly Candidate[]): number[] {
  return samples.map(({ rowid }) => rowid);
}
