import { query } from '@/db/background';
import type { BatchStatement, SqlValue } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { unitKey } from '@/sync/ground/whole-units';
import type { PulledRow, PulledTables, PullStatement } from '@/sync/ground/statement';
import type { TransactionTable } from './transaction-tables';

const OF_ORDERS = 'SELECT id FROM order_items WHERE order_id IN (SELECT value FROM json_each(?1))';
const ORDER_OF_LINE = '(SELECT order_id FROM order_items WHERE id = anak.order_item_id)';
/** Innermost first: the database holds their references. */
const CHILDREN: readonly { table: TransactionTable; order: string; where: string }[] = [
  { table: 'order_item_modifiers', order: ORDER_OF_LINE, where: `anak.order_item_id IN (${OF_ORDERS})` },
  { table: 'order_item_components', order: ORDER_OF_LINE, where: `anak.order_item_id IN (${OF_ORDERS})` },
  {
    table: 'order_discounts',
    order: 'anak.order_id',
    where: 'anak.order_id IN (SELECT value FROM json_each(?1))',
  },
  {
    table: 'order_items',
    order: 'anak.order_id',
    where: 'anak.order_id IN (SELECT value FROM json_each(?1))',
  },
];

/** An order that needn't be sent any more takes what belongs to it along. */
export function settledChildrenStatements(
  orderId: string,
  isSettled: string,
  values: readonly SqlValue[],
): BatchStatement[] {
  return CHILDREN.map(({ table, where }) => ({
    statement: `UPDATE ${table} AS anak SET is_dirty = 0
      WHERE is_dirty = 1 AND ${where} AND EXISTS (SELECT 1 FROM orders WHERE ${isSettled})`,
    values: [JSON.stringify([orderId]), ...values],
  }));
}

/** An order comes with all of its lines: what was taken off another one has lost it, and would hold up the bill. */
export function discountsOfKnownLines({
  order_items: lines = [],
  order_discounts: discounts = [],
}: PulledTables): PulledRow[] {
  const withLines = new Set(lines.map(({ order_id }) => order_id));
  const orderOfLine = new Map(lines.map(({ id, order_id }) => [id, order_id]));
  return discounts.filter(
    ({ order_id, order_item_id }) =>
      !order_item_id || !withLines.has(order_id) || orderOfLine.get(order_item_id) === order_id,
  );
}

/** A dish that has come on another bill brings its discounts along: what was saved anew on the old one is doubled. */
export function discountsLeftBehindStatements({ order_items = [] }: PulledTables): BatchStatement[] {
  if (order_items.length === 0) return [];
  return [
    {
      statement: `DELETE FROM order_discounts WHERE order_item_id IN (SELECT value FROM json_each(?))
        AND order_id <> (SELECT order_id FROM order_items WHERE id = order_item_id)`,
      values: [JSON.stringify(order_items.map(({ id }) => id))],
    },
  ];
}

/** Removes what the server's copy of an order has no longer. It sends an order with everything that belongs to it. */
export async function reconcilePulledOrderChildren(
  pulled: PulledTables,
  ordersToSkip: ReadonlySet<string>,
): Promise<PullStatement[]> {
  const withLines = new Set((pulled.order_items ?? []).map((line) => textOf(line.order_id)));
  const orders = (pulled.orders ?? [])
    .map(({ id }) => textOf(id))
    .filter((id) => withLines.has(id) && !ordersToSkip.has(id));
  if (orders.length === 0) return [];
  const statements: PullStatement[] = [];
  for (const { table, order: orderOf, where } of CHILDREN) {
    const surplus = await query<{ id: string; nota: string }>(
      `SELECT anak.id, ${orderOf} AS nota FROM ${table} AS anak
       WHERE ${where} AND anak.id NOT IN (SELECT value FROM json_each(?2))`,
      [JSON.stringify(orders), JSON.stringify((pulled[table] ?? []).map(({ id }) => id))],
    );
    for (const [order, rows] of groupBy(surplus, ({ nota }) => nota)) {
      const ids = rows.map(({ id }) => id);
      statements.push({
        // The order may have to wait, and what was moved to another order meanwhile stays there.
        statement: `DELETE FROM ${table} AS anak WHERE id IN (SELECT value FROM json_each(?1)) AND ${orderOf} = ?2
          AND NOT EXISTS (SELECT 1 FROM orders WHERE id = ?2 AND is_dirty = 1)`,
        values: [JSON.stringify(ids), order],
        unit: unitKey({ table: 'orders', id: order }),
        tabel: table,
        baris: '',
        isi: ids,
      });
    }
  }
  return statements;
}
