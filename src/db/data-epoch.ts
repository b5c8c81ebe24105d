import { newId } from '@/lib/uuid';
import { run, type BatchStatement } from './database';
import { readSetting, settingStatement } from './settings';

const CURRENT = 'epoch_versi';
const PREVIOUS = 'epoch_versi_sebelum';

/** Names this generation of the tablet's data, so that the server can tell it from data replaced since. */
export async function readDataEpoch(): Promise<string> {
  const stored = await readSetting(CURRENT);
  if (stored !== null) return stored;
  await run('INSERT OR IGNORE INTO app_settings (key, value) VALUES (?, ?)', [CURRENT, newId()]);
  return (await readSetting(CURRENT)) ?? '';
}

export async function readPreviousDataEpoch(): Promise<string> {
  return (await readSetting(PREVIOUS)) ?? '';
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
      : settingStatement(PREVIOUS, previous);
  return [remember, settingStatement(CURRENT, newId())];
}
