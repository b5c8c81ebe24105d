import { tailFor, tailOf } from '@/lib/derived-id';
import { hasComeFrom, isRestOf, milliOf } from '@/lib/order/moved-lines';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import type { PulledRow } from '@/sync/ground/statement';
import { isCalledOff, isSettled, isUnpaid } from './bill-copy';
import { isMoved, isTwin, isTwinBill } from './line-reasons';

/** A line, and the order that it stands on. */
export interface Portion {
  line: PulledRow;
  order: PulledRow;
  /** It came to a bill that had been paid or called off before. */
  isLate?: boolean;
}

/** What is wrong with the portions of one dish, and how it is put right. */
export interface Allotment {
  /** How many portions stay on the lines of open bills; those of the others are on another line already. */
  kept: Map<string, number>;
  /** Portions that were paid although they were paid or called off before. */
  overpaid: number;
  /** Portions that stand nowhere any more. */
  missing: number;
}

/**
 * Whether somebody still has to pay the line, has paid it or has called it off; moved ones stand elsewhere. What came late
 * stays where it is, and whoever took the money sees to it.
 */
export function stateOf({ line, order, isLate }: Portion): 'open' | 'paid' | 'late' | 'off' | 'moved' {
  if (isTwin(line)) return 'moved';
  if (isCalledOff(line)) return isMoved(line) ? 'moved' : 'off';
  if (isUnpaid(order)) return 'open';
  if (isLate) return 'late';
  if (order.status !== 'cancelled') return 'paid';
  if (isTwinBill(order)) return 'open';
  // What was moved is marked so: this came to the bill after it had joined another.
  return isMoved(order) ? 'late' : 'off';
}

const sumOf = (portions: readonly Portion[]) => portions.reduce((sum, one) => sum + milliOf(one.line), 0);

/** Where portions of the line have gone, also by way of others. */
export function heirsOf(portion: Portion, portions: readonly Portion[]): Portion[] {
  const next = portions.filter(
    (one) => hasComeFrom(one.line, portion.line.id) || isRestOf(one.line, portion.line.id),
  );
  return next.flatMap((one) => [one, ...heirsOf(one, portions)]);
}

/**
 * A dish was paid whole while another tablet divided it, and the server keeps what that one had left on the bill beside
 * it: nobody has paid for these portions twice.
 */
export function doubledByPayment(portions: readonly Portion[]): Portion[] {
  const paid = portions.filter((one) => isSettled(one.order) && !isCalledOff(one.line));
  return paid.filter((rest) =>
    paid.some((one) => one.order.id === rest.order.id && isRestOf(rest.line, one.line.id)),
  );
}

/** In thousandths. */
export function countPortions(portions: readonly Portion[]): number {
  // One tablet has called off the whole dish, or paid it, while another one divided it: with the rest that this one left
  // on the bill, some portions are called off or paid in two rows.
  const isTwice = (portion: Portion, rest: Portion) =>
    isRestOf(rest.line, portion.line.id) &&
    stateOf(rest) === stateOf(portion) &&
    (stateOf(rest) === 'off' || (stateOf(rest) === 'paid' && rest.order.id === portion.order.id));
  const twice = portions.flatMap((portion) => {
    const rest = portions.find((one) => isTwice(portion, one));
    return rest ? [Math.min(milliOf(portion.line), milliOf(rest.line))] : [];
  });
  const all = sumOf(portions.filter((portion) => stateOf(portion) !== 'moved'));
  return twice.reduce((left, quantity) => left - quantity, all);
}

/**
 * Each portion that was ordered is in one place. Where two tablets have moved the same ones, all of them choose alike
 * which place it is: what is paid or called off stays, then what was moved on, then what was left behind there. What was
 * called off where it had stood goes before any other.
 */
