import { familyOf } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { isCalledOff, isUnpaid, withLines, type BillCopy } from './bill-copy';
import type { BillVersions } from './join-bill';
import { isMoved, isTwinBill, wasSeen } from './line-reasons';
import { isFurther, progressColumns } from './portions';
import type { ToldBill } from './told-bills';

const SUMS = [
  'subtotal',
  'discount_amount',
  'service_charge_amount',
  'tax_amount',
  'rounding_amount',
  'total',
] as const;

/** Who has called a bill off, and how much was on it then. */
const CANCELLATION = [
  'status',
  'void_reason',
  'voided_by',
  'voided_at',
  'batal_disetujui_oleh',
  'batal_disetujui_pada',
  ...SUMS,
] as const;

/** How a bill has ended, and the copies of the tablets that ended it: they show what people saw on it then. */
interface Ending {
  order: PulledRow;
  by: readonly BillCopy[];
}

/**
 * A bill that was called off or joined to another stays so, whatever is ordered for it on another tablet at that moment:
 * the server may keep it closed. What it has had of that stays on the bill (`late-lines`), and what only this tablet
 * knows leaves it; either way somebody is told.
 */
export function withStatus(joined: BillCopy, versions: BillVersions): BillCopy {
  const ending = endingOf(versions);
  if (!ending) return joined;
  const { order: gone, by } = ending;
  // Nobody has ended it: its dishes only seemed to stand elsewhere.
  if (isTwinBill(gone) && !joined.lines.every(isCalledOff)) {
    return { ...joined, order: opened(joined.order) };
  }
  const seen = new Set(by.flatMap(seenFamilies));
  const wasThere = ({ id }: PulledRow) => seen.has(familyOf(textOf(id)));
  const live = liveIn(by.flatMap(({ lines }) => lines.filter(wasThere)));
  const isLate = (line: PulledRow) => !isCalledOff(line) && !wasThere(line);
  const isKnownThere = ({ id }: PulledRow) => versions.server.lines.some((line) => line.id === id);
  // No guest has ordered a present. The server may keep it all the same, and would be sent the bill without it for ever.
  const isLeft = ({ added_by_promo }: PulledRow) => !added_by_promo || !isUnpaid(versions.server.order);
  const lines = joined.lines.filter((line) => !isLate(line) || (isKnownThere(line) && isLeft(line)));
  return ended(withLines(joined, lines), gone, live, isLate);
}

function endingOf(versions: BillVersions): Ending | null {
  const { local, server } = versions;
  if (isCalledOffTwice(versions)) {
    // If this tablet had seen more dishes on it, its own cancellation stands. The other tablet would otherwise find
    // the one that it knows, and take these dishes for new orders.
    const known = new Set(server.lines.map(({ id }) => id));
    const { order } = local.lines.every(({ id }) => known.has(id)) ? server : local;
    return { order, by: [local, server] };
  }
  const gone = goneVersion(versions);
  if (!gone) return null;
  const isKnown = !isUnpaid(server.order) && isMoved(server.order) === isMoved(gone.order);
  return { order: isKnown ? server.order : gone.order, by: [gone] };
}

/**
 * What was on a bill for whoever ended it: tablets mark that, and whoever joins it to another marks all that goes along.
 * Where a bill was called off without any mark it was the central server, which had seen everything.
 */
function seenFamilies({ order, lines }: BillCopy): string[] {
  const marked = lines.filter(isMoved(order) ? isCalledOff : wasSeen);
  return (marked.length > 0 || isMoved(order) ? marked : lines).map(({ id }) => familyOf(textOf(id)));
}

const liveIn = (lines: readonly PulledRow[]) =>
  new Map(lines.filter((line) => !isCalledOff(line)).map((line) => [line.id, line]));

/** As much of the dish as whoever called the bill off saw there, though another tablet had moved a part of it away. */
function calledOffWith(order: PulledRow, line: PulledRow, live: ReadonlyMap<unknown, PulledRow>): PulledRow {
  const amount = amountOf((isMoved(line) && live.get(line.id)) || line);
  return { ...line, ...amount, cancelled: 1, cancel_reason: order.void_reason, discount_amount: 0 };
}

