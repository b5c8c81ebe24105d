import { query, runBatch } from '@/db/background';
import { HELD_HERE_SQL, SETTLED_STATUS_SQL } from '@/db/order-status';
import { isReplacedPayment } from '@/db/refused-rows';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { isFirstOfFamily } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { noticeStatement } from '@/services/kitchen/kept-notices';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { isCalledOff, isSettled } from './bill-copy';
import { dueNotices, endedHere } from './due-dishes';
import { isMoved, wasSeen } from './line-reasons';

const KEY = 'menu_terlewat';
const NAMED = ['id', 'name', 'quantity', 'customer_name', 'local_order_number'] as const;

interface PassedDish {
  line: PulledRow;
  order: PulledRow;
  /** The bill was called off here or joined to another, rather than paid. */
  isUnpaid?: true;
}

/**
 * What others have ordered for a bill that was just paid here comes too late for that payment. The server may give it a
 * bill of its own once it hears of the money, leave it on the paid one, or take it for one that was removed here. But
 * for the first, somebody has to be told. So they have of what comes to a bill that was called off here.
 */
export async function followPassedDishes(tables: PulledTables): Promise<void> {
  const stored = await readWaiting();
  const late = await findLateDishes(tables);
  const waiting = withDishes(stored, late);
  if (waiting.length === 0) return;
  const unsent = await existingAmong('orders', waiting, ({ order }) => order.id, 'is_dirty = 1');
  const isOver = ({ order, isUnpaid }: PassedDish) => isUnpaid || !unsent.has(order.id);
  const paid = JSON.stringify(waiting.map(({ order }) => order.id));
  const billed = await existingAmong(
    'order_items',
    waiting,
    ({ line }) => line.id,
    `order_id NOT IN (SELECT value FROM json_each(?))`,
    [paid],
  );
  // Whoever took the money that counts tells of it.
  const replaced = await existingAmong(
    'orders',
    waiting,
    ({ order }) => order.id,
    isReplacedPayment('orders'),
  );
  const lost = waiting.filter(
    (dish) => isOver(dish) && !billed.has(dish.line.id) && !replaced.has(dish.order.id),
  );
  const left = waiting.filter((dish) => !isOver(dish));
  if (late.length === 0 && left.length === stored.length) return;
  const notices = await dueNotices(lost);
  await runBatch([
    left.length > 0 ? settingUpsertStatement(KEY, JSON.stringify(left)) : deleteSettingStatement(KEY),
    ...notices.map(noticeStatement),
  ]);
  if (notices.length > 0) await useKitchenPrintStore.getState().muatKabar();
}

/**
 * Before they come in: dishes on a bill that was paid here, and that its payment didn't have, or on one that was called
 * off here or joined to another.
 */
export async function noteUnpaidDishes({ orders = [], order_items = [] }: PulledTables): Promise<void> {
  const idOf = ({ id }: PulledRow) => id;
  const [paidHere, endedHere] = await Promise.all([
    existingAmong(
      'orders',
      orders.filter(isSettled),
      idOf,
      `is_dirty = 0 AND ${SETTLED_STATUS_SQL} AND ${HELD_HERE_SQL}`,
    ),
    findEndedHere(orders.filter((order) => !isSettled(order))),
  ]);
  if (paidHere.size + endedHere.size === 0) return;
  const over = orders.filter(({ id }) => paidHere.has(id) || endedHere.has(id));
  // Others may have joined them to it from their own bill, which doesn't have them any more.
  const dishes = await unknownDishes(over, order_items, () => true);
  const unpaid = dishes.map((dish) =>
    endedHere.has(dish.order.id) ? ({ ...dish, isUnpaid: true } as const) : dish,
  );
  if (unpaid.length === 0) return;
  await runBatch([settingUpsertStatement(KEY, JSON.stringify(withDishes(await readWaiting(), unpaid)))]);
}

async function findEndedHere(orders: readonly PulledRow[]): Promise<Set<unknown>> {
  return endedHere([...(await existingAmong('orders', orders, ({ id }) => id, "status = 'cancelled'"))]);
}

const readWaiting = async () => JSON.parse((await readSetting(KEY, query)) ?? '[]') as PassedDish[];

/** Those of which nothing has followed yet: the tablet may have been switched off in the middle of it. */
export async function readWaitingLines(): Promise<ReadonlySet<unknown>> {
  return new Set((await readWaiting()).map(({ line }) => line.id));
}

function withDishes(waiting: readonly PassedDish[], more: readonly PassedDish[]): PassedDish[] {
  const ids = new Set(more.map(({ line }) => line.id));
  return [...waiting.filter(({ line }) => !ids.has(line.id)), ...more];
}

async function findLateDishes({ orders = [], order_items = [] }: PulledTables): Promise<PassedDish[]> {
  const unpaidThere = orders.filter((order) => !isSettled(order));
  const paidHere = await existingAmong(
    'orders',
    unpaidThere,
    ({ id }) => id,
    `is_dirty = 1 AND ${SETTLED_STATUS_SQL}`,
  );
  return paidHere.size > 0
    ? unknownDishes(
        unpaidThere.filter(({ id }) => paidHere.has(id)),
        order_items,
      )
    : [];
}

async function unknownDishes(
  orders: readonly PulledRow[],
  items: readonly PulledRow[],
  // What was only moved there, its old bill has back.
  isDue = isFirstOfFamily,
): Promise<PassedDish[]> {
  const lines = groupBy(items, ({ order_id }) => order_id);
  const dishes = orders.flatMap((order) =>
    dueOn(order, lines.get(order.id) ?? []).map((line) => ({ line, order })),
  );
  const known = await existingAmong('order_items', dishes, ({ line }) => line.id);
  const isOrdered = ({ id, added_by_promo }: PulledRow) => !added_by_promo && isDue(textOf(id));
  return dishes
    .filter(({ line }) => !isCalledOff(line) && isOrdered(line) && !known.has(line.id))
    .map(({ line, order }) => ({ line: named(line), order: named(order) }));
}

/** What others have called off with the bill isn't due, also where the payment has opened it again. */
function dueOn(order: PulledRow, lines: readonly PulledRow[]): readonly PulledRow[] {
  const unseen = lines.filter((line) => !wasSeen(line));
  const isCalledOffWhole = order.status === 'cancelled' && !isMoved(order) && unseen.length === lines.length;
  return isCalledOffWhole ? [] : unseen;
}

const named = (row: PulledRow): PulledRow =>
  Object.fromEntries(NAMED.filter((column) => column in row).map((column) => [column, row[column]]));

async function existingAmong<Item>(
  table: 'orders' | 'order_items',
  items: readonly Item[],
  idOf: (item: Item) => unknown,
  condition = 'TRUE',
  values: readonly string[] = [],
): Promise<Set<unknown>> {
  if (items.length === 0) return new Set();
  const rows = await query<{ id: string }>(
    // In this order: by their status, nearly all orders would be looked through.
    `SELECT ${table}.id FROM json_each(?) AS dicari CROSS JOIN ${table} ON ${table}.id = dicari.value
     WHERE ${condition}`,
    [JSON.stringify(items.map((item) => textOf(idOf(item)))), ...values],
  );
  return new Set(rows.map(({ id }) => id));
}
