import { emptyValueOf } from '@/db/empty-columns';
import type { SqlValue } from '@/db/database';

/** A value from the server as the database keeps it: true and false as 1 and 0, lists and objects as JSON. */
export function sqlValueOf(value: unknown): SqlValue {
  if (value === undefined || value === null) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  return typeof value === 'string' ? value : JSON.stringify(value);
}

export type Fact = string | number | null;

/** Nothing, an empty text and none are the same to people. */
export function factOf(value: unknown): Fact {
  if (value === true) return 1;
  if (!value) return null;
  return typeof value === 'string' || typeof value === 'number' ? value : JSON.stringify(value);
}

/** As it stands in the table: some columns are never empty there. */
export const storedValueOf = (table: string, column: string, value: unknown): SqlValue =>
  sqlValueOf(value) ?? emptyValueOf(table, column);
