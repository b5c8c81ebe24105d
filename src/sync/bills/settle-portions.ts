import { ALREADY_MOVED } from '@/lib/order/move-reasons';
import { derivedId, familyOf, tailFor, tailOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { priceTimesQty } from '@/lib/money/quantity';
import { orderedPortions, portionId } from '@/lib/order/portion-id';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { isCalledOff, isSettled } from './bill-copy';
import type { BillTrouble } from './bill-notices';
import { isMoved, isTwin } from './line-reasons';
import { opened } from './bill-status';
import { reasonsOf, type LeftOutDishes } from './left-out-dishes';
import {
  allotPortions,
  countPortions,
  milliOf,
  progressColumns,
  progressElsewhere,
  stateOf,
  type Portion,
} from './portions';
import { type BillsHere, type BillChange, changeLine, unchanged } from './bill-change';
import { MOST_REPEATS } from '@/sync/ground/own-changes';

/** Sees to it that each portion is in one place, and tells where that can't be. */
export function settlePortions(
  changes: Map<string, BillChange>,
  facts: BillsHere,
  leftOut: LeftOutDishes,
): BillTrouble[] {
  const { local, portions } = facts;
  const elsewhere = portions.filter(({ order }) => !changes.has(textOf(order.id)));
  const inChange = [...changes.values()].flatMap(({ now }) =>
    now.lines.map((line) => ({ line, order: now.order })),
  );
  // The server may have moved a line to a bill of its own: it stands in one place.
  const rowsById = new Map([...elsewhere, ...inChange].map((row) => [row.line.id, row]));
  const ofFamily = groupBy([...rowsById.values()], ({ line }) => familyOf(textOf(line.id)));
  const goneOf = groupBy(goneDishes(changes), ({ line }) => familyOf(textOf(line.id)));
  const troubles: BillTrouble[] = [];
  for (const family of new Set([...ofFamily.keys(), ...goneOf.keys()])) {
    const rows = ofFamily.get(family) ?? [];
    const gone = goneOf.get(family) ?? [];
    const calledOff = calledOffBeforePaid(changes, family);
    const ordered = orderedPortions([...rows, ...gone, ...calledOff].map(({ line }) => line));
    // Nobody else has heard of that money, and they know where the portions are.
    if (ordered === null || rows.some(({ order }) => isRefused(order))) continue;
    const paidAgain = rows.filter((row) => stateOf(row) === 'paid' && textOf(row.line.id) in leftOut);
    const { kept, overpaid, missing } = allotPortions(
      rows,
      ordered,
      countPortions([...calledOff, ...paidAgain]),
    );
    const refusal = refusalOf(calledOff);
    let off = countPortions(calledOff);
    for (const portion of rows) {
      const quantity = kept.get(textOf(portion.line.id));
      if (quantity === undefined) continue;
      keep(portion, quantity, changes, facts, quantity === 0 && off > 0 ? refusal : undefined);
      if (quantity === 0) off -= milliOf(portion);
    }
    const settled = rows.map((row) => asItIsNow(row, changes));
    // What isn't in its place yet may be what was made.
    const made = missing > 0 ? [] : progressElsewhere([...settled, ...gone.map(asMoved)]);
    for (const [id, progress] of made) {
      changeLine(
        rows.find(({ line }) => line.id === id)!,
        progress,
        changes,
        local,
      );
    }
    const paid = rows.find((row) => stateOf(row) === 'paid');
    if (overpaid > 0 && paid) troubles.push({ kind: 'overpaid', ...paid, quantity: overpaid });
    const lost = missing > 0 && gone.find(({ order }) => isSettled(changes.get(textOf(order.id))!.now.order));
    // A present that was earned together isn't missed.
    if (lost && !lost.line.added_by_promo && !bringBack(lost, missing, rows, changes, local)) {
      troubles.push({ kind: 'missing', ...lost, quantity: missing });
    }
  }
  return troubles;
}

const isRefused = (order: PulledRow) =>
  isSettled(order) && order.is_dirty === 1 && Number(order.push_gagal) > 0;

function asItIsNow(portion: Portion, changes: ReadonlyMap<string, BillChange>): Portion {
  const now = changes.get(textOf(portion.order.id))?.now;
  const line = now?.lines.find(({ id }) => id === portion.line.id);
  return now && line ? { line, order: now.order } : portion;
}

/** What stood on a bill that has come without it. */
function goneDishes(changes: ReadonlyMap<string, BillChange>): Portion[] {
  return [...changes.values()].flatMap(({ before, now }) => {
    const left = new Set(now.lines.map(({ id }) => id));
    return before.lines
      .filter((line) => !isCalledOff(line) && !left.has(line.id))
      .map((line) => ({ line, order: before.order }));
  });
}

const asMoved = ({ line, order }: Portion): Portion => ({
  line: { ...line, cancelled: 1, cancel_reason: ALREADY_MOVED },
  order,
});

/** What was called off here of dishes that have been paid elsewhere all the same, or moved by whoever took the money. */
function calledOffBeforePaid(changes: ReadonlyMap<string, BillChange>, family: string): Portion[] {
  return [...changes.values()].flatMap(({ before, now }) => {
    if (!isSettled(now.order)) return [];
    const off = new Set(now.lines.filter((line) => isCalledOff(line) && !isMoved(line)).map(({ id }) => id));
    return before.lines
      .map((line) => ({ line, order: before.order }))
      .filter(
        (portion) =>
          familyOf(textOf(portion.line.id)) === family &&
          stateOf(portion) === 'off' &&
          !off.has(portion.line.id),
      );
  });
}

/** Of two portions of which one was made, the other may have been called off. */
function refusalOf([refused]: readonly Portion[]): PulledRow | undefined {
  if (!refused) return undefined;
  const [cancel_reason] = Object.values(reasonsOf([refused]));
  return { ...progressColumns(refused.line), cancel_reason };
}

/**
 * What had joined a bill that was paid elsewhere without it is due again on the bill that it came from: rent can't even
 * be entered by hand. Gives whether there is one.
 */
function bringBack(
  { line, order }: Portion,
  quantity: number,
  rows: readonly Portion[],
  changes: Map<string, BillChange>,
  local: BillsHere['local'],
): boolean {
  const origin = rows.find(
    ({ line: { id } }) => tailFor(textOf(id), textOf(order.id)) === tailOf(textOf(line.id)),
  );
  const originId = textOf(origin?.order.id);
  const change = changes.get(originId) ?? unchanged(local.get(originId));
  const joined = changes.get(textOf(order.id))?.before;
  if (!change || !joined || isSettled(change.now.order)) return false;
  const id = portionId(line, [line], 'kembali');
  const fresh = { synced_at: null, versi_lokal: 0 };
  const own = (row: PulledRow) => ({
    ...row,
    ...fresh,
    id: derivedId(textOf(row.id), id),
    order_item_id: id,
  });
  const ofLine = (belongings: readonly PulledRow[]) =>
    belongings.filter(({ order_item_id }) => order_item_id === line.id).map(own);
  const subtotal = priceTimesQty(Number(line.unit_price), quantity);
  const { now } = change;
  changes.set(originId, {
    ...change,
    now: {
      ...now,
      order: opened(now.order),
      lines: [...now.lines, { ...line, ...fresh, id, order_id: originId, quantity, subtotal }],
      modifiers: [...now.modifiers, ...ofLine(joined.modifiers)],
      components: [...now.components, ...ofLine(joined.components)],
    },
  });
  return true;
}

/** Leaves so much of a line, or nothing, where the rest stands elsewhere. */
function keep(
  portion: Portion,
  allotted: number,
  changes: Map<string, BillChange>,
  { local, told }: BillsHere,
  ending: PulledRow = { cancel_reason: ALREADY_MOVED },
): void {
  const { line, order } = portion;
  const said = told.get(textOf(order.id))?.ubahan[`${textOf(line.id)}.batal`]?.sebelum.length ?? 0;
  // Whoever remembers more of the dish is believed in the end.
  const quantity = allotted === 0 && said >= MOST_REPEATS ? Number(line.quantity) : allotted;
  const isKept = quantity > 0;
  if (
    isKept ? !isTwin(line) && Number(line.quantity) === quantity : line.cancel_reason === ending.cancel_reason
  )
    return;
  const changed = isKept
    ? {
        quantity,
        subtotal: priceTimesQty(Number(line.unit_price), quantity),
        cancelled: 0,
        cancel_reason: null,
      }
    : { ...ending, cancelled: 1, discount_amount: 0 };
  changeLine(portion, changed, changes, local);
}
