import { getOrderOrFail, type OrderRow } from '@/services/order/price/money-rules';
import type { CartContent } from './cart-content';

/** What a bill knows of its guests, as the cart holds it. */
export function billEntries(order: OrderRow) {
  return {
    orderType: order.order_type,
    tableId: order.table_id,
    customerName: order.customer_name ?? '',
    customerPhone: order.customer_phone ?? '',
    customerAddress: order.customer_address ?? '',
    customerId: order.customer_id,
    notes: order.notes ?? '',
  };
}

const TYPED = ['customerName', 'customerPhone', 'customerAddress', 'customerId', 'notes'] as const;
const PLACE = ['orderType', 'tableId'] as const;

/**
 * The cart of a saved bill, with what was entered elsewhere since it was opened: guests may have moved to another
 * table on the floor plan, or given another tablet their number. What the cashier has changed here stays.
 */
export async function withEntriesOfBill<Cart extends CartContent>(cart: Cart): Promise<Cart> {
  const { currentOrderId, savedBill: opened } = cart;
  if (!currentOrderId || !opened) return cart;
  const stored = billEntries(await getOrderOrFail(currentOrderId));
  const isUntouched = (entry: keyof typeof stored) => cart[entry] === opened[entry];
  // What a delivery costs was shown with the bill.
  const isDelivered = [cart, stored].some(({ orderType }) => orderType === 'delivery');
  const entries = [...TYPED.filter(isUntouched), ...(!isDelivered && PLACE.every(isUntouched) ? PLACE : [])];
  return { ...cart, ...Object.fromEntries(entries.map((entry) => [entry, stored[entry]])) };
}
