import { query, runBatch, type Query } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import type { PembayaranTamu } from '@/lib/order/guest-payment';
import { nowIso } from '@/lib/time';

/** What of these payments has gone back to their guests. */
interface Returned {
  payments: readonly string[];
  orders: readonly string[];
  amount: number;
  at: string;
}

const KEY = 'uang_tamu_kembali';
/** By then, every tablet has heard of what the others took the money for. */
const KEPT_MS = 3 * 24 * 60 * 60_000;

const readReturned = async (read: Query) => JSON.parse((await readSetting(KEY, read)) ?? '[]') as Returned[];

/** A tablet that hasn't heard of it may still take all of that money for a bill. */
export async function noteReturned(payments: readonly PembayaranTamu[], amount: number): Promise<void> {
  const ids = payments.map(({ id }) => id);
  const oldest = new Date(Date.now() - KEPT_MS).toISOString();
  const others = (await readReturned(query)).flatMap((known) => {
    const left = known.payments.filter((id) => !ids.includes(id));
    if (known.at <= oldest || left.length === 0) return [];
    // It was noted for all of them at the checkout, and is now card by card.
    const isPart = left.length < known.payments.length;
    return isPart ? { ...known, payments: left, amount: Math.max(0, known.amount - amount) } : known;
  });
  const orders = [...new Set(payments.flatMap(({ nota }) => nota))];
  const all = [...others, { payments: ids, orders, amount, at: nowIso() }];
  await runBatch([settingUpsertStatement(KEY, JSON.stringify(all))]);
}

export async function returnedOf({ id }: PembayaranTamu): Promise<number> {
  return (await readReturned(query)).find(({ payments }) => payments.includes(id))?.amount ?? 0;
}

/** By the orders that the guests had paid for, some of them more than once. */
export async function readReturnedFor(read: Query): Promise<ReadonlyMap<unknown, number>> {
  const sums = new Map<string, number>();
  for (const { orders, amount } of await readReturned(read)) {
    for (const id of orders) sums.set(id, (sums.get(id) ?? 0) + amount);
  }
  return sums;
}
