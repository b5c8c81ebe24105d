/*
 * Reads an outlet's unpaid orders and turns them into the cards of Open Bill, or only counts the
 * bills. Both ways share the same listing conditions, so that a change there moves the list and
 * the count together. For the cards, the orders are read oldest first, summed one by one and
 * grouped into bills; afterwards a bill of several orders gets the sum that they cost when paid as
 * one. The count groups its rows by the same kind of bill key but needs only line counts. Each
 * path hands one `read` down to its later queries.
 */
import { bacaSerentak, type Query } from '@/db/database';
import { familySql, inFamilySql } from '@/db/families';
import { IS_BILL_SQL, IS_RENT_BILL_SQL, IS_SERVICE_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import { amountDue } from '@/lib/money/order-totals';
import {
  groupBills,
  kunciBill,
  tampilDiOpenBill,
  type BillMembership,
  type OpenBillCard,
  type UnpaidOrder,
} from '@/lib/order/open-bill';
import {
  billsMadeItemsOnly,
  LINE_COUNTS_SQL,
  orderBillSummaries,
  sumsPaidAsOne,
  type OrderBillSummary,
} from '@/services/order/bill/amounts-due';
import { ordersToJoin, readUnpaidOrders } from './bill-orders';

/** The order that its table shows: the floor plan has it already, unless it has lost the table meanwhile. */
const IS_TABLES_OWN_SQL = `o.order_type = 'dine_in' AND meja.is_active = 1
  AND meja.room_id IN (SELECT id FROM dining_rooms WHERE is_active = 1 AND outlet_id = o.outlet_id)
  AND COALESCE(o.tagihan_tamu_id, '') = '' AND COALESCE(o.arena_sesi_id, '') = ''
  AND o.id = (SELECT kini.id FROM orders AS kini WHERE kini.table_id = o.table_id AND kini.${UNPAID_STATUS_SQL}
    ORDER BY kini.id IS meja.current_order_id DESC, kini.created_at, kini.id LIMIT 1)`;

const UNPAID_ORDERS_SQL = 'orders AS o LEFT JOIN dining_tables AS meja ON meja.id = o.table_id';
/**
 * The single `?` that is written here stands for the outlet, and both queries that embed this pass
 * just that one value.
 */
const IS_LISTED_SQL = `o.outlet_id = ? AND o.${UNPAID_STATUS_SQL} AND ${IS_BILL_SQL}`;

/**
 * Whether guests have sent the order themselves. The server also writes the bill of a car, which staff have entered: that
 * one holds its wash from the beginning, not from an order that has joined it.
 */
const isSentByGuests = (order: string) => `(${order}.asal_pusat = 1 AND NOT (
  COALESCE(${order}.arena_sesi_id, '') = '' AND EXISTS (
    SELECT 1 FROM order_items AS oi WHERE oi.order_id = ${order}.id AND ${IS_SERVICE_SQL} AND NOT EXISTS (
      SELECT 1 FROM order_items AS lain
      WHERE ${inFamilySql('lain.id', familySql('oi.id'))} AND lain.order_id <> oi.order_id))))`;

/** Also where another order has taken in theirs, whose dishes keep their family. */
const IS_FROM_PHONE_SQL = `(COALESCE(o.tagihan_tamu_id, '') <> '' AND EXISTS (
  SELECT 1 FROM order_items AS oi WHERE oi.order_id = o.id AND oi.cancelled = 0
    AND (${isSentByGuests('o')} OR EXISTS (SELECT 1 FROM order_items AS asal JOIN orders AS pesan ON pesan.id = asal.order_id
      WHERE ${inFamilySql('asal.id', familySql('oi.id'))} AND ${isSentByGuests('pesan')}
        AND pesan.tagihan_tamu_id = o.tagihan_tamu_id))))`;

/**
 * The search for a buyer's other bills selects these columns too, so a change here reaches both. A
 * query that embeds them has to name `orders` as `o` and `dining_tables` as `meja`.
 */
export const UNPAID_COLUMNS_SQL = `o.id, o.tagihan_tamu_id, o.tagihan_kode, o.arena_sesi_id, o.arena_meja, o.notes, ${IS_RENT_BILL_SQL} AS isRent,
  o.customer_name, o.customer_phone, o.pelanggan_kode, o.asal_pusat, o.server_order_number, o.local_order_number,
  o.order_type, meja.table_number, o.created_at, ${IS_FROM_PHONE_SQL} AS isFromPhone`;

/** The outlet's unpaid bills; with `semuaNota` also those that their table shows. */
export function daftarOpenBill(outletId: string, { semuaNota = false } = {}): Promise<OpenBillCard[]> {
  return bacaSerentak((read) => readOpenBills(read, outletId, semuaNota));
}

/**
 * How many bills Open Bill lists, without those of the games. Every screen tells it anew after each sale, so that
 * nothing is priced for it.
 */
export function hitungOpenBillKafe(outletId: string): Promise<number> {
  type Counted = BillMembership & Record<'semua' | 'belum' | 'dibuat', number>;
  return bacaSerentak(async (read) => {
    // The test for cancelled lines stands in the join: an order whose lines are all cancelled
    // still comes out of it with a row, which the same test in WHERE would drop.
    const orders = await read<Counted>(
      `SELECT o.id, o.tagihan_tamu_id, o.arena_sesi_id, ${LINE_COUNTS_SQL}
       FROM ${UNPAID_ORDERS_SQL} LEFT JOIN order_items AS oi ON oi.order_id = o.id AND oi.cancelled = 0
       WHERE ${IS_LISTED_SQL} AND NOT (${IS_TABLES_OWN_SQL}) AND COALESCE(o.arena_sesi_id, '') = '' GROUP BY o.id`,
      [outletId],
    );
    const hanyaDibuat = await billsMadeItemsOnly(outletId, read);
    // An order with nothing unmade adds all its lines, another one only those made. Orders with
    // semua 3, belum 0 and semua 4, belum 1, dibuat 3 give `jumlahMenu` 3 + 3 = 6 and
    // `belumDibuat` 1.
    const bills = [...groupBy(orders, kunciBill).values()].map((bill) => ({
      hanyaDibuat,
      jumlahMenu: bill.reduce((sum, { semua, belum, dibuat }) => sum + (belum === 0 ? semua : dibuat), 0),
      belumDibuat: bill.reduce((sum, { belum }) => sum + belum, 0),
    }));
    return bills.filter(tampilDiOpenBill).length;
  });
}

/**
 * Takes the `read` of its caller, so that it can be one step of a larger reading, as it is for a
 * buyer's other bills.
 */
export async function readOpenBills(
  read: Query,
  outletId: string,
  semuaNota: boolean,
): Promise<OpenBillCard[]> {
  // Without `semuaNota` the orders that their table shows are filtered out, so `isTables` can be
  // true only with it. The id settles the order of bills made at the same moment.
  const orders = await read<Omit<UnpaidOrder, 'total' | 'jumlahMenu' | 'jumlahSemua' | 'belum'>>(
    `SELECT ${UNPAID_COLUMNS_SQL}, ${IS_TABLES_OWN_SQL} AS isTables FROM ${UNPAID_ORDERS_SQL}
     WHERE ${IS_LISTED_SQL} ${semuaNota ? '' : `AND NOT (${IS_TABLES_OWN_SQL})`}
     ORDER BY o.created_at, o.id`,
    [outletId],
  );
  const madeOnly = await billsMadeItemsOnly(outletId, read);
  const summaries = await orderBillSummaries(
    orders.map(({ id }) => id),
    madeOnly,
    read,
  );
  // The `!` counts on a summary for each id asked for. Spreading a missing one would add nothing,
  // and the order would go into its card without a total.
  const cards = groupBills(
    orders.map((order) => ({ ...order, ...summaries.get(order.id)! })),
    madeOnly,
  );
  return withSumsPaidAsOne(cards, summaries, madeOnly, read);
}

/**
 * Swaps the separate sums of orders that can be joined for their joint one, and leaves the rest of
 * the card alone. A card of 65 000, whose orders of 20 000 and 30 000 come to 49 000 due together,
 * becomes 65 000 + 49 000 - 20 000 - 30 000 = 64 000.
 */
async function withSumsPaidAsOne(
  cards: OpenBillCard[],
  summaries: ReadonlyMap<string, OrderBillSummary>,
  madeOnly: boolean,
  read: Query,
): Promise<OpenBillCard[]> {
  // A card of one order has nothing to join, so with only such cards no further query runs.
  const ids = cards.flatMap(({ orderIds }) => (orderIds.length > 1 ? orderIds : []));
  if (ids.length === 0) return cards;
  const orders = await readUnpaidOrders(read, `o.id IN (${marks(ids)})`, ids);
  // One group for each card, in the same order, because the groups are found again by the card's
  // index below. A group may hold fewer orders than its card.
  const groups = cards.map(({ orderIds }) =>
    ordersToJoin(orders.filter(({ id }) => orderIds.includes(id))).map(({ id }) => id),
  );
  const depositOf = new Map(orders.map(({ id, deposit_amount }) => [id, deposit_amount]));
  const joined = groups.filter((group) => group.length > 1);
  const sums = await sumsPaidAsOne(joined, madeOnly, read);
  return cards.map((card, index) => {
    // `joined` holds the very arrays of `groups`, so `indexOf` finds them by identity. A group
    // that was too short gives -1, hence no sum, and its card stays as it is.
    const sum = sums[joined.indexOf(groups[index]!)];
    if (!sum) return card;
    const apart = groups[index]!.map((id) => summaries.get(id)!);
    // Only the deposit of the group's first order counts against the joint sum, so the order in
    // which `ordersToJoin` returns them matters.
    const deposit_amount = depositOf.get(groups[index]![0]!);
    const due = (total: number) => amountDue({ total, deposit_amount });
    return {
      ...card,
      total: apart.reduce((all, { total }) => all - total, card.total + due(sum.total)),
      totalSemua: apart.reduce(
        (all, { totalSemua }) => all - totalSemua,
        card.totalSemua + due(sum.totalSemua),
      ),
    };
  });
}
