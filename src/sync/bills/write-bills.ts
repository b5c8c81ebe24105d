import type { BatchStatement } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';
import { isByHand } from '@/lib/order/discount';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { billContent } from '@/services/order/ground/bill-content';
import type { StoredBill } from '@/services/order/ground/stored-bill';
import { orderTotalsColumns } from '@/services/order/bill/recompute-totals';
import type { PulledRow } from '@/sync/ground/statement';
import { timeAfter } from '@/sync/ground/own-changes';
import { buildUpsert } from '@/sync/ground/upsert';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { billFactsOf, ENTRIES, isSameBill, isSettled, isUnpaid, type BillCopy } from './bill-copy';
import {
  afterLostAnswer,
  forgetBillStatement,
  rememberBillStatement,
  withDoubts,
  withoutEnding,
  type ToldBill,
} from './told-bills';
import type { BillsHere, BillChange } from './bill-change';

const CHILDREN = ['modifiers', 'components', 'discounts'] as const;

const TABLE_OF = {
  modifiers: 'order_item_modifiers',
  components: 'order_item_components',
  discounts: 'order_discounts',
} as const;

export function changeStatements(
  id: string,
  joined: BillChange,
  { told, outlets, released }: BillsHere,
  columns: PulledColumns,
): BatchStatement[] {
  const change = withoutNeedlessNews(joined);
  const { before, server } = change;
  const isNews = !server || !isSameBill(change.now, server);
  // Somebody may only want it sent once more, or has changed what a copy without dishes can't tell.
  const isSent = isNews || (before.order.is_dirty === 1 && isUnpaid(server.order));
  // Where both say the same, the server's sums hold, too.
  const order = isSent
    ? reckoned(change, isNews, outlets.get(change.now.order.outlet_id))
    : { ...change.now.order, ...server.order };
  // Each save gives discounts new ids, and the server never hears of these.
  const now = isSent ? change.now : { ...change.now, discounts: server.discounts };
  // The server may move a dish to another bill before it hears what the kitchen has made of it.
  const changed = new Set(before.lines.filter((line) => isSent && line.is_dirty === 1).map(({ id }) => id));
  const write = (table: string, row: PulledRow, overrides = {}) =>
    buildUpsert(columns, table, row, { overrides, isJoined: true });
  const takenOff = (server ?? before).discounts.filter(
    (row) => isByHand(row) && !now.discounts.some((one) => one.id === row.id),
  );
  const isBack = now.discounts.some((row) => released.has(textOf(row.id)));
  return [
    write('orders', order, { ...stillUnsent(order), is_dirty: isSent ? 1 : 0 }),
    ...now.lines.map((line) =>
      write('order_items', line, { ...stillUnsent(line), is_dirty: changed.has(line.id) ? 1 : 0 }),
    ),
    ...CHILDREN.flatMap((what) => [
      removeStatement(id, TABLE_OF[what], now[what]),
      ...now[what].map((row) => write(TABLE_OF[what], row, stillUnsent(row))),
    ]),
    removeStatement(id, 'order_items', now.lines),
    ...(isBack ? [forgetReleasesStatement(id, now.discounts)] : []),
    ...takenOff.map((row) => ({
      statement:
        'INSERT OR IGNORE INTO potongan_dilepas (order_id, discount_id, dicatat_pada) VALUES (?, ?, ?)',
      values: [id, textOf(row.id), nowIso()],
    })),
    ...tableStatements(before.order, order, isNews),
    ...(server ? [toldStatement(id, { ...change, server }, told.get(id))] : []),
  ];
}

/** Nobody needs to hear where the guests of a bill were led that is over. */
function withoutNeedlessNews(change: BillChange): BillChange {
  const { server, now } = change;
  if (!server || isUnpaid(server.order) || isUnpaid(now.order)) return change;
  const known = ENTRIES.filter((column) => column in server.order);
  const entries = Object.fromEntries(known.map((column) => [column, server.order[column]]));
  return { ...change, now: { ...now, order: { ...now.order, ...entries } } };
}

/** Else they would be taken off the next copy of the bill, too. */
const forgetReleasesStatement = (orderId: string, discounts: readonly PulledRow[]): BatchStatement => ({
  statement: `DELETE FROM potongan_dilepas WHERE order_id = ? AND discount_id IN (SELECT value FROM json_each(?))`,
  values: [orderId, JSON.stringify(discounts.map(({ id }) => id))],
});

/** The server has told who sits where, unless it hasn't heard of this change or these guests seemed to stay. */
function tableStatements(before: PulledRow, order: PulledRow, isNews: boolean): BatchStatement[] {
  const [left, taken] = [before.table_id, order.table_id].map(textOf);
  if (isNews) {
    const tables = [...new Set([left!, taken!])].filter(Boolean);
    return tables.map((table) => refreshTableStatusStatement(table, null));
  }
  const hasLeft = left !== taken || (isUnpaid(before) && !isUnpaid(order));
  if (!left || !hasLeft) return [];
  const { statement, values = [] } = refreshTableStatusStatement(left, null);
  return [{ statement: `${statement} AND current_order_id = ?`, values: [...values, textOf(order.id)] }];
}

/** What the server has never had wasn't taken off there. */
const stillUnsent = ({ synced_at }: PulledRow) => (synced_at === null ? { synced_at } : {});

function toldStatement(
  id: string,
  { before, server, now }: BillChange & { server: BillCopy },
  known: ToldBill | undefined,
): BatchStatement {
  if (isSettled(server.order)) return forgetBillStatement(id);
  const [here, there] = [before, server].map(billFactsOf);
  if (!known) return rememberBillStatement(id, { isi: there!, ubahan: {} });
  const [mineAt, theirsAt] = [before, server].map(({ order }) => textOf(order.updated_at));
  const told =
    before.order.is_dirty === 1
      ? afterLostAnswer(known, here!, there!, theirsAt!)
      : { isi: there!, ubahan: known.ubahan };
  const copies = { here: here!, there: there!, now: billFactsOf(now) };
  const next = withDoubts(told, known.isi, copies, mineAt! > theirsAt!);
  return rememberBillStatement(id, isEndedAnew(before.order, now.order) ? withoutEnding(next) : next);
}

/** Two tablets have ended the bill, and it is the other one's word that holds. */
const isEndedAnew = (before: PulledRow, now: PulledRow) =>
  [before, now].every(({ status }) => status === 'cancelled') &&
  ['void_reason', 'voided_at'].some((column) => textOf(before[column]) !== textOf(now[column]));

/**
 * What people owe now, told later than whatever the server has, but no later than somebody has changed it. A paid bill may
 * have been voided since on a tablet that is offline: a dish that turns out to be made mustn't undo that. What is no news
 * only goes once more, and is nobody's later wish.
 */
function reckoned(
  { before, server, now }: BillChange,
  isNews: boolean,
  outlet?: Tables['outlets'],
): PulledRow {
  const told = server ?? (isSettled(before.order) ? before : undefined);
  const mineAt = textOf(before.order.updated_at);
  const theirsAt = told ? textOf(told.order.updated_at) : serverNowIso();
  const latest = mineAt > theirsAt ? mineAt : theirsAt;
  const updated_at = told && isNews ? timeAfter(before.order, told.order) : latest;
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
