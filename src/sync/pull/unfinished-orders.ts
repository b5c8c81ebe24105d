import { query } from '@/db/background';
import { familySql, inFamilySql } from '@/db/families';
import { statusList } from '@/db/order-status';
import { UNPAID_STATUSES } from '@/lib/order/order-values';
import { textOf } from '@/lib/parse-object';
import { isSettled, isUnpaid } from '@/sync/bills/bill-copy';
import { isMoved } from '@/sync/bills/line-reasons';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';

const UNPAID = statusList([...UNPAID_STATUSES, 'cancelled']);

/**
 * What became of a bill may show on another one only: its dishes and discounts may have gone there, or been paid there. A
 * long list tells of them in different parts, and after the first of these, something would seem to be lost or doubled. So
 * whatever people may be changing waits for the end of the list. Years of paid orders come in at once.
 */
export async function divideUnfinished(
  sent: PulledTables,
): Promise<{ finished: PulledTables; unfinished: PulledTables }> {
  const { orders = [], order_items = [] } = sent;
  if (orders.length === 0) return { finished: sent, unfinished: {} };
  const waiting = await findUnfinished(orders, order_items);
  const lines = new Set(order_items.filter(({ order_id }) => waiting.has(order_id)).map(({ id }) => id));
  const isWaiting: Readonly<Record<string, (row: PulledRow) => boolean>> = {
    orders: ({ id }) => waiting.has(id),
    order_items: ({ order_id }) => waiting.has(order_id),
    order_item_modifiers: ({ order_item_id }) => lines.has(order_item_id),
    order_item_components: ({ order_item_id }) => lines.has(order_item_id),
    order_discounts: ({ order_id }) => waiting.has(order_id),
  };
  const unfinished: PulledTables = {};
  const finished = { ...sent };
  for (const [table, waits] of Object.entries(isWaiting)) {
    const rows = sent[table];
    if (!rows) continue;
    unfinished[table] = rows.filter(waits);
    finished[table] = rows.filter((row) => !waits(row));
  }
  return { finished, unfinished };
}

async function findUnfinished(
  orders: readonly PulledRow[],
  lines: readonly PulledRow[],
): Promise<ReadonlySet<unknown>> {
  const here = await query<{ id: string; isOpen: number; isUnsent: number }>(
    `SELECT id, status IN ${UNPAID} AS isOpen, is_dirty = 1 AS isUnsent FROM orders
     WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(orders.map(({ id }) => id))],
  );
  const known = new Map(here.map((order) => [order.id, order]));
  const waiting = new Set<unknown>();
  const ended = new Set<unknown>();
  for (const order of orders) {
    const own = known.get(textOf(order.id));
    if (own ? own.isOpen : isUnpaid(order) || isMoved(order)) waiting.add(order.id);
    // Until the server knows of a payment from here, it is asked again for this very part of the list.
    else if (!own || (!own.isUnsent && isSettled(order))) ended.add(order.id);
  }
  const others = lines.filter(({ order_id }) => ended.has(order_id));
  // Their dishes stand on other bills here, too, or came to them after they were paid.
  const crossed = await query<{ id: string }>(
    `SELECT DISTINCT nota AS id
     FROM (SELECT value ->> 0 AS baris, value ->> 1 AS nota, value ->> 2 AS isKnown FROM json_each(?))
     WHERE EXISTS (SELECT 1 FROM order_items
         WHERE ${inFamilySql('id', familySql('baris'))} AND (id <> baris OR order_id <> nota))
       OR isKnown AND NOT EXISTS (SELECT 1 FROM order_items WHERE id = baris)`,
    [JSON.stringify(others.map(({ id, order_id }) => [id, order_id, Number(known.has(textOf(order_id)))]))],
  );
  return new Set([...waiting, ...crossed.map(({ id }) => id)]);
}
