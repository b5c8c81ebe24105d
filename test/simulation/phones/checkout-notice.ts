import { isChargedTwice, type Charge } from '@/pages/kasir/checkout/charged-twice';
import { splitBlocks } from '@/pages/kasir/checkout/split-blocks';
import type { App } from '#test/simulation/program';

/** What the cashier reads at the checkout about money that guests have paid by phone. */
export interface Advice {
  text: string;
  /** Payments that it is about. */
  payments: readonly string[];
  /** Whoever is about to charge the whole bill without having read it is asked first. */
  asksBefore: (by: Charge) => boolean;
}

export async function readAdvice(
  app: App,
  { orderId, due, deposit }: { orderId: string; due: number; deposit: number },
): Promise<Advice | null> {
  const guestMoney = await app.readGuestMoney(orderId, app.useBayarTamuStore.getState().daftar);
  if (!guestMoney) return null;
  const money = { total: due + deposit, deposit_amount: deposit };
  const { mix } = splitBlocks({ money, toPay: due, isLocked: false, isPartnered: false, ways: 2 });
  const { text, wayOn } = app.guestMoneyAdvice(guestMoney, due, !mix);
  return {
    text,
    payments: guestMoney.payments.map(({ id }) => id),
    asksBefore: (by) => isChargedTwice(guestMoney, due, by, wayOn, []),
  };
}
