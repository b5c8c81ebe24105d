import type { TransactionTable } from './transaction-tables';

export interface ParentReference {
  kolom: string;
  induk: string;
  /** Without the parent, the row has to wait; otherwise the reference is left out. */
  keras?: true;
  /** Keeps what the server had written, for when the reference is left out. */
  cadangan?: string;
}

const users = (...columns: string[]): ParentReference[] =>
  columns.map((kolom) => ({ kolom, induk: 'users' }));
const soft = (kolom: string, induk: string): ParentReference => ({ kolom, induk });
const hard = (kolom: string, induk: string): ParentReference => ({ kolom, induk, keras: true });

export const PARENT_REFERENCES: Readonly<Record<TransactionTable, readonly ParentReference[]>> = {
  shifts: users('user_id'),
  orders: [
    { kolom: 'shift_id', induk: 'shifts', cadangan: 'shift_id_asal' },
    ...users('user_id', 'waiter_id', 'voided_by'),
    soft('table_id', 'dining_tables'),
    soft('price_level_id', 'price_levels'),
    soft('payment_method_id', 'payment_methods'),
    soft('delivery_partner_id', 'delivery_partners'),
    soft('loyalty_member_id', 'loyalty_members'),
  ],
  order_items: [
    hard('order_id', 'orders'),
    soft('menu_item_id', 'menu_items'),
    soft('variant_id', 'item_variants'),
  ],
  order_item_modifiers: [hard('order_item_id', 'order_items'), soft('option_id', 'modifier_options')],
  order_item_components: [hard('order_item_id', 'order_items'), soft('child_item_id', 'menu_items')],
  order_discounts: [
    hard('order_id', 'orders'),
    soft('promotion_id', 'promotions'),
    soft('voucher_id', 'vouchers'),
    ...users('approved_by'),
  ],
  cash_mutations: [hard('shift_id', 'shifts'), ...users('created_by')],
  stock_mutations: [soft('material_id', 'inventory_materials'), ...users('created_by')],
  refunds: [hard('order_id', 'orders'), soft('shift_id', 'shifts'), ...users('created_by', 'approved_by')],
  refund_items: [hard('refund_id', 'refunds')],
  expenses: [soft('shift_id', 'shifts'), soft('category_id', 'expense_categories'), ...users('created_by')],
  purchase_orders: [soft('supplier_id', 'suppliers'), ...users('created_by')],
  purchase_order_items: [
    hard('purchase_order_id', 'purchase_orders'),
    soft('material_id', 'inventory_materials'),
  ],
  productions: [hard('output_material_id', 'inventory_materials'), ...users('created_by', 'voided_by')],
  production_items: [hard('production_id', 'productions'), hard('material_id', 'inventory_materials')],
  attendances: [hard('user_id', 'users')],
  customers: [],
  receivables: [soft('order_id', 'orders'), ...users('created_by')],
  receivable_payments: [
    hard('receivable_id', 'receivables'),
    soft('shift_id', 'shifts'),
    ...users('created_by'),
  ],
  supplier_payments: [
    soft('supplier_id', 'suppliers'),
    soft('purchase_order_id', 'purchase_orders'),
    soft('shift_id', 'shifts'),
    ...users('created_by'),
  ],
  stock_transfers: users('created_by'),
  stock_transfer_items: [hard('transfer_id', 'stock_transfers'), hard('material_id', 'inventory_materials')],
  loyalty_point_logs: [hard('member_id', 'loyalty_members'), soft('order_id', 'orders')],
  loyalty_birthday_claims: [hard('member_id', 'loyalty_members'), soft('order_id', 'orders')],
  voucher_usages: [soft('voucher_id', 'vouchers'), ...users('used_by')],
  dining_reservations: [soft('table_id', 'dining_tables'), ...users('created_by')],
  reservasi_barang: [hard('reservation_id', 'dining_reservations')],
};
