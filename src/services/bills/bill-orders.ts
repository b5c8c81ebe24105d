import { bacaSerentak, query, type Query } from '@/db/database';
import { IS_RENT_BILL_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import { committed } from '@/lib/committed';
import { kunciBill } from '@/lib/order/open-bill';
import { COUNTED_DEPOSIT_SQL, HAS_DEPOSIT_SQL } from '@/services/order/ground/deposit';
import type { OrderRow } from '@/services/order/ground/order-row';
import { mergeOpenOrders } from './merge-orders';
import { holdOrder } from './take-over';

/** An order of a bill. */
export type BillOrderRef = Pick<OrderRow, 'id' | 'local_order_number' | 'table_id' | 'total' | 'created_at'>;

export type BillOrder = OrderRow & Record<'isInherited' | 'isRent' | 'hasVoucher' | 'hasDeposit', number>;

/** The unpaid orders that are paid together with this one; what a game costs leads. */
export async function notaSatuTagihan(orderId: string): Promise<BillOrderRef[]> {
  return (await readBillOrders(query, orderId)).map(refOf);
}

export async function notaTerpisahBill(orderId: string): Promise<BillOrderRef[]> {
  return (await notaSatuTagihan(orderId)).filter(({ id }) => id !== orderId);
}

/** Those of them that may become one order; only this one, where it may not be touched itself. */
export async function notaUntukDisatukan(orderId: string): Promise<BillOrderRef[]> {
  const orders = await bacaSerentak((read) => readBillOrders(read, orderId));
  if (orders.length < 2) return orders.map(refOf);
  const mergeable = ordersToJoin(orders);
  const isAmong = mergeable.some(({ id }) => id === orderId);
  return (isAmong ? mergeable : orders.filter(({ id }) => id === orderId)).map(refOf);
}

/** Makes one order of the bill, to be paid, and tells which one remains. */
export async function satukanTagihan(orderId: string, userId: string): Promise<string> {
  const found = (await notaUntukDisatukan(orderId)).map(({ id }) => id);
  if (found.length < 2) return found[0] ?? orderId;
  for (const id of found) await holdOrder(id);
  // Taking them over brings news: another tablet may just have made one order of them.
  const [first = orderId, ...rest] = (await notaUntukDisatukan(orderId)).map(({ id }) => id);
  const others = rest.filter((id) => found.includes(id));
  if (others.length === 0) return first;
  await mergeOpenOrders(first, others, { takesTableOf: others });
  committed({ kind: 'merged', orderId: first, userId });
  return first;
}

/**
 * The orders of a bill that may become one, which the first of them receives: whoever has paid a deposit has it
 * counted for all that they have ordered. A bill takes one voucher, so an order with a further one stays beside it.
 */
export function ordersToJoin<Order extends BillOrder>(orders: readonly Order[]): Order[] {
  const mergeable = orders.filter(mayMergeOrder);
  const [receiver, ...more] = orders.filter(
    (order) => mayMergeOrder({ ...order, hasDeposit: 0 }) && !mayMergeOrder(order),
  );
  // A game's rent receives, and can't go to another order.
  const mayReceive = receiver && more.length === 0 && !orders.some(({ arena_sesi_id }) => arena_sesi_id);
  const joined = mayReceive ? [receiver, ...mergeable] : mergeable;
  const honoured = joined.find(({ hasVoucher }) => hasVoucher);
  return joined.filter((order) => !order.hasVoucher || order === honoured);
}

/** Not what an earlier shift left, nor what was promised at a price or for a deposit. */
export function mayMergeOrder(
  order: Pick<BillOrder, 'isInherited' | 'harga_terkunci' | 'hasDeposit'>,
): boolean {
  return !order.isInherited && order.harga_terkunci !== 1 && !order.hasDeposit;
}

/** Unpaid orders, the rent of games first, each with whether an earlier shift left it. */
export function readUnpaidOrders(read: Query, condition: string, values: string[]): Promise<BillOrder[]> {
  return read(
    `SELECT o.*, ${COUNTED_DEPOSIT_SQL} AS deposit_amount, ${HAS_DEPOSIT_SQL} AS hasDeposit,
       COALESCE(asal.status = 'closed', 0) AS isInherited, ${IS_RENT_BILL_SQL} AS isRent,
       EXISTS (SELECT 1 FROM order_discounts AS potongan WHERE potongan.order_id = o.id
         AND potongan.order_item_id IS NULL AND potongan.voucher_id IS NOT NULL) AS hasVoucher
     FROM orders AS o LEFT JOIN shifts AS asal ON asal.id = COALESCE(o.shift_id, o.shift_id_asal)
     WHERE ${condition} AND o.${UNPAID_STATUS_SQL}
     ORDER BY isRent DESC, o.created_at, o.id`,
    values,
  );
}

async function readBillOrders(read: Query, orderId: string): Promise<BillOrder[]> {
  const [order] = await read<OrderRow>('SELECT * FROM orders WHERE id = ?', [orderId]);
  if (!order) return [];
  const [kind = '', ...id] = kunciBill(order).split(':');
  const conditions: Record<string, string> = {
    arena: 'o.arena_sesi_id = ?',
    tagihan: `o.tagihan_tamu_id = ? AND COALESCE(o.arena_sesi_id, '') = ''`,
    nota: 'o.id = ?',
  };
  return readUnpaidOrders(read, conditions[kind]!, [id.join(':')]);
}

function refOf({ id, local_order_number, table_id, total, created_at }: OrderRow): BillOrderRef {
  return { id, local_order_number, table_id, total, created_at };
}
