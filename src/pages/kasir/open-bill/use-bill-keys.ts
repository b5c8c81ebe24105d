import { useState } from 'react';
import type { OpenBillCard } from '@/lib/order/open-bill';

type Bill = Pick<OpenBillCard, 'arenaSesiId' | 'orderIds'>;

const NONE: readonly Bill[] = [];
const keys = new WeakMap<Bill, string>();
const keyOf = (bill: Bill) => keys.get(bill)!;

/**
 * Gives each bill a key that it keeps for as long as it keeps one of its orders: the server gives a new bill a code a
 * moment later, and the first of several orders may be paid or called off by itself.
 */
export function useBillKeys(bills: readonly Bill[] = NONE): typeof keyOf {
  const [named, setNamed] = useState(NONE);
  if (named !== bills) {
    for (const [bill, key] of billKeys(bills, named, keyOf)) keys.set(bill, key);
    setNamed(bills);
  }
  return keyOf;
}

export function billKeys(
  bills: readonly Bill[],
  before: readonly Bill[],
  keyBefore: (bill: Bill) => string,
): Map<Bill, string> {
  const known = new Map(before.flatMap((bill) => bill.orderIds.map((id) => [id, keyBefore(bill)])));
  const present = new Set(bills.flatMap(({ orderIds }) => orderIds));
  const taken = new Set<string>();
  return new Map(
    bills.map((bill) => {
      const { arenaSesiId, orderIds } = bill;
      const isFree = (key: string) => !taken.has(key) && (orderIds.includes(key) || !present.has(key));
      // A game takes in what its players have ordered.
      const key = arenaSesiId ?? orderIds.flatMap((id) => known.get(id) ?? []).find(isFree) ?? orderIds[0]!;
      taken.add(key);
      return [bill, key];
    }),
  );
}
