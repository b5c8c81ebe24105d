import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { textOf } from '@/lib/parse-object';
import { unitKey } from './whole-units';
import type { PulledRow, PullStatement } from './statement';

/**
 * The kitchen marks dishes on any tablet, while the counter changes their bill on another. Whichever copy of the
 * bill wins, a dish that is made stays made: as long as its quantity is the same, its progress only goes forward.
 */

const STEPS = ['jumlah_dibuat', 'jumlah_diantar'] as const;

const reached = (row: string) => `CASE ${row}.status WHEN 'served' THEN 2 WHEN 'ready' THEN 1 ELSE 0 END`;
const isFurther = (one: string, other: string, column: string) =>
  column === 'status'
    ? `${reached(one)} > ${reached(other)}`
    : `COALESCE(${one}.${column}, 0) > COALESCE(${other}.${column}, 0)`;

/** Of a paid bill, kitchen and bar may each have sent their own marks at the same moment, and what they knew of the other's. */
const IS_KEPT = `(order_items.is_dirty = 1 OR (COALESCE(excluded.cancelled, 0) = 0
  AND EXISTS (SELECT 1 FROM orders WHERE orders.id = excluded.order_id AND orders.status = 'paid')))`;
const isProgressKept = (...columns: string[]) =>
  `order_items.quantity = excluded.quantity
    AND (${columns.map((column) => isFurther('order_items', 'excluded', column)).join(' OR ')}) AND ${IS_KEPT}`;

/** Where a pulled line leaves the local one as it is. */
export const KITCHEN_RULES = [
  ...STEPS.map((column) => ['order_items', isProgressKept(column), [column]] as const),
  ['order_items', isProgressKept('status'), ['status', 'ready_at']],
] as const;

/** The server has to hear of it. */
export const HAS_KEPT_PROGRESS = isProgressKept(...STEPS, 'status');

const COLUMNS = ['id', 'quantity', 'status', 'ready_at', ...STEPS];
const progressOf = (lines: readonly PulledRow[]) =>
  lines.map((line) => COLUMNS.map((column) => line[column] ?? null));
/** These, in a statement. */
const linesOf = (name: string) =>
  `(SELECT ${COLUMNS.map((column, at) => `json_extract(value, '$[${at}]') AS ${column}`).join(', ')}
    FROM json_each(?)) AS ${name}`;

const IS_LINE_OF = `(order_id IN (SELECT value FROM json_each(?)) OR id IN (SELECT value FROM json_each(?)))`;

/**
 * What was kept of these orders' lines is still to be sent. It belongs to the order's unit: while that can't come in,
 * the old copy would be sent again and again, and the server refuse it each time.
 */
export async function resendProgressStatements(
  orders: readonly PulledRow[] = [],
  lines: readonly PulledRow[] = [],
): Promise<PullStatement[]> {
  if (orders.length === 0) return [];
  // The server may have moved a line to another order.
  const orderOf = new Map(lines.map(({ id, order_id }) => [id, textOf(order_id)]));
  const ids = [JSON.stringify(orders.map(({ id }) => id)), JSON.stringify([...orderOf.keys()])];
  // Most are new here. What their lines say is laid out only for those that aren't.
  const known = await query(`SELECT 1 FROM order_items WHERE ${IS_LINE_OF} LIMIT 1`, ids);
  if (known.length === 0) return [];
  const unsent = await query<{ id: string; order_id: string }>(
    `SELECT id, order_id FROM order_items
     WHERE is_dirty = 1 AND ${IS_LINE_OF}
     UNION SELECT order_items.id, order_items.order_id FROM ${linesOf('excluded')}
     JOIN order_items ON order_items.id = excluded.id
     WHERE ${[...STEPS, 'status'].map((column) => isFurther('order_items', 'excluded', column)).join(' OR ')}`,
    [...ids, JSON.stringify(progressOf(lines))],
  );
  return [...new Set(unsent.map(({ id, order_id }) => orderOf.get(id) ?? order_id))].map((id) => ({
    statement: `UPDATE orders SET is_dirty = 1 WHERE id = ?1 AND is_dirty = 0
      AND EXISTS (SELECT 1 FROM order_items WHERE order_id = ?1 AND is_dirty = 1)`,
    values: [id],
    unit: unitKey({ table: 'orders', id }),
  }));
}

/** Orders that are changed here don't come in, but for what has been made of them elsewhere. */
export function progressStatements(
  lines: readonly PulledRow[] = [],
  skippedOrders: ReadonlySet<string>,
): BatchStatement[] {
  const passedOver = lines.filter(({ order_id }) => skippedOrders.has(textOf(order_id)));
  if (passedOver.length === 0) return [];
  const further = (column: string) => isFurther('pusat', 'order_items', column);
  const taken = (column: string, by = column) =>
    `${column} = CASE WHEN ${further(by)} THEN pusat.${column} ELSE order_items.${column} END`;
  return [
    {
      statement: `UPDATE order_items SET ${[...STEPS.map((column) => taken(column)), taken('status'), taken('ready_at', 'status')].join(', ')}
        FROM ${linesOf('pusat')}
        WHERE order_items.id = pusat.id AND order_items.quantity = pusat.quantity
          AND (${[...STEPS, 'status'].map(further).join(' OR ')})`,
      values: [JSON.stringify(progressOf(passedOver))],
    },
  ];
}
