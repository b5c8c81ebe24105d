import { ALREADY_MOVED, namesBill } from '@/lib/order/move-reasons';
import type { PulledRow } from '@/sync/ground/statement';
import { familyOf, isFirstOfFamily, relatedId } from '@/lib/derived-id';
import { holdsHere } from '@/sync/ground/own-changes';
import type { Fact } from '@/sync/ground/server-values';
import { isByHand } from '@/lib/order/discount';
import { textOf } from '@/lib/parse-object';
import {
  GONE_ALONG,
  billFactsOf,
  givenIn,
  hasLeft,
  isCalledOff,
  isOffBill,
  isSameGift,
  isSettled,
  isUnpaid,
  type BillCopy,
} from './bill-copy';
import type { BillTrouble } from './bill-notices';
import { wasEndedHere } from './bill-status';
import { isTwinBill } from './line-reasons';
import type { Portion } from './portions';
import { RUN_MS, type ToldBill } from './told-bills';
import { type BillsHere, type BillChange, unchanged } from './bill-change';

/**
 * What was given on a bill while another tablet joined it to the next goes along. Tells where that one is paid
 * already.
 */
export function moveStrayDiscounts(changes: Map<string, BillChange>, facts: BillsHere): BillTrouble[] {
  const { portions, told } = facts;
  const troubles: BillTrouble[] = [];
  for (const [id, change] of changes) {
    const { discounts } = change.now;
    const left = whenItLeft(change);
    if (!left) continue;
    const stray = hasLeft(change.now) ? discounts.filter(isOffBill) : [];
    const replaced = replacedAmounts(change, told.get(id));
    if (stray.length + replaced.length === 0) continue;
    const isTarget = isNextBill(left, portions);
    const target = nextOpenBill(left, changes, facts);
    const paid = target
      ? undefined
      : knownOrders(changes, facts).find((one) => isSettled(one) && isTarget(one));
    // Its dishes only seemed to stand elsewhere: it may be opened again for them.
    if (!target && !paid && isTwinBill(change.now.order)) continue;
    changes.set(id, {
      ...change,
      now: { ...change.now, discounts: discounts.filter((row) => !stray.includes(row)) },
    });
    if (!target) {
      const amount = worthOf(stray);
      const wasMoved = (discountedBills(changes, facts).get(paid?.id) ?? 0) >= amount;
      if (paid && amount > 0 && !wasMoved) troubles.push({ kind: 'discount', order: paid, amount });
      continue;
    }
    const targetId = textOf(target.now.order.id);
    const moved = stray.map((row) => ({
      ...row,
      id: relatedId(textOf(row.id), targetId),
      order_id: targetId,
      value_type: 'nominal',
      value: row.amount,
      synced_at: null,
    }));
    const known = target.now.discounts.filter((row) => !hasCome(row) || !replaced.includes(row.amount));
    const families = new Set(known.map((row) => familyOf(textOf(row.id))));
    const added = moved.filter(({ id }) => !families.has(familyOf(id)));
    changes.set(targetId, { ...target, now: { ...target.now, discounts: [...known, ...added] } });
  }
  return troubles;
}

/** The payment of one of them may have come just now. */
const knownOrders = (changes: ReadonlyMap<string, BillChange>, { portions }: Pick<BillsHere, 'portions'>) =>
  [...[...changes.values()].map(({ now }) => now), ...portions].map(({ order }) => order);

/** The fee for bringing dishes that another tablet joined to the next bill meanwhile: there is one for all of them. */
export function moveStrayFees(changes: Map<string, BillChange>, facts: BillsHere): void {
  for (const [id, change] of changes) {
    const left = whenItLeft(change);
    const target = left && nextOpenBill(left, changes, facts);
    if (!target) continue;
    if (isSettled(change.now.order)) {
      // One tablet is enough for it: several would take it off several times.
      const told = facts.told.get(id);
      if (told && wasEndedHere(left.order, told)) withdrawPaidAmounts(change.now, told, target, changes);
      continue;
    }
    const fee = hasLeft(change.now) ? feeOn(change.now) : 0;
    const targetId = textOf(target.now.order.id);
    if (fee > 0) changes.set(id, withFee(change, 0));
    // Whoever joined them may have known of it.
    const known = feeOn(target.now);
    const before = facts.told.get(targetId)?.isi;
    const came = before ? known - Number(before.delivery_fee ?? 0) : 0;
    const due = fee > 0 ? fee : feeLeft(change, facts.told.get(id), came);
    if (fee > known) changes.set(targetId, withFee(target, fee));
    else if (due < came) changes.set(targetId, withFee(target, known - came + due));
  }
}

