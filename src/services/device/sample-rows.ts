import type { BatchStatement, Query, Row } from '@/db/database';
import { SAMPLE_FLOOR, SAMPLE_GUEST } from '@/db/sample-data';
import { SAMPLE_NAMES } from '@/db/sample-menu';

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

/** A row of the clean-up or beside it, known by its rowid: links between two tables have no id. */
export interface Candidate {
  rowid: number;
  id: string | null;
  row: Row;
  isSample: boolean;
}

export type Candidates = Map<string, Candidate[]>;

export async function readCandidates(query: Query): Promise<Candidates> {
  const rows: Candidates = new Map();
  const floor = await findUntouchedRooms(query);
  const sold = new Set(
    (
      await query<{ id: string }>(
        'SELECT id FROM menu_items WHERE EXISTS (SELECT 1 FROM order_items WHERE menu_item_id = menu_items.id)',
      )
    ).map(({ id }) => id),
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
       AND t.id NOT IN (SELECT table_id FROM orders WHERE table_id IS NOT NULL)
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
export function keepWhatIsNeeded(rows: Candidates): Candidates {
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

export function changeRows(change: string, key: string, keys: readonly (string | number)[]): BatchStatement {
  return {
    statement: `${change} WHERE ${key} IN (SELECT value FROM json_each(?))`,
    values: [JSON.stringify(keys)],
  };
}

export function rowids(samples: readonly Candidate[]): number[] {
  return samples.map(({ rowid }) => rowid);
}