/** The bill stays called off, as this order says, with all that was due on it before. */
function ended(
  bill: BillCopy,
  order: PulledRow,
  live: ReadonlyMap<unknown, PulledRow>,
  isLate: (line: PulledRow) => boolean,
): BillCopy {
  // A dish that another tablet has moved away meanwhile would only count as moved, and its portions be due there.
  const lines = bill.lines.map((line) => {
    if (live.has(line.id) && isMoved(line)) return calledOffWith(order, line, live);
    // What is left of a dish that was being divided has gone along, too.
    if (isMoved(order) && !isCalledOff(line) && !isLate(line)) return calledOffWith(order, line, live);
    const known = live.get(line.id);
    if (!known || isCalledOff(line)) return line;
    if (hasShrunk(line, bill, live)) return { ...line, ...amountOf(known), ...progressColumns(known) };
    // What the kitchen has made of it since is there for a guest who still waits for one: this line doesn't count it.
    return isFurther(line, known) ? { ...line, ...progressColumns(known) } : line;
  });
  // Where some dishes are marked, the others came too late. So what is left of a dish that was being divided gets the
  // mark, too, and what only one of two people saw who called the bill off.
  const isMarked = lines.some(wasSeen);
  const mark = { cancel_reason: order.void_reason };
  return {
    ...bill,
    order: {
      ...bill.order,
      ...endOf(order),
      ...(isMoved(order) && lines.every(isCalledOff) && NOTHING_LEFT),
    },
    lines: lines.map((line) =>
      isMarked && !isCalledOff(line) && !wasSeen(line) && !isLate(line) ? { ...line, ...mark } : line,
    ),
  };
}

/**
 * Whether another tablet had taken a portion off the line, since it found it on another bill. If that portion had been
 * refused or moved, a row of its own would show it.
 */
function hasShrunk(line: PulledRow, { lines }: BillCopy, live: ReadonlyMap<unknown, PulledRow>): boolean {
  const isKin = ({ id }: PulledRow) => id !== line.id && familyOf(textOf(id)) === familyOf(textOf(line.id));
  const before = Number(live.get(line.id)?.quantity ?? 0);
  return !line.satuan && !isCalledOff(line) && before > Number(line.quantity) && !lines.some(isKin);
}

const amountOf = ({ quantity, subtotal }: PulledRow) => ({ quantity, subtotal });

export const opened = (order: PulledRow): PulledRow => ({
  ...order,
  status: 'open',
  void_reason: null,
  voided_by: null,
  voided_at: null,
});

/** The server may have reckoned what was left there for a while. */
const NOTHING_LEFT = Object.fromEntries(SUMS.map((column) => [column, 0]));

const endOf = (order: PulledRow) => Object.fromEntries(CANCELLATION.map((column) => [column, order[column]]));

/** By two people on two tablets. What either of them saw on it is called off. */
function isCalledOffTwice({ local: { order: mine }, server: { order: theirs } }: BillVersions): boolean {
  const isOff = (order: PulledRow) => order.status === 'cancelled' && !isMoved(order);
  return isOff(mine) && isOff(theirs) && mine.voided_at !== theirs.voided_at;
}

/** The version by which the bill has ended; none where it is open. */
function goneVersion({ local, server, told }: BillVersions): BillCopy | null {
  const [isOpenHere, isOpenThere] = [local, server].map(({ order }) => isUnpaid(order));
  if (isOpenHere) return isOpenThere ? null : server;
  // Whoever has ended it says so once more. Where that was done on the dashboard, nobody else would be told of the dishes.
  if (isOpenThere) return wasEndedHere(local.order, told) ? local : null;
  // One tablet has called it off, the other has joined it to the next bill: its dishes aren't due there either.
  if (isMoved(local.order) !== isMoved(server.order)) return isMoved(local.order) ? server : local;
  // Where this tablet has ended it, only its own copy shows what was on it then.
  return isMoved(local.order) || wasEndedHere(local.order, told) ? local : null;
}

/** Rather than by whoever sent the server's copy. */
export const wasEndedHere = ({ status }: PulledRow, told: ToldBill | undefined) =>
  status === 'cancelled' && (told?.isi.status !== status || Boolean(told?.ubahan.status));
