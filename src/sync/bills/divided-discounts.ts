import { derivedId } from '@/lib/derived-id';
import { sumLineNet, type PricedLine } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { discountOn, isByHand } from '@/lib/order/discount';
import { isDividedFrom } from '@/lib/order/bill-notes';
import { splitReason } from '@/lib/order/move-reasons';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { type BillChange, type BillsHere, unchanged } from './bill-change';
import { givenIn, isCalledOff, isOffBill, isSameGift, isUnpaid, type BillCopy } from './bill-copy';
import { givenBefore, type ToldBill } from './told-bills';

/**
 * A percentage off a bill is one off each part of it. Whoever gives, changes or takes off one while another tablet
 * divides the bill still sees all dishes there, and means both parts. Of those that have `arrived` this tablet hears for
 * the first time: a long answer may bring them before or after the bill that they were divided from.
 */
export function followDividedDiscounts(
  changes: Map<string, BillChange>,
  { local, told }: Pick<BillsHere, 'local' | 'told'>,
  arrived: ReadonlySet<string>,
): void {
  const billsNow = () =>
    new Map([...local, ...[...changes].map(([id, { now }]): [string, BillCopy] => [id, now])]);
  const follow = (division: Division, whole: BillCopy) => {
    const [given] = percentagesIn(whole.discounts);
    for (const [id, part] of billsNow()) {
      const { order, discounts } = part;
      if (!isUnpaid(order) || !division.reasons.has(splitReason(textOf(order.local_order_number)))) continue;
      const own = discounts.filter(isOffBill);
      // Else somebody has given the guests there something else since.
      const isAsDivided = division.seen.some((rows) => isSame(own, percentagesIn(rows)));
      if (!isAsDivided || isSame(own, given ? [given] : [])) continue;
      const onDishes = discounts.filter((row) => !isOffBill(row));
      const now = { ...part, discounts: [...onDishes, ...(given ? [shareOf(given, part)] : [])] };
      changes.set(id, { ...(changes.get(id) ?? unchanged(local.get(id))!), now });
    }
  };
  for (const [id, { before, server, now }] of changes) {
    if (!server || !isUnpaid(now.order)) continue;
    for (const division of divisionsBetween(before, server, told.get(id))) follow(division, now);
  }
  for (const part of arrived) {
    for (const [id, whole] of billsNow()) {
      const division = divisionUnheard(local.get(part), whole, told.get(id));
      if (division) follow(division, whole);
    }
  }
}

/** What has left a bill, as the dishes that moved tell, and what its guests had been given until then. */
interface Division {
  reasons: ReadonlySet<string>;
  seen: readonly (readonly PulledRow[])[];
}

function divisionsBetween(before: BillCopy, server: BillCopy, told: ToldBill | undefined): Division[] {
  return [
    { reasons: reasonsOfDivision(before, server), seen: [before.discounts] },
    // The server puts to that copy what was given here just before.
    {
      reasons: reasonsOfDivision(server, before),
      seen: [server.discounts, ...givenBefore(told, server.order)],
    },
  ].filter(({ reasons }) => reasons.size > 0);
}

/** Where another tablet has made the part before it could hear of what was changed on the bill here. */
function divisionUnheard(
  part: BillCopy | undefined,
  whole: BillCopy,
  told: ToldBill | undefined,
): Division | null {
  if (!part || !isUnpaid(whole.order)) return null;
  const unsent = whole.order.is_dirty === 1 ? [givenIn(told?.isi.diskon)] : [];
  const seen = [...unsent, ...givenBefore(told, part.order)];
  if (seen.length === 0) return null;
  const reason = splitReason(textOf(part.order.local_order_number));
  const isPart =
    whole.lines.some(({ cancel_reason }) => cancel_reason === reason) ||
    // The bill may come only after it.
    isDividedFrom(textOf(part.order.notes), textOf(whole.order.local_order_number));
  return isPart ? { reasons: new Set([reason]), seen } : null;
}

/** Why dishes have left one copy of the bill that still stand on the other. */
function reasonsOfDivision(divided: BillCopy, whole: BillCopy): Set<string> {
  const left = new Set(whole.lines.filter((line) => !isCalledOff(line)).map(({ id }) => id));
  const gone = divided.lines.filter((line) => isCalledOff(line) && left.has(line.id));
  return new Set(gone.map(({ cancel_reason }) => textOf(cancel_reason)));
}

const percentagesIn = (discounts: readonly PulledRow[]) =>
  discounts.filter((row) => isOffBill(row) && isByHand(row) && row.value_type === 'percent');

const isSame = (some: readonly PulledRow[], others: readonly PulledRow[]) =>
  some.length === others.length && some.every((row, index) => isSameGift(row, others[index]!));

function shareOf(given: PulledRow, { order, lines }: BillCopy): PulledRow {
  const dishes = lines
    .filter((line) => !isCalledOff(line))
    .map((line) => ({ ...line, discount: { amount: Number(line.discount_amount ?? 0) } }));
  const discount = { ...(given as unknown as AppliedDiscount), source: 'manual' } as const;
  const { amount } = discountOn(sumLineNet(dishes as unknown as PricedLine[]), discount);
  const id = derivedId(textOf(given.id), textOf(order.id));
  return { ...given, id, order_id: order.id, amount, synced_at: null, versi_lokal: 0 };
}
