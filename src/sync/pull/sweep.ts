import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import type { ChildReference, ChildReferenceMap } from '@/db/foreign-keys';
import { groupBy } from '@/lib/group-by';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { count } from '@/lib/counts';
import { textOf } from '@/lib/parse-object';
import {
  conflictKeyOf,
  type PulledRow,
  type PulledTables,
  type PullStatement,
} from '@/sync/ground/statement';

/** Children before their parents. */
const SWEEP_TABLES = [
  'menu_images',
  'item_modifiers',
  'menu_item_components',
  'resep_varian',
  'item_variants',
  'resep_tambahan',
  'modifier_options',
  'price_level_prices',
  'item_recipes',
  'satuan_konversi',
  'menu_items',
  'modifiers',
  'price_levels',
  'vouchers',
  'promotions',
  'menu_categories',
  'inventory_materials',
  'material_categories',
  'material_units',
  'suppliers',
  'kitchens',
  'payment_methods',
  'delivery_partners',
  'expense_categories',
  'cash_denominations',
  'loyalty_members',
  'loyalty_tiers',
  'loyalty_programs',
] as const;

/** Links stand and fall with their item: as long as it waits to be sent or decided on, they stay. */
const ITEM_LINKS: Readonly<Record<string, string>> = {
  item_modifiers: 'item_id',
  menu_item_components: 'parent_item_id',
};

/** Rows of these tables can get another place, and are gone only when their id is gone too. */
const MOVABLE: ReadonlySet<string> = new Set(['loyalty_members', 'loyalty_tiers']);

export interface Sweep {
  statements: PullStatement[];
  dihapus: Record<string, number>;
  dinonaktifkan: Record<string, number>;
  total: number;
  /** Rows that will be gone when the rest of the pull is written, by table. */
  toBeDeleted: Map<string, Set<string>>;
}

interface Facts {
  columns: PulledColumns;
  references: ChildReferenceMap;
  /** Rows that wait for the owner's decision, by table. */
  waiting: ReadonlyMap<string, ReadonlySet<string>>;
  /** Tables of which some rows couldn't be swept before. */
  heldTables: ReadonlySet<string>;
}

/** Removes the master rows that the server has no longer; what is still referred to is only switched off. */
export async function sweepRowsGoneAtServer(
  answer: PulledTables,
  facts: Omit<Facts, 'waiting'>,
): Promise<Sweep> {
  const sweep: Sweep = {
    statements: [],
    dihapus: {},
    dinonaktifkan: {},
    total: 0,
    toBeDeleted: new Map(),
  };
  const waiting = await loadOpenProposals();
  for (const table of SWEEP_TABLES) {
    const rows = (table === 'menu_images' ? answer.gambar_menu : undefined) ?? answer[table];
    if (rows) await sweepTable(table, rows, { ...facts, waiting }, sweep);
  }
  return sweep;
}

async function sweepTable(
  table: string,
  rows: readonly PulledRow[],
  facts: Facts,
  sweep: Sweep,
): Promise<void> {
  const columns = facts.columns.get(table);
  const key = conflictKeyOf(table);
  if (!columns?.has('synced_at') || !key.every((column) => columns.has(column))) return;
  const rowKey = rowKeyOf(facts.columns, table);
  const identity = key.map((column) => `COALESCE(${column}, '')`).join(` || '~' || `);
  const sent = JSON.stringify(rows.map((row) => key.map((column) => textOf(row[column])).join('~')));
  const waiting = facts.waiting.get(table) ?? new Set();

  if (waiting.size > 0) {
    // Decided, or gone: either way nothing waits any more.
    sweep.statements.push({
      statement: `DELETE FROM usulan_tertunda WHERE tabel = ? AND status = 'menunggu' AND (
          NOT EXISTS (SELECT 1 FROM ${table} WHERE ${rowKey} = baris_id)
          OR baris_id IN (SELECT ${rowKey} FROM ${table} WHERE ${identity} IN (SELECT value FROM json_each(?))))`,
      values: [table, sent],
    });
  }
  const gone = await query<{ kunci: string }>(
    `SELECT ${rowKey} AS kunci FROM ${table} WHERE synced_at IS NOT NULL AND ${notDirty(facts.columns, table)}
       AND ${identity} NOT IN (SELECT value FROM json_each(?))
       AND ${rowKey} NOT IN (SELECT value FROM json_each(?))`,
    [sent, JSON.stringify(MOVABLE.has(table) ? rows.map(({ id }) => id) : [])],
  );
  const candidates = gone.map(({ kunci }) => kunci).filter((id) => !waiting.has(String(id)));
  if (candidates.length === 0) return;

  const references = (facts.references.get(table) ?? []).filter(({ tabel }) => tabel !== table);
  const used = await findReferenced(candidates, references, facts, sweep.toBeDeleted);
  const unused = candidates.filter((id) => !used.has(id));
  if (unused.length > 0) {
    const released = references.filter(({ lepas }) => lepas);
    const alone = facts.heldTables.has(table);
    for (const ids of alone ? unused.map((id) => [id]) : [unused]) {
      const unit = alone ? `sapu:${table}:${ids[0]!}` : `sapu:${table}`;
      const about = { unit, tabel: table, baris: alone ? String(ids[0]) : '', isi: ids };
      for (const statement of removal(table, rowKey, ids, released, facts)) {
        sweep.statements.push({ ...statement, ...about });
      }
    }
    count(sweep.dihapus, table, unused.length);
    sweep.total += unused.length;
    sweep.toBeDeleted.set(table, new Set(unused));
  }
  if (used.size > 0 && columns.has('is_active')) {
    sweep.statements.push({
      statement: `UPDATE ${table} SET is_active = 0 WHERE ${rowKey} IN (SELECT value FROM json_each(?))
        AND COALESCE(is_active, 1) <> 0 AND ${notDirty(facts.columns, table)}`,
      values: [JSON.stringify([...used])],
      unit: `sapu-nonaktif:${table}`,
      tabel: table,
      baris: '',
      isi: [...used],
    });
    count(sweep.dinonaktifkan, table, used.size);
    sweep.total += used.size;
  }
}

