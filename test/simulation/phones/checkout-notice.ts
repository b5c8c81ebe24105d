import { guestMoneyText, type GuestMoneyWay } from '@/lib/order/guest-payment';
import type { App } from '#test/simulation/program';

/** What the cashier reads at the checkout about money that guests have paid by phone. */
export interface Advice {
  text: string;
  /** Payments that it is about. */
  payments: readonly string[];
}

/** As the notice there puts it. A bill with a deposit can't be paid in several ways. */
export async function readAdvice(
  app: App,
  { orderId, due, deposit }: { orderId: string; due: number; deposit: number },
): Promise<Advice | null> {
  const money = await app.readGuestMoney(orderId, app.useBayarTamuStore.getState().daftar);
  if (!money) return null;
  const { payments, amount, hasCard } = money;
  const [left, back] = [Math.max(0, due - amount), Math.max(0, amount - due)];
  const rest: GuestMoneyWay | null = amount > 0 && deposit === 0 ? 'campuran' : null;
  const whole: GuestMoneyWay = hasCard && payments[0]!.nominal === due ? 'kartu' : 'qris';
  const wayOn = due === 0 ? null : left > 0 ? rest : whole;
  return {
    text: guestMoneyText(payments, { left, back, wayOn }),
    payments: payments.map(({ id }) => id),
  };
}
