import { listAuditLogOfTarget, type ReadEntry } from '@/db/audit';
import { getFirst, query, type SqlValue } from '@/db/database';
import { HISTORY_OWN_SHIFT_SQL } from '@/db/order-shift-owner';
import { readOrderPayments } from '@/db/pembayaran-nota';
import { isOfOwnPayment } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import type { PaymentPart } from '@/lib/money/split-payment';
import { dishName } from '@/lib/order/dish-name';
import { wibDayBounds } from '@/lib/time';
import { readLineChildren } from '@/services/order/ground/line-children';
import { readOrderDeposit } from '@/services/order/ground/deposit';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { billTotalsOfNow, withAmountsDue } from '@/services/order/bill/amounts-due';
import type { BillDue } from '@/lib/order/unpaid-orders';

export const HISTORY_LIMIT = 200;

export type HistoryStatus = 'ready' | 'paid' | 'voided' | 'refunded' | 'cancelled';

export interface HistoryFilter {
  outletId: string;
  /** Business days, both included. */
  from: string;
  to: string;
  status: HistoryStatus | '';
  search: string;
  /** The only user whose shifts may be seen. */
  ownerId: string | null;
}

/** What a row of the list shows. Whole orders take ten times as long to read. */
const LISTED_COLUMNS = [
  'id',
  'local_order_number',
  'status',
  'order_type',
  'total',
  'created_at',
  'refunded_at',
  'shift_id',
  'shift_id_asal',
  'customer_name',
  'tagihan_kode',
  'arena_sesi_id',
  'arena_meja',
] as const satisfies (keyof OrderRow)[];

/** Of an order that isn't paid yet, the total is what is due. */
export type ListedOrder = Pick<OrderRow, (typeof LISTED_COLUMNS)[number]> &
  BillDue & {
    partial_refund_count: number;
    /** Sold on account, and the guest still owes some of it. */
    is_owed: 0 | 1;
    table_number: string | null;
  };
export type HistoryOrder = OrderRow & {
  partial_refund_count: number;
  partial_refund_amount: number;
  /** The delivery partner whose app has the guest's money. */
  paid_in_app: string | null;
};

export interface OrderHistory {
  orders: ListedOrder[];
  readAt: number;
}

export type OrderLine = Tables['order_items'] & {
  modifiers: Tables['order_item_modifiers'][];
  /** What was in a bundle when it was sold. */
  contents: Pick<Tables['order_item_components'], 'name' | 'quantity'>[];
  returned: number;
};

export interface OrderDetail {
  order: HistoryOrder;
  lines: OrderLine[];
  discounts: Tables['order_discounts'][];
  /** Of a mixed payment only. */
  parts: PaymentPart[];
  events: ReadEntry[];
  isShiftOpen: boolean;
  shiftCashier: string | null;
  /** What has been paid of the order's debt. */
  debtPaid: number;
}

const PARTIAL_REFUNDS = `FROM refunds WHERE order_id = orders.id AND jenis = 'sebagian'
  AND ${isOfOwnPayment('refunds')}`;

/** The newest orders that are no longer open bills. */
export async function listOrderHistory(filter: HistoryFilter): Promise<OrderHistory> {
  const [where, values] = historyClause(filter);
  const orders = await query<ListedOrder>(
    `SELECT ${LISTED_COLUMNS.join(', ')}, (SELECT COUNT(*) ${PARTIAL_REFUNDS}) AS partial_refund_count,
       EXISTS (SELECT 1 FROM receivables WHERE order_id = orders.id AND status = 'open') AS is_owed,
       (SELECT table_number FROM dining_tables WHERE id = orders.table_id) AS table_number
     FROM orders WHERE ${where} ORDER BY created_at DESC LIMIT ${HISTORY_LIMIT}`,
    values,
  );
  const unpaid = await withAmountsDue(
    orders.filter((order) => belumLunas(order.status)),
    filter.outletId,
  );
  const due = new Map(unpaid.map((order) => [order.id, order]));
  return { orders: orders.map((order) => due.get(order.id) ?? order), readAt: Date.now() };
}

