import type { Business } from '#test/central-server/business';
import { reprice } from './orders';
import type { Row } from './records';

/** A bill that arises at the server, without any lines yet. No tablet holds it. */
export function newBill({ sync }: Business, columns: Row): Row {
  const { records } = sync;
  const now = records.now();
  sync.orderCount += 1;
  const number = `P-${String(sync.orderCount).padStart(6, '0')}`;
  const order = {
    id: records.newId(),
    local_order_number: number,
    server_order_number: number,
    order_type: 'takeaway',
    status: 'open',
    asal_pusat: 1,
    created_at: now,
    updated_at: now,
    ...columns,
  };
  records.store('orders', order);
  return order;
}

/** A dish or service at its price, unless the server has reckoned another. */
export function addLine(
  business: Business,
  orderId: unknown,
  item: Row,
  quantity: number,
  changes: Row = {},
): void {
  const { records } = business.sync;
  const line = { unit_price: Number(item.base_price), ...changes };
  records.store('order_items', {
    id: records.newId(),
    order_id: orderId,
    menu_item_id: item.id,
    name: item.name,
    quantity,
    subtotal: Number(line.unit_price) * quantity,
    discount_amount: 0,
    status: 'pending',
    jumlah_dibuat: 0,
    jumlah_diantar: 0,
    cancelled: 0,
    is_taxable: item.is_taxable,
    is_service_charged: item.is_service_charged,
    created_at: records.now(),
    ...line,
  });
  reprice(business, orderId);
}

/** Nobody has to pay it any more: it is paid, or another bill has taken it in. */
export function isSettledHere({ sync }: Business, orderId: unknown): boolean {
  const status = sync.records.find('orders', orderId)?.data.status;
  return status !== 'open' && status !== 'ready';
}
