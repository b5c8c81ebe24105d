import type { Query } from '@/db/database';
import { isUnheardPayment } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { parseObject, textOf } from '@/lib/parse-object';
import { readStates } from '@/services/order/bill/change-order';
import { readReturnedFor } from '@/services/payment/returned-guest-money';
import type { PulledRow } from '@/sync/ground/statement';
import {
  copiesOf,
  isCalledOff,
  isSettled,
  isUnpaid,
  linesIn,
  type BillCopy,
  type BillFacts,
} from './bill-copy';
import { readReceivers } from './endings';
import { isMoved, wasSeen } from './line-reasons';
import type { Portion } from './portions';
import { readPortions, withLate } from './read-portions';
import { readToldBills } from './told-bills';
import type { BillsHere } from './bill-change';

const DAY_MS = 24 * 60 * 60_000;

/** People may have ordered more for the bills that are to be joined since the answer came: that counts as well. */
export async function readFacts(
  read: Query,
  joined: string[],
  families: string[],
  pulled: readonly PulledRow[] = [],
  /** Lines that have just come to bills which were paid before. */
  newcomers?: ReadonlySet<string>,
): Promise<BillsHere> {
  const unsent = await read<{ id: string }>(
    'SELECT id FROM order_items WHERE synced_at IS NULL AND order_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(joined)],
  );
  const known = new Set([...families, ...unsent.map(({ id }) => familyOf(id))]);
  const portions = await readPortions([...known], read);
  const open = portions
    .filter(
      (portion) =>
        isUnpaid(portion.order) ||
        (portion.order.status === 'cancelled' && isMoved(portion.order)) ||
        mayBeMade(portion) ||
        newcomers?.has(textOf(portion.line.id)) ||
        (portion.order.status === 'paid' && wasSeen(portion.line)),
    )
    .map(({ order }) => textOf(order.id));
  const ids = [...new Set([...joined, ...open])];
  const orderIds = JSON.stringify([...new Set(portions.map(({ order }) => order.id))]);
  const [local, told, outlets, drawers, byQris, released, discounted, obstacles] = await Promise.all([
    readCopies(read, ids),
    readToldBills(ids, read),
    read<Tables['outlets']>('SELECT * FROM outlets'),
    read<{ id: string; name: string }>(
      'SELECT shifts.id, users.name FROM shifts JOIN users ON users.id = shifts.user_id WHERE closed_at IS NULL OR closed_at > ?',
      [new Date(Date.now() - DAY_MS).toISOString()],
    ),
    read<{ id: string }>(
      `SELECT order_id AS id FROM order_payments
       WHERE metode = 'qris' AND order_id IN (SELECT value FROM json_each(?))`,
      [orderIds],
    ),
    read<{ id: string }>(
      'SELECT discount_id AS id FROM potongan_dilepas WHERE order_id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(ids)],
    ),
    read<{ id: string; amount: number }>(
      `SELECT order_id AS id, SUM(amount) AS amount FROM order_discounts
       WHERE order_item_id IS NULL AND order_id IN (SELECT value FROM json_each(?)) GROUP BY 1`,
      [orderIds],
    ),
    readStates(read, ids),
  ]);
  return {
    local,
    told,
    portions: await withLate(portions, read, newcomers),
    paidElsewhere: await readPaidElsewhere(read),
    outlets: new Map(outlets.map((outlet) => [outlet.id, outlet])),
    drawers: new Map(drawers.map(({ id, name }) => [id, name])),
    byQris: new Set(byQris.map(({ id }) => id)),
    returned: await readReturnedFor(read),
    released: new Set(released.map(({ id }) => id)),
    receivers: await readReceivers(read, pulled),
    discounted: new Map(discounted.map(({ id, amount }) => [id, amount])),
    obstacles,
  };
}

/** Paid apart, while the kitchen marked it where it had stood. */
const mayBeMade = ({ line, order }: Portion) =>
  isSettled(order) && !isFirstOfFamily(textOf(line.id)) && line.status === 'pending' && !isCalledOff(line);

/**
 * What another tablet has taken money for with a bill that was paid here, too: only the note of what the server says
 * tells. Like what comes late to a payment, it isn't due elsewhere, and whoever took that money sees to the rest.
 */
async function readPaidElsewhere(read: Query): Promise<Portion[]> {
  const bills = await read<{ id: string; isi: string }>(
    `SELECT nota.id, isi FROM orders AS nota CROSS JOIN nota_pusat ON order_id = nota.id
     WHERE ${isUnheardPayment('nota')}`,
  );
  return bills.flatMap(({ id, isi }) => {
    const facts = parseObject(isi) as BillFacts;
    const order = { id, status: facts.status };
    return isSettled(order) ? linesIn(facts).map((line) => ({ line, order, isLate: true })) : [];
  });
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