export async function readOrderDetail(id: string): Promise<OrderDetail> {
  const order = await getFirst<HistoryOrder>(
    `SELECT *, (SELECT COUNT(*) ${PARTIAL_REFUNDS}) AS partial_refund_count,
       (SELECT COALESCE(SUM(amount), 0) ${PARTIAL_REFUNDS}) AS partial_refund_amount,
       (SELECT name FROM delivery_partners AS mitra WHERE mitra.id = orders.delivery_partner_id
         AND mitra.payment_method_id = orders.payment_method_id) AS paid_in_app
     FROM orders WHERE id = ?`,
    [id],
  );
  if (!order) throw new Error('Nota tidak ditemukan.');
  const [lines, discounts, parts, events, isShiftOpen, shiftCashier, debtPaid, now] = await Promise.all([
    readLines(id),
    query<Tables['order_discounts']>('SELECT * FROM order_discounts WHERE order_id = ?', [id]),
    readOrderPayments(id),
    listAuditLogOfTarget(id),
    shiftNotaTerbuka(order.shift_id),
    kasirShift(order.shift_id),
    cicilanBon(id),
    belumLunas(order.status) ? readUnpaidAmounts(id) : null,
  ]);
  return {
    order: { ...order, ...now },
    lines,
    discounts,
    parts,
    events,
    isShiftOpen,
    shiftCashier,
    debtPaid,
  };
}

async function readUnpaidAmounts(id: string): Promise<Partial<OrderRow>> {
  const [totals, { dp: deposit_amount }] = await Promise.all([billTotalsOfNow(id), readOrderDeposit(id)]);
  return { ...totals, deposit_amount };
}

async function readLines(orderId: string): Promise<OrderLine[]> {
  const [items, modifiers, contents, returned] = await Promise.all([
    query<Tables['order_items']>('SELECT * FROM order_items WHERE order_id = ? ORDER BY rowid', [orderId]),
    readLineChildren('order_item_modifiers', [orderId]),
    readLineChildren('order_item_components', [orderId]),
    barangSudahDiretur(orderId),
  ]);
  return items.map((line) => ({
    ...line,
    name: dishName(line),
    modifiers: modifiers.get(line.id) ?? [],
    contents: contents.get(line.id) ?? [],
    returned: returned.get(line.id) ?? 0,
  }));
}

function historyClause({ outletId, from, to, status, search, ownerId }: HistoryFilter): [string, SqlValue[]] {
  const [start, end] = wibDayBounds(from, to);
  const parts: [string, ...SqlValue[]][] = [
    ['outlet_id = ?', outletId],
    ['created_at >= ?', start],
    ['created_at < ?', end],
    ["status <> 'open'"],
  ];
  // The plus keeps SQLite on the index of the dates, which also brings the newest first.
  if (status === 'refunded') {
    parts.push([
      '(refunded_at IS NOT NULL OR +status = ? OR EXISTS (SELECT 1 FROM refunds WHERE refunds.order_id = orders.id))',
      status,
    ]);
  } else if (status === 'paid') parts.push(["+status = 'paid' AND refunded_at IS NULL"]);
  else if (status) parts.push(['+status = ?', status]);
  const text = search.trim();
  if (text) {
    // Guest bills are shown as "T-123", but stored without the letter.
    const like = `%${text}%`;
    parts.push([
      '(local_order_number LIKE ? OR customer_name LIKE ? OR arena_meja LIKE ? OR tagihan_kode LIKE ?)',
      like,
      like,
      like,
      `%${text.replace(/^t-?/i, '')}%`,
    ]);
  }
  if (ownerId) parts.push([HISTORY_OWN_SHIFT_SQL, ownerId]);
  return [parts.map(([part]) => part).join(' AND '), parts.flatMap(([, ...values]) => values)];
}

export async function barangSudahDiretur(orderId: string): Promise<Map<string, number>> {
  const rows = await query<{ id: string; quantity: number }>(
    `SELECT retur.order_item_id AS id, SUM(retur.quantity) AS quantity FROM refund_items AS retur
     JOIN order_items AS oi ON oi.id = retur.order_item_id JOIN refunds ON refunds.id = retur.refund_id
     WHERE oi.order_id = ? AND ${isOfOwnPayment('refunds')} GROUP BY retur.order_item_id`,
    [orderId],
  );
  return new Map(rows.map(({ id, quantity }) => [id, quantity]));
}

export async function cicilanBon(orderId: string): Promise<number> {
  const row = await getFirst<{ paid: number | null }>(
    'SELECT paid_amount AS paid FROM receivables WHERE order_id = ?',
    [orderId],
  );
  return row?.paid ?? 0;
}

export async function shiftNotaTerbuka(shiftId: string | null): Promise<boolean> {
  const open = await getFirst("SELECT 1 FROM shifts WHERE id = ? AND status = 'open'", [shiftId]);
  return open !== null;
}

export async function kasirShift(shiftId: string | null): Promise<string | null> {
  const row = await getFirst<{ name: string }>(
    'SELECT users.name FROM shifts JOIN users ON users.id = shifts.user_id WHERE shifts.id = ?',
    [shiftId],
  );
  return row?.name ?? null;
}
