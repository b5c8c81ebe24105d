import { todayWib, toWibTime, wibDate, wibDayBounds } from './time';

/** Two moments, both of which belong to it. */
export interface Period {
  from: string;
  to: string;
}

export type PeriodPreset = 'today' | '7d' | '30d' | 'this_month' | 'this_year';

/** The presets end with today. */
export function reportDateRange(preset: PeriodPreset, now = new Date()): Period {
  const today = wibDate(now);
  const first: Record<PeriodPreset, string> = {
    today,
    '7d': wibDatePlusDays(now, -6),
    '30d': wibDatePlusDays(now, -29),
    this_month: `${today.slice(0, 7)}-01`,
    this_year: `${today.slice(0, 4)}-01-01`,
  };
  return { from: wibDayStartIso(first[preset]), to: wibDayEndIso(today) };
}

export function wibDatePlusDays(time: Date | string, days = 0): string {
  const date = toWibTime(time);
  date.setUTCDate(date.getUTCDate() + days);
  return date.toISOString().slice(0, 10);
}

export function wibDayStartIso(date: string): string {
  return wibDayBounds(date)[0];
}

/** The last moment of the day, where `wibDayBounds` gives the first one after it. */
export function wibDayEndIso(date: string): string {
  return new Date(Date.parse(wibDayBounds(date)[1]) - 1).toISOString();
}

/** The business days of a period, as expenses and exports name them. */
export function wibDaysOf({ from, to }: Period): [string, string] {
  return [wibDate(from), wibDate(to)];
}

/** One business day as a period. */
export function wibDayPeriod(date = todayWib()): Period {
  return { from: wibDayStartIso(date), to: wibDayEndIso(date) };
}

/** Reports take moments as well as business days. */
export function toRangeStartIso(time: string): string {
  return isDay(time) ? wibDayStartIso(time) : time;
}

export function toRangeEndIso(time: string): string {
  return isDay(time) ? wibDayEndIso(time) : time;
}

function isDay(text: string): boolean {
  return /^\d{4}-\d{2}-\d{2}$/.test(text);
}
