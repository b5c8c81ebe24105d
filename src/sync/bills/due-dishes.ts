import { query } from '@/db/background';
import { familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { toMilli } from '@/lib/money/quantity';
import { orderedPortions } from '@/lib/order/portion-id';
import { textOf } from '@/lib/parse-object';
import type { CorrectedNotices, KeptNotice } from '@/services/kitchen/kept-notices';
import { isCalledOff } from './bill-copy';
import { billNotices } from './bill-notices';
import { wasEndedHere } from './bill-status';
import { endingOf, readReceivers } from './endings';
import { countPortions, stateOf, type Portion } from './portions';
import { readPortions } from './read-portions';
import { readToldBills } from './told-bills';

/** It says of what it is, so that it can be put right. */
interface DueNotice extends KeptNotice {
  bill: unknown;
  /** All that came late of its dishes: some of it may stand there twice, or on another paid bill. */
  late: readonly LateDish[];
}

/** It came to a bill that was paid here, or else called off. */
type LateDish = Portion & { isUnpaid?: true };

/** For whoever took the money: dishes that came too late for it, as far as nobody else has paid for them. */
export async function dueNotices(dishes: readonly LateDish[]): Promise<DueNotice[]> {
  const bills = [...groupBy(dishes, ({ order }) => order.id)];
  const notices = await Promise.all(
    bills.map(([bill, ofBill]) => {
      const families = new Set(ofBill.map(familyIn));
      return dueNotice(
        bill,
        dishes.filter((dish) => families.has(familyIn(dish))),
      );
    }),
  );
  return notices.flat();
}

/** Others may have taken money for a dish, or called it off, before they heard that it had moved to a paid bill. */
export function stillDueNotices(told: readonly KeptNotice[]): Promise<CorrectedNotices> {
  const due = told.filter((notice): notice is DueNotice => 'late' in notice);
  return Promise.all(due.map(async (notice) => [notice, await dueNotice(notice.bill, notice.late)] as const));
}

/** None, if nothing is left to pay. */
async function dueNotice(bill: unknown, late: readonly LateDish[]): Promise<DueNotice[]> {
  // Where two tablets had ended it, the one whose word holds goes on telling.
  const isOurs = (await endedHere([bill])).has(bill);
  const due = (await stillDue(late)).filter(
    ({ order, isUnpaid }) => order.id === bill && (!isUnpaid || isOurs),
  );
  const ending = due.some(({ isUnpaid }) => isUnpaid) ? await readEnding(textOf(bill)) : undefined;
  const troubles = due.map((dish) => ({
    kind: 'late' as const,
    ...dish,
    quantity: Number(dish.line.quantity),
    ending,
  }));
  return billNotices(troubles).map((notice) => ({ ...notice, bill, late }));
}

const familyIn = ({ line }: Portion) => familyOf(textOf(line.id));

/**
 * Of each dish as many portions as nobody has paid or called off. While one stands on the paid bill, people are told of
 * it, and the same portion on an open bill ends there. Once it was joined to an open bill, it is to be paid with that.
 */
async function stillDue(dishes: readonly LateDish[]): Promise<LateDish[]> {
  const families = groupBy(dishes, familyIn);
  const known = groupBy(await readPortions([...families.keys()], query), familyIn);
  return [...families].flatMap(([family, told]) => {
    const rows = known.get(family) ?? [];
    const off = new Set(rows.filter(({ line }) => isCalledOff(line)).map(({ line }) => line.id));
    // Another tablet may have taken the money for a bill that was called off here.
    const isOver = ({ line, isUnpaid }: LateDish) =>
      isUnpaid && rows.some((row) => row.line.id === line.id && row.order.status !== 'cancelled');
    const late = told.filter((dish) => !off.has(dish.line.id) && !isOver(dish));
    const ids = new Set(late.map(({ line }) => line.id));
    const others = rows.filter(({ line }) => !ids.has(line.id));
    const isHere = rows.some(({ line }) => ids.has(line.id) && !isCalledOff(line));
    const ordered = orderedPortions([...others, ...late].map(({ line }) => line));
    if (ordered === null) return late;
    let left = ordered - countPortions(others.filter((portion) => !isHere || stateOf(portion) !== 'open'));
    return late.flatMap((dish) => {
      const quantity = toMilli(Number(dish.line.quantity));
      const due = Math.max(0, Math.min(quantity, left));
      left -= due;
      if (due === quantity) return dish;
      return due > 0 ? { ...dish, line: { ...dish.line, quantity: due / 1000 } } : [];
    });
  });
}

/** Of these bills, which are over, those that this tablet has called off or joined to others. */
export async function endedHere(ids: readonly unknown[]): Promise<Set<unknown>> {
  const told = await readToldBills(ids.map(textOf), query);
  return new Set(ids.filter((id) => wasEndedHere({ status: 'cancelled' }, told.get(textOf(id)))));
}

async function readEnding(orderId: string): Promise<string | undefined> {
  const orders = await query('SELECT status, void_reason FROM orders WHERE id = ?', [orderId]);
  return orders[0] && endingOf(orders[0], await readReceivers(query, orders));
}
