import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { nowIso } from '@/lib/time';

/** How often the outlet's data has been emptied here; null when this tablet doesn't know. */
export async function readOutletResetCounter(outletId: string, read: Query = query): Promise<number | null> {
  const stored = await readSetting(keyOf(outletId), read);
  return stored !== null && /^\d+$/.test(stored) ? Number(stored) : null;
}

/** Who registers a tablet writes the statement with the rest of it. */
export async function seedOutletResetCounter(outletId: string, counter: number): Promise<void> {
  await runBatch(seedCounterStatement(outletId, counter));
}

/** The first count that a tablet hears of. One that it already has stays. */
export function seedCounterStatement(outletId: string, counter: number): BatchStatement[] {
  if (!outletId || !Number.isSafeInteger(counter) || counter < 0) return [];
  return [
    {
      statement: 'INSERT OR IGNORE INTO app_settings (key, value, updated_at) VALUES (?, ?, ?)',
      values: [keyOf(outletId), String(counter), nowIso()],
    },
  ];
}

export async function writeOutletResetCounter(outletId: string, counter: number): Promise<void> {
  await runBatch([counterStatement(outletId, counter)]);
}

export function counterStatement(outletId: string, counter: number): BatchStatement {
  return settingUpsertStatement(keyOf(outletId), String(counter));
}

function keyOf(outletId: string): string {
  return `kosong_ke:${outletId}`;
}
