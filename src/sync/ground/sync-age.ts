import { formatClock } from '@/lib/time';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'Mei', 'Jun', 'Jul', 'Agu', 'Sep', 'Okt', 'Nov', 'Des'];
const DAY_MS = 24 * 60 * 60_000;

/** A moment as briefly as it is clear, in the device's own zone: "08.05", "kemarin 23.50", "3 Agu 09.05". Empty when there is none. */
export function formatSyncAge(time: string | null | undefined, now = new Date()): string {
  return describe(time, now, '');
}

export function formatLastSyncTime(time: string | null | undefined, now = new Date()): string {
  return describe(time, now, 'pukul ') || 'belum pernah';
}

function describe(time: string | null | undefined, now: Date, today: string): string {
  if (!time || Number.isNaN(Date.parse(time))) return '';
  const then = new Date(time);
  const clock = formatClock(then);
  const days = Math.round((startOfDay(now) - startOfDay(then)) / DAY_MS);
  if (days <= 0) return today + clock;
  return days === 1 ? `kemarin ${clock}` : `${then.getDate()} ${MONTHS[then.getMonth()]} ${clock}`;
}

function startOfDay(time: Date): number {
  return Date.UTC(time.getFullYear(), time.getMonth(), time.getDate());
}
