import { PARENT_REFERENCES } from '@/sync/pull/parent-references';
import { isOrderChild } from './orders';
import type { Records, Row } from './records';

/** Tablets that have them already couldn't tell what they name. */
export function resendNaming(records: Records, table: string, id: unknown): void {
  for (const [child, references] of Object.entries(PARENT_REFERENCES)) {
    const columns = references.filter(({ induk }) => induk === table).map(({ kolom }) => kolom);
    for (const row of records.rows(child)) {
      if (!columns.some((column) => row[column] === id)) continue;
      // A line comes with its order.
      if (isOrderChild(child)) records.change('orders', orderOf(records, row), {});
      else records.change(child, row.id, {});
    }
  }
}

function orderOf(records: Records, { order_id, order_item_id }: Row): unknown {
  return order_id ?? records.find('order_items', order_item_id)?.data.order_id;
}
