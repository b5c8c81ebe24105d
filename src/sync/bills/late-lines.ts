import { familyOf } from '@/lib/derived-id';
import { priceTimesQty } from '@/lib/money/quantity';
import { textOf } from '@/lib/parse-object';
import { isCalledOff, isSettled, type BillCopy } from './bill-copy';
import { isMoved, isTwinBill, wasSeen } from './line-reasons';
import type { Portion } from './portions';

/**
 * What came to a bill after it was paid, where the server just leaves it there: the bill's sum is still the one that was
 * paid, and can't have had these dishes. Where another one costs as much, only whoever hears of them after the payment can
 * say which of them came late; of portions of the same dish it doesn't matter, only how many they are.
 */
export function lateLines(
  { order, lines }: Pick<BillCopy, 'order' | 'lines'>,
  newcomers: ReadonlySet<string> = new Set(),
): ReadonlySet<unknown> {
  if (order.status === 'cancelled') return orderedForEnded({ order, lines });
  const paid = isSettled(order) ? Number(order.subtotal ?? 0) : 0;
  const prices = lines
    .filter((line) => !isCalledOff(line))
    .map(({ id, unit_price, quantity }) => ({
      id: textOf(id),
      price: priceTimesQty(Number(unit_price), Number(quantity)),
    }))
    .toSorted((one, other) => (one.id < other.id ? -1 : 1));
  const late = prices.reduce((sum, { price }) => sum + price, 0) - paid;
  if (paid === 0 || late <= 0 || !canCost(prices, late)) return new Set();
  const fresh = prices.filter(({ id }) => newcomers.has(id));
  if (fresh.reduce((sum, { price }) => sum + price, 0) === late) return new Set(fresh.map(({ id }) => id));
  const isLate = ({ id, price }: Priced) => {
    const isAlike = (one: Priced) => one.price === price && familyOf(one.id) === familyOf(id);
    return !canCost(
      prices.filter((one) => one.id < id || !isAlike(one)),
      late,
    );
  };
  return new Set(prices.filter(isLate).map(({ id }) => id));
}

/** All that stands on the bill. */
export function portionsOn({ order, lines }: Pick<BillCopy, 'order' | 'lines'>): Portion[] {
  const late = lateLines({ order, lines });
  return lines.map((line) => ({ line, order, isLate: late.has(line.id) }));
}

/** What was on the bill when it was called off or joined to another carries the mark of that, if a tablet has done it. */
function orderedForEnded({ order, lines }: Pick<BillCopy, 'order' | 'lines'>): ReadonlySet<unknown> {
  const isMarked = (isMoved(order) && !isTwinBill(order)) || lines.some(wasSeen);
  const late = lines.filter((line) => isMarked && !isCalledOff(line) && !wasSeen(line));
  return new Set(late.map(({ id }) => id));
}

interface Priced {
  id: string;
  price: number;
}

/** Of a bill of dozens of dishes, looking further would hold up the tablet. */
const MOST_SUMS = 10_000;

/** Whether some of these lines come to just that amount, or may do so. */
function canCost(lines: readonly Priced[], amount: number): boolean {
  let sums = new Set([0]);
  for (const { price } of lines) {
    const more = [...sums].map((sum) => sum + price);
    sums = new Set([...sums, ...more.filter((sum) => sum <= amount)]);
    if (sums.size > MOST_SUMS) return true;
  }
  return sums.has(amount);
}
