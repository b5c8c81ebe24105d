import type { BatchStatement, SqlValue } from './database';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { SENT_TABLES, type Tables } from './rows';
import { LATER_COUNTS } from './tables';

type TableName = keyof Tables;
type TableWithId = {
  [Table in TableName]: 'id' extends keyof Tables[Table] ? Table : never;
}[TableName];
type Writable<Table extends TableName> = Partial<Tables[Table]>;
/** The mark for the central server is the builder's, not the caller's. */
type Change<Table extends TableName> = Omit<Writable<Table>, 'is_dirty'>;

/** An INSERT of the given columns that the central server must hear of; the others take their defaults. */
export function insertRow<Table extends TableName>(table: Table, row: Change<Table>): BatchStatement {
  return insertQuietly(table, marked(table, row));
}

/** Changes the given columns of the row with this id, for the central server to hear of. */
export function updateRow<Table extends TableWithId>(
  table: Table,
  id: string,
  changes: Change<Table>,
): BatchStatement {
  return updateQuietly(table, id, marked(table, changes));
}

/** Inserts the row, or changes the given columns of the one that has the same key. */
export function upsertRow<Table extends TableName>(
  table: Table,
  row: Change<Table>,
  key = 'id' as keyof Tables[Table] & string,
): BatchStatement {
  return upsertQuietly(table, marked(table, row), key);
}

/**
 * The same three for what the central server needn't be told: it knows it already, or it travels with
 * another row. Every use says which.
 */
export function insertQuietly<Table extends TableName>(table: Table, row: Writable<Table>): BatchStatement {
  const [columns, values] = columnsOf(row);
  return {
    statement: `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${marks(columns)})`,
    values,
  };
}

export function updateQuietly<Table extends TableWithId>(
  table: Table,
  id: string,
  changes: Writable<Table>,
): BatchStatement {
  const [columns, values] = columnsOf(changes);
  return {
    statement: `UPDATE ${table} SET ${columns.map((column) => `${column} = ?`).join(', ')} WHERE id = ?`,
    values: [...values, id],
  };
}

export function upsertQuietly<Table extends TableName>(
  table: Table,
  row: Writable<Table>,
  key = 'id' as keyof Tables[Table] & string,
): BatchStatement {
  const { statement, values } = insertQuietly(table, row);
  const [columns] = columnsOf(row);
  const changes = columns
    .filter((column) => column !== key)
    .map((column) => `${column} = excluded.${column}`);
  return { statement: `${statement} ON CONFLICT (${key}) DO UPDATE SET ${changes.join(', ')}`, values };
}

/**
 * Breaks the transaction that it stands in when the condition holds: a sync may have changed what the checks
 * before it have read. The smallest integer has no positive twin, which is an error of its own.
 */
export function breakIf(condition: string, values: SqlValue[]): BatchStatement {
  return { statement: `SELECT CASE WHEN ${condition} THEN abs(-9223372036854775807 - 1) END`, values };
}

/** Whether `updateRow` would write any of these columns. */
export function hasChanges(changes: object): boolean {
  return Object.values(changes).some((value) => value !== undefined);
}

/** As many question marks as there are values, for a list in a statement. */
export function marks(values: readonly unknown[]): string {
  return values.map(() => '?').join(', ');
}

/** Columns left undefined are not written. Their names come from code: the row types admit no others. */
function columnsOf(row: object): [string[], SqlValue[]] {
  const entries = Object.entries(row).filter(([, value]) => value !== undefined) as [string, SqlValue][];
  for (const [column] of entries) {
    if (!/^[a-z_][a-z0-9_]*$/.test(column)) throw new Error(`Nama kolom tidak sah: ${column}`);
  }
  return [entries.map(([column]) => column), entries.map(([, value]) => value)];
}

/** What two tablets may both change: each compares its own time with the other's. */
const BY_SERVER_CLOCK: readonly TableName[] = ['orders', ...LATER_COUNTS];

/** The row as the next push looks for it, with the time of the change where the table keeps one. */
function marked<Table extends TableName>(table: Table, row: object): Writable<Table> {
  const columns: readonly string[] = SENT_TABLES[table] ?? [];
  return {
    ...(columns.includes('updated_at')
      ? { updated_at: BY_SERVER_CLOCK.includes(table) ? serverNowIso() : nowIso() }
      : {}),
    ...row,
    ...(columns.includes('is_dirty') ? { is_dirty: 1 } : {}),
  } as Writable<Table>;
}
