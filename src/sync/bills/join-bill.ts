import { familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { priceTimesQty, subtractQty } from '@/lib/money/quantity';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { isByHand, storedDiscountOn } from '@/lib/order/discount';
import { milliOf } from '@/lib/order/moved-lines';
import { orderedPortions } from '@/lib/order/portion-id';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import type { Fact } from '@/sync/ground/server-values';
import type { PulledRow } from '@/sync/ground/statement';
import {
  CONTENT,
  ENTRIES,
  GONE_ALONG,
  billFactsOf,
  hasLeft,
  isCalledOff,
  isOffBill,
  isSameFact,
  type BillCopy,
  type BillFacts,
} from './bill-copy';
import { withStatus } from './bill-status';
import { isMoved, isTwin, isTwinBill, reasonOf } from './line-reasons';
import { progressColumns, reachedPortions } from './portions';
import { wholeDiscounts } from './whole-discounts';
import { holdsHere, MOST_REPEATS } from '@/sync/ground/own-changes';
import { RUN_MS, type ToldBill } from './told-bills';

type Side = 'local' | 'server';
/** Whose version of one fact holds. */
export type Choice = (fact: string) => Side;

export interface BillVersions {
  local: BillCopy;
  server: BillCopy;
  told: ToldBill | undefined;
  /** Discounts that were taken off here, and that the server doesn't know to be gone. */
  released: ReadonlySet<string>;
}

const REACHED: Readonly<Record<string, number>> = { ready: 1, served: 2 };

/**
 * An unpaid bill as two tablets have left it between them. What was done to a dish stays done, whichever copy is
 * newer; of all else, what only one of them has changed holds, and of what both have changed the later.
 */
export function joinBill(pulled: BillVersions): BillCopy {
  const versions = { ...pulled, server: withoutRefused(pulled) };
  const { local, server } = versions;
  const choose = choiceBetween(versions);
  const lines = joinLines(versions, choose);
  const order = { ...server.order };
  for (const column of ENTRIES) if (choose(column) === 'local') order[column] = local.order[column];
  const joined = {
    order,
    lines,
    modifiers: ofLines('modifiers', versions, lines, choose),
    components: ofLines('components', versions, lines, choose),
    discounts: [...ofLines('discounts', versions, lines, choose), ...wholeDiscounts(versions, choose)],
  };
  return withStatus(withSharesOfNow(joined), versions);
}

/**
 * One tablet may have changed how many there are of a dish, and the other what is taken off it in percent. Nothing costs
 * less than nothing: of a present, one portion may be left.
 */
export function withSharesOfNow(bill: BillCopy): BillCopy {
  const lines = new Map(bill.lines.map((line) => [line.id, line]));
  const discounts = bill.discounts.map((row) => {
    const line = lines.get(row.order_item_id);
    if (!line || isCalledOff(line)) return row;
    const price = priceTimesQty(Number(line.unit_price), Number(line.quantity));
    const isShare = row.value_type === 'percent' && isByHand(row);
    if (!isShare && Number(row.amount) <= price) return row;
    const discount = { ...(row as unknown as AppliedDiscount), source: 'manual' } as const;
    const amount = isShare ? storedDiscountOn(price, discount).amount : price;
    if (amount === row.amount) return row;
    lines.set(line.id, { ...line, discount_amount: amount });
    return { ...row, amount };
  });
  return { ...bill, lines: [...lines.values()], discounts };
}

/**
 * One tablet refuses a portion, and another one that hasn't heard of that sends its dish with all portions: the server
 * then has the portion twice, due and refused. Gives its copy without the due one. Such a line is still as large as
 * here, where nobody had heard of the refusal either.
 */
function withoutRefused({ local, server }: BillVersions): BillCopy {
  const here = new Map(local.lines.map((line) => [line.id, line]));
  const ofFamily = groupBy(server.lines, ({ id }) => familyOf(textOf(id)));
  const isNewlyRefused = (line: PulledRow) => isCalledOff(line) && !isMoved(line) && !here.has(line.id);
  const lines = server.lines.map((line) => {
    const dish = ofFamily.get(familyOf(textOf(line.id)))!;
    const isAsBefore = here.get(line.id)?.quantity === line.quantity;
    if (!isAsBefore || isCalledOff(line) || dish.some((one) => one !== line && !isCalledOff(one)))
      return line;
    const refused = dish.filter(isNewlyRefused);
    // It weighs more than there was when some was taken off: somebody has weighed it anew.
    if (line.satuan && milliOf(line) > (orderedPortions(refused) ?? Infinity)) return line;
    const quantity = refused.map((one) => Number(one.quantity)).reduce(subtractQty, Number(line.quantity));
    return quantity > 0
      ? { ...line, quantity, subtotal: priceTimesQty(Number(line.unit_price), quantity) }
      : line;
  });
  return { ...server, lines };
}

/** Whether this tablet has changed the fact, and the server's copy doesn't know it. */
function choiceBetween({ local, server, told, released }: BillVersions): Choice {
  const [here, there] = [billFactsOf(local), billFactsOf(server)];
  const given = server.discounts.filter((row) => isOffBill(row) && isByHand(row));
  const isTakenOff = given.length > 0 && given.every(({ id }) => released.has(textOf(id)));
  // The server takes off a discount by hand only where a tablet names it: nobody undoes this one unawares.
  const isKept = local.discounts.some((row) => isOffBill(row) && isByHand(row));
  const isLater = textOf(local.order.updated_at) > textOf(server.order.updated_at);
  return (fact) => {
    const [mine, theirs] = [valueIn(here, fact), valueIn(there, fact)];
    const isSame = (one: Fact, other: Fact) => isSameFact(fact, one, other);
    if (isSame(mine, theirs)) return 'server';
    // A bill whose dishes only seem to stand elsewhere has lost these with that, and may be opened again.
    if (GONE_ALONG.includes(fact) && isTwinBill(local.order) !== isTwinBill(server.order)) {
      return isTwinBill(server.order) ? 'local' : 'server';
    }
    // All that the copy gives was taken off here since this tablet had sent it or heard of it.
    if (fact === 'diskon' && isTakenOff) return 'local';
    if (!told) return local.order.is_dirty === 1 ? 'local' : 'server';
    const before = valueIn(told.isi, fact);
    // Whoever joins the bill to the next one takes its discount along. That it has none now is nobody's wish, and
    // gives way to a discount that the other tablet has given on it meanwhile.
    if (fact === 'diskon' && hasLeft(local) !== hasLeft(server)) {
      if (hasLeft(local)) return isSame(theirs, before) ? 'local' : 'server';
      if (!isSame(mine, before)) return 'local';
    }
    const isHere = holdsHere({
      mine,
      theirs,
      told: before,
      own: told.ubahan[fact],
      mineAt: textOf(local.order.updated_at),
      theirsAt: textOf(server.order.updated_at),
      isOlder: isLater,
      runMs: fact === 'diskon' && isKept ? 0 : RUN_MS,
      isSame,
    });
    return isHere ? 'local' : 'server';
  };
}

const valueIn = (facts: BillFacts, fact: string) => facts[fact] ?? null;

function joinLines({ local, server, told }: BillVersions, choose: Choice): PulledRow[] {
  const here = new Map(local.lines.map((line) => [line.id, line]));
  const known = new Set(server.lines.map(({ id }) => id));
  const families = groupBy([...server.lines, ...local.lines], ({ id }) => familyOf(textOf(id)));
  return [
    ...server.lines.map((line) => {
      const own = here.get(line.id);
      const kin = families.get(familyOf(textOf(line.id)))!.filter(({ id }) => id !== line.id);
      return own ? joinLine(own, line, kin, choose) : line;
    }),
    // Tablets never delete a line, so whoever has sent the bill without it hadn't heard of it. Only where the server
    // has lacked it again and again is it believed.
    ...local.lines.filter(
      ({ id, synced_at }) => !known.has(id) && (!synced_at || timesLacked(told, id) <= MOST_REPEATS),
    ),
  ];
}

/** How often this tablet has sent the line to a server that didn't have it. */
const timesLacked = (told: ToldBill | undefined, id: unknown) =>
  told?.ubahan[`${textOf(id)}.jumlah`]?.sebelum.filter((value) => value === null).length ?? 0;

/** The same line of both copies; its kin are the other rows in which portions of the dish stand. */
function joinLine(mine: PulledRow, theirs: PulledRow, kin: readonly PulledRow[], choose: Choice): PulledRow {
  const id = textOf(theirs.id);
  const line = { ...theirs };
  if (choose(`${id}.isi`) === 'local') for (const column of CONTENT) line[column] = mine[column];
  const isRefused = (one: PulledRow) => isCalledOff(one) && !isMoved(one);
  const [refused, again] = [mine, theirs].filter(isRefused);
  const chosen = choose(`${id}.jumlah`) === 'local' ? mine : theirs;
  // One tablet has refused the whole line while another moved portions away: these are refused, too.
  // Portions that had been refused before have a row of their own, and aren't refused twice.
  const isWhole = refused && !again && !kin.some(isRefused);
  // What is sold by weight may have been weighed anew since, also after some of it was taken off.
  const isAsChosen = Boolean(theirs.satuan) || (kin.length === 0 && !isWhole);
  const { quantity } = isAsChosen ? chosen : isWhole ? refused : fewerOf(mine, theirs);
  line.quantity = quantity;
  if (quantity !== theirs.quantity || line.unit_price !== theirs.unit_price) {
    line.subtotal = priceTimesQty(Number(line.unit_price), Number(quantity));
  }
  Object.assign(line, cancellationOf(mine, theirs, choose));
  // One tablet has refused the dish, and the kitchen has marked it as made on another: that portion is there for a
  // guest who still waits for one, so this line doesn't count it.
  const isNews = refused && !again && isCalledOff(line);
  Object.assign(line, isNews ? progressColumns(refused) : progressOf(mine, theirs, quantity));
  return line;
}

/** A line of which portions have left only ever loses more: the smaller number is the newer one. */
const fewerOf = (mine: PulledRow, theirs: PulledRow) =>
  Number(mine.quantity) < Number(theirs.quantity) ? mine : theirs;

/**
 * A present may come back, and so may a dish that one tablet took for one on another bill. Whatever else either of them
 * has called off or moved stays so.
 */
function cancellationOf(mine: PulledRow, theirs: PulledRow, choose: Choice): PulledRow {
  const off = [theirs, mine].filter(isCalledOff);
  if (off.length === 0) return { cancel_reason: theirs.cancel_reason ?? mine.cancel_reason ?? null };
  const isGift = Boolean(theirs.added_by_promo) && !off.some(isMoved);
  const [row = theirs] =
    isGift || off.every(isTwin)
      ? [choose(`${textOf(theirs.id)}.batal`) === 'local' ? mine : theirs]
      : off.toSorted((one, other) => reasonOf(one) - reasonOf(other));
  const { cancelled, cancel_reason } = row;
  if (!isCalledOff(row)) return { cancelled, cancel_reason };
  return { cancelled, cancel_reason, discount_amount: isCalledOff(theirs) ? theirs.discount_amount : 0 };
}

/** Portions that are made stay made, also where another tablet has taken others off the line. */
function progressOf(mine: PulledRow, theirs: PulledRow, quantity: unknown): PulledRow {
  const isMore = Number(quantity) > Math.min(Number(mine.quantity), Number(theirs.quantity));
  // A piece that weighs more than before is another piece than the one that was made.
  if (isMore && theirs.satuan) return progressColumns(quantity === theirs.quantity ? theirs : mine);
  const most = (column: 'jumlah_dibuat' | 'jumlah_diantar', status: string) =>
    Math.max(...[mine, theirs].map((line) => reachedPortions(line, column, status)));
  const [made, served] = [most('jumlah_dibuat', 'ready'), most('jumlah_diantar', 'served')];
  const further = progressColumns(reached(mine) > reached(theirs) ? mine : theirs);
  const counts = {
    jumlah_dibuat: Math.max(Number(mine.jumlah_dibuat ?? 0), Number(theirs.jumlah_dibuat ?? 0)),
    jumlah_diantar: Math.max(Number(mine.jumlah_diantar ?? 0), Number(theirs.jumlah_diantar ?? 0)),
  };
  const status = served >= Number(quantity) ? 'served' : made >= Number(quantity) ? 'ready' : null;
  if (status) {
    const known = further.ready_at ?? theirs.ready_at ?? null;
    const ready_at = reached(further) > 0 ? known : serverNowIso();
    return { ...counts, status, ready_at };
  }
  if (reached(further) === 0) return { ...further, ...counts };
  return { status: 'pending', ready_at: null, jumlah_dibuat: made, jumlah_diantar: served };
}

const reached = ({ status }: PulledRow) => REACHED[textOf(status)] ?? 0;

/** A paid bill stays as it is, but for what the kitchen has made of it. */
export function withProgressOf(server: BillCopy, { lines }: BillCopy): BillCopy {
  const here = new Map(lines.map((line) => [line.id, line]));
  return {
    ...server,
    lines: server.lines.map((line) => {
      const own = here.get(line.id);
      return own ? { ...line, ...progressOf(own, line, line.quantity) } : line;
    }),
  };
}

/** Options, contents and discounts go with the version of their line that holds. */
function ofLines(
  what: 'modifiers' | 'components' | 'discounts',
  { local, server }: BillVersions,
  lines: readonly PulledRow[],
  choose: Choice,
): PulledRow[] {
  const [here, there] = [local, server].map((bill) => new Set(bill.lines.map(({ id }) => id)));
  return lines.flatMap((line) => {
    const isOwn =
      !there!.has(line.id) || (here!.has(line.id) && choose(`${textOf(line.id)}.isi`) === 'local');
    const theirs = server.lines.find(({ id }) => id === line.id);
    if (what === 'discounts' && isCalledOff(line) && theirs && !isCalledOff(theirs)) return [];
    return (isOwn ? local : server)[what].filter(({ order_item_id }) => order_item_id === line.id);
  });
}