/** Links have no id of their own. */
function rowKeyOf(columns: PulledColumns, table: string): 'id' | 'rowid' {
  return columns.get(table)?.has('id') ? 'id' : 'rowid';
}

/** What has been changed here since the list was made is kept, with its references. */
function removal(
  table: string,
  rowKey: string,
  ids: readonly string[],
  released: readonly ChildReference[],
  facts: Facts,
): BatchStatement[] {
  const values = [JSON.stringify(ids)];
  const clean = notDirty(facts.columns, table);
  return [
    ...released.map(({ tabel, kolom }) => ({
      statement: `UPDATE ${tabel} SET ${kolom} = NULL WHERE ${kolom} IN (
          SELECT ${rowKey} FROM ${table} WHERE ${rowKey} IN (SELECT value FROM json_each(?)) AND ${clean})`,
      values,
    })),
    {
      statement: `DELETE FROM ${table} WHERE ${rowKey} IN (SELECT value FROM json_each(?)) AND ${clean}`,
      values,
    },
  ];
}

function notDirty(columns: PulledColumns, table: string): string {
  const own = columns.get(table)?.has('is_dirty') ? `COALESCE(${table}.is_dirty, 0) = 0` : 'TRUE';
  const item = ITEM_LINKS[table];
  if (!item) return own;
  return `${own} AND NOT EXISTS (SELECT 1 FROM menu_items WHERE id = ${table}.${item} AND (is_dirty = 1
    OR EXISTS (SELECT 1 FROM usulan_tertunda
      WHERE tabel = 'menu_items' AND baris_id = menu_items.id AND status = 'menunggu')))`;
}

async function findReferenced(
  ids: readonly string[],
  references: readonly ChildReference[],
  { columns }: Facts,
  deleted: ReadonlyMap<string, ReadonlySet<string>>,
): Promise<Set<string>> {
  const used = new Set<string>();
  for (const { tabel, kolom, lepas } of references) {
    if (lepas) continue;
    const leaving = deleted.get(tabel);
    const rows = await query<{ kunci: string }>(
      `SELECT DISTINCT ${kolom} AS kunci FROM ${tabel} WHERE ${kolom} IN (SELECT value FROM json_each(?))
       ${leaving ? `AND ${rowKeyOf(columns, tabel)} NOT IN (SELECT value FROM json_each(?))` : ''}`,
      [JSON.stringify(ids), ...(leaving ? [JSON.stringify([...leaving])] : [])],
    );
    for (const { kunci } of rows) used.add(kunci);
  }
  return used;
}

/** A refused one no longer protects its row. */
async function loadOpenProposals(): Promise<Map<string, Set<string>>> {
  const rows = await query<{ tabel: string; baris_id: string }>(
    "SELECT tabel, baris_id FROM usulan_tertunda WHERE COALESCE(status, 'menunggu') = 'menunggu'",
  ).catch(() => []);
  return new Map(
    [...groupBy(rows, ({ tabel }) => tabel)].map(([table, found]) => [
      table,
      new Set(found.map(({ baris_id }) => baris_id)),
    ]),
  );
}