/** The guest has paid with it after all, so that it isn't due on the next bill. What that has of its own stays. */
function withdrawPaidAmounts(
  { order: paid }: BillCopy,
  { isi, ubahan }: ToldBill,
  target: BillChange,
  changes: Map<string, BillChange>,
): void {
  const { now } = target;
  const left = GONE_ALONG.map((column) => {
    // The server may have heard already that it has left.
    const gone = Number(isi[column] ?? ubahan[column]?.sebelum.at(-1) ?? 0);
    return [column, Math.max(0, Number(now.order[column] ?? 0) - Math.min(gone, Number(paid[column] ?? 0)))];
  });
  const order = { ...now.order, ...Object.fromEntries(left) };
  changes.set(textOf(order.id), { ...target, now: { ...now, order } });
}

/**
 * A bill was joined to the next with its fee, while another tablet changed or took off the fee on the old one. Gives what
 * is left of it, by whoever's version holds.
 */
function feeLeft({ before, server }: BillChange, told: ToldBill | undefined, came: number): number {
  const isJoinedHere = !isUnpaid(before.order);
  if (!told || !server || isJoinedHere === !isUnpaid(server.order)) return came;
  const stayed = feeOn(isJoinedHere ? server : before);
  const [mine, theirs] = isJoinedHere ? [came, stayed] : [stayed, came];
  const isMine = holdsHere<Fact>({
    mine,
    theirs,
    told: told.isi.delivery_fee ?? 0,
    own: told.ubahan.delivery_fee,
    mineAt: textOf(before.order.updated_at),
    theirsAt: textOf(server.order.updated_at),
    isOlder: false,
    runMs: RUN_MS,
    isSame: (one, other) => Number(one) === Number(other),
  });
  return isMine ? mine! : theirs!;
}

/** The bill as it joined another one. The joined copy may say that it was called off, or paid all the same. */
const whenItLeft = ({ now, before, server }: BillChange) =>
  [now, before, server].find((bill) => bill && hasLeft(bill));
const feeOn = ({ order }: BillCopy) => Number(order.delivery_fee ?? 0);

const withFee = (change: BillChange, delivery_fee: number): BillChange => ({
  ...change,
  now: { ...change.now, order: { ...change.now.order, delivery_fee } },
});

function nextOpenBill(
  left: BillCopy,
  changes: ReadonlyMap<string, BillChange>,
  { local, portions }: Pick<BillsHere, 'local' | 'portions'>,
): BillChange | undefined {
  const isTarget = isNextBill(left, portions);
  const others = [...local].filter(([id]) => !changes.has(id)).map(([, bill]) => unchanged(bill)!);
  return [...changes.values(), ...others].find(({ now }) => isUnpaid(now.order) && isTarget(now.order));
}

/**
 * Whether the other bill is the one that this has joined. Its own reason names that, or where it ended only because all
 * its dishes stood elsewhere, theirs do; else it is the one on which they stand now.
 */
function isNextBill({ order, lines }: BillCopy, portions: readonly Portion[]): (other: PulledRow) => boolean {
  const reasons = isTwinBill(order)
    ? lines.map(({ cancel_reason }) => textOf(cancel_reason))
    : [textOf(order.void_reason)];
  const isNamed = reasons.some((reason) => reason !== ALREADY_MOVED);
  const holders = new Set(isNamed ? [] : whereStand(lines, portions));
  return ({ id, local_order_number: number }) =>
    isNamed ? reasons.some((reason) => namesBill(reason, textOf(number))) : holders.has(id);
}

function whereStand(lines: readonly PulledRow[], portions: readonly Portion[]): unknown[] {
  const families = new Set(lines.map(({ id }) => familyOf(textOf(id))));
  return portions
    .filter(({ line }) => !isCalledOff(line) && families.has(familyOf(textOf(line.id))))
    .map(({ order }) => order.id);
}

/**
 * One tablet has joined the bill to the next, with what was given on it by hand, and another one has taken that off the
 * old bill: these amounts go from the next one, too.
 */
function replacedAmounts({ before, server }: BillChange, told: ToldBill | undefined): unknown[] {
  const stayed = [before, server].find((bill) => bill && isUnpaid(bill.order));
  const isGiven = (one: PulledRow) => stayed?.discounts.some((row) => isOffBill(row) && isSameGift(row, one));
  const replaced = stayed ? givenIn(told?.isi.diskon).filter((one) => !isGiven(one)) : [];
  return replaced.map(({ amount }) => amount);
}

/** By hand, from another bill. */
const hasCome = (row: PulledRow) => isOffBill(row) && isByHand(row) && !isFirstOfFamily(textOf(row.id));

