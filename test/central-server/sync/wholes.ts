import { groupBy } from '@/lib/group-by';
import type { PushRecord } from './push';

/** What is only whole together with something else, and which column names that. */
const PART_OF: Readonly<Record<string, string>> = {
  orders: 'id',
  order_items: 'order_id',
  order_discounts: 'order_id',
  purchase_orders: 'id',
  purchase_order_items: 'purchase_order_id',
  productions: 'id',
  production_items: 'production_id',
  stock_transfers: 'id',
  stock_transfer_items: 'transfer_id',
  dining_reservations: 'id',
  reservasi_barang: 'reservation_id',
};

/** An order with all that belongs to it, a purchase with its items, or a record that stands alone. */
export function wholesOf(records: readonly PushRecord[]): PushRecord[][] {
  const orderOf = new Map(
    records.filter(({ table }) => table === 'order_items').map(({ data }) => [data.id, data.order_id]),
  );
  const wholeOf = (record: PushRecord) => {
    const { table, data } = record;
    if (table === 'stock_mutations' && data.reference_type === 'production') return data.reference_id;
    if (table === 'order_item_modifiers' || table === 'order_item_components') {
      return orderOf.get(data.order_item_id) ?? record;
    }
    return data[PART_OF[table] ?? ''] ?? record;
  };
  return [...groupBy(records, wholeOf).values()];
}
