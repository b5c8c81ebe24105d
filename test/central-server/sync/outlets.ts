import type { Business, ServerDevice } from '#test/central-server/business';
import type { PushRecord } from './push';
import type { Records, Row } from './records';

/** What names no outlet itself is that one's to which its owner belongs; without an owner, the whole business's. */
const PART_OF: Readonly<Record<string, readonly [table: string, column: string]>> = {
  order_items: ['orders', 'order_id'],
  order_discounts: ['orders', 'order_id'],
  order_item_modifiers: ['order_items', 'order_item_id'],
  order_item_components: ['order_items', 'order_item_id'],
  cash_mutations: ['shifts', 'shift_id'],
  refund_items: ['refunds', 'refund_id'],
  purchase_order_items: ['purchase_orders', 'purchase_order_id'],
  production_items: ['productions', 'production_id'],
  receivable_payments: ['receivables', 'receivable_id'],
  stock_transfer_items: ['stock_transfers', 'transfer_id'],
  loyalty_point_logs: ['loyalty_members', 'member_id'],
  loyalty_birthday_claims: ['loyalty_members', 'member_id'],
  voucher_usages: ['orders', 'order_id'],
  reservasi_barang: ['dining_reservations', 'reservation_id'],
  dining_tables: ['dining_rooms', 'room_id'],
  price_level_prices: ['price_levels', 'level_id'],
};

/** Whether the tablets of this outlet get such a row. */
export function isForOutlet(records: Records, table: string, row: Row, outletId: string): boolean {
  if (table === 'outlets') return row.id === outletId;
  // What a dish is made of is the same everywhere: each tablet writes its own outlet there.
  if (table === 'item_recipes') return true;
  if (table === 'stock_transfers') return [row.from_outlet_id, row.to_outlet_id].includes(outletId);
  if (row.outlet_id) return row.outlet_id === outletId;
  const [owners, column] = PART_OF[table] ?? [];
  const owner = owners && records.find(owners, row[column!])?.data;
  return !owner || isForOutlet(records, owners, owner, outletId);
}

/** Tablets of older versions don't say where their own purchases belong. */
export function withOutlet({ table, data }: PushRecord, outletId: string): PushRecord {
  const isOwn = table === 'purchase_orders' && !data.outlet_id;
  return { table, data: isOwn ? { ...data, outlet_id: outletId } : data };
}

/** The one that a tablet was registered for. */
export function outletIdOf({ outlets }: Business, { outletId }: ServerDevice): string {
  return outletId ?? outlets?.[0]?.id ?? '';
}
