import { bacaSerentak } from '@/db/database';
import type { CartLine } from '@/lib/order/cart-line';
import { getOrderOrFail, type OrderRow } from '@/services/order/ground/order-row';
import { ENTRY_NAMES, type BillEntries, type CartContent } from './cart-content';
import type { StoredLine } from '@/services/order/ground/stored-bill';

/** What a bill knows of its guests, as the cart holds it. */
export function billEntries(order: OrderRow): BillEntries {
  return {
    orderType: order.order_type,
    tableId: order.table_id,
    customerName: order.customer_name ?? '',
    customerPhone: order.customer_phone ?? '',
    customerAddress: order.customer_address ?? '',
    customerId: order.customer_id,
    notes: order.notes ?? '',
    deliveryFee: Math.max(0, order.delivery_fee),
    memberDiscount: Math.max(0, order.loyalty_discount_amount),
    loyaltyMemberId: order.loyalty_member_id,
  };
}

const PLACE: readonly (keyof BillEntries)[] = ['orderType', 'tableId'];

/**
 * The cart of a saved bill, with what was entered elsewhere since it was opened: guests may have moved to another
 * table on the floor plan, or told another tablet their number, or what they can't eat. What the cashier has changed
 * here stays.
 */
export async function withEntriesOfBill<Cart extends CartContent>(cart: Cart): Promise<Cart> {
  const { currentOrderId, savedBill: opened } = cart;
  if (!currentOrderId || !opened) return cart;
  const { order, lines } = await bacaSerentak(async (read) => ({
    order: await getOrderOrFail(currentOrderId, read),
    lines: await read<StoredLine>('SELECT * FROM order_items WHERE order_id = ?', [currentOrderId]),
  }));
  const stored = billEntries(order);
  const isUntouched = (entry: keyof BillEntries) => cart[entry] === opened[entry];
  // What is delivered at a fee that was typed here stays a delivery.
  const isPlaceUntouched = [...PLACE, 'deliveryFee' as const].every(isUntouched);
  const entries = ENTRY_NAMES.filter((entry) =>
    PLACE.includes(entry) ? isPlaceUntouched : isUntouched(entry),
  );
  return {
    ...cart,
    ...Object.fromEntries(entries.map((entry) => [entry, stored[entry]])),
    items: withEntriesOfLines(cart.items, opened.items, lines),
  };
}

function withEntriesOfLines(
  cart: readonly CartLine[],
  opened: readonly CartLine[],
  stored: readonly StoredLine[],
): CartLine[] {
  const before = new Map(opened.map((line) => [line.line_id, line]));
  const rows = new Map(stored.map((row) => [row.id, row]));
  return cart.map((line) => {
    const [known, row] = [before.get(line.line_id), rows.get(line.line_id)];
    if (!known || !row) return line;
    return {
      ...line,
      notes: line.notes === known.notes ? row.notes : line.notes,
      teknisi_id: line.teknisi_id === known.teknisi_id ? row.teknisi_id : line.teknisi_id,
    };
  });
}
