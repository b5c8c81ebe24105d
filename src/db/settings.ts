/*
 * Reads and writes texts of the `app_settings` table by their keys. Reads run at once through the
 * query function handed in, while the upsert and the delete only build statements, which change
 * nothing until the caller runs them.
 */
import { query, type BatchStatement, type Query } from './database';
import { marks } from './statements';
import { nowIso } from '@/lib/time';

/** The stored text of one setting, null where it was never written. */
export async function readSetting(key: string, read: Query = query): Promise<string | null> {
  return (await readSettings([key], read))[key] ?? null;
}

export async function readSettings<Key extends string>(
  keys: readonly Key[],
  read: Query = query,
): Promise<Partial<Record<Key, string>>> {
  const rows = await read<{ key: Key; value: string }>(
    `SELECT key, value FROM app_settings WHERE key IN (${marks(keys)})`,
    keys,
  );
  // A key without a row is absent here, which `readSetting` turns into null. An empty list gives
  // `IN ()`, which SQLite takes as matching nothing.
  return Object.fromEntries(rows.map(({ key, value }) => [key, value])) as Partial<Record<Key, string>>;
}

export function settingUpsertStatement(key: string, value: string): BatchStatement {
  return {
    statement: `INSERT INTO app_settings (key, value, updated_at) VALUES (?, ?, ?)
      ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    values: [key, value, nowIso()],
  };
}

export function deleteSettingStatement(key: string): BatchStatement {
  return { statement: 'DELETE FROM app_settings WHERE key = ?', values: [key] };
}
