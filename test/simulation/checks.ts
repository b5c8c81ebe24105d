import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { childrenOf, isSettled } from '#test/central-server/sync/orders';
import type { Records, Row } from '#test/central-server/sync/records';
import { derived } from '#test/central-server/sync/sums';
import type { Counters } from './simulation';

/** Everything that must be true once all have been in touch again. */
export function findFaults(business: Business, counters: readonly Counters[]): string[] {
  return [
    ...counters.flatMap((counter) =>
      [
        ...missingPayments(business, counter),
        ...differingBills(business, counter),
        ...differingRows(business, counter),
        ...differingSums(business, counter),
        ...unsentRows(counter),
      ].map((fault) => `${counter.cashier.device.code}: ${fault}`),
    ),
    ...doubledPoints(business),
    ...guestPaymentFaults(business, counters),
  ];
}

type Database = Counters['tablet']['database'];

/** Each is at the server as it was taken, or stands on the list of what the server refuses. */
function missingPayments({ sync }: Business, { cashier, tablet }: Counters): string[] {
  // Its owner has emptied the outlet: what wasn't sent by then is in quarantine.
  return cashier.payments
    .filter(({ orderId, receipt, emptied }) => {
      if (emptied < tablet.timesEmptied()) return false;
      const stored = sync.records.find('orders', orderId)?.data;
      const hasArrived = stored && isSettled(stored) && stored.struk_kode === receipt;
      return !hasArrived && !isListed(tablet.database, orderId);
    })
    .map(({ orderId, total }) => `payment ${orderId} of ${total} is lost`);
}

function isListed(database: Database, orderId: string): boolean {
  return database.selectValue(`SELECT 1 FROM (${LISTED_ORDERS}) WHERE id = ?`, [orderId]) === 1;
}

function differingBills({ sync }: Business, { tablet }: Counters): string[] {
  const { database } = tablet;
  const local = new Map(
    database.selectObjects('SELECT * FROM orders').map((order): [string, Row] => [textOf(order.id), order]),
  );
  const ids = new Set([...local.keys(), ...sync.records.table('orders').keys()]);
  return [...ids].flatMap((id) => {
    if (isListed(database, id)) return [];
    const lines = database.selectObjects('SELECT * FROM order_items WHERE order_id = ?', [id]);
    const known = childrenOf(sync.records, 'order_items', id).map(({ data }) => data);
    const here = billText(local.get(id), lines);
    const there = billText(sync.records.find('orders', id)?.data, known);
    return here === there ? [] : [`bill ${id} differs\n    here  ${here}\n    there ${there}`];
  });
}

function billText(order: Row | undefined, lines: readonly Row[]): string {
  if (!order) return 'missing';
  const live = lines
    .filter(({ cancelled }) => !cancelled)
    .map(({ id, quantity, subtotal }) => `${textOf(id).slice(0, 4)}:${textOf(quantity)}=${textOf(subtotal)}`)
    .sort();
  const refunded = order.refunded_at ? ' refunded' : '';
  return `${textOf(order.status)} ${textOf(order.total)}${refunded} [${live.join(' ')}]`;
}

/** Money and goods that belong to no bill, and what of them must be the same on all sides. */
const LEDGERS = {
  shifts: ['opening_cash', 'status'],
  cash_mutations: ['type', 'amount'],
  stock_mutations: ['material_id', 'quantity'],
  refunds: ['order_id', 'amount'],
  receivables: ['amount', 'paid_amount'],
  receivable_payments: ['amount'],
  loyalty_point_logs: ['member_id', 'points_delta'],
  voucher_usages: ['order_id'],
} as const;

function differingRows({ sync }: Business, { tablet }: Counters): string[] {
  const { database } = tablet;
  const disputed = disputedIds(database);
  return Object.entries(LEDGERS).flatMap(([table, columns]) => {
    const textsOf = (rows: readonly Row[]) =>
      new Map(
        rows
          .filter(({ id, order_id }) => !disputed.has(id) && !disputed.has(order_id))
          .map((row) => [row.id, columns.map((column) => textOf(row[column])).join(' ')]),
      );
    const here = textsOf(database.selectObjects(`SELECT * FROM ${table}`));
    const there = textsOf(
      sync.records
        .rows(table)
        .map((row) => derived(sync.records, table, row))
        .filter((row) => table !== 'receivables' || isOwed(row, sync.records)),
    );
    return [...new Set([...here.keys(), ...there.keys()])]
      .filter((id) => here.get(id) !== there.get(id))
      .map(
        (id) =>
          `${table} ${textOf(id)} is ${here.get(id) ?? 'missing'} here, ${there.get(id) ?? 'missing'} there`,
      );
  });
}

