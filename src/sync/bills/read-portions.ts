import type { Query } from '@/db/database';
import { inFamilySql } from '@/db/families';
import { groupBy } from '@/lib/group-by';
import type { PulledRow } from '@/sync/ground/statement';
import { isUnpaid } from './bill-copy';
import { lateLines } from './late-lines';
import type { Portion } from './portions';

/** Every line in which portions of these dishes stand, or have stood. */
export async function readPortions(families: readonly string[], read: Query): Promise<Portion[]> {
  const lines = await read<Portion['line']>(
    `SELECT baris.* FROM json_each(?) AS keluarga
     CROSS JOIN order_items AS baris ON ${inFamilySql('baris.id', 'keluarga.value')}`,
    [JSON.stringify(families)],
  );
  const orders = await read<Portion['order']>(
    'SELECT * FROM orders WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify([...new Set(lines.map(({ order_id }) => order_id))])],
  );
  const byId = new Map(orders.map((order) => [order.id, order]));
  return lines.map((line) => ({ line, order: byId.get(line.order_id) ?? {} }));
}

/** The same, and which of them came too late for their bills: that only the whole bills tell. */
export async function withLate(
  portions: readonly Portion[],
  read: Query,
  newcomers?: ReadonlySet<string>,
): Promise<Portion[]> {
  const ended = new Map(
    portions.filter(({ order }) => !isUnpaid(order)).map(({ order }) => [order.id, order]),
  );
  if (ended.size === 0) return [...portions];
  const lines = await read<PulledRow>(
    `SELECT id, order_id, unit_price, quantity, cancelled, cancel_reason FROM order_items
     WHERE order_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...ended.keys()])],
  );
  const late = new Set(
    [...groupBy(lines, ({ order_id }) => order_id)].flatMap(([id, ofBill]) => [
      ...lateLines({ order: ended.get(id)!, lines: ofBill }, newcomers),
    ]),
  );
  return portions.map((one) => ({ ...one, isLate: late.has(one.line.id) }));
}
