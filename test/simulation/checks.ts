import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { isSettled } from '#test/central-server/sync/orders';
import type { Records, Row } from '#test/central-server/sync/records';
import { derived } from '#test/central-server/sync/sums';
import { billTexts, PAYMENT_PARTS, storedBill, valuesOf } from './bill-text';
import type { Counters, Day } from './simulation';
import type { Touched } from './touched';

/** Everything that must be true once all have been in touch again. */
export function findFaults({ business, counters, touched }: Day): string[] {
  return [
    ...undoneWork(business, counters, touched),
    ...counters.flatMap((counter) =>
      [
        ...missingPayments(business, counter),
        ...differingBills(business, counter),
        ...differingRows(business, counter),
        ...differingSums(business, counter),
        ...differingMenu(business, counter),
        ...wrongTables(counter),
        ...unsentRows(counter),
      ].map((fault) => `${counter.cashier.device.code}: ${fault}`),
    ),
    ...doubledPoints(business),
    ...overRefunded(business),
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

/** A bill that one tablet alone has worked on ends as it was left there. */
function undoneWork({ sync }: Business, counters: readonly Counters[], touched: Touched): string[] {
  if (counters.some(({ tablet }) => tablet.timesEmptied() > 0)) return [];
  return counters.flatMap(({ cashier, tablet }) =>
    [...cashier.left].flatMap(([id, left]) => {
      // The server moves dishes that come after the payment to a bill of their own.
      const lines = sync.records.under('order_items', id).map(({ data }) => textOf(data.id));
      if (touched.isShared([id, ...lines]) || isListed(tablet.database, id)) return [];
      const there = storedBill(sync.records, id);
      return there.join() === left.join()
        ? []
        : [`work on ${id} was undone\n    left  ${left.join(' ')}\n    there ${there.join(' ')}`];
    }),
  );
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
  const listed = new Set(database.selectValues(LISTED_ORDERS));
  const linesOf = groupBy(database.selectObjects('SELECT * FROM order_items'), ({ order_id }) => order_id);
  const partsOf = groupBy(database.selectObjects(PAYMENT_PARTS), ({ order_id }) => order_id);
  return [...ids].flatMap((id) => {
    if (listed.has(id)) return [];
    const here = billTexts(local.get(id), linesOf.get(id), partsOf.get(id));
    const there = storedBill(sync.records, id);
    const differences = [...new Set([...here, ...there])].filter(
      (text) => !(here.includes(text) && there.includes(text)),
    );
    return differences.length === 0
      ? []
      : [
          `bill ${id} differs\n    here  ${here.filter((text) => differences.includes(text)).join(' ')}` +
            `\n    there ${there.filter((text) => differences.includes(text)).join(' ')}`,
        ];
  });
}

/** Money and goods that belong to no bill, and what of them must be the same on all sides. */
const LEDGERS = {
  shifts: ['opening_cash', 'closing_cash_actual', 'status'],
  cash_mutations: ['type', 'amount'],
  expenses: ['amount'],
  purchase_orders: ['total_amount'],
  purchase_order_items: ['quantity', 'unit_cost'],
  customers: ['name', 'phone'],
  stock_mutations: ['material_id', 'quantity'],
  refunds: ['order_id', 'amount'],
  receivables: ['amount', 'paid_amount'],
  receivable_payments: ['amount'],
  loyalty_point_logs: ['member_id', 'points_delta'],
  voucher_usages: ['order_id'],
} as const;

const BELONGS_TO = ['id', 'order_id', 'purchase_order_id', 'receivable_id'];

function differingRows({ sync }: Business, { tablet }: Counters): string[] {
  const { database } = tablet;
  const disputed = disputedIds(database);
  return Object.entries(LEDGERS).flatMap(([table, columns]) => {
    const textsOf = (rows: readonly Row[]) =>
      new Map(
        rows
          .filter((row) => !BELONGS_TO.some((column) => disputed.has(row[column])))
          .map((row) => [row.id, columns.map((column) => textOf(row[column])).join(' ')]),
      );
    const here = textsOf(database.selectObjects(`SELECT * FROM ${table}`));
    const there = textsOf(
      sync.records
        .rows(table)
        .map((row) => derived(sync.records, table, row))
        .filter((row) => table !== 'receivables' || isOwed(row, sync.records))
        // Refused alone, a purchase has left its goods at the server.
        .filter((row) => table !== 'purchase_order_items' || isBought(row, sync.records)),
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
    return [baris_id, row?.order_id, row?.receivable_id, row?.member_id, row?.material_id];
  });
  const disputed = new Set<unknown>([
    ...database.selectValues(LISTED_ORDERS),
    ...database.selectValues(ofListedOrders('receivables')),
    // Their sums lack at the server what waits with its order.
    ...database.selectValues(ofListedOrders('loyalty_point_logs', 'member_id')),
    ...database.selectValues(ofListedOrders('voucher_usages', 'voucher_id')),
    ...owners,
  ]);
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

function isBought({ purchase_order_id: id }: Row, records: Records): boolean {
  return records.find('purchase_orders', id) !== undefined;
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

/** What is sold, and how; but for what the owner still has to decide on. */
const MENU = {
  menu_items: ['id', 'name', 'base_price', 'is_active'],
  item_modifiers: ['item_id', 'modifier_id'],
  menu_item_components: ['parent_item_id', 'child_item_id', 'quantity'],
  item_recipes: ['item_id', 'material_id', 'quantity'],
} as const;

function differingMenu({ sync }: Business, { tablet }: Counters): string[] {
  const { database } = tablet;
  const undecided = new Set(
    database.selectValues(
      `SELECT baris_id FROM usulan_tertunda WHERE status = 'menunggu' UNION SELECT baris_id FROM tolakan_baris`,
    ),
  );
  return Object.entries(MENU).flatMap(([table, columns]) => {
    const textsOf = (rows: readonly Row[]) =>
      rows
        .filter((row) => row.is_active !== 0)
        .filter((row) => !undecided.has(textOf(row.item_id ?? row.parent_item_id ?? row.id)))
        .map((row) => valuesOf(row, columns).join(' '));
    const here = textsOf(database.selectObjects(`SELECT * FROM ${table}`));
    const there = textsOf(sync.records.rows(table));
    return [
      ...here.filter((text) => !there.includes(text)).map((text) => `${table} only here: ${text}`),
      ...there.filter((text) => !here.includes(text)).map((text) => `${table} only there: ${text}`),
    ];
  });
}

/** Guests sit where their unpaid bill says, and nowhere else. */
function wrongTables({ tablet }: Counters): string[] {
  const wrong = tablet.database.selectObjects(
    `SELECT table_number, status, current_order_id FROM dining_tables WHERE (status = 'occupied') <> EXISTS (
       SELECT 1 FROM orders WHERE table_id = dining_tables.id AND orders.status IN ('open', 'ready'))
     AND COALESCE(current_order_id, '') NOT IN (${LISTED_ORDERS})
     AND id NOT IN (SELECT table_id FROM orders WHERE table_id <> '' AND id IN (${LISTED_ORDERS}))`,
  );
  return wrong.map((table) => `table ${textOf(table.table_number)} is ${textOf(table.status)}`);
}

/** Nobody gets back more than was paid. */
function overRefunded({ sync }: Business): string[] {
  return sync.records.rows('orders').flatMap(({ id, total, tip_amount }) => {
    const refunds = sync.records.under('refunds', id);
    const back = refunds.reduce((sum, { data }) => sum + Number(data.amount), 0);
    const paid = Number(total) + Number(tip_amount ?? 0);
    return back > paid ? [`${back} came back of ${paid} for ${textOf(id)}`] : [];
  });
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
    const listed = [listedRows(table), LISTED_WITH[table] ?? []].flat().join(' UNION ');
    const key = KEYS[table] ?? 'id';
    const count = Number(
      database.selectValue(`SELECT COUNT(*) FROM ${table} WHERE is_dirty = 1 AND ${key} NOT IN (${listed})`),
    );
    return count > 0 ? [`${count} rows of ${table} wait for ever`] : [];
  });
}

const LISTED_ORDERS = 'SELECT id FROM orders WHERE is_dirty = 1 AND push_gagal >= 3';
const LISTED_LINES = `SELECT id FROM order_items WHERE order_id IN (${LISTED_ORDERS})`;
const listedRows = (table: string) =>
  `SELECT baris_id FROM tolakan_baris WHERE tabel = '${table}' AND gagal >= 3`;
const KEYS: Readonly<Record<string, string>> = {
  user_permissions: 'user_id',
  item_modifiers: 'item_id',
  menu_item_components: 'parent_item_id',
  purchase_order_items: 'purchase_order_id',
};
const ofListedOrders = (table: string, column = 'id') =>
  `SELECT ${column} FROM ${table} WHERE order_id IN (${LISTED_ORDERS})`;
const ofListedLines = (table: string) => `SELECT id FROM ${table} WHERE order_item_id IN (${LISTED_LINES})`;
/** What stands on a list does so with everything that belongs to it. */
const LISTED_WITH: Readonly<Record<string, string>> = {
  item_modifiers: listedRows('menu_items'),
  menu_item_components: listedRows('menu_items'),
  purchase_order_items: listedRows('purchase_orders'),
  orders: LISTED_ORDERS,
  order_items: LISTED_LINES,
  order_discounts: ofListedOrders('order_discounts'),
  order_item_modifiers: ofListedLines('order_item_modifiers'),
  order_item_components: ofListedLines('order_item_components'),
  refunds: ofListedOrders('refunds'),
  receivables: ofListedOrders('receivables'),
  receivable_payments: `SELECT id FROM receivable_payments
    WHERE receivable_id IN (${ofListedOrders('receivables')})`,
  loyalty_point_logs: ofListedOrders('loyalty_point_logs'),
  voucher_usages: ofListedOrders('voucher_usages'),
};
