import { query } from '@/db/background';
import type { BatchStatement, SqlValue } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { nowIso } from '@/lib/time';

const KEY = 'pull_master_utuh_pada';
const RETRY_MS = 5 * 60_000;

/**
 * The server leaves out the lists of master data that haven't changed. From this moment on they are wanted all the
 * same: something here differs from them.
 */
export function wantWholeMastersStatement(
  condition = 'TRUE',
  values: readonly SqlValue[] = [],
): BatchStatement {
  const now = nowIso();
  return {
    statement: `INSERT INTO app_settings (key, value, updated_at) SELECT ?, ?, ? WHERE ${condition}
      ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    values: [KEY, now, now, ...values],
  };
}

/** After an answer that held them all. Rows that couldn't come in are tried again later. */
export function gotWholeMastersStatement(isComplete: boolean): BatchStatement {
  return isComplete ? deleteSettingStatement(KEY) : settingUpsertStatement(KEY, inAWhile());
}

/** The same after an answer with only some of the lists, which says nothing of the others. */
export function gotSomeMastersStatements(isComplete: boolean): BatchStatement[] {
  if (isComplete) return [];
  const statement = 'INSERT OR IGNORE INTO app_settings (key, value, updated_at) VALUES (?, ?, ?)';
  return [{ statement, values: [KEY, inAWhile(), nowIso()] }];
}

export async function wantsWholeMasters(): Promise<boolean> {
  const from = await readSetting(KEY, query);
  const wait = Date.parse(from ?? '') - Date.now();
  // A time further away was written before the clock was set back.
  return wait <= 0 || wait > RETRY_MS;
}

const inAWhile = () => new Date(Date.now() + RETRY_MS).toISOString();
