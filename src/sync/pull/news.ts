import { query } from '@/db/background';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { storedValueOf } from '@/sync/ground/server-values';
import { conflictKeyOf, type PulledRow } from '@/sync/ground/statement';

/** Whoever stands at the counter waits for no more than these. */
const COMPARED_AT_ONCE = 500;
/** Columns that tell how a row stands with the server, which has no say in them. */
const MARKS: ReadonlySet<string> = new Set(['is_dirty', 'synced_at']);

/**
 * The rows that aren't here yet as they came. The server sends a whole list as soon as one of its rows has changed:
 * with every sale to a member, all members.
 */
export async function newsAmong(
  columns: PulledColumns,
  table: string,
  rows: readonly PulledRow[],
): Promise<PulledRow[]> {
  const known = columns.get(table) ?? new Set();
  const names = [...new Set(rows.flatMap(Object.keys))].filter((name) => known.has(name) && !MARKS.has(name));
  const sent = (name: string) => `json_extract(baris.value, '$[${names.indexOf(name)}]')`;
  const isNews = [
    'sini.rowid IS NULL',
    ...(known.has('synced_at') ? ['sini.synced_at IS NULL'] : []),
    ...(known.has('is_dirty') ? ['sini.is_dirty <> 0'] : []),
    ...names.map((name) => `sini.${name} IS NOT ${sent(name)}`),
  ];
  const key = conflictKeyOf(table).map((name) => `sini.${name} = ${sent(name)}`);
  const news: PulledRow[] = [];
  for (let start = 0; start < rows.length; start += COMPARED_AT_ONCE) {
    const some = rows.slice(start, start + COMPARED_AT_ONCE);
    const found = await query<{ tempat: number }>(
      `SELECT baris.key AS tempat FROM json_each(?) AS baris LEFT JOIN ${table} AS sini ON ${key.join(' AND ')}
       WHERE ${isNews.join(' OR ')}`,
      [JSON.stringify(some.map((row) => names.map((name) => storedValueOf(table, name, row[name]))))],
    );
    news.push(...found.map(({ tempat }) => some[tempat]!));
  }
  return news;
}
