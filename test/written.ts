import { expect } from 'vitest';
import { execute, query, run } from '@/db/database';
import { messageOf } from '@/lib/message-of';
import { todayWib } from '@/lib/time';
import { databaseImage, landBeforeNextChange, openFileDatabase } from './database';

type Row = Record<string, unknown>;
type Contents = Record<string, Map<number, Row>>;

/** What nearly every row gets; told only where it is otherwise. */
const USUAL: Row = { created_at: 'now', updated_at: 'now', is_dirty: 1 };
const OWN_TO_SYNC = new Set(['rowid_', 'versi_lokal']);

/**
 * All that the work writes, as if everything before it had been sent: of each table the new rows with what is filled
 * in, of the others their id with what has changed, or "gone". Ids read as the names of what they mean, or as its
 * table; this moment reads "now".
 */
export async function writtenBy(work: () => Promise<unknown>): Promise<Record<string, Row[]>> {
  const before = await readAll();
  for (const [table, rows] of Object.entries(before)) {
    const [first] = rows.values();
    if (first && 'is_dirty' in first) await run(`UPDATE ${table} SET is_dirty = 0`);
    for (const row of rows.values()) if (first && 'is_dirty' in first) row.is_dirty = 0;
  }
  const begun = new Date().toISOString();
  await work();
  const after = await readAll();
  const readable = reader(namesOf(before, after), begun);

  const written: Record<string, Row[]> = {};
  for (const [table, rows] of Object.entries(after)) {
    const earlier = before[table]!;
    const changes = [...rows].map(([rowid, row]) => {
      const old = earlier.get(rowid);
      return old ? changed(old, row, readable) : filledIn(row, readable);
    });
    const gone = [...earlier]
      .filter(([rowid]) => !rows.has(rowid))
      .map(([, row]) => ({ gone: readable(row.id ?? row.key) }));
    const all = [...changes.filter((row) => row !== null), ...gone];
    if (all.length > 0) written[table] = all;
  }
  return written;
}

/**
 * The refusal of a change between whose checks and whose commit something arrives. It must have written nothing of
 * its own.
 */
export async function refusalAfter(arrives: string, change: () => Promise<unknown>): Promise<string> {
  const before = databaseImage();
  landBeforeNextChange(arrives);
  const refusal = await change().then(() => 'none', messageOf);
  const after = await readAll();
  await openFileDatabase(before);
  await execute(arrives);
  // The kitchen takes note of an order by itself, before anything of it changes.
  expect({ ...after, kot_nota: null }).toEqual({ ...(await readAll()), kot_nota: null });
  return refusal;
}

function filledIn(row: Row, readable: (value: unknown) => unknown): Row {
  const entries = Object.entries(row)
    .filter(([column, value]) => column !== 'id' && !OWN_TO_SYNC.has(column) && (column in USUAL || value))
    .map(([column, value]) => [column, readable(value)] as const);
  return Object.fromEntries(entries.filter(([column, value]) => value !== USUAL[column]));
}

function changed(old: Row, row: Row, readable: (value: unknown) => unknown): Row | null {
  const columns = Object.keys(row).filter(
    (column) => !OWN_TO_SYNC.has(column) && !(column in USUAL) && row[column] !== old[column],
  );
  if (columns.length === 0) return null;
  if (row.is_dirty === 0) columns.push('is_dirty');
  const id = readable(row.id ?? row.key);
  return { id, ...Object.fromEntries(columns.map((column) => [column, readable(row[column])])) };
}

function reader(names: ReadonlyMap<string, string>, begun: string): (value: unknown) => unknown {
  const today = todayWib();
  const readText = (text: string): string => {
    if (/^\d{4}-\d\d-\d\dT/.test(text) && text >= begun) return 'now';
    return text
      .replaceAll(/[\w-]{8,}/g, (word) => names.get(word) ?? word)
      .replaceAll(today, 'today')
      .replaceAll(today.replaceAll('-', ''), 'today');
  };
  return (value) => {
    if (typeof value !== 'string') return value;
    if (!/^[[{]/.test(value)) return readText(value);
    return JSON.parse(value, (_, inner: unknown) => (typeof inner === 'string' ? readText(inner) : inner));
  };
}

/** But for what triggers keep there for the sync alone. */
async function readAll(): Promise<Contents> {
  const tables = await query<{ name: string }>(
    `SELECT name FROM sqlite_schema
     WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name <> 'baris_pusat' ORDER BY name`,
  );
  const contents: Contents = {};
  for (const { name } of tables) {
    const rows = await query<Row & { rowid_: number }>(`SELECT rowid AS rowid_, * FROM ${name}`);
    contents[name] = new Map(rows.map((row) => [row.rowid_, row]));
  }
  return contents;
}

function namesOf(...states: Contents[]): Map<string, string> {
  const names = new Map<string, string>();
  for (const [table, rows] of states.flatMap((state) => Object.entries(state))) {
    for (const { id, name } of rows.values()) {
      if (typeof id === 'string') names.set(id, typeof name === 'string' && name ? name : table);
    }
  }
  return names;
}
