import type { PaymentKind } from '@/lib/money/payment-methods';
import type { GuestMoneyWay } from '@/lib/order/guest-payment';
import type { GuestMoney } from '@/services/payment/guest-money';

/** How the bill is about to be charged: in one of the ways to pay, in parts as they come, or in equal ones. */
export type Charge = PaymentKind | 'campuran' | 'bagi-rata';

/** Whether guests would pay once more what has come from their phones. */
export function isChargedTwice(
  { payments, amount, disputed, counted: elsewhere }: GuestMoney,
  toPay: number,
  by: Charge,
  /** What the checkout advises. */
  wayOn: GuestMoneyWay | null,
  /** The payments that the cashier has said to be this very money. */
  counted: readonly string[],
): boolean {
  // Where only people know how much of it is there, they are asked as well.
  const mayBeThere = amount > 0 || Boolean(disputed) || Boolean(elsewhere);
  if (toPay <= 0 || !mayBeThere) return false;
  // Parts can reckon with what has come, but not once that is everything.
  if (wayOn === null || wayOn === 'campuran') return by !== 'campuran';
  if (wayOn !== 'qris' || by !== 'qris') return true;
  // It may be the same money that was taken for another order: then QRIS is new money.
  return amount < toPay ? !payments.every(({ id }) => counted.includes(id)) : !areCounted(payments, counted);
}

/** Who takes QRIS means what guests declare. Through a provider, the money may have come a second time. */
export function areCounted(payments: GuestMoney['payments'], counted: readonly string[]): boolean {
  return payments.every(({ id, jenis }) => jenis === 'statis' || counted.includes(id));
}
