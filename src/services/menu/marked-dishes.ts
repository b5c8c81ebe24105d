import type { BatchStatement, Query } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';

/** A setting for each dish: two that are marked at the same moment don't lose each other. */
const KEY = 'tersedia:';
const IS_MARK_SQL = `key GLOB '${KEY}*'`;

/**
 * What was marked on this tablet as sold out (0) or as there again (1), by dish. Whoever stands at the counter knows it
 * first: until the owner has decided, the server says the opposite.
 */
export async function markedDishes(read: Query): Promise<ReadonlyMap<string, number>> {
  const marks = await read<{ key: string; value: string }>(
    `SELECT key, value FROM app_settings WHERE ${IS_MARK_SQL}`,
  );
  return new Map(marks.map(({ key, value }) => [key.slice(KEY.length), Number(value)]));
}

export function markStatements(id: string, isAvailable: number): BatchStatement[] {
  return [
    {
      // Of dishes that are gone.
      statement: `DELETE FROM app_settings WHERE ${IS_MARK_SQL}
        AND SUBSTR(key, ${KEY.length + 1}) NOT IN (SELECT id FROM menu_items)`,
    },
    settingUpsertStatement(KEY + id, String(isAvailable)),
  ];
}

/** The server says the same by now, and is heard again, unless somebody has marked the dish anew meanwhile. */
export function agreedMarkStatement(id: string, isAvailable: number): BatchStatement {
  return {
    statement: 'DELETE FROM app_settings WHERE key = ? AND value = ?',
    values: [KEY + id, String(isAvailable)],
  };
}

/** The owner has decided, and the server is heard again. What is still to be sent, nobody has decided yet. */
export function decidedMarkStatement(id: string): BatchStatement {
  return {
    statement: `DELETE FROM app_settings WHERE key = ?
      AND NOT EXISTS (SELECT 1 FROM menu_items WHERE id = ? AND is_dirty = 1)`,
    values: [KEY + id, id],
  };
}
