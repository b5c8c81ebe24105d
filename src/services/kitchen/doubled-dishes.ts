import type { Query } from '@/db/database';
import { familySql, inFamilySql } from '@/db/families';
import { MADE_PORTIONS_SQL, REFUNDED_QTY_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import { familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { toMilli } from '@/lib/money/quantity';
import { orderedPortions } from '@/lib/order/portion-id';

/** Whether portions of the line `oi` stand, or have stood, in another one. */
export const IS_DIVIDED_SQL = `EXISTS (SELECT 1 FROM order_items AS lain WHERE lain.id <> oi.id
  AND ${inFamilySql('lain.id', familySql('oi.id'))})`;

interface Portions {
  id: string;
  quantity: number;
  /** Those that somebody still wants. */
  live: number;
  made: number;
}

/**
 * Guests who have paid for a dish on two tablets get it once. A divided one rightly stands on several bills; together
 * they have no more of it than was ordered. What the kitchen has begun with stays.
 */
export async function withoutDoubled<Line extends { id: string; qty: number; terbagi: number }>(
  lines: readonly Line[],
  read: Query,
): Promise<readonly Line[]> {
  const families = new Set(lines.flatMap(({ id, terbagi }) => (terbagi === 1 ? familyOf(id) : [])));
  if (families.size === 0) return lines;
  const portions = await read<Portions>(
    `SELECT oi.id, oi.quantity, oi.satuan, oi.order_id, oi.cancelled, oi.cancel_reason, ${MADE_PORTIONS_SQL} AS made,
       IIF(oi.cancelled = 0 AND (o.${UNPAID_STATUS_SQL} OR (o.status = 'paid' AND o.refunded_at IS NULL)),
         oi.quantity - ${REFUNDED_QTY_SQL}, 0) AS live
     FROM json_each(?) AS keluarga
     CROSS JOIN order_items AS oi ON ${inFamilySql('oi.id', 'keluarga.value')}
     JOIN orders AS o ON o.id = oi.order_id ORDER BY made DESC, oi.id`,
    [JSON.stringify([...families])],
  );
  const wanted = new Map([...groupBy(portions, ({ id }) => familyOf(id)).values()].flatMap(sharedOut));
  return lines.flatMap((line) => {
    const qty = wanted.get(line.id) ?? line.qty;
    return qty > 0 ? { ...line, qty } : [];
  });
}

function sharedOut(ofDish: readonly Portions[]): [string, number][] {
  let left = orderedPortions(ofDish) ?? Infinity;
  return ofDish.map(({ id, live }) => {
    const wanted = Math.min(toMilli(live), left);
    left -= wanted;
    return [id, wanted / 1000];
  });
}
