import { ALREADY_MOVED } from '@/lib/order/move-reasons';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { priceTimesQty, subtractQty } from '@/lib/money/quantity';
import { hasComeFrom, milliOf } from '@/lib/order/moved-lines';
import { orderedPortions } from '@/lib/order/portion-id';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { isCalledOff, isSettled, isUnpaid } from './bill-copy';
import type { BillTrouble } from './bill-notices';
import { FOUND_ELSEWHERE, isMoved, isTwin } from './line-reasons';
import { billAfter, withDishOf } from './bill-after';
import { endingOf } from './endings';
import { portionsOn } from './late-lines';
import { reasonsOf, type LeftOutDishes } from './left-out-dishes';
import {
  allotPortions,
  countPortions,
  doubledByPayment,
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
  /** Lines that have just come to bills which were paid before. */
  newcomers: ReadonlySet<unknown> = new Set(),
  /** Those of them that were there when this tablet took the money, and that it hadn't heard of. */
  unheard: ReadonlySet<unknown> = new Set(),
): BillTrouble[] {
  const { local, portions, paidElsewhere } = facts;
  const elsewhere = portions.filter(({ order }) => !changes.has(textOf(order.id)));
  const inChange = [...changes.values()].flatMap(({ now }) => portionsOn(now));
  // The server may have moved a line to a bill of its own. It counts once, where the server says that it stands.
  const rowsById = new Map([...elsewhere, ...inChange].map((row) => [row.line.id, row]));
  const ofFamily = groupBy([...rowsById.values()], ({ line }) => familyOf(textOf(line.id)));
  const takenOf = groupBy(paidElsewhere, ({ line }) => familyOf(textOf(line.id)));
  const goneOf = groupBy(goneDishes(changes), ({ line }) => familyOf(textOf(line.id)));
  const calledOffOf = groupBy(calledOffBeforePaid(changes), ({ line }) => familyOf(textOf(line.id)));
  const troubles: BillTrouble[] = [];
  for (const family of new Set([...ofFamily.keys(), ...goneOf.keys()])) {
    const known = ofFamily.get(family) ?? [];
    const doubled = doubledByPayment(known);
    const joinedLate = known.filter((row) => newcomers.has(row.line.id) && isJoinedLate(row, known));
    const elsewhereNow = [...doubled, ...joinedLate];
    for (const portion of elsewhereNow) changeLine(portion, FOUND_ELSEWHERE, changes, local);
    const rows = known.map((row) => (elsewhereNow.includes(row) ? asMoved(row) : row));
    const gone = [...(goneOf.get(family) ?? []), ...joinedLate];
    const calledOff = withoutAnswered(calledOffOf.get(family) ?? [], rows, changes);
    const isPassed = (row: Portion) => unheard.has(row.line.id) && stateOf(row) === 'off';
    const ordered = orderedPortions([
      ...rows.map((row) => (isPassed(row) ? asPart(row) : row.line)),
      ...gone.map(({ line }) => line),
      ...calledOff.map(asPart),
    ]);
    if (ordered === null) continue;
    // The server has refused a payment for this dish. Other tablets never hear of that money, and go on with its
    // portions as they know them.
    if (rows.some(({ order }) => isRefused(order))) {
      for (const row of rows) followServer(row, changes, local);
      continue;
    }
    const paidAgain = rows.filter((row) => stateOf(row) === 'paid' && textOf(row.line.id) in leftOut);
    const places = [...rows, ...(takenOf.get(family) ?? [])];
    const { kept, overpaid, missing } = allotPortions(places, ordered, [...calledOff, ...paidAgain]);
    const refusal = refusalOf(calledOff);
    let off = countPortions(calledOff);
    for (const portion of rows) {
      const quantity = kept.get(textOf(portion.line.id));
      if (quantity === undefined) continue;
      const refused = quantity === 0 ? Math.min(off, milliOf(portion.line)) : 0;
      const ending = refused > 0 ? { ...refusal, ...amountOf(portion, refused) } : undefined;
      keep(portion, quantity, changes, facts, { ending, mayEnd: !isCopyToCome(portion, rows, changes) });
      off -= refused;
    }
    const settled = rows.map((row) => asItIsNow(row, changes));
    // While portions are still missing, the ones that the kitchen has made may be among them.
    const made = missing > 0 ? [] : progressElsewhere([...settled, ...gone.map(asMoved)]);
    for (const [id, progress] of made) {
      changeLine(
        rows.find(({ line }) => line.id === id)!,
        progress,
        changes,
        local,
      );
    }
    troubles.push(...overpaidIn(rows, overpaid, ordered));
    const lost = missing > 0 && gone.find((dish) => isLost(dish, changes));
    // A present may have been earned only by what both bills had together: nobody misses it.
    if (
      lost &&
      !lost.line.added_by_promo &&
      !wasPassed(lost, changes) &&
      !bringBack(lost, missing, rows, changes, local)
    ) {
      const { order } = changes.get(textOf(lost.order.id))!.now;
      const ending = endingOf(order, facts.receivers);
      troubles.push({ kind: 'missing', line: lost.line, order, quantity: missing, ending });
    }
  }
  return troubles;
}

