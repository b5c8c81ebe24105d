import { query } from '@/db/database';
import { familySql, inFamilySql } from '@/db/families';
import { BATAS_TOLAK } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { guestMoneyOf, type PembayaranTamu } from '@/lib/order/guest-payment';
import { isMoveReason } from '@/lib/order/move-reasons';
import { parseStoredTime } from '@/lib/time';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { takenByQris } from './qris-money';

/** A payment with the orders on which the dishes stand that it is for, wherever those were moved. */
export interface Claim {
  payment: PembayaranTamu;
  orders: OrderRow[];
  /** Nothing of it is still to come to this tablet. */
  isHere: boolean;
  /** All that it was for was called off: it is there for whatever else its guests have ordered, or goes back to them. */
  isFree: boolean;
}

export const readClaims = (payments: readonly PembayaranTamu[]): Promise<Claim[]> =>
  Promise.all(payments.map(async (payment) => ({ payment, ...(await readOrdersNow(payment)) })));

/** The orders that the payment is for as they are now, the oldest first, and whether all of them are here. */
export async function readOrdersNow(payment: PembayaranTamu): Promise<Omit<Claim, 'payment'>> {
  const { orders: found, isHere, dishes } = await readPaidFor(payment);
  const calledOff = await findCalledOff(dishes);
  const families = new Set(calledOff.map(({ id }) => familyOf(id)));
  const isAllOff = dishes.length > 0 && dishes.every((dish) => families.has(dish));
  if (isHere && found.every(({ status }) => status === 'cancelled') && isAllOff) {
    return { orders: await readPaidInstead(payment, calledOff), isHere, isFree: true };
  }
  const isFree = false;
  const isNamed = ({ id }: OrderRow) => payment.nota.includes(id);
  const orders = found.filter((order) => isNamed(order) || !wasPaidBefore(order, payment));
  const named = orders.filter(isNamed);
  const cost = named.reduce((sum, { total }) => sum + total, 0);
  if (cost !== guestMoneyOf(payment)) {
    const others = calledOff.length > 0 ? await readOtherOrders(payment) : [];
    return { orders: await withPaidByQris(orders, others), isHere, isFree };
  }
  // What had left them before the guest paid was never asked for, unless it was paid by QRIS since: that may be hers.
  const others = orders.filter((order) => !isNamed(order));
  return { orders: (await takenByQris(others)).length > 0 ? orders : named, isHere, isFree };
}

/** The guest's money can't have been counted for it, nor can it still be entered there. */
export function wasPaidBefore(order: OrderRow, { unheardUntil }: PembayaranTamu): boolean {
  const { status, payment_method: method, updated_at: time } = order;
  return !belumLunas(status) && method !== 'credit' && isBefore(time, unheardUntil ?? null);
}

/** Not where one of them isn't known. */
function isBefore(time: string | null, other: string | null): boolean {
  return time !== null && other !== null && parseStoredTime(time) < parseStoredTime(other);
}

interface CalledOff {
  id: string;
  order_id: string;
  /** When its order was changed last: it was called off by then. */
  changed_at: string | null;
}

/** Portions of these families that were called off, and didn't only move to where this tablet can't see. */
async function findCalledOff(dishes: readonly string[]): Promise<CalledOff[]> {
  const lines = await query<CalledOff & Pick<Tables['order_items'], 'cancelled' | 'cancel_reason'>>(
    `SELECT barang.id, barang.order_id, barang.cancelled, barang.cancel_reason, orders.updated_at AS changed_at
     FROM json_each(?) AS menu
     CROSS JOIN order_items AS barang ON ${inFamilySql('barang.id', 'menu.value')}
     CROSS JOIN orders ON orders.id = barang.order_id
     WHERE barang.cancelled = 1 OR orders.status = 'cancelled'`,
    [JSON.stringify(dishes)],
  );
  return lines.filter((line) => line.cancelled !== 1 || !isMoveReason(line.cancel_reason ?? ''));
}

/** What a payment is there for once all that its guest has paid for was called off, the oldest first. */
async function readPaidInstead(
  payment: PembayaranTamu,
  calledOff: readonly CalledOff[],
): Promise<OrderRow[]> {
  const others = await readOtherOrders(payment);
  // Where friends' dishes are left on the same bill, it is settled with that, as any other.
  const same = others.filter(
    ({ id }) => payment.nota.includes(id) || calledOff.some((line) => line.order_id === id),
  );
  if (same.length > 0) return withPaidByQris(same, others);
  // It has paid what was ordered and paid after that, and the rest went back then: later orders have no part in it.
  const paid = await paidByQris(others);
  const settled = paid.findIndex(({ ordered_at: orderedAt }) =>
    calledOff.every(({ changed_at: changedAt }) => isBefore(changedAt, orderedAt)),
  );
  return settled < 0 ? others : paid.slice(0, settled + 1);
}

/** What was left of a payment may have been taken for whatever else its guests have paid by QRIS since. */
async function withPaidByQris(orders: readonly OrderRow[], others: readonly OrderRow[]): Promise<OrderRow[]> {
  const isNews = ({ id }: OrderRow) => !orders.some((order) => order.id === id);
  return [...orders, ...(await paidByQris(others.filter(isNews)))];
}

