import { familyOf } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { isCalledOff, isUnpaid, type BillCopy } from './bill-copy';
import type { BillVersions, Choice } from './join-bill';
import { isMoved, wasSeen } from './line-reasons';
import { progressColumns } from './portions';

/** Who has called a bill off, and how much was on it then. */
const CANCELLATION = [
  'status',
  'void_reason',
  'voided_by',
  'voided_at',
  'batal_disetujui_oleh',
  'batal_disetujui_pada',
  'subtotal',
  'discount_amount',
  'service_charge_amount',
  'tax_amount',
  'rounding_amount',
  'total',
] as const;

/** How a bill has ended, and the copies of the tablets that ended it: they show what people saw on it then. */
interface Ending {
  order: PulledRow;
  by: readonly BillCopy[];
}

/**
 * Whoever calls a bill off or joins it to another doesn't know what guests order on another tablet at that moment: the
 * bill is open again with that alone.
 */
export function withStatus(joined: BillCopy, versions: BillVersions, choose: Choice): BillCopy {
  const ending = endingOf(versions, choose);
  if (!ending) return hasNewDishes(joined, versions) ? { ...joined, order: opened(joined.order) } : joined;
  const { order: gone, by } = ending;
  const seen = new Set(by.flatMap(seenFamilies));
  const wasThere = ({ id }: PulledRow) => seen.has(familyOf(textOf(id)));
  // Whoever joins a bill to another marks every dish that goes along: one without the mark came later.
  const isNew = (line: PulledRow) => isMoved(gone) || !wasThere(line);
  const live = liveIn(by.flatMap(({ lines }) => lines.filter(wasThere)));
  const isDue = (line: PulledRow) => !isCalledOff(line) && isNew(line);
  // No guest has ordered a present: alone, it doesn't open a bill again.
  const isStray = (line: PulledRow) => Boolean(line.added_by_promo) && isDue(line);
  if (!joined.lines.some((line) => isDue(line) && !isStray(line))) {
    return ended({ ...joined, lines: joined.lines.filter((line) => !isStray(line)) }, gone, live);
  }
  return {
    ...joined,
    order: opened(joined.order),
    lines: joined.lines.map((line) =>
      isDue(line) || (isCalledOff(line) && !(live.has(line.id) && isMoved(line)))
        ? line
        : calledOffWith(gone, line, live),
    ),
  };
}

function endingOf(versions: BillVersions, choose: Choice): Ending | null {
  const { local, server } = versions;
  if (isCalledOffTwice(versions)) {
    // If this tablet had seen more dishes on it, its own cancellation stands. The other tablet would otherwise find
    // the one that it knows, and take these dishes for new orders.
    const known = new Set(server.lines.map(({ id }) => id));
    const { order } = local.lines.every(({ id }) => known.has(id)) ? server : local;
    return { order, by: [local, server] };
  }
  const gone = goneVersion(versions, choose);
  if (!gone) return null;
  const isKnown = !isUnpaid(server.order) && isMoved(server.order) === isMoved(gone.order);
  return { order: isKnown ? server.order : gone.order, by: [gone] };
}

/**
 * What was on a bill for whoever called it off: tablets mark that. Without any mark it was the central server, which had
 * seen everything.
 */
function seenFamilies({ lines }: BillCopy): string[] {
  const marked = lines.filter(wasSeen);
  return (marked.length > 0 ? marked : lines).map(({ id }) => familyOf(textOf(id)));
}

const liveIn = (lines: readonly PulledRow[]) =>
  new Map(lines.filter((line) => !isCalledOff(line)).map((line) => [line.id, line]));

/** As much of the dish as whoever called the bill off saw there, though another tablet had moved a part of it away. */
function calledOffWith(order: PulledRow, line: PulledRow, live: ReadonlyMap<unknown, PulledRow>): PulledRow {
  const amount = amountOf((isMoved(line) && live.get(line.id)) || line);
  return { ...line, ...amount, cancelled: 1, cancel_reason: order.void_reason, discount_amount: 0 };
}

/** The bill stays called off, as this order says, with all that was due on it before. */
function ended(bill: BillCopy, order: PulledRow, live: ReadonlyMap<unknown, PulledRow>): BillCopy {
  // A dish that another tablet has moved away meanwhile would only count as moved, and its portions be due there.
  const lines = bill.lines.map((line) => {
    if (live.has(line.id) && isMoved(line)) return calledOffWith(order, line, live);
    const known = live.get(line.id);
    if (!known || isCalledOff(line)) return line;
    // What the kitchen has made of it since is there for a guest who still waits for one: this line doesn't count it.
    return { ...line, ...(hasShrunk(line, bill, live) && amountOf(known)), ...progressColumns(known) };
  });
  // Where some dishes are marked, other tablets take the rest for new orders. So what is left of a dish that was being
  // divided gets the mark, too, and what only one of two people saw who called the bill off.
  const isMarked = lines.some(wasSeen);
  const mark = { cancel_reason: order.void_reason };
  return {
    ...bill,
    order: { ...bill.order, ...endOf(order) },
    lines: lines.map((line) =>
      isMarked && !isCalledOff(line) && !wasSeen(line) ? { ...line, ...mark } : line,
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

/**
 * This tablet has opened the bill again, for dishes that whoever called it off hadn't seen, or that have come back from
 * where they had been moved.
 */
function hasNewDishes({ lines }: BillCopy, { server }: BillVersions): boolean {
  if (isUnpaid(server.order)) return false;
  const seen = isMoved(server.order) ? new Set() : new Set(seenFamilies(server));
  return lines.some((line) => !isCalledOff(line) && !seen.has(familyOf(textOf(line.id))));
}

export const opened = (order: PulledRow): PulledRow => ({
  ...order,
  status: 'open',
  void_reason: null,
  voided_by: null,
  voided_at: null,
});

const endOf = (order: PulledRow) => Object.fromEntries(CANCELLATION.map((column) => [column, order[column]]));

/** By two people on two tablets. What either of them saw on it is called off. */
function isCalledOffTwice({ local: { order: mine }, server: { order: theirs } }: BillVersions): boolean {
  const isOff = (order: PulledRow) => order.status === 'cancelled' && !isMoved(order);
  return isOff(mine) && isOff(theirs) && mine.voided_at !== theirs.voided_at;
}

/** The version by which the bill has ended; none where it is open. */
function goneVersion({ local, server, told }: BillVersions, choose: Choice): BillCopy | null {
  const [isOpenHere, isOpenThere] = [local, server].map(({ order }) => isUnpaid(order));
  if (isOpenHere && isOpenThere) return null;
  // This tablet may have opened it again, for dishes that whoever ended it hadn't seen.
  if (isOpenHere) return choose('status') === 'local' ? null : server;
  // One tablet has called it off, the other has joined it to the next bill: its dishes aren't due there either.
  if (!isOpenThere && isMoved(local.order) !== isMoved(server.order)) {
    return isMoved(local.order) ? server : local;
  }
  // Where this tablet has ended it, only its own copy shows what was on it then.
  const isOwn = told?.isi.status !== local.order.status || Boolean(told?.ubahan.status);
  if (isMoved(local.order) || isOwn) return local;
  return isOpenThere ? null : server;
}
