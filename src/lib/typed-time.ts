const two = (value: number) => String(value).padStart(2, '0');

/**
 * A day as people type it (23/12/2026, 23-12-26, 231226, also 2026-12-23) in its stored form; null when it is
 * none. Two digits of a year mean the last hundred years, or the ten that come.
 */
export function readTypedDay(typed: string): string | null {
  const text = typed.trim();
  const [, year = '', month = '', day = ''] =
    /^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ??
    turned(/^(\d{1,2})\D+(\d{1,2})\D+(\d{4}|\d{2})$/.exec(text)) ??
    turned(/^(\d{2})(\d{2})(\d{4}|\d{2})$/.exec(text)) ??
    [];
  if (!year) return null;
  const whole = year.length === 4 ? Number(year) : fullYear(Number(year));
  const found = new Date(Date.UTC(whole, Number(month) - 1, Number(day)));
  const isDay = found.getUTCMonth() === Number(month) - 1 && found.getUTCDate() === Number(day);
  return isDay && whole >= 1900 ? found.toISOString().slice(0, 10) : null;
}

/** A time of day as people type it (9.41, 09:41, 941, 9) in its stored form, HH:MM; null when it is none. */
export function readTypedClock(typed: string): string | null {
  const text = typed.trim();
  const [, hour, minute = '0'] =
    /^(\d{1,2})(?:\s*[.:,]\s*(\d{2}))?$/.exec(text) ?? /^(\d{1,2})(\d{2})$/.exec(text) ?? [];
  if (hour === undefined || Number(hour) > 23 || Number(minute) > 59) return null;
  return `${two(Number(hour))}:${two(Number(minute))}`;
}

/** Puts the signs between the digits while they are typed one after the other; an edit elsewhere stays as it is. */
export function withSigns(typed: string, before: string, sign: string): string {
  const isAppended = typed.length === before.length + 1 && typed.startsWith(before);
  const groups = typed.split(sign);
  if (!isAppended || groups.length > 2 || !/^\d{3}$/.test(groups.at(-1)!)) return typed;
  return `${typed.slice(0, -1)}${sign}${typed.at(-1)}`;
}

function turned(match: RegExpExecArray | null): string[] | null {
  return match && [match[0], match[3]!, match[2]!, match[1]!];
}

function fullYear(year: number): number {
  const now = new Date().getFullYear();
  const inCentury = now - (now % 100) + year;
  return inCentury > now + 10 ? inCentury - 100 : inCentury;
}
