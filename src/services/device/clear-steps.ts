export interface ClearStep {
  table: string;
  /** Which rows belong to the outlet, whose id is the first value. */
  where: string;
  /** Sent to the server one day, so that unsent ones would be lost. */
  isSent: boolean;
  /** The server may have refused rows of it. */
  canBeRefused: boolean;
}

/** Everything that a clearing deletes, in this order: the conditions look at parents that go later. */
export function outletClearSteps(isOwnOutlet: boolean): ClearStep[] {
  // What names no outlet was made before there were several, here.
  const outlet = isOwnOutlet ? '(outlet_id = ?1 OR outlet_id IS NULL)' : 'outlet_id = ?1';
  const of = (table: string) => `SELECT id FROM ${table} WHERE ${outlet}`;
  const ofOrders = `order_id IN (${of('orders')})`;
  const ofLines = `order_item_id IN (SELECT id FROM order_items WHERE ${ofOrders})`;
  const refunds = `${outlet} OR ${ofOrders}`;
  const steps: [table: string, where: string, kept?: 'never sent' | 'never refused'][] = [
    ['inventory_postings', outlet, 'never sent'],
    ['loyalty_birthday_claims', ofOrders],
    ['loyalty_point_logs', ofOrders],
    ['voucher_usages', ofOrders],
    ['order_item_modifiers', ofLines],
    ['order_item_components', ofLines],
    ['order_discounts', ofOrders],
    ['potongan_dilepas', ofOrders, 'never refused'],
    ['order_payments', ofOrders, 'never sent'],
    ['refund_items', `refund_id IN (SELECT id FROM refunds WHERE ${refunds})`],
    ['order_items', ofOrders],
    ['receivable_payments', `receivable_id IN (SELECT id FROM receivables WHERE ${refunds})`],
    ['refunds', refunds],
    ['receivables', refunds],
    ['cash_mutations', `shift_id IN (${of('shifts')})`],
    ['expenses', outlet],
    ['supplier_payments', `${outlet} OR purchase_order_id IN (${of('purchase_orders')})`],
    ['purchase_order_items', `purchase_order_id IN (${of('purchase_orders')})`],
    ['production_items', `production_id IN (${of('productions')})`],
    ['productions', outlet],
    ['stock_mutations', outlet],
    ['outlet_stocks', outlet, 'never refused'],
    ['attendances', outlet],
    ['reservasi_barang', `reservation_id IN (${of('dining_reservations')})`],
    ['dining_reservations', outlet],
    ['laci_terbuka_pusat', outlet, 'never refused'],
    ['sync_log', outlet, 'never refused'],
    ['purchase_orders', outlet],
    ['orders', outlet],
    ['shifts', outlet],
  ];
  return steps.map(([table, where, kept]) => ({
    table,
    where,
    isSent: kept === undefined,
    canBeRefused: kept !== 'never refused',
  }));
}
