import type { BatchStatement, SqlValue } from './database';
import type { Tables } from './rows';

type TableName = keyof Tables;
type TableWithId = {
  [Table in TableName]: 'id' extends keyof Tables[Table] ? Table : never;
}[TableName];
type Writable<Table extends TableName> = Partial<Tables[Table]>;

/** An INSERT of the given columns; the others take their defaults. */
export function insertRow<Table extends TableName>(table: Table, row: Writable<Table>): BatchStatement {
  const [columns, values] = columnsOf(row);
  return {
    statement: `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${marks(columns)})`,
    values,
  };
}

/** Changes the given columns of the row with this id. */
export function updateRow<Table extends TableWithId>(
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

/** Inserts the row, or changes the given columns of the one that has the same key. */
export function upsertRow<Table extends TableName>(
  table: Table,
  row: Writable<Table>,
  key = 'id' as keyof Tables[Table] & string,
): BatchStatement {
  const { statement, values } = insertRow(table, row);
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
