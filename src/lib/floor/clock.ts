import { formatWibClock, toWibTime } from '@/lib/time';

const DAY_MINUTES = 24 * 60;

/** Minutes of the day of a time as reservations keep it: 19:30, 7.05, 19:30:00. */
export function clockTextMinutes(text: string | null | undefined): number | null {
  const [, hours, minutes] = /^(\d{1,2})[:.](\d{2})/.exec(text ?? '') ?? [];
  return hours === undefined ? null : Number(hours) * 60 + Number(minutes);
}

/** 19:30 as people read it: 19.30. What is no time stays as it is. */
export function formatClockText(text: string): string {
  return clockAfterMinutes(text, 0) || text;
}

/** The clock so many minutes later, or earlier, also over midnight; empty when the text is no time. */
export function clockAfterMinutes(text: string | null | undefined, minutes: number): string {
  const start = clockTextMinutes(text);
  if (start === null) return '';
  const minute = (((start + Math.round(minutes)) % DAY_MINUTES) + DAY_MINUTES) % DAY_MINUTES;
  return [Math.floor(minute / 60), minute % 60].map((part) => String(part).padStart(2, '0')).join('.');
}

export function wibClockText(time: number): string {
  return formatWibClock(new Date(time));
}

export function wibMinuteOfDay(time: number): number {
  const wib = toWibTime(new Date(time));
  return wib.getUTCHours() * 60 + wib.getUTCMinutes();
}

/** How long until that time of today; below zero once it has passed. */
export function minutesUntilClock(text: string | null | undefined, now: number): number | null {
  const minutes = clockTextMinutes(text);
  return minutes === null ? null : minutes - wibMinuteOfDay(now);
}

/** "45 menit", "2 jam", "1 jam 30 menit". */
export function formatMealDuration(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  const [hours, rest] = [Math.floor(whole / 60), whole % 60];
  if (hours === 0) return `${rest} menit`;
  return rest === 0 ? `${hours} jam` : `${hours} jam ${rest} menit`;
}

/** How long the table is the guests', by their own reservation or else as everybody's. */
export function mealTimeLine(arrival: string, ownMinutes: number | null, usualMinutes: number): string {
  const minutes = ownMinutes && ownMinutes > 0 ? ownMinutes : usualMinutes;
  const end = clockAfterMinutes(arrival, minutes);
  return `Lama makan ${formatMealDuration(minutes)}${end && `, sampai ${end}`}`;
}

/** What to tell guests who book; their form says the same with the hour set apart. */
export function mealTimeAdvice(arrival: string, minutes: number): string {
  const end = clockAfterMinutes(arrival, minutes);
  const told = end ? `: meja dipakai sampai pukul ${end}.` : ' batas waktu makannya.';
  return `Lama makan ${formatMealDuration(minutes)}. Beri tahu tamu${told}`;
}
