import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';

type ChildTable = 'order_item_modifiers' | 'order_item_components';
export type LineChildren<Table extends ChildTable> = ReadonlyMap<string | null, Tables[Table][]>;

/** By order line of these orders: the options chosen for it, or what was in its bundle. */
export async function readLineChildren<Table extends ChildTable>(
  table: Table,
  orderIds: readonly string[],
  read: Query = query,
): Promise<LineChildren<Table>> {
  const rows = await read<Tables[Table]>(
    `SELECT anak.* FROM ${table} AS anak JOIN order_items AS oi ON oi.id = anak.order_item_id
     WHERE oi.order_id IN (${marks(orderIds)}) ORDER BY anak.rowid`,
    orderIds,
  );
  return groupBy(rows, (row) => row.order_item_id);
}
