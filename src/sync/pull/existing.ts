import { query } from '@/db/background';

/** Which of the values stand in this column here. A question that fails finds none: rows are held, not lost. */
export async function findExistingValues(
  table: string,
  column: string,
  values: readonly string[],
): Promise<Set<string>> {
  if (values.length === 0) return new Set();
  try {
    const rows = await query<{ nilai: string }>(
      `SELECT DISTINCT "${column}" AS nilai FROM "${table}" WHERE "${column}" IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(values)],
    );
    return new Set(rows.map(({ nilai }) => nilai));
  } catch {
    return new Set();
  }
}

export function findExistingIds(table: string, ids: readonly string[]): Promise<Set<string>> {
  return findExistingValues(table, 'id', ids);
}
