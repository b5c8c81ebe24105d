/*
 * Reads from SQLite's own schema which columns each table has, and gives callers one shared
 * promise, so that the schema is read once.
 */
import { query } from '@/db/background';

export type PulledColumns = ReadonlyMap<string, ReadonlySet<string>>;

let known: Promise<PulledColumns> | undefined;

/** The columns of every table: names in statements never come from the server unchecked. */
export function loadPulledColumns(): Promise<PulledColumns> {
  // A failed read is forgotten, so that the next call tries again instead of getting the same
  // error.
  known ??= readColumns().catch((error: unknown) => {
    known = undefined;
    throw error;
  });
  return known;
}

async function readColumns(): Promise<PulledColumns> {
  const rows = await query<{ tabel: string; kolom: string }>(
    `SELECT m.name AS tabel, k.name AS kolom FROM sqlite_schema AS m, pragma_table_info(m.name) AS k
     WHERE m.type = 'table' AND m.name NOT LIKE 'sqlite_%'`,
  );
  const columns = new Map<string, Set<string>>();
  for (const { tabel, kolom } of rows) columns.set(tabel, (columns.get(tabel) ?? new Set()).add(kolom));
  return columns;
}
