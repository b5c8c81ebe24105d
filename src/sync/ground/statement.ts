import type { BatchStatement } from '@/db/database';
import { textOf } from '@/lib/parse-object';

/** A row as the server sent it. */
export type PulledRow = Record<string, unknown>;

/** One statement of a pull, with what the books on refused and waiting rows need to know of it. */
export interface PullStatement extends BatchStatement {
  tabel?: string;
  /** Empty where the statement touches several rows. */
  baris?: string;
  /** The row that it writes; of a sweep, the ids that it removes. */
  isi?: unknown;
  /** The next statement stands in the same transaction. */
  bersambung?: true;
}

/** What the pull writes to, and what it reads from, by table. */
export type PulledTables = Partial<Record<string, PulledRow[]>>;

/** Tables that aren't known by their `id` alone. */
const CONFLICT_KEYS: Readonly<Record<string, readonly string[]>> = {
  item_modifiers: ['item_id', 'modifier_id'],
  menu_item_components: ['parent_item_id', 'child_item_id'],
  user_permissions: ['user_id'],
  loyalty_programs: ['outlet_id'],
  loyalty_tiers: ['outlet_id', 'tier_order'],
  loyalty_members: ['outlet_id', 'phone'],
};
const BY_ID = ['id'];

export function conflictKeyOf(table: string): readonly string[] {
  return CONFLICT_KEYS[table] ?? BY_ID;
}

export function pulledRowUnitKey(table: string, row: PulledRow): string {
  const values = conflictKeyOf(table).map((column) => textOf(row[column]));
  return `${table}:${values.join('~')}`;
}

export function tagPullStatement(
  built: BatchStatement,
  table: string,
  row: PulledRow,
  unit = pulledRowUnitKey(table, row),
): PullStatement {
  return { ...built, tabel: table, baris: textOf(row.id ?? row.user_id), isi: row, unit };
}

/** A statement without a unit stands alone, known by its place. */
export function unitAt(statement: PullStatement, index: number): string {
  return statement.unit ?? `#${index}`;
}
