const MINUTE_MS = 60_000;
const DAY_MINUTES = 24 * 60;
/** How far back a game may be said to have begun. */
export const ARENA_MAX_BACKDATE_MINUTES = 360;

/** "1 jam 25 menit", or short "1 jam 25 mnt". */
export function formatPlayDuration(minutes: number, short = false): string {
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
  const unit = short ? 'mnt' : 'menit';
  if (hours === 0) return `${rest} ${unit}`;
  return rest === 0 ? `${hours} jam` : `${hours} jam ${rest} ${unit}`;
}

/** 01:05:09 */
export function formatElapsedClock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60].map(two).join(':');
}

/** From the first clock time to the second, over midnight where need be; 0 when either can't be read. */
export function clockSpanMinutes(from: string, to: string): number {
  const [start, end] = [minuteOfDay(from), minuteOfDay(to)];
  if (start === null || end === null) return 0;
  return end > start ? end - start : end - start + DAY_MINUTES;
}

export interface TypedStart {
  /** For the server. */
  mulaiSejak: string;
  /** For how long the guest has played. */
  minutes: number;
}

/** When a guest began who plays already, as typed on the tablet's own clock. A text says why it can't be. */
export function parseArenaStartTime(text: string, now: Date): TypedStart | string {
  const [, hour, minute] = /^(\d{1,2})[:.](\d{2})$/.exec(text.trim()) ?? [];
  if (Number(hour ?? 24) > 23 || Number(minute) > 59) return 'Isi jam mulai, misalnya 13.00.';
  const start = new Date(now);
  start.setHours(Number(hour), Number(minute), 0, 0);
  const isYesterday = start > now;
  if (isYesterday) start.setDate(start.getDate() - 1);
  const elapsed = now.getTime() - start.getTime();
  if (elapsed > ARENA_MAX_BACKDATE_MINUTES * MINUTE_MS) {
    if (isYesterday) return 'Jam mulai tidak boleh melewati jam sekarang.';
    return `Jam mulai paling jauh ${ARENA_MAX_BACKDATE_MINUTES / 60} jam ke belakang.`;
  }
  return { mulaiSejak: start.toISOString(), minutes: Math.floor(elapsed / MINUTE_MS) };
}

function minuteOfDay(clock: string): number | null {
  const [, hour, minute] = /^(\d{1,2})[.:](\d{2})$/.exec(clock.trim()) ?? [];
  return hour === undefined ? null : Number(hour) * 60 + Number(minute);
}

function two(value: number): string {
  return String(value).padStart(2, '0');
}