/** What the tablet lists as refused, and what that belongs to. */
function disputedIds(database: Database): ReadonlySet<unknown> {
  const rows = database.selectObjects('SELECT tabel, baris_id FROM tolakan_baris WHERE gagal >= 3');
  const owners = rows.flatMap(({ tabel, baris_id }) => {
    const row = database.selectObject(`SELECT * FROM ${textOf(tabel)} WHERE id = ?`, [textOf(baris_id)]);
    return [baris_id, row?.order_id, row?.receivable_id, row?.member_id];
  });
  const disputed = new Set<unknown>([...database.selectValues(LISTED_ORDERS), ...owners]);
  disputed.delete(null);
  disputed.delete(undefined);
  return disputed;
}

/** Tablets forget what nobody owes any more, for its order was called off before anything was paid. */
function isOwed({ order_id, paid_amount }: Row, records: Records): boolean {
  const order = records.find('orders', order_id)?.data;
  const isCalledOff = order?.refunded_at || ['voided', 'cancelled'].includes(textOf(order?.status));
  return Number(paid_amount) > 0 || !isCalledOff;
}

/** Points, stock and uses of vouchers are what their distinct entries make. */
function differingSums({ sync }: Business, { tablet }: Counters): string[] {
  const sums = [
    ['loyalty_members', 'id', 'total_points'],
    ['outlet_stocks', 'material_id', 'quantity'],
    ['vouchers', 'id', 'used_count'],
  ] as const;
  const disputed = disputedIds(tablet.database);
  return sums.flatMap(([table, key, column]) =>
    sync.records
      .rows(table)
      .filter((row) => !disputed.has(row[key]))
      .flatMap((row) => {
        const there = derived(sync.records, table, row)[column];
        const sum = `SELECT ${column} FROM ${table} WHERE ${key} = ?`;
        const here = tablet.database.selectValue(sum, [textOf(row[key])]);
        return here === there
          ? []
          : [`${column} of ${textOf(row[key])} is ${textOf(here)} here, ${textOf(there)} there`];
      }),
  );
}

/** What a guest has paid by phone pays one bill, of that very sum, or waits for a person. */
function guestPaymentFaults({ sync, guestPayments }: Business, counters: readonly Counters[]): string[] {
  const isDisputed = (id: string) => counters.some(({ tablet }) => isListed(tablet.database, id));
  return guestPayments.flatMap(({ id, nominal, hasil, order_id }) => {
    const paid = sync.records
      .rows('orders')
      .filter(({ payment_proof_image: proof }) => proof === `bayar-tamu:otomatis:${id}`);
    const [order] = paid;
    if (hasil === 'diterima' && !order && isDisputed(order_id ?? '')) return [];
    const isRight = order
      ? paid.length === 1 && hasil === 'diterima' && order.id === order_id && order.total === nominal
      : hasil === null;
    return isRight ? [] : [`payment ${id} is ${hasil}, and pays ${paid.map((one) => textOf(one.id)).join()}`];
  });
}

function doubledPoints({ sync }: Business): string[] {
  const earned = sync.records.rows('loyalty_point_logs').filter(({ reason }) => reason === 'purchase');
  const orders = earned.map(({ order_id }) => textOf(order_id));
  return orders
    .filter((order, index) => orders.indexOf(order) !== index)
    .map((order) => `points for ${order} were credited twice`);
}

/** What waits to be sent for ever, and stands on no list. */
function unsentRows({ tablet: { database } }: Counters): string[] {
  const tables = database.selectValues(
    `SELECT m.name FROM sqlite_schema AS m, pragma_table_info(m.name) AS k
     WHERE m.type = 'table' AND k.name = 'is_dirty'`,
  ) as string[];
  return tables.flatMap((table) => {
    const listed =
      LISTED[table] ?? `SELECT baris_id FROM tolakan_baris WHERE tabel = '${table}' AND gagal >= 3`;
    const key = table === 'user_permissions' ? 'user_id' : table === 'item_modifiers' ? 'item_id' : 'id';
    const count = Number(
      database.selectValue(`SELECT COUNT(*) FROM ${table} WHERE is_dirty = 1 AND ${key} NOT IN (${listed})`),
    );
    return count > 0 ? [`${count} rows of ${table} wait for ever`] : [];
  });
}

const LISTED_ORDERS = 'SELECT id FROM orders WHERE is_dirty = 1 AND push_gagal >= 3';
const LISTED_LINES = `SELECT id FROM order_items WHERE order_id IN (${LISTED_ORDERS})`;
/** An order stands on its list with everything that belongs to it. */
const LISTED: Readonly<Record<string, string>> = {
  orders: LISTED_ORDERS,
  order_items: LISTED_LINES,
  order_discounts: `SELECT id FROM order_discounts WHERE order_id IN (${LISTED_ORDERS})`,
  order_item_modifiers: `SELECT id FROM order_item_modifiers WHERE order_item_id IN (${LISTED_LINES})`,
  order_item_components: `SELECT id FROM order_item_components WHERE order_item_id IN (${LISTED_LINES})`,
};
