import { query, type BatchStatement, type Query } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { wibDate } from '@/lib/time';

/** A setting for each dish: two that are marked at the same moment don't lose each other. */
const KEY = 'tersedia:';
/** Halls sell on after midnight, and breakfast begins before six. */
const NIGHT_MS = 4 * 60 * 60_000;

const keyOfToday = () => `${KEY}${wibDate(new Date(Date.now() - NIGHT_MS))}:`;

/**
 * What was marked on this tablet today as sold out (0) or as there again (1), by dish. Whoever stands at the counter knows
 * it first: the owner may agree in the evening, and until then the server says the opposite.
 */
export async function markedToday(read: Query = query): Promise<ReadonlyMap<string, number>> {
  const today = keyOfToday();
  const marks = await read<{ key: string; value: string }>(
    'SELECT key, value FROM app_settings WHERE key GLOB ?',
    [`${today}*`],
  );
  return new Map(marks.map(({ key, value }) => [key.slice(today.length), Number(value)]));
}

export function markStatements(id: string, isAvailable: number): BatchStatement[] {
  const today = keyOfToday();
  return [
    {
      statement: `DELETE FROM app_settings WHERE key GLOB '${KEY}*' AND key NOT GLOB ?`,
      values: [`${today}*`],
    },
    settingUpsertStatement(today + id, String(isAvailable)),
  ];
}

/** The server says the same by now, and is heard again, unless somebody has marked the dish anew meanwhile. */
export function forgetMarkStatement(id: string, isAvailable: number): BatchStatement {
  return {
    statement: 'DELETE FROM app_settings WHERE key = ? AND value = ?',
    values: [keyOfToday() + id, String(isAvailable)],
  };
}
