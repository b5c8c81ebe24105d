/*
 * Measures the kitchen's time for each dish. The SQL takes the milliseconds between dispatch and
 * ready for lines that weren't cancelled, and reduces them to counts and sums by dish. Those can
 * be added across pieces of the period, so averages are taken only after addUp. The longest time
 * can't be added and travels by itself.
 */
import { DISPATCHED_SQL, IS_SERVICE_SQL } from '@/db/order-status';
import { addUp, sumOf } from './read-in-pieces';
import { readByTime, type ReportQuery } from './counted-sales';

export interface KitchenReport {
  /** The slowest first. */
  items: {
    menu_item_id: string | null;
    name: string;
    served_count: number;
    avg_minutes: number;
    max_minutes: number;
    slow_count: number;
  }[];
  total_items: number;
  avg_minutes: number;
  slow_count: number;
  /** Never marked as ready; services never pass the kitchen. */
  unfinished_count: number;
}

/**
 * Exactly this long is not yet slow; the comparison is strictly greater.
 */
export const SLOW_MINUTES = 15;
const MINUTE_MS = 60_000;

/**
 * Everything but longest is a count or a sum, and so can be added to another piece.
 */
interface Piece {
  menu_item_id: string | null;
  name: string;
  served_count: number;
  unfinished: number;
  slow_count: number;
  /** In hundredths of a minute. */
  minutes: number;
  longest: number;
}

/** How long the kitchen takes for each dish, from when it was sent there until it was ready. */
export async function kitchenPerformanceReport(
  query: ReportQuery,
  slowMinutes = SLOW_MINUTES,
): Promise<KitchenReport> {
  // A line that isn't ready has no ms, so COUNT and the sums pass over it. 600 ms are a hundredth
  // of a minute: 90,000 ms become 150, or 1.5 minutes. The slow limit is the value bound as ?6.
  const pieces = await readByTime<Piece>(
    query,
    (inPeriod) =>
      // In whole milliseconds: as a share of a day, exactly 15 minutes may come out above 15.
      `WITH baris AS MATERIALIZED (
         SELECT oi.menu_item_id, oi.name, COALESCE(oi.ready_at, '') = '' AND NOT ${IS_SERVICE_SQL} AS menunggu,
           CAST(ROUND((julianday(oi.ready_at) - julianday(${DISPATCHED_SQL})) * 86400000) AS INTEGER) AS ms
         FROM orders AS o CROSS JOIN order_items AS oi ON oi.order_id = o.id AND oi.cancelled = 0
         WHERE o.outlet_id = ?1 AND ${inPeriod('o.created_at')})
       SELECT menu_item_id, name, COUNT(ms) AS served_count, SUM(menunggu) AS unfinished,
         COALESCE(SUM(ms > ?6), 0) AS slow_count, COALESCE(SUM(ROUND(ms / 600.0)), 0) AS minutes,
         COALESCE(MAX(ROUND(ms / 600.0)), 0) AS longest
       FROM baris GROUP BY menu_item_id, name`,
    slowMinutes * MINUTE_MS,
  );
  // The greatest of each dish's maxima; adding 12 and 9 minutes would claim 21.
  const longest = new Map<string, number>();
  for (const { menu_item_id: id, name, longest: hundredths } of pieces) {
    // The lookup below must build the same text, a null id included, or its result would be
    // undefined.
    const key = `${id} ${name}`;
    longest.set(key, Math.max(longest.get(key) ?? 0, hundredths));
  }
  const dishes = addUp(pieces, 'menu_item_id', 'name');
  // A dish with nothing served has no average and is left out, which also avoids dividing by zero.
  // Its waiting lines still count in unfinished_count, taken from dishes.
  const items = dishes
    .filter((dish) => dish.served_count > 0)
    .map(({ menu_item_id, name, served_count, slow_count, minutes }) => ({
      menu_item_id,
      name,
      served_count,
      avg_minutes: oneDecimal(minutes / 100 / served_count),
      max_minutes: oneDecimal(longest.get(`${menu_item_id} ${name}`)! / 100),
      slow_count,
    }))
    .toSorted((a, b) => b.avg_minutes - a.avg_minutes);
  const served = sumOf(items, (item) => item.served_count);
  // Weighted by what was served: 3 at 10 minutes and 1 at 20 give 50 / 4 = 12.5, not 15.
  const minutes = sumOf(items, (item) => item.avg_minutes * item.served_count);
  return {
    items,
    total_items: served,
    avg_minutes: served > 0 ? oneDecimal(minutes / served) : 0,
    slow_count: sumOf(items, (item) => item.slow_count),
    unfinished_count: sumOf(dishes, (dish) => dish.unfinished),
  };
}

function oneDecimal(value: number): number {
  return Math.round(value * 10) / 10;
}
