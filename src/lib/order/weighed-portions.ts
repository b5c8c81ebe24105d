import { isFirstOfFamily } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { ALREADY_MOVED, isMoveReason } from './move-reasons';
import { hasComeFrom, isRestOf, milliOf, type Line } from './moved-lines';

/**
 * How much of what is weighed was ordered, in thousandths: it may get more again after some was taken off or divided, and
 * that was ordered beside it. Of other dishes nothing.
 */
export function weighedPortions(rows: readonly Line[]): number {
  const lines = [...new Map(rows.filter(({ satuan }) => satuan).map((row) => [row.id, row])).values()];
  const first = lines.filter((line) => !lines.some((from) => hasLeft(line, from)));
  const takenOff = first.filter((row) => row.cancelled && !isFirstOfFamily(textOf(row.id)));
  // What came too late for a payment stands on a bill of its own: it was taken off the piece that was paid.
  const bills = new Set(lines.filter((line) => !takenOff.includes(line)).map(({ order_id }) => order_id));
  const beside = takenOff.filter(({ order_id }) => bills.has(order_id)).map(milliOf);
  const pieces = first.filter((line) => !takenOff.includes(line)).map((piece) => weightOf(piece, lines));
  return Math.max(0, ...pieces) + beside.reduce((sum, milli) => sum + milli, 0);
}

/** With all that has become of it. Of two bills to which tablets have moved it at the same moment, one counts. */
function weightOf(piece: Line, lines: readonly Line[]): number {
  const rest = lines.find((line) => isRestOf(line, piece.id));
  const left = rest ? weightOf(rest, lines) : 0;
  const moved = lines.filter((line) => hasComeFrom(line, piece.id));
  const reason = textOf(piece.cancel_reason);
  // Its new bill may have yet to come from the central server.
  const isElsewhere = reason === ALREADY_MOVED || (isMoveReason(reason) && (rest || moved.length > 0));
  const own = isElsewhere ? 0 : milliOf(piece);
  // Whoever took all of it along has left no rest. Where only one took any, it was a part, whatever that weighs by now.
  const isPart = (line: Line) => moved.length === 1 || milliOf(line) < milliOf(piece);
  const withRest = moved.map((line) => weightOf(line, lines) + (isPart(line) ? left : 0));
  return Math.max(own, left, ...withRest);
}

const hasLeft = (line: Line, { id }: Line) => hasComeFrom(line, id) || isRestOf(line, id);
