import type { TableColumn } from '@/db/table-columns';
import { TIME_COLUMNS } from '@/db/time-columns';
import { readServerTime } from '@/lib/server-time';
import { wibDate, wibDayStart } from '@/lib/time';
import type { PulledColumns } from './pulled-columns';

/** What has another name in an answer than here. */
const TABLES: Readonly<Record<string, string>> = {
  outlet: 'outlets',
  gambar_menu: 'menu_images',
  laci_terbuka: 'laci_terbuka_pusat',
};

/**
 * The one door for rows from the central server, which writes 25000 as "25000.00", yes as true and times in forms of its
 * own: behind it they stand as a tablet would have written them, and can be compared with what stands here. It changes
 * the rows themselves, since thousands come each minute and nearly all are right.
 */
export function spellAsHere(columns: PulledColumns, answer: Readonly<Record<string, unknown>>): void {
  for (const name in answer) {
    const known = columns.get(TABLES[name] ?? name);
    if (!known) continue;
    for (const row of [answer[name]].flat() as (Record<string, unknown> | null)[]) {
      for (const column in row) {
        const value = row[column];
        if (typeof value !== 'string' && typeof value !== 'boolean') continue;
        const facts = known.get(column);
        if (facts) row[column] = spelled(column, facts, value);
      }
    }
  }
}

function spelled(column: string, { isText, mayBeEmpty }: TableColumn, value: string | boolean): unknown {
  if (value === '') return mayBeEmpty ? null : value;
  if (!isText) return Number.isFinite(Number(value)) ? Number(value) : value;
  const kind = TIME_COLUMNS.get(column);
  if (!kind || typeof value === 'boolean') return value;
  // 2026-12-29 or 2026-12-29T11:30:00.000Z, as nearly all of them.
  if (value.length === 10 || (kind === 'moment' && value.length === 24 && value.endsWith('Z'))) return value;
  const time = readServerTime(value)?.time;
  if (!time) return value;
  const iso = time.toISOString();
  if (kind === 'moment') return iso;
  // A day that went through a clock may begin at midnight here.
  const day = wibDate(time);
  const isMidnight = wibDayStart(day).getTime() === time.getTime();
  if (kind === 'dated') return isMidnight ? `${day}T00:00:00.000Z` : iso;
  return isMidnight ? day : value.slice(0, 10);
}