/** What has gone along with the dishes to another bill isn't given on the first one as well, nor after its payment. */
export function dropDoubledDiscounts(changes: Map<string, BillChange>, { local }: BillsHere): void {
  const known = [...new Set([...changes.keys(), ...local.keys()])].map((id) => {
    const change = changes.get(id) ?? unchanged(local.get(id))!;
    return {
      id,
      change,
      families: change.now.discounts.filter(isOffBill).map(({ id }) => familyOf(textOf(id))),
    };
  });
  const paid = new Set(
    known.flatMap(({ change, families }) => (isSettled(change.now.order) ? families : [])),
  );
  for (const { id, change, families: own } of known) {
    const { order, discounts } = change.now;
    if (own.length === 0 || !isUnpaid(order)) continue;
    // Where its dishes have gone to two bills, all tablets choose alike.
    const others = known.filter(
      (other) =>
        other.id !== id &&
        (haveGone(change, other.change) ||
          (isUnpaid(other.change.now.order) && other.id < id && !haveGone(other.change, change))),
    );
    const gone = new Set([...paid, ...others.flatMap(({ families }) => families)]);
    const left = discounts.filter((row) => !isOffBill(row) || !gone.has(familyOf(textOf(row.id))));
    if (left.length < discounts.length) {
      changes.set(id, { ...change, now: { ...change.now, discounts: left } });
    }
  }
}

/** Whether dishes of the first bill stand on the other. */
function haveGone({ now: { lines } }: BillChange, { now: { order } }: BillChange): boolean {
  const number = textOf(order.local_order_number);
  return lines.some(({ cancel_reason }) => namesBill(textOf(cancel_reason), number));
}

/** Also where it was saved anew since. */
const isSameDiscount = (one: PulledRow, other?: PulledRow) =>
  other !== undefined && familyOf(textOf(one.id)) === familyOf(textOf(other.id));
const worthOf = (discounts: readonly PulledRow[]) =>
  discounts.reduce((sum, { amount }) => sum + Number(amount), 0);

/** What is taken off each bill as a whole, now that these have changed. */
export function discountedBills(
  changes: ReadonlyMap<string, BillChange>,
  { discounted }: BillsHere,
): BillsHere['discounted'] {
  const now = [...changes].map(
    ([id, change]) => [id, worthOf(change.now.discounts.filter(isOffBill))] as const,
  );
  return new Map([...discounted, ...now]);
}

/** Given here, and paid elsewhere without it. */
export function lostDiscounts(
  changes: ReadonlyMap<string, BillChange>,
  { local, told }: BillsHere,
): BillTrouble[] {
  const bills = new Map([...local, ...[...changes].map(([id, { now }]) => [id, now] as const)]);
  // Somebody may have joined the dishes to another bill while they were being paid: their discount is given there.
  const isElsewhere = (discount: PulledRow, billId: string) =>
    [...bills].some(
      ([id, { order, discounts }]) =>
        id !== billId &&
        order.status !== 'cancelled' &&
        discounts.some((row) => isOffBill(row) && isSameDiscount(row, discount)),
    );
  return [...changes].flatMap(([id, { before, now }]): BillTrouble[] => {
    if (!isSettled(now.order)) return [];
    const known = told.get(id);
    const isOwn = billFactsOf(before).diskon !== (known?.isi.diskon ?? null) || Boolean(known?.ubahan.diskon);
    const [mine, theirs] = [before, now].map(({ discounts }) => worthOf(discounts.filter(isOffBill)));
    const [discount] = before.discounts.filter(isOffBill);
    const onDishes = now.lines.reduce(
      (sum, line) => sum + (isCalledOff(line) ? 0 : Number(line.discount_amount ?? 0)),
      0,
    );
    const wasGiven = Number(now.order.discount_amount ?? 0) - onDishes;
    const isKnown = now.discounts.some((row) => isOffBill(row) && isSameDiscount(row, discount));
    // Whoever takes the money asks the server before, and stores as one discount what several tablets had given.
    const wasTold = billFactsOf(before).diskon === (known?.isi.diskon ?? null);
    const isPaidWithout =
      (isKnown || wasTold ? mine! > theirs! : mine !== theirs) || wasGiven < Number(discount?.amount);
    // The same percentage of fewer dishes is less money, and no less of a discount, also where the bill was divided
    // meanwhile: what is left of it keeps the amount.
    const isShareGiven =
      discount !== undefined &&
      now.discounts.some(
        (row) =>
          isOffBill(row) &&
          row.value_type === 'percent' &&
          (discount.value_type === 'percent' ? isSameGift(row, discount) : isSameDiscount(row, discount)),
      );
    // Beside what was given by hand, nobody gets a voucher or a promotion, nor the other way round where it was known.
    const isOutdone = (one: PulledRow) =>
      now.discounts.some(
        (row) =>
          isOffBill(row) && isByHand(row) !== isByHand(one) && (isByHand(row) || isSameDiscount(row, one)),
      );
    // The cashier may have seen it, and taken it off on purpose.
    const sentAt = wasTold ? known?.ubahan.diskon?.pada : undefined;
    const mayBeMeant =
      sentAt !== undefined && Date.parse(textOf(now.order.updated_at)) - Date.parse(sentAt) >= RUN_MS;
    return discount &&
      isOwn &&
      isPaidWithout &&
      !isShareGiven &&
      !isOutdone(discount) &&
      !isElsewhere(discount, id)
      ? [{ kind: 'discount', order: now.order, amount: Number(discount.amount), mayBeMeant }]
      : [];
  });
}
