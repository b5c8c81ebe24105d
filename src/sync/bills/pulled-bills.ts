import { query, runBatch } from '@/db/background';
import type { Query } from '@/db/database';
import { inFamilySql } from '@/db/families';
import { HELD_HERE_SQL, statusList } from '@/db/order-status';
import { UNPAID_STATUSES } from '@/lib/order/order-values';
import { familyOf } from '@/lib/derived-id';
import { hasComeFrom } from '@/lib/order/moved-lines';
import { textOf } from '@/lib/parse-object';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { isSettled, isUnpaid } from './bill-copy';
import { comingDishesStatement, readComingDishes, readLeftOutDishes, reasonsOf } from './left-out-dishes';
import { wasSeen } from './line-reasons';
import { readWaitingLines } from './passed-dishes';
import { stateOf } from './portions';
import { readPortions, withLate } from './read-portions';

/** What an answer of the server says of orders that people may be changing here. */
export interface PulledBills {
  /** Orders that this tablet has, and not as paid: its copy and the server's become one. */
  joined: ReadonlySet<string>;
  /** Orders that this tablet hears of for the first time: nothing of them stands here. */
  unknown: ReadonlySet<string>;
  /** Those of them that are unpaid. */
  arrived: ReadonlySet<string>;
  /** Of which order here the server has made a bill of its own, by its lines. */
  origins: ReadonlyMap<unknown, string>;
  /** The dishes on these and on all else that the answer brings. */
  families: ReadonlySet<string>;
  /** Those that come to orders which were paid before. */
  late: ReadonlySet<string>;
  /** Those of them of which nobody had heard who took the money here. */
  unheard: ReadonlySet<string>;
}

export async function findPulledBills(pulled: PulledTables): Promise<PulledBills> {
  const { orders = [], order_items = [] } = pulled;
  const here = await query<{ id: string; isSettled: number; isHeld: number }>(
    `SELECT id, status NOT IN ${statusList([...UNPAID_STATUSES, 'cancelled'])} AS isSettled, ${HELD_HERE_SQL} AS isHeld
     FROM orders WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(orders.map(({ id }) => id))],
  );
  const joined = new Set(here.filter((order) => !order.isSettled).map(({ id }) => id));
  const known = new Set(here.map(({ id }) => id));
  const news = orders.filter(({ id }) => !known.has(textOf(id)));
  const unknown = new Set(news.map(({ id }) => textOf(id)));
  const arrived = new Set(news.filter((order) => !isSettled(order)).map(({ id }) => textOf(id)));
  const lines =
    joined.size > 0
      ? await query<{ id: string }>(
          'SELECT id FROM order_items WHERE order_id IN (SELECT value FROM json_each(?))',
          [JSON.stringify([...joined])],
        )
      : [];
  const families = new Set([...lines, ...order_items].map(({ id }) => familyOf(textOf(id))));
  const settled = new Set(here.filter((order) => order.isSettled).map(({ id }) => id));
  const late = await findNewDishes(order_items.filter(({ order_id }) => settled.has(textOf(order_id))));
  const held = new Set(here.filter((order) => order.isHeld).map(({ id }) => id));
  const onHeld = order_items.filter(({ order_id }) => held.has(textOf(order_id))).map(({ id }) => textOf(id));
  const unheard = new Set(onHeld.filter((id) => late.has(id)));
  const origins = await readOrigins(order_items.filter(({ order_id }) => arrived.has(textOf(order_id))));
  return { joined, unknown, arrived, origins, families, late, unheard };
}

async function readOrigins(lines: readonly PulledRow[]): Promise<ReadonlyMap<unknown, string>> {
  if (lines.length === 0) return new Map();
  const here = await query<{ id: string; order_id: string }>(
    'SELECT id, order_id FROM order_items WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(lines.map(({ id }) => id))],
  );
  return new Map(here.map(({ id, order_id }) => [id, order_id]));
}

async function findNewDishes(lines: readonly PulledRow[]): Promise<ReadonlySet<string>> {
  if (lines.length === 0) return new Set();
  const ids = lines.map(({ id }) => textOf(id));
  const [known, waiting] = await Promise.all([
    query<{ id: string }>('SELECT id FROM order_items WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(ids),
    ]),
    readWaitingLines(),
  ]);
  const here = new Set(known.map(({ id }) => id));
  return new Set(ids.filter((id) => !here.has(id) || waiting.has(id)));
}

/**
 * Dishes that were called off on one bill, and that the server now has on another: it hadn't heard of that when it moved
 * them. To be noted just before the answer is written, since people call dishes off until then.
 */
export async function noteLeftOutDishes({ orders = [], order_items = [] }: PulledTables): Promise<void> {
  if (order_items.length === 0) return;
  const portions = await readPortions([...new Set(order_items.map(({ id }) => familyOf(textOf(id))))], query);
  const places = new Map(order_items.map(({ id, order_id }) => [id, order_id]));
  const elsewhere = await withLate(
    portions.filter(({ line }) => places.has(line.id) && places.get(line.id) !== line.order_id),
    query,
  );
  // These carry the mark of a bill that another tablet had called off, and stand on an unpaid one now.
  const unpaid = new Set(orders.filter(isUnpaid).map(({ id }) => id));
  const marked = order_items.filter((line) => wasSeen(line) && unpaid.has(line.order_id));
  const known = await readLeftOutDishes(query);
  const taken = order_items.flatMap((line) => {
    const id = textOf(line.id);
    const origin = Object.keys(known).find((one) => familyOf(one) === familyOf(id) && hasComeFrom(line, one));
    return origin ? [[id, known[origin]!] as const] : [];
  });
  const reasons = {
    ...known,
    ...Object.fromEntries(taken),
    ...reasonsOf(elsewhere),
    ...Object.fromEntries(marked.map(({ id, cancel_reason }) => [textOf(id), textOf(cancel_reason)])),
  };
  // Where this tablet knows a dish as paid, people were told of that when it first came.
  const paid = new Set(portions.filter((one) => stateOf(one) === 'paid').map(({ line }) => line.id));
  const coming = Object.entries(reasons).filter(([id]) => places.has(id) && !paid.has(id));
  if (coming.length === 0) return;
  await runBatch([
    comingDishesStatement({ ...(await readComingDishes(query)), ...Object.fromEntries(coming) }),
  ]);
}

/** Those of these dishes whose portions stand in several lines here, or on a paid bill though they were called off. */
export async function findUnsettled(families: readonly string[], read: Query): Promise<string[]> {
  const rows = await read<{ family: string }>(
    `SELECT value AS family FROM json_each(?)
     WHERE (SELECT COUNT(*) FROM order_items WHERE ${inFamilySql('id', 'value')}) > 1
       OR EXISTS (SELECT 1 FROM order_items AS baris CROSS JOIN orders ON orders.id = baris.order_id
         WHERE ${inFamilySql('baris.id', 'value')} AND baris.cancelled = 0 AND baris.cancel_reason <> ''
           AND orders.status = 'paid')`,
    [JSON.stringify(families)],
  );
  return rows.map(({ family }) => family);
}
