import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { derivedId, familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { priceTimesQty, toMilli } from '@/lib/money/quantity';
import { technicalTextOf } from '@/lib/message-of';
import { textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { noticeStatement } from '@/services/kitchen/kept-notices';
import { billContent } from '@/services/order/ground/bill-content';
import type { StoredBill } from '@/services/order/ground/stored-bill';
import { readStates } from '@/services/order/bill/change-order';
import { orderTotalsColumns } from '@/services/order/bill/recompute-totals';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledRow, PulledTables } from '@/sync/pull/statement';
import { buildUpsert } from '@/sync/pull/upsert';
import type { PulledColumns } from '@/sync/pulled-columns';
import { copiesOf, factsOf, isCalledOff, isSameBill, isSettled, isUnpaid, type BillCopy } from './bill-copy';
import { billNotices, type BillTrouble } from './bill-notices';
import { joinBill, withProgressOf } from './join-bill';
import { ALASAN_SUDAH_PINDAH, isMoved, isTwin, isTwinBill } from './line-reasons';
import { allotPortions, progressElsewhere, stateOf, type Portion } from './portions';
import { forgetOrderedStatement, readPortions, type PulledBills } from './pulled-bills';
import { forgetBillStatement, readToldBills, rememberBillStatement, type ToldBill } from './told-bills';

const CHILDREN = ['modifiers', 'components', 'discounts'] as const;
const TABLE_OF = {
  modifiers: 'order_item_modifiers',
  components: 'order_item_components',
  discounts: 'order_discounts',
} as const;

/** Two tablets that remember different orders would contradict each other without end. */
const MOST_REPEATS = 3;

interface Facts {
  local: Map<string, BillCopy>;
  told: Map<string, ToldBill>;
  portions: Portion[];
  outlets: Map<unknown, Tables['outlets']>;
  released: ReadonlySet<string>;
  obstacles: Awaited<ReturnType<typeof readStates>>;
}

/** A bill on its way from what it was here to what it is now. */
interface Change {
  before: BillCopy;
  /** The server's copy; none for a bill that only loses what stands elsewhere. */
  server: BillCopy | null;
  now: BillCopy;
}

/**
 * The server's copies of bills that people may have changed here, joined with what stands here. What follows for
 * other bills, and what people must hear of it, is written in the same moment. Gives the bills that this database
 * refuses.
 */
export async function joinPulledBills(
  bills: PulledBills,
  pulled: PulledTables,
  columns: PulledColumns,
): Promise<string[]> {
  const servers = copiesOf(pulled);
  if (bills.ordered.size === 0 && servers.size === 0) return [];
  try {
    await join(bills, servers, columns);
    return [];
  } catch (error) {
    if (!/constraint failed/i.test(technicalTextOf(error))) throw error;
    const refused: string[] = [];
    for (const [id, server] of servers) {
      await join(bills, new Map([[id, server]]), columns).catch(() => refused.push(id));
    }
    return refused;
  }
}

async function join(
  { joined, arrived, ordered }: PulledBills,
  servers: ReadonlyMap<string, BillCopy>,
  columns: PulledColumns,
): Promise<void> {
  const notices = await writeChecked(
    (read) => readFacts(read, [...joined], [...ordered.keys()]),
    (facts) => {
      const changes = new Map<string, Change>();
      for (const [id, server] of servers) {
        const before = facts.local.get(id);
        // Paid since the answer came: money wins, and the server hears of it first.
        if (!before || arrived.has(id) || isSettled(before.order)) continue;
        const now = isSettled(server.order)
          ? withProgressOf(server, before)
          : joinBill({ local: before, server, told: facts.told.get(id), released: facts.released });
        changes.set(id, { before, server, now });
      }
      moveStrayDiscounts(changes, facts.local);
      const troubles = settlePortions(changes, facts, ordered);
      const told = billNotices([...troubles, ...lostDiscounts(changes, facts)]);
      return {
        obstacles: facts.obstacles,
        statements: [
          ...[...changes].flatMap(([id, change]) => changeStatements(id, change, facts, columns)),
          ...told.map(noticeStatement),
          ...[...servers]
            .filter(([id]) => arrived.has(id))
            .map(([id, server]) => rememberBillStatement(id, { isi: factsOf(server), ubahan: {} })),
          forgetOrderedStatement(),
        ],
        result: told,
      };
    },
    background,
  );
  if (notices.length > 0) await useKitchenPrintStore.getState().muatKabar();
}

async function readFacts(read: Query, joined: string[], families: string[]): Promise<Facts> {
  const portions = await readPortions(families, read);
  const open = portions
    .filter(({ order }) => isUnpaid(order) || isTwinBill(order))
    .map(({ order }) => textOf(order.id));
  const ids = [...new Set([...joined, ...open])];
  const [local, told, outlets, released, obstacles] = await Promise.all([
    readCopies(read, ids),
    readToldBills(ids, read),
    read<Tables['outlets']>('SELECT * FROM outlets'),
    read<{ id: string }>(
      'SELECT discount_id AS id FROM potongan_dilepas WHERE order_id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(ids)],
    ),
    readStates(read, ids),
  ]);
  return {
    local,
    told,
    portions,
    outlets: new Map(outlets.map((outlet) => [outlet.id, outlet])),
    released: new Set(released.map(({ id }) => id)),
    obstacles,
  };
}

async function readCopies(read: Query, ids: readonly string[]): Promise<Map<string, BillCopy>> {
  const of = (sql: string) => read<PulledRow>(sql, [JSON.stringify(ids)]);
  const inOrders = 'order_id IN (SELECT value FROM json_each(?)) ORDER BY rowid';
  const inLines = `order_item_id IN (SELECT id FROM order_items WHERE order_id IN (SELECT value FROM json_each(?)))`;
  const [orders, order_items, order_item_modifiers, order_item_components, order_discounts] =
    await Promise.all([
      of('SELECT * FROM orders WHERE id IN (SELECT value FROM json_each(?))'),
      of(`SELECT * FROM order_items WHERE ${inOrders}`),
      of(`SELECT * FROM order_item_modifiers WHERE ${inLines} ORDER BY rowid`),
      of(`SELECT * FROM order_item_components WHERE ${inLines} ORDER BY rowid`),
      of(`SELECT * FROM order_discounts WHERE ${inOrders}`),
    ]);
  return copiesOf({ orders, order_items, order_item_modifiers, order_item_components, order_discounts });
}

/** Sees to it that each portion is in one place, and tells where that can't be. */
function settlePortions(
  changes: Map<string, Change>,
  facts: Facts,
  ordered: ReadonlyMap<string, number>,
): BillTrouble[] {
  const { local, portions } = facts;
  const elsewhere = portions.filter(({ order }) => !changes.has(textOf(order.id)));
  const inChange = [...changes.values()].flatMap(({ now }) =>
    now.lines.map((line) => ({ line, order: now.order })),
  );
  const ofFamily = groupBy([...elsewhere, ...inChange], ({ line }) => familyOf(textOf(line.id)));
  const troubles: BillTrouble[] = [];
  for (const [family, known] of ordered) {
    const rows = ofFamily.get(family) ?? [];
    const calledOff = calledOffBeforePaid(changes, family);
    const { kept, overpaid, missing } = allotPortions(rows, known, calledOff);
    for (const portion of rows) {
      const quantity = kept.get(textOf(portion.line.id));
      if (quantity !== undefined) keep(portion, quantity, changes, facts);
    }
    for (const [id, progress] of progressElsewhere(rows)) {
      changeLine(
        rows.find(({ line }) => line.id === id)!,
        progress,
        changes,
        local,
      );
    }
    const paid = rows.find((row) => stateOf(row) === 'paid');
    if (overpaid > 0 && paid) troubles.push({ kind: 'overpaid', ...paid, quantity: overpaid });
    const lost = missing > 0 && lostPortion(changes, family);
    if (lost) troubles.push({ kind: 'missing', ...lost, quantity: missing });
  }
  return troubles;
}

/** In thousandths, what was called off here of dishes that have been paid elsewhere all the same. */
function calledOffBeforePaid(changes: ReadonlyMap<string, Change>, family: string): number {
  let sum = 0;
  for (const { before, now } of changes.values()) {
    if (!isSettled(now.order)) continue;
    const off = new Set(now.lines.filter(isCalledOff).map(({ id }) => id));
    for (const line of before.lines) {
      const isOff = stateOf({ line, order: before.order }) === 'off' && !off.has(line.id);
      if (isOff && familyOf(textOf(line.id)) === family) sum += toMilli(Number(line.quantity));
    }
  }
  return sum;
}

/** What stood on a bill that was paid elsewhere without it. */
function lostPortion(changes: ReadonlyMap<string, Change>, family: string): Portion | undefined {
  for (const { before, now } of changes.values()) {
    const left = new Set(now.lines.map(({ id }) => id));
    const line = before.lines.find(
      ({ id, cancelled }) => familyOf(textOf(id)) === family && !cancelled && !left.has(id),
    );
    if (line) return { line, order: before.order };
  }
  return undefined;
}

/** Leaves so much of a line, or nothing, where the rest stands elsewhere. */
function keep(
  portion: Portion,
  quantity: number,
  changes: Map<string, Change>,
  { local, told }: Facts,
): void {
  const { line, order } = portion;
  const isKept = quantity > 0;
  const said = told.get(textOf(order.id))?.ubahan[`${textOf(line.id)}.batal`]?.sebelum.length ?? 0;
  if (!isKept && said >= MOST_REPEATS) return;
  if (isKept ? !isTwin(line) && Number(line.quantity) === quantity : isTwin(line)) return;
  const changed = isKept
    ? {
        quantity,
        subtotal: priceTimesQty(Number(line.unit_price), quantity),
        cancelled: 0,
        cancel_reason: null,
      }
    : { cancelled: 1, cancel_reason: ALASAN_SUDAH_PINDAH, discount_amount: 0 };
  changeLine(portion, changed, changes, local);
}

function changeLine(
  { line, order }: Portion,
  changed: PulledRow,
  changes: Map<string, Change>,
  local: Facts['local'],
): void {
  const id = textOf(order.id);
  const change = changes.get(id) ?? unchanged(local.get(id));
  if (!change) return;
  const lines = change.now.lines.map((one) => (one.id === line.id ? { ...one, ...changed } : one));
  const isEmpty = lines.every(isCalledOff);
  const { status, void_reason } = change.now.order;
  const ended =
    isEmpty && isUnpaid(change.now.order)
      ? { status: 'cancelled', void_reason: ALASAN_SUDAH_PINDAH }
      : !isEmpty && isTwinBill(change.now.order)
        ? { status: 'open', void_reason: null }
        : { status, void_reason };
  changes.set(id, { ...change, now: { ...change.now, order: { ...change.now.order, ...ended }, lines } });
}

const unchanged = (bill: BillCopy | undefined): Change | undefined =>
  bill && { before: bill, server: null, now: bill };

/** What was given on a bill while another tablet joined it to the next goes along. */
function moveStrayDiscounts(changes: Map<string, Change>, local: Facts['local']): void {
  for (const [id, change] of changes) {
    const { order, discounts } = change.now;
    const stray = discounts.filter(({ order_item_id }) => !order_item_id);
    if (isUnpaid(order) || !isMoved(order) || stray.length === 0) continue;
    const target = [...changes.values(), ...[...local.values()].map((bill) => unchanged(bill)!)].find(
      ({ now }) =>
        isUnpaid(now.order) && textOf(order.void_reason).endsWith(` ${textOf(now.order.local_order_number)}`),
    );
    if (!target) continue;
    const targetId = textOf(target.now.order.id);
    const moved = stray.map((row) => ({
      ...row,
      id: derivedId(textOf(row.id), targetId),
      order_id: targetId,
      value_type: 'nominal',
      value: row.amount,
      synced_at: null,
    }));
    const known = target.now.discounts;
    const added = moved.filter((row) => !known.some((one) => one.id === row.id));
    changes.set(id, {
      ...change,
      now: { ...change.now, discounts: discounts.filter((row) => !stray.includes(row)) },
    });
    changes.set(targetId, { ...target, now: { ...target.now, discounts: [...known, ...added] } });
  }
}

/** Given here, and paid elsewhere without it. */
function lostDiscounts(changes: ReadonlyMap<string, Change>, { told }: Facts): BillTrouble[] {
  return [...changes].flatMap(([id, { before, now }]): BillTrouble[] => {
    if (!isSettled(now.order)) return [];
    const [mine, theirs] = [before, now].map((bill) => factsOf(bill).diskon);
    const known = told.get(id);
    const isOwn = mine !== (known?.isi.diskon ?? null) || Boolean(known?.ubahan.diskon);
    const [discount] = before.discounts.filter(({ order_item_id }) => !order_item_id);
    const isPaidWithout =
      mine !== theirs || Number(now.order.discount_amount ?? 0) < Number(discount?.amount);
    return discount && isOwn && isPaidWithout
      ? [{ kind: 'discount', order: now.order, amount: Number(discount.amount) }]
      : [];
  });
}

function changeStatements(
  id: string,
  { before, server, now }: Change,
  { told, outlets }: Facts,
  columns: PulledColumns,
): BatchStatement[] {
  const isNews = !server || !isSameBill(now, server);
  const order = isNews ? reckoned(now, server, outlets.get(now.order.outlet_id)) : now.order;
  // Somebody may only want it sent once more.
  const isWaiting = before.order.is_dirty === 1 && isUnpaid(order);
  const marked = { is_dirty: isNews || isWaiting ? 1 : 0 };
  const write = (table: string, row: PulledRow, overrides = {}) =>
    buildUpsert(columns, table, row, { overrides });
  // Otherwise the server has told who sits there.
  const tables = new Set(isNews ? [before.order.table_id, order.table_id].map(textOf).filter(Boolean) : []);
  const released = (server?.discounts ?? []).filter(
    (row) => !row.promotion_id && !row.voucher_id && !now.discounts.some((one) => one.id === row.id),
  );
  return [
    write('orders', order, marked),
    ...now.lines.map((line) =>
      write('order_items', line, line.synced_at === null ? { synced_at: null } : {}),
    ),
    ...CHILDREN.flatMap((what) => [
      removeStatement(id, TABLE_OF[what], now[what]),
      ...now[what].map((row) => write(TABLE_OF[what], row)),
    ]),
    removeStatement(id, 'order_items', now.lines),
    ...released.map((row) => ({
      statement:
        'INSERT OR IGNORE INTO potongan_dilepas (order_id, discount_id, dicatat_pada) VALUES (?, ?, ?)',
      values: [id, textOf(row.id), nowIso()],
    })),
    ...[...tables].map((table) => refreshTableStatusStatement(table, null)),
    ...(server ? [toldStatement(id, server, told.get(id))] : []),
  ];
}

function toldStatement(id: string, server: BillCopy, known: ToldBill | undefined): BatchStatement {
  if (isSettled(server.order)) return forgetBillStatement(id);
  return rememberBillStatement(id, { isi: factsOf(server), ubahan: known?.ubahan ?? {} });
}

/** What people owe now, told later than whatever the server has. */
function reckoned(now: BillCopy, server: BillCopy | null, outlet?: Tables['outlets']): PulledRow {
  const later = server ? new Date(Date.parse(textOf(server.order.updated_at)) + 1).toISOString() : '';
  const updated_at = [later, nowIso()].toSorted().at(-1);
  const order = { ...now.order, updated_at };
  if (!outlet || !isUnpaid(order)) return order;
  const lines = now.lines as unknown as StoredBill['lines'];
  const content = billContent({
    lines,
    modifiers: groupBy(now.modifiers, ({ order_item_id }) =>
      textOf(order_item_id),
    ) as unknown as StoredBill['modifiers'],
    discounts: now.discounts as unknown as StoredBill['discounts'],
  });
  return { ...order, ...orderTotalsColumns(order as unknown as Tables['orders'], content, outlet) };
}

function removeStatement(orderId: string, table: string, kept: readonly PulledRow[]): BatchStatement {
  const isOfOrder =
    table === 'order_items' || table === 'order_discounts'
      ? 'order_id = ?'
      : 'order_item_id IN (SELECT id FROM order_items WHERE order_id = ?)';
  return {
    statement: `DELETE FROM ${table} WHERE ${isOfOrder} AND id NOT IN (SELECT value FROM json_each(?))`,
    values: [orderId, JSON.stringify(kept.map(({ id }) => id))],
  };
}
