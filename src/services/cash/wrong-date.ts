import { getFirst, runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { heardServerTime } from '@/lib/server-clock';
import { formatDateTime, parseStoredTime } from '@/lib/time';

/** A tablet in the wrong time zone shows the right hour all the same. */
const OFF_BY_MS = 3 * 60 * 60_000;
const TOLD_KEY = 'tanggal_diperiksa';

export interface WrongDate {
  teks: string;
  /** The sale that tells it, where the server can't. It may have the wrong date itself: that is said once. */
  nota: string | null;
}

/** Whether a shift that is opened now would stand on another day, in another month or year. */
export async function findWrongDate(): Promise<WrongDate | null> {
  const now = Date.now();
  const shown = `Tanggal tablet ini ${formatDateTime(new Date(now))}.`;
  const right = heardServerTime();
  if (right) {
    const isOff = Math.abs(right.getTime() - now) >= OFF_BY_MS;
    return isOff ? { teks: `${shown} Menurut pusat sekarang ${formatDateTime(right)}.`, nota: null } : null;
  }
  const [last, told] = await Promise.all([
    getFirst<{ id: string; created_at: string }>(
      "SELECT id, created_at FROM orders WHERE created_at <> '' ORDER BY created_at DESC LIMIT 1",
    ),
    readSetting(TOLD_KEY),
  ]);
  if (!last || last.id === told || !isLongBefore(now, last.created_at)) return null;
  return { teks: `${shown} Pesanan terakhir tercatat ${formatDateTime(last.created_at)}.`, nota: last.id };
}

/** More than any time zone explains. */
export function isLongBefore(now: number, stored: string): boolean {
  return parseStoredTime(stored).getTime() - now >= OFF_BY_MS;
}

export function forgetWrongDate({ nota }: WrongDate): Promise<void> {
  return nota ? runBatch([settingUpsertStatement(TOLD_KEY, nota)]) : Promise.resolve();
}
