import { readServerTime } from '@/lib/server-time';
import { ReportParseError } from './report-source';

export type Fields = Record<string, unknown>;

/** An answer, or a part of it, must at least have the right shape. What it lacks inside takes its default. */
export function objectOf(value: unknown, what: string): Fields {
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value as Fields;
  throw new ReportParseError(`jawaban ${what} tidak dikenal`);
}

/** The same of an answer that is a list. */
export function rowsOf<Row>(value: unknown, what: string, rowOf: (fields: Fields) => Row): Row[] {
  if (!Array.isArray(value)) throw new ReportParseError(`jawaban ${what} tidak dikenal`);
  return listOf(value, rowOf);
}

export function listOf<Row>(value: unknown, rowOf: (fields: Fields) => Row): Row[] {
  return Array.isArray(value) ? value.map((row) => rowOf((row ?? {}) as Fields)) : [];
}

/** Money that came as text isn't money. */
export function number(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}

export function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' ? value : null;
}

export function text(value: unknown, otherwise = ''): string {
  return typeof value === 'string' ? value : otherwise;
}

export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

export function timeOrNull(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const time = readServerTime(value)?.time ?? new Date(value);
  return Number.isNaN(time.getTime()) ? null : time.toISOString();
}

/** Fields that keep their names. */
export const numbers = <Name extends string>(fields: Fields, ...names: Name[]) => pick(fields, names, number);
export const texts = <Name extends string>(fields: Fields, ...names: Name[]) =>
  pick(fields, names, (value) => text(value));
export const textsOrNull = <Name extends string>(fields: Fields, ...names: Name[]) =>
  pick(fields, names, textOrNull);

function pick<Name extends string, Value>(
  fields: Fields,
  names: readonly Name[],
  read: (value: unknown) => Value,
): Record<Name, Value> {
  return Object.fromEntries(names.map((name) => [name, read(fields[name])])) as Record<Name, Value>;
}
