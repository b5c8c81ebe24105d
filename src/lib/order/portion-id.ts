import { familyOf, isFirstOfFamily, newRelatedId, relatedId, tailFor, tailOf } from '@/lib/derived-id';
import { toMilli } from '@/lib/money/quantity';
import { textOf } from '@/lib/parse-object';
import { isMoveReason } from './move-reasons';

/** A line of a bill, as it is stored or as the server tells it. */
interface Line {
  id?: unknown;
  quantity?: unknown;
  /** Only of what is weighed it matters where the line stands, and what was called off. */
  satuan?: unknown;
  order_id?: unknown;
  cancelled?: unknown;
  cancel_reason?: unknown;
}

/** Six digits hold the thousandths of 16,777 portions. */
const MOST = 0xffffff;

/**
 * For a row that takes portions of a saved line along, by all rows of its dish. The id tells how many portions of the
 * dish were ordered: whoever first hears of it while they are being moved could count some twice.
 */
export function portionId(line: Line, lines: readonly Line[], ...place: readonly string[]): string {
  return telling(relatedId(textOf(line.id), ...place), line, lines);
}

/** The same for a row that nobody else makes. */
export function newPortionId(line: Line, lines: readonly Line[]): string {
  return telling(newRelatedId(textOf(line.id)), line, lines);
}

function telling(id: string, line: Line, lines: readonly Line[]): string {
  if (!isFirstOfFamily(textOf(line.id))) return id;
  const family = familyOf(id);
  const ordered = orderedPortions([line, ...lines.filter((one) => familyOf(textOf(one.id)) === family)]) ?? 0;
  const digits = (ordered > MOST ? 0 : ordered).toString(16).padStart(6, '0');
  return `${family}-4${digits.slice(0, 3)}-a${digits.slice(3)}-${tailOf(id)}`;
}

/** How many portions of one dish were ordered, in thousandths, by all rows that it stands in; null if they don't tell. */
export function orderedPortions(rows: readonly Line[]): number | null {
  const told = rows
    .map(({ id }) => textOf(id))
    .filter((id) => !isFirstOfFamily(id))
    .map(toldBy);
  if (rows.length === 0 || told.includes(0)) return null;
  // What is weighed anew is more than was counted before.
  return Math.max(...told, ...rows.map(milliOf), weighedPortions(rows));
}

const milliOf = ({ quantity }: Line) => toMilli(Number(quantity));

/** What is weighed may get more again after some was taken off, or divided: that was ordered beside it. */
function weighedPortions(rows: readonly Line[]): number {
  const lines = [...new Map(rows.filter(({ satuan }) => satuan).map((row) => [row.id, row])).values()];
  const first = lines.filter((line) => !lines.some((from) => hasLeft(line, from)));
  const takenOff = first.filter((row) => row.cancelled && !isFirstOfFamily(textOf(row.id)));
  // What came too late for a payment stands on a bill of its own: it was taken off the piece that was paid.
  const bills = new Set(lines.flatMap((line) => (takenOff.includes(line) ? [] : [line.order_id])));
  const beside = takenOff.filter(({ order_id }) => bills.has(order_id));
  const pieces = first.filter((line) => !takenOff.includes(line));
  return beside.reduce(
    (sum, row) => sum + milliOf(row),
    Math.max(0, ...pieces.map((piece) => weightOf(piece, lines))),
  );
}

/** With all that has become of it. Of two bills to which tablets have moved it at the same moment, one counts. */
function weightOf(piece: Line, lines: readonly Line[]): number {
  const own = isMoveReason(textOf(piece.cancel_reason)) ? 0 : milliOf(piece);
  const parts = lines.filter((line) => hasLeft(line, piece));
  const rest = parts.find((line) => isRestOf(line, piece));
  const left = rest ? weightOf(rest, lines) : 0;
  const moved = parts.filter((line) => line !== rest);
  // Whoever took all of it along has left no rest.
  const withRest = moved.map((line) => weightOf(line, lines) + (milliOf(line) < milliOf(piece) ? left : 0));
  return Math.max(own, left, ...withRest);
}

const hasTail = ({ id }: Line, from: Line, place: string) =>
  tailFor(textOf(from.id), place) === tailOf(textOf(id));
const isRestOf = (line: Line, piece: Line) => hasTail(line, piece, 'sisa');
const hasLeft = (line: Line, piece: Line) =>
  isRestOf(line, piece) || hasTail(line, piece, textOf(line.order_id));

function toldBy(id: string): number {
  const [, , first = '', second = ''] = id.split('-');
  return parseInt(first.slice(1) + second.slice(1), 16) || 0;
}
