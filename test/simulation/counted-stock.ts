import { textOf } from '@/lib/parse-object';
import { groupBy } from '@/lib/group-by';
import type { Business } from '#test/central-server/business';
import { derived } from '#test/central-server/sync/sums';
import type { Row } from '#test/central-server/sync/records';
import type { Counters } from './counters';
import { KNOWN_WITHIN_MS } from './tablet';

/** What somebody has counted. Nobody can say when, should the battery have died over it. */
export interface Count {
  outletId: string;
  materialId: string;
  quantity: number;
  at?: number;
}

/** There is what was counted last, and what people have moved since. */
export function wrongStock(
  { sync: { records, settledByOwner }, resetCounters }: Business,
  counters: readonly Counters[],
): string[] {
  const isUnclear = ({ tablet, cashier }: Counters) =>
    tablet.hasMovedAtWrongTime ||
    cashier.hasRestored ||
    tablet.database.selectValue('SELECT 1 FROM stock_mutations WHERE is_dirty = 1 LIMIT 1') === 1;
  if (Object.keys(resetCounters).length + settledByOwner.length > 0 || counters.some(isUnclear)) return [];
  const placeOf = (outlet: unknown, material: unknown) => `${textOf(material)} in ${textOf(outlet)}`;
  const moves = groupBy(records.rows('stock_mutations'), (row) => placeOf(row.outlet_id, row.material_id));
  const hadWrongClock = counters.some(({ tablet }) => tablet.hadWrongClock);
  const moved = new Map(hadWrongClock ? counters.flatMap(({ tablet }) => [...tablet.moved]) : []);
  // An outlet that a tablet had opened for itself becomes one with the server's.
  const isThere = ({ outletId }: Count) => Boolean(records.find('outlets', outletId));
  const counts = counters.flatMap(({ cashier }) => cashier.counts.filter(isThere));
  const byPlace = groupBy(counts, ({ outletId, materialId }) => placeOf(outletId, materialId));
  return [...byPlace].flatMap(([place, found]) => {
    if (found.some(({ at }) => !at)) return [];
    const last = found.reduce((one, other) => (one.at! > other.at! ? one : other));
    const after = ({ id, created_at }: Row) =>
      (moved.get(textOf(id)) ?? Date.parse(textOf(created_at))) - last.at!;
    const others = (moves.get(place) ?? []).filter(({ type }) => type !== 'opname');
    const near = [...others.map(after), ...found.flatMap((one) => (one === last ? [] : one.at! - last.at!))];
    // Then nobody can tell what came first.
    if (hadWrongClock && near.some((ms) => Math.abs(ms) < 2 * KNOWN_WITHIN_MS)) return [];
    const since = others.filter((move) => after(move) > 0);
    const stock = records
      .rows('outlet_stocks')
      .find(({ outlet_id, material_id }) => placeOf(outlet_id, material_id) === place);
    const there = stock ? Number(derived(records, 'outlet_stocks', stock).quantity) : 0;
    const due = since.reduce((sum, { quantity }) => sum + Number(quantity), last.quantity);
    return Math.abs(there - due) < 0.001
      ? []
      : [
          `there is ${there} of ${place}, and after the count at ${new Date(last.at!).toISOString()} it should be ${due}`,
        ];
  });
}