async function paidByQris<Order extends OrderRow>(orders: readonly Order[]): Promise<Order[]> {
  const amounts = await Promise.all(orders.map((order) => takenByQris([order])));
  return orders.filter((_, index) => amounts[index]!.length > 0);
}

interface OtherOrder extends OrderRow {
  /** When the first of its dishes was. */
  ordered_at: string | null;
}

/** Whatever else the guests of the payment's bill had to pay since, the oldest first. */
async function readOtherOrders(payment: PembayaranTamu): Promise<OtherOrder[]> {
  const orders = await query<OtherOrder>(
    `SELECT orders.*, MIN(barang.created_at) AS ordered_at FROM orders
     JOIN order_items AS barang ON barang.order_id = orders.id AND barang.cancelled = 0
     WHERE (orders.id IN (${marks(payment.nota)}) OR tagihan_tamu_id = ?) AND orders.status <> 'cancelled'
     GROUP BY orders.id ORDER BY orders.created_at, orders.id`,
    [...payment.nota, payment.tagihan_tamu_id],
  );
  return orders.filter((order) => !wasPaidBefore(order, payment));
}

/** What had joined the orders before the guest was asked for the money was paid, too: the sum tells. */
async function readPaidFor(payment: PembayaranTamu): Promise<Whereabouts> {
  const all = await readWhereMoved(payment.nota, () => true);
  const cost = all.orders.reduce((sum, { total }) => sum + total, 0);
  return cost === guestMoneyOf(payment) ? all : readWhereMoved(payment.nota, isFirstOfFamily);
}

type Whereabouts = Pick<Claim, 'orders' | 'isHere'> & { dishes: string[] };

/** Where the dishes stand that were ordered with these, or have come to them. */
async function readWhereMoved(
  orderIds: readonly string[],
  isMeant: (lineId: string) => boolean,
): Promise<Whereabouts> {
  const lines = await query<{ order_id: string; id: string | null }>(
    `SELECT orders.id AS order_id, order_items.id FROM orders
     LEFT JOIN order_items ON order_items.order_id = orders.id WHERE orders.id IN (${marks(orderIds)})`,
    orderIds,
  );
  const found = new Set(lines.map(({ order_id }) => order_id));
  const own = lines.flatMap(({ id }) => (id && isMeant(id) ? familyOf(id) : []));
  const dishes = [...new Set(own)];
  const orders = await query<OrderRow>(
    `SELECT * FROM orders WHERE id IN (
       SELECT barang.order_id FROM json_each(?) AS menu
       JOIN order_items AS barang ON ${inFamilySql('barang.id', 'menu.value')}
       WHERE barang.cancelled = 0)
     ORDER BY created_at, id`,
    [JSON.stringify(dishes)],
  );
  return { orders, isHere: orderIds.length > 0 && orderIds.every((id) => found.has(id)), dishes };
}

export const isFor = ({ orders }: Claim, orderId: string) => orders.some(({ id }) => id === orderId);

/** Those of the orders that the payments don't name, or that others' dishes have joined: money there may be a friend's. */
export async function findShared(
  orders: readonly OrderRow[],
  payments: readonly PembayaranTamu[],
): Promise<OrderRow[]> {
  const named = new Set(payments.flatMap(({ nota }) => nota));
  const rows = await query<{ order_id: string; id: string; origin: string }>(
    `SELECT baris.order_id, asal.id, asal.order_id AS origin FROM order_items AS baris
     JOIN order_items AS asal ON ${inFamilySql('asal.id', familySql('baris.id'))}
     WHERE baris.order_id IN (${marks(orders)}) AND baris.cancelled = 0`,
    orders.map(({ id }) => id),
  );
  const joined = new Set(
    rows.filter(({ id, origin }) => isFirstOfFamily(id) && !named.has(origin)).map((row) => row.order_id),
  );
  return orders.filter(({ id }) => !named.has(id) || joined.has(id));
}

/** Once all that it is for is paid or called off, a payment has nothing to say about what is ordered later. */
export function isOpen({ orders, isHere }: Claim): boolean {
  return !isHere || orders.some(({ status }) => belumLunas(status));
}

/** Another tablet's payment counts, of which the server tells this one nothing more. */
export function isRefused({ status, is_dirty: isUnsent, push_gagal: refusals }: OrderRow): boolean {
  return !belumLunas(status) && isUnsent === 1 && refusals >= BATAS_TOLAK;
}

/** Payments for the same orders can't be told apart: all with the one of this id, or for the order of this id. */
export function togetherWith(id: string, claims: readonly Claim[]): Claim[] {
  const together = claims.filter((claim) => claim.payment.id === id || isFor(claim, id));
  for (const { orders } of together) {
    // Those that are added are looked at in their turn.
    together.push(
      ...claims.filter(
        (claim) => !together.includes(claim) && orders.some((order) => isFor(claim, order.id)),
      ),
    );
  }
  return together;
}

export function ordersOf(claims: readonly Claim[]): OrderRow[] {
  return [...new Map(claims.flatMap(({ orders }) => orders.map((order) => [order.id, order]))).values()];
}
