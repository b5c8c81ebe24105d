import type { Database } from '@sqlite.org/sqlite-wasm';
import { textOf } from '@/lib/parse-object';
import { childrenOf } from '#test/central-server/sync/orders';
import type { Records, Row } from '#test/central-server/sync/records';

/** What of a bill must be the same on all sides. */
const BILL = [
  'status',
  'total',
  'subtotal',
  'discount_amount',
  'tax_amount',
  'payment_method',
  'cash_tendered',
  'struk_kode',
  'table_id',
  'customer_name',
  'loyalty_member_id',
] as const;
/** Until it is paid, a bill's charges follow the outlet's. */
const CHARGED: readonly string[] = ['total', 'tax_amount'];
const LINE = ['quantity', 'unit_price', 'subtotal', 'discount_amount', 'status', 'jumlah_dibuat'] as const;

export const PAYMENT_PARTS = `SELECT * FROM order_payments
  WHERE order_id IN (SELECT id FROM orders WHERE payment_method = 'split')`;

export function localBill(database: Database, id: string): string[] {
  const one = (sql: string) => database.selectObjects(sql, [id]) as Row[];
  return billTexts(
    one('SELECT * FROM orders WHERE id = ?')[0],
    one('SELECT * FROM order_items WHERE order_id = ?'),
    one(`${PAYMENT_PARTS} AND order_id = ?`),
  );
}

export function storedBill(records: Records, id: string): string[] {
  const order = records.find('orders', id)?.data;
  const lines = childrenOf(records, 'order_items', id).map(({ data }) => data);
  return billTexts(order, lines, order?.pembayaran as Row[] | undefined);
}

/** In an order of its own, whichever order the rows have. */
function billTexts(order: Row | undefined, lines: readonly Row[] = [], parts: readonly Row[] = []): string[] {
  if (!order) return ['missing'];
  const live = lines.filter(({ cancelled }) => !cancelled);
  const isUnpaid = order.status === 'open' || order.status === 'ready';
  return [
    ...valuesOf(
      order,
      BILL.filter((column) => !isUnpaid || !CHARGED.includes(column)),
    ),
    ...(order.refunded_at ? ['refunded'] : []),
    ...live
      .toSorted((a, b) => (textOf(a.id) < textOf(b.id) ? -1 : 1))
      .map((line) => `${textOf(line.id).slice(0, 8)}:${valuesOf(line, LINE).join()}`),
    ...partTexts(parts),
  ];
}

export function partTexts(parts: readonly Row[] = []): string[] {
  return parts
    .toSorted((a, b) => Number(a.urutan) - Number(b.urutan))
    .map(({ metode, jumlah }) => `${textOf(metode)}:${textOf(jumlah)}`);
}

/** Nothing and zero are the same: the server leaves out what it doesn't know. */
function valuesOf(row: Row, columns: readonly string[]): string[] {
  return columns.map((column) => `${column}=${row[column] === 0 ? '' : textOf(row[column])}`);
}
