import { dalamTransaksiTanpaKunciAsing, getFirst, query, run, type Row, type SqlValue } from '@/db/database';

/** A log of a few hundred megabytes comes of them, which then goes into the database. */
const DAYS_AT_ONCE = 60;
/** New ids lie scattered through the indexes: each would be looked up on the disk. A new start has the usual room. */
const WIDE_CACHE = 'PRAGMA cache_size = -500000';
/** What is noted without being waited for is there by then. */
const NOTED_MS = 1000;

const copyOf = (table: string) => `temp.contoh_${table}`;

/** Plays a day, and stores the same day once more for each one after it: years of them take minutes. */
export async function repeatDay(days: number, play: () => Promise<void>): Promise<void> {
  const tables = await query<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name <> 'app_settings'",
  );
  const before = new Map<string, number>();
  for (const { name } of tables) {
    const last = await getFirst<{ row: number | null }>(`SELECT MAX(rowid) AS row FROM ${name}`);
    before.set(name, last?.row ?? 0);
  }
  await play();
  await new Promise((resolve) => setTimeout(resolve, NOTED_MS));

  const played = new Map<string, Row[]>();
  for (const [table, last] of before) {
    const rows = await query(`SELECT * FROM ${table} WHERE rowid > ?`, [last]);
    if (rows.length === 0) continue;
    played.set(table, rows);
    await run(`CREATE TABLE ${copyOf(table)} AS SELECT * FROM ${table} WHERE rowid > ${last}`);
  }
  const born = new Set([...played.values()].flatMap((rows) => rows.map(({ id }) => id)));
  const copies = [...played].map(([table, rows]) => {
    const columns = Object.keys(rows[0]!);
    const values = columns.map((column) =>
      laterSql(
        column,
        rows.map((row) => row[column]!),
        born,
      ),
    );
    return `INSERT INTO ${table} (${columns.join()}) SELECT ${values.join()} FROM hari CROSS JOIN ${copyOf(table)}`;
  });
  await query(WIDE_CACHE);
  for (let first = 1; first < days; first += DAYS_AT_ONCE) {
    const last = Math.min(first + DAYS_AT_ONCE, days) - 1;
    const each = `WITH RECURSIVE hari (n) AS (SELECT ${first} UNION ALL SELECT n + 1 FROM hari WHERE n < ${last})`;
    const statements = copies.map((copy) => ({ statement: `${each} ${copy}` }));
    await dalamTransaksiTanpaKunciAsing(({ runBatch }) => runBatch(statements));
  }
  for (const table of played.keys()) await run(`DROP TABLE ${copyOf(table)}`);
}

/** The column `n` days later. Ids change in their first digits: those that begin alike still do, and name each other. */
function laterSql(column: string, values: readonly SqlValue[], born: ReadonlySet<unknown>): string {
  const text = values.find((value): value is string => typeof value === 'string' && value !== '') ?? '';
  const days = `'+' || n || ' days'`;
  if (values.some((value) => value !== null && born.has(value))) {
    const digit = (place: number) => `(instr('0123456789abcdef', substr(${column}, ${place}, 1)) - 1)`;
    const begin = `${digit(1)} * 256 + ${digit(2)} * 16 + ${digit(3)}`;
    return `IIF(${column} IS NULL, NULL, printf('%03x', (${begin} + n * 1031) & 4095) || substr(${column}, 4))`;
  }
  if (/^\d{4}-\d\d-\d\dT/.test(text)) return `strftime('%Y-%m-%dT%H:%M:%fZ', ${column}, ${days})`;
  if (/^\d{4}-\d\d-\d\d$/.test(text)) return `date(${column}, ${days})`;
  // As in the numbers of orders.
  const place = /^[^-]*-?20\d{6}/.exec(text)?.[0].length;
  if (!place) return column;
  const part = (from: number, length: number) => `substr(${column}, ${place - 7 + from}, ${length})`;
  const day = `${part(0, 4)} || '-' || ${part(4, 2)} || '-' || ${part(6, 2)}`;
  return `substr(${column}, 1, ${place - 8}) || strftime('%Y%m%d', ${day}, ${days}) || substr(${column}, ${place + 1})`;
}