/** What was taken off a weighed piece by whoever hadn't heard of its payment was a part of that, not ordered beside it. */
const asPart = ({ line: { id, quantity } }: Portion) => ({ id, quantity });

/**
 * Another tablet had joined the dish to a bill before it heard that this was paid, and the server has left it there. Nobody
 * has paid it: it is due where it had come from.
 */
const isJoinedLate = (row: Portion, known: readonly Portion[]) =>
  isSettled(row.order) && stateOf(row) === 'late' && known.some(({ line }) => hasComeFrom(row.line, line.id));

/** So much of the line was called off; the rest of it stands elsewhere. */
function amountOf({ line }: Portion, milli: number): PulledRow {
  const quantity = milli / 1000;
  return { quantity, subtotal: priceTimesQty(Number(line.unit_price), quantity) };
}

/**
 * Of two payments each tablet hears of its own first: all have to name the same one, or the money would go back twice. It
 * gives back no more than it had, since the other one may have been told of before.
 */
function overpaidIn(rows: readonly Portion[], overpaid: number, ordered: number): BillTrouble[] {
  const rank = ({ order }: Portion) => [order.created_at, order.id].map(textOf).join();
  const paid = rows
    .filter((row) => stateOf(row) === 'paid')
    .toSorted((one, other) => (rank(one) < rank(other) ? -1 : 1));
  // Else some were called off, and the others paid once.
  const isTwice = countPortions(paid) > ordered;
  let left = overpaid;
  return paid.flatMap((row) => {
    const quantity = Math.min(left, Number(row.line.quantity));
    left = subtractQty(left, quantity);
    const alsoPaid = isTwice ? paid.filter((one) => one !== row).map(({ order }) => order) : [];
    return quantity > 0 ? { kind: 'overpaid', ...row, quantity, alsoPaid } : [];
  });
}

const isRefused = (order: PulledRow) =>
  isSettled(order) && order.is_dirty === 1 && Number(order.push_gagal) > 0;

/** Whether a portion stands elsewhere, the server's copy of its bill tells. What people have called off stays so. */
function followServer(portion: Portion, changes: Map<string, BillChange>, local: BillsHere['local']): void {
  const { line } = portion;
  const theirs = lineThere(portion, changes);
  if (!theirs || isTwin(theirs) === isTwin(line)) return;
  if ([line, theirs].some((one) => isCalledOff(one) && !isTwin(one))) return;
  const { cancelled, cancel_reason, discount_amount } = theirs;
  changeLine(portion, { cancelled, cancel_reason, discount_amount }, changes, local);
}

/** As the server's copy has it that has just come. */
const lineThere = ({ line, order }: Portion, changes: ReadonlyMap<string, BillChange>) =>
  changes.get(textOf(order.id))?.server?.lines.find(({ id }) => id === line.id);

function asItIsNow(portion: Portion, changes: ReadonlyMap<string, BillChange>): Portion {
  const now = changes.get(textOf(portion.order.id))?.now;
  const line = now?.lines.find(({ id }) => id === portion.line.id);
  return now && line ? { line, order: now.order } : portion;
}

/** What stood here on a bill, and is lacking now that the server's copy has come. */
function goneDishes(changes: ReadonlyMap<string, BillChange>): Portion[] {
  return [...changes.values()].flatMap(({ before, now }) => {
    const left = new Set(now.lines.map(({ id }) => id));
    return portionsOn(before).filter(({ line }) => !isCalledOff(line) && !left.has(line.id));
  });
}

/** With the payment of its bill, or since others had called that off or joined it to another. */
function isLost({ order }: Portion, changes: ReadonlyMap<string, BillChange>): boolean {
  const { now } = changes.get(textOf(order.id))!;
  return isSettled(now.order) || (isUnpaid(order) && !isUnpaid(now.order));
}

const asMoved = ({ line, order }: Portion): Portion => ({ line: { ...line, ...FOUND_ELSEWHERE }, order });

/**
 * What this tablet had called off, though another one has taken the money for it all the same, or moved it to another
 * bill while taking the money for the rest.
 */
