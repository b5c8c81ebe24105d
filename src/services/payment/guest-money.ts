import { queryOptions } from '@tanstack/react-query';
import { getFirst } from '@/db/database';
import { marks } from '@/db/statements';
import {
  disputedGuestMoneyText,
  guestMoneyOf,
  guestMoneyText,
  paysFor,
  type GuestMoneyWay,
  type PembayaranTamu,
} from '@/lib/order/guest-payment';
import { readGuestBillId } from '@/services/bills/guest-bill';
import { orderBillSummaries } from '@/services/order/bill/amounts-due';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { assessGuestPayment } from './assess-guest-payment';
import {
  findShared,
  isFor,
  isOpen,
  isRefused,
  ordersOf,
  readClaims,
  togetherWith,
  wasPaidBefore,
  type Claim,
} from './guest-claims';
import { takenByQris } from './qris-money';

/** What guests have paid from their phones, as the checkout of one of their orders has to count it. */
export interface GuestMoney {
  payments: PembayaranTamu[];
  /** What of it is there for this order. */
  amount: number;
  /** The payment's own card settles the order as soon as the checkout has left it. */
  hasCard: boolean;
  /** The number of an order that was paid elsewhere, too: only people there know how much of it they took. */
  disputed: string | null;
  /** QRIS money for dishes that have left the guests' orders, or beside others'. It is taken for theirs, but may not be. */
  counted: { number: string; amount: number } | null;
}

export const guestMoneyQuery = (orderId: string, payments: readonly PembayaranTamu[]) =>
  queryOptions({
    queryKey: ['uang-tamu', orderId, payments],
    queryFn: () => readGuestMoney(orderId, payments),
  });

/** Null where no payment speaks for the order. */
export async function readGuestMoney(
  orderId: string,
  listed: readonly PembayaranTamu[],
): Promise<GuestMoney | null> {
  const order = { id: orderId, tagihan_tamu_id: await readGuestBillId(orderId) };
  const claims = (await readClaims(listed)).filter(
    (claim) => isOpen(claim) && (paysFor(claim.payment, order) || isFor(claim, orderId)),
  );
  if (claims.length === 0) return null;
  const payments = claims.map(({ payment }) => payment);
  const others = ordersOf(claims).filter(({ id }) => id !== orderId);
  const disputed = others.find(isRefused)?.local_order_number ?? null;
  const unpaid = others.filter(({ status }) => belumLunas(status)).map(({ id }) => id);
  const due = await orderBillSummaries([orderId, ...unpaid], false);
  const owed = sum(unpaid.map((id) => due.get(id)?.totalSemua ?? 0)) + (await leftOnAccount(others));
  const taken = sum(await takenOf(claims, others));
  const shared = taken > 0 ? await findShared(others, payments) : [];
  const [only, ...more] = payments;
  const hasCard =
    more.length === 0 &&
    only!.jenis === 'otomatis' &&
    due.get(orderId)?.totalSemua === only!.nominal &&
    (await assessGuestPayment(only!, null)).jenis === 'siap';
  const there = Math.max(0, sum(payments.map(guestMoneyOf)) - owed - taken);
  // What is too much goes back once, with the last of their orders.
  const amount = unpaid.length > 0 ? Math.min(there, due.get(orderId)?.totalSemua ?? 0) : there;
  return { payments, amount, hasCard, disputed, counted: await findCounted(shared) };
}

async function findCounted(orders: readonly OrderRow[]): Promise<GuestMoney['counted']> {
  for (const order of orders) {
    const amount = sum(await takenByQris([order]));
    if (amount > 0) return { number: order.local_order_number, amount };
  }
  return null;
}

