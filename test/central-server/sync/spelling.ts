import type { Habits } from '#test/central-server/habits';
import type { Row } from './records';

const HOURS_AHEAD = 7;
const SWITCH =
  /^(is|can|payment|receipt|notif|fitur|laci|asal|dari)_|^(cancelled|jual_pecahan|harga_terkunci|khusus_member|dicabut|pernah_dikirim)$|_wajib_/;
const AMOUNT =
  /price|amount|total|cash|value|cost|hpp|fee|rate|pct|quantity|qty|discount|saldo|stock|spend|faktor/;
const MOMENT = /(^|_)(at|pada)$|^clock_|^valid_/;
const DAY = /_date$|^active_(from|to)$/;

/** Tablets have sent the row in their own way, and get it in the server's. */
export function spelledRow(row: Row, habits: Habits): Row {
  return Object.fromEntries(
    Object.entries(row).map(([column, value]) => [column, spelled(column, value, habits)]),
  );
}

function spelled(column: string, value: unknown, habits: Habits): unknown {
  if (value === null) return habits.leavesTextsEmpty ? '' : value;
  if (typeof value === 'number') {
    if (SWITCH.test(column)) return habits.saysTrueAndFalse ? value === 1 : value;
    return habits.writesAmountsAsText && AMOUNT.test(column) ? decimal(value) : value;
  }
  if (typeof value !== 'string') return value;
  if (MOMENT.test(column)) return spelledTime(value, habits);
  return DAY.test(column) ? spelledDay(value, habits) : value;
}

const decimal = (value: number) => (Number.isInteger(value) ? `${value}.00` : String(value));

export function spelledTime(text: string, { writesTimes: way }: Habits): string {
  const time = timeOf(text);
  if (way === 'as sent' || Number.isNaN(time)) return text;
  const iso = new Date(time).toISOString();
  if (way === 'without zone') return iso.replace('T', ' ').replace('Z', '');
  if (way === 'to the microsecond') return iso.replace('Z', '000+00');
  return new Date(time + HOURS_AHEAD * 3_600_000).toISOString().replace('Z', '+07:00');
}

function spelledDay(day: string, { writesDays: way }: Habits): string {
  if (way === 'alone' || day.length !== 10) return day;
  const midnight = Date.parse(day);
  return new Date(way === 'as midnight' ? midnight : midnight - HOURS_AHEAD * 3_600_000).toISOString();
}

/** What it has written itself, too. */
export function timeOf(text: string): number {
  const whole = text.replace(' ', 'T').replace(/\+00$/, 'Z');
  return Date.parse(/Z$|[+-]\d\d:\d\d$/.test(whole) ? whole : `${whole}Z`);
}
