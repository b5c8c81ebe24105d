import { priceTimesQty } from '@/lib/money/quantity';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { type BillChange, type BillsHere, changeLine } from './bill-change';
import { withSharesOfNow } from './join-bill';
import { portionsOn } from './late-lines';
import { isMoved } from './line-reasons';
import { heirsOf, progressColumns, stateOf } from './portions';

/**
 * One tablet weighs a piece anew while another one takes it to the next bill: it has its new weight there, too, unless
 * somebody has weighed it since or the guest has paid.
 */
export function followNewWeights(
  changes: Map<string, BillChange>,
  { local, portions }: Pick<BillsHere, 'local' | 'portions'>,
): void {
  for (const change of changes.values()) {
    for (const line of change.now.lines) {
      const left = line.satuan && isMoved(line) ? asItLeft(line, change) : undefined;
      if (!left) continue;
      const rows = [
        ...portions.filter(({ order }) => !changes.has(textOf(order.id))),
        ...[...changes.values()].flatMap(({ now }) => portionsOn(now)),
      ];
      const there = heirsOf({ line, order: change.now.order }, rows).find(
        (row) => stateOf(row) === 'open' && row.line.quantity === left.quantity,
      );
      if (!there) continue;
      const quantity = Number(line.quantity);
      const subtotal = priceTimesQty(Number(there.line.unit_price), quantity);
      // A piece that weighs more than before is another piece than the one that was made.
      const progress = quantity > Number(left.quantity) ? progressColumns(line) : {};
      changeLine(there, { quantity, subtotal, ...progress }, changes, local);
      const id = textOf(there.order.id);
      const next = changes.get(id);
      if (next) changes.set(id, { ...next, now: withSharesOfNow(next.now) });
    }
  }
}

/** Where one of the two copies has moved it with another weight. */
function asItLeft({ id, quantity }: PulledRow, { before, server }: BillChange): PulledRow | undefined {
  return [before, server]
    .flatMap((copy) => copy?.lines ?? [])
    .find((line) => line.id === id && isMoved(line) && line.quantity !== quantity);
}