function calledOffBeforePaid(changes: ReadonlyMap<string, BillChange>): Portion[] {
  return [...changes.values()].flatMap(({ before, now }) => {
    if (!isSettled(now.order)) return [];
    const off = new Set(now.lines.filter((line) => isCalledOff(line) && !isMoved(line)).map(({ id }) => id));
    // Whoever refused a piece meant all of it, whatever it weighed by then.
    const weights = new Map(
      now.lines.filter(({ satuan }) => satuan).map(({ id, quantity }) => [id, quantity]),
    );
    return portionsOn(before)
      .filter((portion) => stateOf(portion) === 'off' && !off.has(portion.line.id))
      .map(({ line, ...portion }) => ({
        ...portion,
        line: { ...line, quantity: weights.get(line.id) ?? line.quantity },
      }));
  });
}

/**
 * Another tablet had moved the portion before it heard of that, or has called off another one in its place since: for
 * the guest they are one. Counted twice, they would take a third one along.
 */
function withoutAnswered(
  calledOff: readonly Portion[],
  rows: readonly Portion[],
  changes: ReadonlyMap<string, BillChange>,
): Portion[] {
  const wasOff = ({ line, order }: Portion) => {
    const before = changes.get(textOf(order.id))?.before;
    const known = before && portionsOn(before).find((portion) => portion.line.id === line.id);
    return !known || stateOf(known) === 'off';
  };
  const answers = new Set(rows.filter((row) => stateOf(row) === 'off' && !wasOff(row)));
  const isAnswered = (portion: Portion) => {
    const answer = [...answers].find(
      (row) => hasComeFrom(row.line, portion.line.id) || reasonFor(row) === reasonFor(portion),
    );
    return answer !== undefined && answers.delete(answer);
  };
  return calledOff.filter((portion) => !isAnswered(portion));
}

const reasonFor = (portion: Portion) => Object.values(reasonsOf([portion]))[0];

/**
 * Why the portion was called off, and what the kitchen had made of it: of two portions, the other one may be the one
 * that was made.
 */
function refusalOf([refused]: readonly Portion[]): PulledRow | undefined {
  if (!refused) return undefined;
  return { ...progressColumns(refused.line), cancel_reason: reasonFor(refused) };
}

/**
 * A new dish that the server has had is taken off a paid bill only where whoever took the money had heard of it since:
 * that tablet tells of it (`passed-dishes`), and it would be charged twice.
 */
const wasPassed = ({ line, order }: Portion, changes: ReadonlyMap<string, BillChange>) =>
  Boolean(line.synced_at) &&
  isFirstOfFamily(textOf(line.id)) &&
  isSettled(changes.get(textOf(order.id))!.now.order);

/**
 * This tablet had joined a dish to a bill for which another one took the money without it. It is due again after the
 * bill that it came from: nobody could enter rent by hand. Gives whether that bill is here.
 */
function bringBack(
  { line, order }: Portion,
  quantity: number,
  rows: readonly Portion[],
  changes: Map<string, BillChange>,
  local: BillsHere['local'],
): boolean {
  const origin = rows.find((row) => hasComeFrom(line, row.line.id));
  const originId = textOf(origin?.order.id);
  const from = changes.get(originId) ?? unchanged(local.get(originId));
  const joined = changes.get(textOf(order.id))?.before;
  if (!from || !joined || isSettled(from.now.order)) return false;
  const change = isUnpaid(from.now.order) ? from : billAfter(from.now.order, order, changes);
  const { now } = change;
  const subtotal = priceTimesQty(Number(line.unit_price), quantity);
  changes.set(textOf(now.order.id), {
    ...change,
    now: withDishOf(joined, { ...line, quantity, subtotal }, now, [line]),
  });
  return true;
}

/**
 * Another tablet has taken portions of the line along, and its copy of this bill is still on its way. There may be more on
 * it than is known here, and a server that keeps ended bills closed would let nobody pay that.
 */
const isCopyToCome = (portion: Portion, rows: readonly Portion[], changes: ReadonlyMap<string, BillChange>) =>
  rows.some(({ line }) => hasComeFrom(line, portion.line.id)) &&
  !isCalledOff(lineThere(portion, changes) ?? portion.line);

/** Leaves as much of a line as is its share; the rest stands on another one. */
function keep(
  portion: Portion,
  allotted: number,
  changes: Map<string, BillChange>,
  { local, told }: BillsHere,
  { ending = { cancel_reason: ALREADY_MOVED }, mayEnd }: { ending?: PulledRow; mayEnd: boolean },
): void {
  const { line, order } = portion;
  const before = told.get(textOf(order.id))?.ubahan[`${textOf(line.id)}.batal`]?.sebelum ?? [];
  // What it has brought back itself in between was no contradiction.
  const said = before.filter((reason) => reason === null).length;
  // Another tablet has brought the dish back each time: it may know of an order that this one has never heard of. Once
  // that one has taken it off, too, they agree.
  const isBroughtBack = said >= MOST_REPEATS && !isTwin(lineThere(portion, changes) ?? line);
  const quantity = allotted === 0 && isBroughtBack ? Number(line.quantity) : allotted;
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
  changeLine(portion, changed, changes, local, mayEnd);
}