export function allotPortions(
  portions: readonly Portion[],
  ordered: number,
  calledOffHere: readonly Portion[] = [],
): Allotment {
  const gone = linesThatMoved(portions);
  const ended = portions.filter((portion) => ['paid', 'off'].includes(stateOf(portion)));
  const rests = new Set(portions.map(({ line }) => tailFor(textOf(line.id), 'sisa')));
  const off = [...ended.filter((portion) => stateOf(portion) === 'off'), ...calledOffHere];
  const isOffThere = (moved: PulledRow) => off.some(({ line }) => hasComeFrom(moved, line.id));
  const rank = ({ line }: Portion) => {
    const id = textOf(line.id);
    return `${isOffThere(line) ? 3 : gone.has(id) ? 2 : rests.has(tailOf(id)) ? 1 : 0}${id}`;
  };
  const open = portions
    .filter(
      (portion) =>
        stateOf(portion) === 'open' ||
        (isTwin(portion.line) && (isUnpaid(portion.order) || isTwinBill(portion.order))),
    )
    .toSorted((one, other) => (rank(one) < rank(other) ? -1 : 1));
  let left = ordered - countPortions(ended) - countPortions(calledOffHere);
  const paid = sumOf(ended.filter((portion) => stateOf(portion) === 'paid'));
  const overpaid = Math.min(paid, Math.max(0, -left));
  left -= sumOf(portions.filter((portion) => stateOf(portion) === 'late'));
  const kept = new Map<string, number>();
  for (const { line } of open) {
    const portion = Math.min(milliOf(line), Math.max(0, left));
    kept.set(textOf(line.id), portion / 1000);
    left -= portion;
  }
  return { kept, overpaid: overpaid / 1000, missing: Math.max(0, left) / 1000 };
}

/**
 * Lines whose portions stand elsewhere, also where another tablet has sent them back as they were before: what took
 * them along has an id that follows from theirs.
 */
function linesThatMoved(portions: readonly Portion[]): Set<string> {
  const ids = portions.map(({ line }) => textOf(line.id));
  const tails = new Set(ids.map(tailOf));
  const places = ['sisa', ...new Set(portions.map(({ line }) => textOf(line.order_id)))];
  return new Set(ids.filter((id) => places.some((place) => tails.has(tailFor(id, place)))));
}

/**
 * Dishes that were made stay made where they have gone: the kitchen may have marked them on the bill that they had
 * just left. Gives what changes, by line.
 */
export function progressElsewhere(portions: readonly Portion[]): Map<string, PulledRow> {
  const changes = new Map<string, PulledRow>();
  const moved = portions.filter((portion) => stateOf(portion) === 'moved').map(({ line }) => line);
  // What was made and called off isn't there for anybody else.
  const off = portions.filter((portion) => stateOf(portion) === 'off').map(({ line }) => line);
  const rank = (portion: Portion) => `${stateOf(portion)}${textOf(portion.line.id)}`;
  const live = portions
    .filter((portion) => ['open', 'paid', 'late'].includes(stateOf(portion)))
    .toSorted((one, other) => (rank(one) < rank(other) ? -1 : 1))
    .map(({ line }) => line);
  for (const [column, status] of STEPS) {
    const reached = (line: PulledRow) => reachedPortions(line, column, status);
    const known = [...live, ...off].reduce((sum, line) => sum + reached(line), 0);
    let lacking = Math.max(0, ...moved.map(reached)) - known;
    for (const line of live) {
      const quantity = Number(line.quantity);
      const more = Math.min(lacking, quantity - reached(line));
      if (more <= 0) continue;
      lacking -= more;
      const portion = reached(line) + more;
      const isWhole = portion >= quantity;
      const changed = {
        [column]: portion,
        ...(isWhole ? { status, ready_at: line.ready_at ?? serverNowIso() } : {}),
      };
      changes.set(textOf(line.id), { ...changes.get(textOf(line.id)), ...changed });
    }
  }
  return changes;
}

const STEPS = [
  ['jumlah_dibuat', 'ready'],
  ['jumlah_diantar', 'served'],
] as const;

/** Whether more of the line is made or served than the earlier copy of it says. */
export const isFurther = (line: PulledRow, earlier: PulledRow) =>
  STEPS.some(
    ([column, status]) => reachedPortions(line, column, status) > reachedPortions(earlier, column, status),
  );

/** In the kitchen or at the table, a line counts as whole by its status alone. */
export function reachedPortions(line: PulledRow, column: string, status: string): number {
  const isWhole = line.status === 'served' || line.status === status;
  return isWhole ? Number(line.quantity) : Number(line[column] ?? 0);
}

/** The server leaves out what it doesn't know. */
export const progressColumns = ({ status, ready_at, jumlah_dibuat, jumlah_diantar }: PulledRow) => ({
  status: status ?? 'pending',
  ready_at: ready_at ?? null,
  jumlah_dibuat: jumlah_dibuat ?? 0,
  jumlah_diantar: jumlah_diantar ?? 0,
});
