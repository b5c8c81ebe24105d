import { query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';

/** By order line of these orders: the options chosen for it, or what was in its bundle. */
export async function readLineChildren<Table extends 'order_item_modifiers' | 'order_item_components'>(
  table: Table,
  ...orderIds: string[]
): Promise<Map<string | null, Tables[Table][]>> {
  const rows = await query<Tables[Table]>(
    `SELECT anak.* FROM ${table} AS anak JOIN order_items AS oi ON oi.id = anak.order_item_id
     WHERE oi.order_id IN (${marks(orderIds)}) ORDER BY anak.rowid`,
    orderIds,
  );
  return groupBy(rows, (row) => row.order_item_id);
}
