import { factsOf, tablesWith } from '@/db/tables';
import { textOf } from '@/lib/parse-object';

type Row = Readonly<Record<string, unknown>>;

/** The tables whose rows are only whole with what belongs to them, and what such a unit is called. */
const UNITS = {
  orders: 'nota',
  purchase_orders: 'pembelian',
  productions: 'produksi',
  stock_transfers: 'transfer',
} as const;
export type UnitTable = keyof typeof UNITS;

/** Which column names the head; the belongings of an order's lines name their line. */
const MEMBERS: Readonly<Record<string, { of: UnitTable; column: string }>> = Object.fromEntries(
  tablesWith('sent', 'along').flatMap((table) => {
    const [column, parent] = factsOf(table).partOf!;
    const { sent, partOf } = factsOf(parent);
    const head = sent === 'along' ? partOf![1] : parent;
    return isUnitTable(head) ? [[table, { of: head, column }]] : [];
  }),
);

export interface UnitHead {
  table: UnitTable;
  id: string;
}

export function isUnitTable(table: string): table is UnitTable {
  return table in UNITS;
}

/** Rows that only exist as a part of their head. */
export function isMemberTable(table: string): boolean {
  return table in MEMBERS;
}

/** What the row belongs to, or is the head of; nothing where it stands alone or its line isn't known. */
export function unitHeadOf(
  table: string,
  row: Row,
  orderOfLine: ReadonlyMap<unknown, unknown>,
): UnitHead | null {
  if (isUnitTable(table)) return headWith(table, row.id);
  const member = MEMBERS[table];
  if (!member) return null;
  const named = row[member.column];
  return headWith(member.of, member.column === 'order_item_id' ? orderOfLine.get(named) : named);
}

export function unitKey({ table, id }: UnitHead): string {
  return `${UNITS[table]}:${id}`;
}

/** The order that a unit's key names. */
export function orderOfUnit(key: string): string | undefined {
  const start = unitKey({ table: 'orders', id: '' });
  return key.startsWith(start) ? key.slice(start.length) : undefined;
}

/** Something that belongs to the stored row hasn't been accepted by the server. */
export function hasUnsentMembers(head: UnitTable): string {
  const unsent = Object.entries(MEMBERS)
    .filter(([, { of }]) => of === head)
    .map(([table, { column }]) => {
      const named = `${table}.${column}`;
      const isOfHead =
        column === 'order_item_id'
          ? `${named} IN (SELECT id FROM order_items WHERE order_id = ${head}.id)`
          : `${named} = ${head}.id`;
      // The plus makes SQLite look among what belongs to the head, not among all that waits after years alone.
      return `EXISTS (SELECT 1 FROM ${table} WHERE ${isOfHead} AND +${table}.is_dirty = 1)`;
    });
  return `(${unsent.join(' OR ')})`;
}

function headWith(table: UnitTable, id: unknown): UnitHead | null {
  return id ? { table, id: textOf(id) } : null;
}
