import { isTwin, isTwinBill } from '@/sync/bills/line-reasons';
import { derivedId, familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { parseSalesReport } from '@/reports/central-answers';
import { isUndone } from '@/lib/order/order-values';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { REPORTS } from '#test/central-server/reports/answers';
import { readFacts, total } from '#test/central-server/reports/facts';
import { rowsOf } from '#test/central-server/reports/routes';
import { isSettled } from '#test/central-server/sync/settled';
import { TURNED_DOWN } from '#test/central-server/sync/reconciliation';
import type { Row } from '#test/central-server/sync/records';
import { UNKNOWN_DISHES } from '#test/central-server/sync/unknown-dishes';
import { derived } from '#test/central-server/sync/sums';
import { partTexts, PAYMENT_PARTS, storedBill } from './bill-text';
import { untoldBirthdays } from './birthdays';
import { wrongStock } from './counted-stock';
import { lostEntries } from './entries';
import { couponFaults, unpaidFaults } from './hall';
import { untoldDoubles } from './paid-twice';
import { differingRows } from './same-rows';
import { SOLD_IN } from './cashier';
import { KNOWN_WITHIN_MS } from './tablet';
import type { DishBook } from './dish-book';
import type { Counters } from './counters';
import type { Day } from './simulation';
import type { Touched } from './touched';

/** Everything that must be true once all have been in touch again. */
export function findFaults({ business, counters, touched, dishes }: Day): string[] {
  return [
    ...undoneWork(business, counters, touched),
    ...counters.flatMap((counter) =>
      [
        ...missingPayments(business, counter),
        ...differingRows(business, counter, disputedIds(counter.tablet.database, business)),
        ...differingParts(business, counter),
        ...begunAgain(business, counter),
        ...lostProposals(business, counter),
        ...wrongTables(business, counter),
        ...wrongDrawer(business, counter),
        ...wrongCommission(business, counter),
        ...counter.cashier.misread,
        ...counter.cashier.unsent.faults,
        ...wrongSales(business, counter),
        ...unsentRows(counter),
        ...billsOfUnknownDishes(counter),
        ...wrongTime(counter, business),
        ...couponFaults(business, counter),
        ...unpaidFaults(business, counter),
        ...untoldDoubles(business, counter),
        ...untoldBirthdays(business, counter, counters),
      ].map((fault) => `${counter.cashier.device.code}: ${fault}`),
    ),
    ...lostEntries(business, counters),
    ...wrongStock(business, counters),
    ...doubledPoints(business),
    ...lostGoods(business, counters, touched),
    ...goodsOfNoPayment(business, counters),
    ...strayDishes(business, counters, dishes),
    ...overRefunded(business, counters),
    ...guestPaymentFaults(business, counters),
  ];
}

type Database = Counters['tablet']['database'];

/** Each is at the server as it was taken, or stands on the list of what the server refuses. */
function missingPayments({ sync }: Business, { cashier, tablet }: Counters): string[] {
  const turnedDown = turnedDownRows(sync);
  // Its owner has emptied the outlet: what wasn't sent by then is in quarantine.
  return cashier.payments
    .filter(({ orderId, total, tip, shiftId, receipt, emptied }) => {
      if (emptied < tablet.timesEmptied() || turnedDown.has(orderId)) return false;
      const stored = sync.records.find('orders', orderId)?.data;
      const isTheSame =
        stored?.struk_kode === receipt &&
        stored.shift_id === shiftId &&
        stored.total === total &&
        Number(stored.tip_amount ?? 0) === tip;
      const hasArrived = stored && isSettled(stored) && isTheSame;
      return !hasArrived && !isListed(tablet.database, orderId) && !isInQuarantine(tablet.database, orderId);
    })
    .map(({ orderId, total }) => `payment ${orderId} of ${total} is lost`);
}

/** What the owner, asked about a refusal, has decided not to count. */
function turnedDownRows({ settledByOwner }: Business['sync']): ReadonlySet<unknown> {
  return new Set(settledByOwner.filter(({ kode }) => kode === TURNED_DOWN).map(({ baris_id }) => baris_id));
}

/** A bill that one tablet alone has worked on ends as it was left there. */
function undoneWork({ sync }: Business, counters: readonly Counters[], touched: Touched): string[] {
  if (counters.some(({ tablet }) => tablet.timesEmptied() > 0)) return [];
  // A member who was met twice keeps one id.
  const known = (texts: readonly string[]) => texts.filter((text) => !text.startsWith('loyalty_member_id='));
  return counters.flatMap(({ cashier, tablet }) =>
    [...cashier.left].flatMap(([id, texts]) => {
      const left = known(texts);
      // The server moves dishes that come after the payment to a bill of their own.
      const dishes = sync.records.under('order_items', id).map(({ data }) => data);
      const lines = dishes.map((dish) => textOf(dish.id));
      const before = left.flatMap((text) => /^[0-9a-f]{8}(?=:)/.exec(text) ?? []);
      if (touched.isShared([id, ...lines, ...before]) || isListed(tablet.database, id)) return [];
      // Dishes had come from another bill, and were divided or paid there.
      if (isTwinBill(sync.records.find('orders', id)?.data ?? {}) || dishes.some(isTwin)) return [];
      const there = known(storedBill(sync.records, id));
      return there.join() === left.join()
        ? []
        : [`work on ${id} was undone\n    left  ${left.join(' ')}\n    there ${there.join(' ')}`];
    }),
  );
}

function isListed(database: Database, orderId: string): boolean {
  return database.selectValue(`SELECT 1 FROM (${LISTED_ORDERS}) WHERE id = ?`, [orderId]) === 1;
}

/** The outlet was emptied right after the payment: its money waits for the cashier's decision. */
function isInQuarantine(database: Database, orderId: string): boolean {
  const kept = "SELECT 1 FROM karantina_kosong WHERE tabel = 'orders' AND baris_id = ?";
  return database.selectValue(kept, [orderId]) === 1;
}

/** A drawer that was counted stays closed, and an expense that was taken back isn't one again. */
function begunAgain({ sync }: Business, { cashier, tablet }: Counters): string[] {
  if (tablet.timesEmptied() > 0 || cashier.hasRestored) return [];
  return cashier.ended
    .filter(({ table, id }) => {
      const there = sync.records.find(table, id)?.data;
      const isOver = table === 'shifts' ? there?.status === 'closed' : there?.cancelled_at;
      const isRefused = tablet.database.selectValue(`${listedRows(table)} AND baris_id = ?`, [id]) === id;
      return !isOver && !isRefused;
    })
    .map(({ table, id }) => `${id} of ${table} was over, and isn't any more`);
}

/** Until the owner has decided on something new, it stays where it was made. */
function lostProposals({ sync }: Business, { cashier, tablet }: Counters): string[] {
  if (cashier.hasRestored) return [];
  const own = [...sync.proposals.values()].filter(
    ({ table, device }) => device === cashier.device.id && table === 'menu_items',
  );
  // A late request may bring back to the server what its owner has refused.
  const hereOrRefused = `SELECT id FROM menu_items UNION SELECT baris_id FROM usulan_tertunda WHERE status = 'ditolak'`;
  const known = new Set(tablet.database.selectValues(hereOrRefused));
  return own
    .filter(({ row }) => !known.has(textOf(row.id)))
    .map(({ table, row }) => `${textOf(row.id)} of ${table} is gone, and the owner hasn't decided on it`);
}

/** Each portion that was ordered stands on one bill, was called off, or is named in a notice. */
function strayDishes(
  { sync, resetCounters }: Business,
  counters: readonly Counters[],
  dishes: DishBook,
): string[] {
  const isBroken = ({ tablet, cashier }: Counters) => tablet.timesEmptied() > 0 || cashier.hasRestored;
  if (Object.keys(resetCounters).length > 0 || counters.some(isBroken)) return [];
  const orders = new Map(sync.records.rows('orders').map((order) => [order.id, order]));
  const lines = sync.records.rows('order_items').flatMap(({ id, order_id, quantity, cancelled }) => {
    const order = orders.get(order_id);
    const isLive = !cancelled && order && order.status !== 'cancelled';
    const row = { id: textOf(id), orderId: textOf(order_id), quantity: Number(quantity) };
    return isLive ? [{ ...row, isPaid: isSettled(order), isUndone: isUndone(order) }] : [];
  });
  const notices = counters
    .flatMap(({ tablet }) =>
      tablet.database.selectValues("SELECT value FROM app_settings WHERE key GLOB 'kabar:*'").map(textOf),
    )
    .join();
  // Of what the server refuses, the owner decides.
  const decided = new Set(sync.settledByOwner.map(({ baris_id }) => baris_id));
  const linesThere = [...decided].flatMap((id) => sync.records.under('order_items', id));
  const numbers = [...decided].flatMap((id) => textOf(orders.get(id)?.local_order_number) || []);
  const hasJoined = (id: string) =>
    numbers.some((number) => textOf(orders.get(id)?.void_reason).endsWith(number));
  const disputed = new Set(
    [
      ...linesThere.map(({ data }) => data.id),
      ...counters.flatMap(({ tablet }) => tablet.database.selectValues(LISTED_LINES)),
      // Their money has gone back: nobody is told any more that it should.
      ...counters.flatMap(({ tablet }) => tablet.database.selectValues(RETURNED_LINES)),
    ].map((id) => familyOf(textOf(id))),
  );
  return dishes.faults(
    lines,
    ({ name, orders }, family) =>
      orders.some(
        (id) =>
          decided.has(id) || hasJoined(id) || counters.some(({ tablet }) => isListed(tablet.database, id)),
      ) ||
      disputed.has(family) ||
      notices.includes(name),
  );
}

/** What a voided sale took is in stock again. */
function lostGoods(
  { sync, resetCounters }: Business,
  counters: readonly Counters[],
  touched: Touched,
): string[] {
  if (Object.keys(resetCounters).length > 0) return [];
  const moved = new Map<string, number>();
  for (const { type, reference_id, quantity } of sync.records.rows('stock_mutations')) {
    if (!textOf(type).startsWith('order_')) continue;
    const order = textOf(reference_id);
    moved.set(order, (moved.get(order) ?? 0) + Number(quantity));
  }
  const unsent = 'SELECT reference_id FROM stock_mutations WHERE is_dirty = 1';
  const refused = counters.flatMap(({ tablet }) => tablet.database.selectValues(unsent));
  const disputed = new Set([...turnedDownRows(sync), ...refused]);
  return (
    [...moved]
      // Two tablets may have taken the money, and the goods, for the same bill.
      .filter(([id]) => !disputed.has(id) && !touched.isShared([id]))
      .filter(
        ([id, sum]) => Math.abs(sum) > 0.001 && sync.records.find('orders', id)?.data.status === 'voided',
      )
      .map(([id, sum]) => `${id} was voided, and ${sum} hasn't come back into stock`)
  );
}

/** A payment that the owner doesn't let count has taken nothing, but for what was counted since. */
function goodsOfNoPayment({ sync, resetCounters }: Business, counters: readonly Counters[]): string[] {
  const isUnclear = ({ cashier }: Counters) => cashier.hasRestored || cashier.counts.length > 0;
  if (Object.keys(resetCounters).length > 0 || counters.some(isUnclear)) return [];
  const turnedDown = turnedDownRows(sync);
  const moves = sync.records
    .rows('stock_mutations')
    .filter(({ reference_id }) => turnedDown.has(reference_id));
  const byPayment = groupBy(moves, ({ id, reference_id }) => [reference_id, familyOf(textOf(id))].join());
  return [...byPayment.values()].flatMap((rows) => {
    const [{ id, reference_id }] = rows as [Row];
    const code = textOf(sync.records.find('orders', reference_id)?.data.struk_kode);
    const left = rows.reduce((sum, { quantity }) => sum + Number(quantity), 0);
    // One that was refused again waits for another decision.
    const isWaiting = counters.some(({ tablet }) => isListed(tablet.database, textOf(reference_id)));
    const counts = !code || isWaiting || familyOf(textOf(id)) === familyOf(derivedId('pembayaran', code));
    return counts || Math.abs(left) < 0.001
      ? []
      : [`${left} is out of stock for a payment of ${textOf(reference_id)} that doesn't count`];
  });
}

/** Each part of a payment, which the server keeps with the bill. */
function differingParts({ sync }: Business, { tablet: { database } }: Counters): string[] {
  const listed = new Set([...database.selectValues(LISTED_ORDERS), ...turnedDownRows(sync)]);
  const parts = groupBy(database.selectObjects(PAYMENT_PARTS), ({ order_id }) => order_id);
  return [...parts].flatMap(([id, here]) => {
    const there = sync.records.find('orders', id)?.data.pembayaran as Row[] | undefined;
    const [one, other] = [partTexts(here).join(' '), partTexts(there).join(' ')];
    return listed.has(id!) || one === other ? [] : [`${textOf(id)} was paid by ${one} here, ${other} there`];
  });
}

/** What the tablet lists as refused or undecided, and what that belongs to. */
function disputedIds(database: Database, { sync }: Business): ReadonlySet<unknown> {
  const rows = database.selectObjects('SELECT tabel, baris_id FROM tolakan_baris WHERE gagal >= 3');
  const owners = rows.flatMap(({ tabel, baris_id }) => {
    const [table, id] = [textOf(tabel), textOf(baris_id)];
    const row = database.selectObject(`SELECT * FROM ${table} WHERE ${KEYS[table] ?? 'id'} = ?`, [id]);
    return [baris_id, row?.order_id, row?.receivable_id, row?.member_id, row?.material_id];
  });
  const disputed = new Set<unknown>([
    ...database.selectValues(LISTED_ORDERS),
    ...['order_items', 'receivables', 'refunds'].flatMap((table) =>
      database.selectValues(ofListedOrders(table)),
    ),
    // Their sums lack at the server what waits with its order.
    ...database.selectValues(`SELECT loyalty_member_id FROM orders WHERE id IN (${LISTED_ORDERS})`),
    ...database.selectValues(ofListedOrders('voucher_usages', 'voucher_id')),
    ...database.selectValues('SELECT material_id FROM stock_mutations WHERE is_dirty = 1'),
    // Called off before the server had heard of them.
    ...database.selectValues("SELECT id FROM productions WHERE voided_at <> '' AND synced_at IS NULL"),
    ...database.selectValues("SELECT baris_id FROM usulan_tertunda WHERE status = 'menunggu'"),
    ...owners,
    // Here they stay as they are, with their lines.
    ...[...turnedDownRows(sync)]
      .filter((id) => !sync.records.find('orders', id))
      .flatMap((id) => [
        id,
        ...database.selectValues('SELECT id FROM order_items WHERE order_id = ?', [textOf(id)]),
      ]),
    ...[...turnedDownRows(sync)].map((id) =>
      database.selectValue('SELECT order_id FROM refunds WHERE id = ?', [textOf(id)]),
    ),
  ]);
  disputed.delete(null);
  disputed.delete(undefined);
  return disputed;
}

/** Guests sit where their unpaid bill says, and nowhere else. */
function wrongTables({ sync }: Business, { tablet }: Counters): string[] {
  const turnedDown = turnedDownRows(sync);
  const wrong = tablet.database.selectObjects(
    `SELECT id, table_number, status, current_order_id FROM dining_tables WHERE (status = 'occupied') <> EXISTS (
       SELECT 1 FROM orders WHERE table_id = dining_tables.id AND orders.status IN ('open', 'ready'))
     AND COALESCE(current_order_id, '') NOT IN (${LISTED_ORDERS})
     AND id NOT IN (SELECT table_id FROM orders WHERE table_id <> '' AND id IN (${LISTED_ORDERS}))`,
  );
  // Where the two sides don't agree on a bill, they don't on its table either.
  const guestsThere = ({ id }: Row) =>
    derived(sync.records, 'dining_tables', sync.records.find('dining_tables', id)!.data).current_order_id;
  const isDisputed = (table: Row) =>
    isListed(tablet.database, textOf(guestsThere(table))) ||
    tablet.database
      .selectValues('SELECT id FROM orders WHERE table_id = ?', [table.id as string])
      .some((id) => turnedDown.has(id));
  return wrong
    .filter((table) => !isDisputed(table))
    .map((table) => `table ${textOf(table.table_number)} is ${textOf(table.status)}`);
}

/** Money comes and goes only where it is handled: whatever others do, the drawer holds what it held. */
function wrongDrawer(
  { sync }: Business,
  { cashier: { device, drawer, miscounted, hasRestored }, tablet }: Counters,
): string[] {
  const isChanged = sync.settledByOwner.some((one) => one.kode === TURNED_DOWN && one.device === device.id);
  if (tablet.timesEmptied() > 0 || hasRestored || isChanged) return [];
  if (drawer.now === drawer.left) return miscounted;
  return [...miscounted, `the drawer held ${drawer.left}, and should hold ${drawer.now}`];
}

/** Some of the tablet's sales wait for a decision, or the owner has turned them down: the server will never have them. */
function isUnsettled({ settledByOwner }: Business['sync'], { cashier, tablet }: Counters): boolean {
  return (
    tablet.database.selectValues(LISTED_ORDERS).length > 0 ||
    settledByOwner.some(({ kode, device }) => kode === TURNED_DOWN && device === cashier.device.id)
  );
}

/** Delivery partners keep a fifth of what they have sold, less what went back to guests. */
function wrongCommission({ sync }: Business, counter: Counters): string[] {
  if (isUnsettled(sync, counter)) return [];
  const { cashier, tablet } = counter;
  const { id } = cashier.counter.outlet;
  const sold = sync.records
    .rows('orders')
    .filter((order) => order.outlet_id === id && order.delivery_partner_id && order.status === 'paid');
  // The server refuses a part of what somebody has given back whole, or the whole of what has gone back in part: that cash is
  // gone all the same. Where both gave back all of it, the tablet has its own refund in the place of the other one.
  const wholes = new Set(
    sync.records.rows('refunds').flatMap(({ order_id, jenis }) => (jenis === 'sebagian' ? [] : [order_id])),
  );
  const refused = tablet.database
    .selectObjects('SELECT order_id, jenis, amount FROM refunds WHERE is_dirty = 1')
    .filter(({ order_id, jenis }) => jenis === 'sebagian' || !wholes.has(order_id));
  const returned = [...sync.records.rows('refunds'), ...refused].filter((row) =>
    sold.some((sale) => sale.id === row.order_id),
  );
  const sales = total(sold, (sale) => Number(sale.total)) - total(returned, ({ amount }) => Number(amount));
  const here = cashier.partners.map((one) =>
    [one.order_count, one.gross_sales, one.estimated_commission].join(),
  );
  const there = sold.length > 0 ? [[sold.length, sales, sales / 5].join()] : [];
  return here.join() === there.join() ? [] : [`deliveries are ${here.join()} here, ${there.join()} there`];
}

/** The tablet's report is the server's. */
function wrongSales(business: Business, counter: Counters): string[] {
  if (isUnsettled(business.sync, counter)) return [];
  const { cashier } = counter;
  const period = { outletId: cashier.counter.outlet.id, ...SOLD_IN };
  const answer = REPORTS['sales-detail']!(readFacts(rowsOf(business), period), new URLSearchParams());
  const [here, there] = [cashier.sales!, parseSalesReport(answer)].map((report) => {
    const methods = Object.entries(report.by_payment_method).toSorted(([a], [b]) => (a < b ? -1 : 1));
    return [report.total_transactions, report.total_revenue, ...methods.flat()].join(' ');
  });
  return here === there ? [] : [`sales are ${here} here, ${there} there`];
}

/** Nobody gets back more than was paid. */
function overRefunded({ sync }: Business, counters: readonly Counters[]): string[] {
  return sync.records.rows('orders').flatMap(({ id, status, total, tip_amount }) => {
    const refunds = sync.records.under('refunds', id);
    const back = refunds.reduce((sum, { data }) => sum + Number(data.amount), 0);
    const paid = status === 'voided' ? 0 : Number(total) + Number(tip_amount ?? 0);
    // The payment itself may still wait for a decision.
    const isDisputed = () => counters.some(({ tablet }) => isListed(tablet.database, textOf(id)));
    return back > paid && !isDisputed() ? [`${back} came back of ${paid} for ${textOf(id)}`] : [];
  });
}

/** What a guest has paid by phone pays one bill, of that very sum, or waits for a person. */
function guestPaymentFaults({ sync, guestPayments }: Business, counters: readonly Counters[]): string[] {
  const turnedDown = turnedDownRows(sync);
  const isDisputed = (id: string) =>
    turnedDown.has(id) ||
    counters.some(({ tablet: { database } }) => isListed(database, id) || isInQuarantine(database, id));
  // Only somebody who is logged in tells the server of it.
  const isToBeTold = (id: string) =>
    counters.some(({ tablet: { database } }) =>
      database.selectValue(
        "SELECT 1 FROM app_settings WHERE key = 'bayar_tamu_tertunda' AND INSTR(value, ?)",
        [id],
      ),
    );
  return guestPayments.flatMap(({ id, nominal, hasil, order_id }) => {
    const paid = sync.records
      .rows('orders')
      .filter(({ payment_proof_image: proof }) => proof === `bayar-tamu:otomatis:${id}`);
    const [order] = paid;
    if (hasil === 'diterima' && !order && isDisputed(order_id ?? '')) return [];
    if (hasil === null && paid.length === 1 && isToBeTold(id)) return [];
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

/** By now, the server has told it more than once. */
function wrongTime({ tablet: { app, clockError } }: Counters, { habits }: Business): string[] {
  const ahead = Date.parse(app.serverNowIso()) - app.nowHere().getTime() + clockError;
  return Math.abs(ahead) < KNOWN_WITHIN_MS + habits.thinksForSeconds * 1000
    ? []
    : [`the time is taken for ${ahead} ms later`];
}

/** What waits to be sent for ever, and stands on no list. Stock is never sent, only what moves it. */
function unsentRows({ tablet: { database } }: Counters): string[] {
  const tables = database.selectValues(
    `SELECT m.name FROM sqlite_schema AS m, pragma_table_info(m.name) AS k
     WHERE m.type = 'table' AND k.name = 'is_dirty' AND m.name <> 'outlet_stocks'`,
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

/** A shop that has joined the business has told the server of all that it ever sold. */
function billsOfUnknownDishes({ tablet: { database } }: Counters): string[] {
  const refused =
    "SELECT id || ' ' || push_alasan FROM orders WHERE is_dirty = 1 AND push_alasan LIKE ? || '%'";
  return database
    .selectValues(refused, [UNKNOWN_DISHES])
    .map((bill) => `refused for its dishes: ${textOf(bill)}`);
}

const LISTED_ORDERS = 'SELECT id FROM orders WHERE is_dirty = 1 AND push_gagal >= 3';
const RETURNED_LINES = 'SELECT order_item_id FROM refund_items';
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
  menu_images: `SELECT id FROM menu_images
    WHERE item_id IN (SELECT baris_id FROM usulan_tertunda WHERE tabel = 'menu_items' AND status = 'menunggu')`,
  purchase_order_items: listedRows('purchase_orders'),
  stock_mutations: `SELECT id FROM stock_mutations WHERE reference_id IN (${listedRows('productions')})`,
  production_items: `SELECT id FROM production_items WHERE production_id IN (${listedRows('productions')})`,
  orders: LISTED_ORDERS,
  order_items: LISTED_LINES,
  order_discounts: ofListedOrders('order_discounts'),
  order_item_modifiers: ofListedLines('order_item_modifiers'),
  order_item_components: ofListedLines('order_item_components'),
  dining_reservations: ofListedOrders('dining_reservations'),
  reservasi_barang: `SELECT id FROM reservasi_barang
    WHERE reservation_id IN (${listedRows('dining_reservations')})`,
  refunds: ofListedOrders('refunds'),
  receivables: ofListedOrders('receivables'),
  receivable_payments: `SELECT id FROM receivable_payments
    WHERE receivable_id IN (${ofListedOrders('receivables')})`,
  loyalty_point_logs: ofListedOrders('loyalty_point_logs'),
  loyalty_birthday_claims: ofListedOrders('loyalty_birthday_claims'),
  voucher_usages: ofListedOrders('voucher_usages'),
};
