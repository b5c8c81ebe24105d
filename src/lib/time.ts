const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
/** Western Indonesia Time: no daylight saving, whatever zone the device is set to. */
const WIB_OFFSET_MS = 7 * 60 * MINUTE_MS;

type Time = Date | string;

/** The form of every stored time stamp: ISO 8601 in UTC with milliseconds. */
export function nowIso(): string {
  return new Date().toISOString();
}

/** A date whose UTC fields read as the wall clock in WIB. */
export function toWibTime(time: Time): Date {
  return new Date(instantOf(time).getTime() + WIB_OFFSET_MS);
}

/** The business day of a moment, YYYY-MM-DD. */
export function wibDate(time: Time = new Date()): string {
  return toWibTime(time).toISOString().slice(0, 10);
}

export function todayWib(): string {
  return wibDate();
}

export function wibDateCompact(time: Time = new Date()): string {
  return wibDate(time).replaceAll('-', '');
}

export function wibTimeHm(time: Time = new Date()): string {
  return toWibTime(time).toISOString().slice(11, 16);
}

/** 13.05, whatever zone the tablet is set to. */
export function formatWibClock(time: Time): string {
  return wibTimeHm(time).replace(':', '.');
}

/** 0 is Sunday. */
export function wibWeekday(time: Time = new Date()): number {
  return toWibTime(time).getUTCDay();
}

export function msUntilWibMidnight(time: Time = new Date()): number {
  return wibDayStart(wibDate(time)).getTime() + DAY_MS - instantOf(time).getTime();
}

/** The first moment of a business day. */
export function wibDayStart(date: string): Date {
  return new Date(`${date}T00:00:00+07:00`);
}

/** A business day as time stamps: from the first one up to, not including, the second. */
export function wibDayBounds(from: string, to: string = from): [string, string] {
  return [wibDayStart(from).toISOString(), new Date(wibDayStart(to).getTime() + DAY_MS).toISOString()];
}

/** 23/12/2026 09.41, in the device's own zone; "-" for what is no time. */
export function formatDateTime(time: Time | null | undefined, withClock = true): string {
  const date = instantOf(time ?? '');
  if (Number.isNaN(date.getTime())) return '-';
  const day = `${two(date.getDate())}/${two(date.getMonth() + 1)}/${String(date.getFullYear()).padStart(4, '0')}`;
  return withClock ? `${day} ${formatClock(date)}` : day;
}

/** 09.41, in the device's own zone. */
export function formatClock(time: Time): string {
  const date = instantOf(time);
  return `${two(date.getHours())}.${two(date.getMinutes())}`;
}

/** 09.41 where it was today, else with its day. */
export function formatClockOrDay(time: Time, today = todayWib()): string {
  return wibDate(time) === today ? formatClock(time) : formatDateTime(time);
}

/** A stored day, 2026-12-23, as people write it: 23/12/2026. */
export function formatDay(day: string): string {
  return day.split('-').reverse().join('/');
}

/** The same where its year is known: 23/12. */
export function formatDayOfYear(day: string): string {
  return formatDay(day).slice(0, 5);
}

/** Time stamps that SQL fills in itself carry no zone, but are UTC. */
export function parseStoredTime(text: string): Date {
  return new Date(/[zZ]|[+-]\d\d:?\d\d$/.test(text) ? text : `${text.replace(' ', 'T')}Z`);
}

/** A time that is still to come, since the clock was set back, holds nothing up. */
export function isWithin(now: number, time: number, span: number): boolean {
  return now >= time && now - time < span;
}

function instantOf(time: Time): Date {
  return time instanceof Date ? time : parseStoredTime(time);
}

function two(value: number): string {
  return String(value).padStart(2, '0');
}

/** "baru saja", "5 mnt lalu", "2 jam lalu", "3 hari lalu". */
export function formatRelativeAge(since: string, now: number): string {
  const minutes = Math.floor((now - parseStoredTime(since).getTime()) / 60_000);
  if (minutes < 1) return 'baru saja';
  if (minutes < 60) return `${minutes} mnt lalu`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours} jam lalu` : `${Math.floor(hours / 24)} hari lalu`;
}
