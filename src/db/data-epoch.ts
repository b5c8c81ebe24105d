import { newId } from '@/lib/uuid';
import { query, run, type BatchStatement, type Query } from './database';
import { readSetting, settingUpsertStatement } from './settings';

const CURRENT = 'epoch_versi';
const PREVIOUS = 'epoch_versi_sebelum';
/** Since a backup was restored, the server hasn't told yet what it knows of its data. */
export const RESTORED_KEY = 'pulih_belum_ditarik';

/** Names this generation of the tablet's data, so that the server can tell it from data replaced since. */
export async function readDataEpoch(read: Query = query): Promise<string> {
  const stored = await readSetting(CURRENT, read);
  if (stored !== null) return stored;
  await run('INSERT OR IGNORE INTO app_settings (key, value) VALUES (?, ?)', [CURRENT, newId()]);
  return (await readSetting(CURRENT, read)) ?? '';
}

export async function readPreviousDataEpoch(read: Query = query): Promise<string> {
  return (await readSetting(PREVIOUS, read)) ?? '';
}

/**
 * Belongs into the batch that replaces the data. Who replaces the settings too reads the old epoch
 * first and passes it.
 */
export function rotateDataEpochStatements(previous?: string): BatchStatement[] {
  const remember =
    previous === undefined
      ? {
          statement: `INSERT INTO app_settings (key, value) SELECT ?, value FROM app_settings WHERE key = ?
            ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
          values: [PREVIOUS, CURRENT],
        }
      : settingUpsertStatement(PREVIOUS, previous);
  return [remember, settingUpsertStatement(CURRENT, newId())];
}
