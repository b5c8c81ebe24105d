import { derivedId } from '@/lib/derived-id';
import { sumLineNet, type PricedLine } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { discountOn, isByHand } from '@/lib/order/discount';
import { splitReason } from '@/lib/order/move-reasons';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { type BillChange, type BillsHere, unchanged } from './bill-change';
import { isCalledOff, isOffBill, isSameGift, isUnpaid, type BillCopy } from './bill-copy';
import { givenBefore } from './told-bills';

/**
 * A percentage off a bill is one off each part of it. Whoever gives, changes or takes off one while another tablet
 * divides the bill still sees all dishes there, and means both parts.
 */
export function followDividedDiscounts(
  changes: Map<string, BillChange>,
  { local, told }: Pick<BillsHere, 'local' | 'told'>,
): void {
  for (const [billId, { before, server, now }] of changes) {
    if (!server || !isUnpaid(now.order)) continue;
    const [given] = percentagesIn(now.discounts);
    const divisions = [
      { reasons: reasonsOfDivision(before, server), seen: [before.discounts] },
      // The server puts to that copy what was given here just before.
      {
        reasons: reasonsOfDivision(server, before),
        seen: [server.discounts, ...givenBefore(told.get(billId), server.order)],
      },
    ].filter(({ reasons }) => reasons.size > 0);
    for (const { reasons, seen } of divisions) {
      for (const id of new Set([...changes.keys(), ...local.keys()])) {
        const part = changes.get(id) ?? unchanged(local.get(id))!;
        const { order, discounts } = part.now;
        if (!isUnpaid(order) || !reasons.has(splitReason(textOf(order.local_order_number)))) continue;
        const own = discounts.filter(isOffBill);
        // Else somebody has given the guests there something else since.
        const isAsDivided = seen.some((rows) => isSame(own, percentagesIn(rows)));
        if (!isAsDivided || isSame(own, given ? [given] : [])) continue;
        const onDishes = discounts.filter((row) => !isOffBill(row));
        const share = given ? [shareOf(given, part.now)] : [];
        changes.set(id, { ...part, now: { ...part.now, discounts: [...onDishes, ...share] } });
      }
    }
  }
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
