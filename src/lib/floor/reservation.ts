import { formatRupiah } from '@/lib/money/money';
import { DEBT_PAYMENT_METHOD_LABELS, type DebtPaymentMethod } from '@/lib/money/debt-payment';

/** `seated`: the guests sit at their table, or the pre-order has become a bill. */
export type ReservationStatus = 'confirmed' | 'seated' | 'no_show' | 'cancelled' | 'completed';
/** A table for guests, or dishes ordered for another day. */
export type ReservationKind = 'meja' | 'pesanan';
/** What became of the deposit of a reservation that was called off. */
export type DepositFate = 'dikembalikan' | 'hangus';

/** How a deposit is paid, in the order in which it is offered. */
export const DP_PAYMENT_METHODS = (['cash', 'qris', 'transfer', 'edc'] as const).map((value) => ({
  value,
  label: DEBT_PAYMENT_METHOD_LABELS[value],
}));

export function isDpMethod(method: unknown): method is DebtPaymentMethod {
  return DP_PAYMENT_METHODS.some(({ value }) => value === method);
}

export function isOverReservation(status: ReservationStatus): boolean {
  return status === 'cancelled' || status === 'no_show' || status === 'completed';
}

/** Owners and managers; cashiers where the outlet lets them. */
export function canManageReservations(role: string, mayCashiers: boolean): boolean {
  return role === 'owner' || role === 'manager' || (role === 'cashier' && mayCashiers);
}

export function whoseBillQuestion(guests: { customer_name: string; deposit_amount: number }): string {
  const { customer_name: name, deposit_amount: dp } = guests;
  return `Apakah nota ini milik ${name}${dp ? ` (DP\u00A0${formatRupiah(dp)})` : ''}?`;
}
