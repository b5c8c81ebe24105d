import { useRef, useState } from 'react';
import { useIsOpen } from '@/components/use-is-open';
import { usePendingQuestion } from '@/components/use-pending-question';
import { shortOrderNumber } from '@/lib/order/order-number';
import { forgetNotStored, tellNotStored } from '@/pages/kasir/tell-not-stored';
import type { ItemCancellation } from '@/services/order/bill/item-cancellation';
import type { CancelledLine } from '@/services/order/ground/refusals';
import { UNTOLD_MS } from '@/stores/cart-storing';
import { useCartStore, type Cart } from '@/stores/cart.store';
import { tellOfMoney } from '@/stores/kept-sale';
import type { useCentralCheck } from './use-central-check';
import type { GuestMoneyQuestion, Till } from './way-to-money';

/** The cashier at this screen, who is asked on the way to the money. */
export function useTill({
  central,
  onTold,
  ...answers
}: Pick<Till, 'allowDebt' | 'withApproval'> & {
  central: ReturnType<typeof useCentralCheck>;
  onTold: (message: string) => void;
}) {
  const isThere = useIsOpen();
  const guestMoney = usePendingQuestion<GuestMoneyQuestion, 'wayOn' | 'charge'>();
  /** Why saved dishes were taken off. */
  const reason = usePendingQuestion<readonly CancelledLine[], ItemCancellation>();
  const isCharging = useRef(false);
  /** Whoever leaves empties the cart. */
  const charged = useRef(useCartStore.getState());
  const [isChecking, setChecking] = useState(false);
  const tell = (message: string) => {
    const { current: sale } = charged;
    if (isThere()) onTold(message);
    else if (!tellOfMoney(sale.saleId, message)) tellNotStored(`${unpaidBill(sale)} ${message}`, sale);
  };
  return {
    ...answers,
    isThere,
    tell,
    showChanges: central.showChanges,
    answerDoubt: async (doubt: Parameters<Till['answerDoubt']>[0]) =>
      isThere() ? central.answerDoubt(doubt) : null,
    answerGuestMoney: guestMoney.ask,
    sayWhyTakenOff: reason.ask,
    guestMoney,
    reason,
    /** It is found out whether anything speaks against the payment. */
    isChecking,
    isCharging: () => isCharging.current,
    /** A saved bill waits for its news: nothing of it may change meanwhile. */
    whileCharging: async <Result>(task: () => Promise<Result>): Promise<Result> => {
      isCharging.current = true;
      charged.current = useCartStore.getState();
      forgetNotStored(charged.current);
      const slow = setTimeout(() => setChecking(true), UNTOLD_MS);
      if (charged.current.savedBill) setChecking(true);
      try {
        return await task();
      } finally {
        clearTimeout(slow);
        isCharging.current = false;
        setChecking(false);
      }
    },
  } satisfies Till & Record<string, unknown>;
}

/** Another bill may be on the screen by then. A new sale is still in the cart. */
function unpaidBill({ savedBill, customerName }: Cart): string {
  return savedBill
    ? `Belum dibayar: bill ${customerName || `#${shortOrderNumber(savedBill.number)}`}.`
    : 'Belum dibayar.';
}