/** What the checkout says of it, how it goes on, and what is left of the bill, as far as that can be known. */
export function guestMoneyAdvice(
  { payments, amount, hasCard, disputed, counted }: GuestMoney,
  toPay: number,
  mayMix: boolean,
): { text: string; wayOn: GuestMoneyWay | null; left: number } {
  const [left, back] = [Math.max(0, toPay - amount), Math.max(0, amount - toPay)];
  if (disputed) return { text: disputedGuestMoneyText(payments, disputed), wayOn: null, left };
  // Unless it is the same money, all of it is there for this bill.
  const other = counted && counted.amount >= toPay ? 'qris' : null;
  const rest = amount === 0 ? other : mayMix ? 'campuran' : null;
  const whole = hasCard && payments[0]!.nominal === toPay ? 'kartu' : 'qris';
  const wayOn = toPay <= 0 ? null : left > 0 ? rest : whole;
  const isEven = left === 0 && back === 0;
  const known = left > 0 && counted ? null : left;
  const text = guestMoneyText(payments, { left: known, back, wayOn, counted: isEven ? null : counted });
  return { text, wayOn, left: known ?? 0 };
}

/** The payments that have just been received with the last of their orders: exactly their sum came by QRIS. */
export async function findReceivedPayments(
  orderId: string,
  listed: readonly PembayaranTamu[],
): Promise<PembayaranTamu[]> {
  const claims = togetherWith(orderId, await readClaims(listed));
  if (claims.some(isOpen)) return [];
  const payments = claims.map(({ payment }) => payment);
  return addUpTo(await takenOf(claims, ordersOf(claims)), sum(payments.map(guestMoneyOf))) ? payments : [];
}

export const guestSurplusQuery = (id: string, payments: readonly PembayaranTamu[]) =>
  queryOptions({
    queryKey: ['uang-tamu-lebih', id, payments],
    queryFn: () => readGuestSurplus(id, payments),
  });

/**
 * What goes back to the guests of a settled order, or with the card of this payment: no more than the cards of the others
 * won't ask for once it is closed.
 */
export async function readGuestSurplus(id: string, listed: readonly PembayaranTamu[]): Promise<number> {
  const claims = togetherWith(id, await readClaims(listed));
  const others = claims.filter(({ payment }) => payment.id !== id);
  const isCard = others.length < claims.length;
  return Math.max(0, (await surplusOf(claims)) - (isCard ? await surplusOf(others) : 0));
}

/** Where QRIS took part with less than the guests have paid, or where all that they had paid for was called off. */
async function surplusOf(claims: readonly Claim[]): Promise<number> {
  const [first] = claims;
  if (!first) return 0;
  const group = togetherWith(first.payment.id, claims);
  const others = await surplusOf(claims.filter((claim) => !group.includes(claim)));
  const orders = ordersOf(group);
  if (group.some(isOpen) || orders.some(isRefused)) return others;
  const taken = sum(await takenOf(group, orders));
  const unused = taken > 0 ? group : group.filter(({ isFree }) => isFree);
  const came = sum(unused.map(({ payment }) => guestMoneyOf(payment)));
  return others + Math.max(0, came - taken - (await leftOnAccount(orders)));
}

/** A guest may have been asked once more for what the server hadn't heard to be paid: that was other money. */
const takenOf = (claims: readonly Claim[], orders: readonly OrderRow[]) =>
  takenByQris(orders.filter((order) => !claims.every(({ payment }) => wasPaidBefore(order, payment))));

/** What the money is to be entered for, too. */
async function leftOnAccount(orders: readonly OrderRow[]): Promise<number> {
  const found = await getFirst<{ amount: number }>(
    `SELECT COALESCE(SUM(amount - paid_amount), 0) AS amount FROM receivables
     WHERE status = 'open' AND order_id IN (${marks(orders)})`,
    orders.map(({ id }) => id),
  );
  return found!.amount;
}

/** Whether some of the amounts make exactly the sum: whoever pays the rest may do so by QRIS, too. */
function addUpTo(amounts: readonly number[], wanted: number): boolean {
  const sums = amounts.reduce<readonly number[]>(
    (before, amount) => [
      ...new Set([...before, ...before.map((part) => part + amount).filter((part) => part <= wanted)]),
    ],
    [0],
  );
  return wanted > 0 && sums.includes(wanted);
}

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0);
