import { useEffect, useRef, useState, type ComponentProps } from 'react';
import { leaveScreen } from '@/components/leave-screen';
import { usePendingQuestion } from '@/components/use-pending-question';
import { useSave } from '@/components/use-save';
import type { WithApproval } from '@/lib/people/approval';
import { picuSinkronSegera } from '@/lib/sync-request';
import { closedBillNews } from '@/services/bills/central-check';
import { reloadBillFromCentral } from '@/services/bills/reload-bill';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { UNTOLD_MS, whileStoringCart } from '@/stores/cart-storing';
import { leaveCart } from '@/stores/cart-leave';
import { useCartStore } from '@/stores/cart.store';
import { differsFromSavedBill } from '@/stores/unsaved-changes';
import type { BillWatch } from './bill-watch';
import type { CentralBillCheckDialog } from './CentralBillCheckDialog';
import type { Till } from './way-to-money';

type Doubt = Parameters<Till['answerDoubt']>[0];

/**
 * What others have done to a saved bill: asked as soon as it is open here, while the guest still has the money, and told
 * whenever it stands in the way of a payment.
 */
export function useCentralCheck(
  watch: BillWatch,
  isReady: boolean,
  onRefused: (message: string) => void,
  withApproval: WithApproval,
): Pick<Till, 'answerDoubt' | 'showChanges'> & {
  /** Another guest of a divided bill is about to pay. */
  beforeNextPart: () => void;
  /** Guests have their money back: a bill that is over is closed, or the next guest's dishes would be added to it. */
  closeIfOver: (orderId: string) => Promise<void>;
  /** What was asked aside ends with the question before a payment. */
  endAside: () => void;
  isAskingAside: boolean;
  isReloaded: boolean;
  forgetReloaded: () => void;
  /** What the cashier must hear, and the answers to it. */
  question: ComponentProps<typeof CentralBillCheckDialog> | null;
} {
  const savedBill = useCartStore((cart) => cart.savedBill);
  const aside = useRef<() => void>(null);
  const [isAskingAside, setAskingAside] = useState(false);
  const question = usePendingQuestion<Doubt & { isPaying: boolean }, { reason: string | null } | 'again'>();
  const shown = question.asked;
  const [reloadedBill, setReloadedBill] = useState<object | null>(null);

  /** The cashier goes on meanwhile. */
  const askAside = (orderId: string): (() => void) => {
    let isOver = false;
    const timer = setTimeout(() => setAskingAside(true), UNTOLD_MS);
    const end = () => {
      isOver = true;
      clearTimeout(timer);
      setAskingAside(false);
    };
    const tell = async () => {
      // Whoever gives up a payment gives up this, too.
      const doubt = await watch.hear(orderId).catch(() => null);
      if (isOver) return;
      end();
      if (doubt?.is === 'refusal') return onRefused(doubt.why);
      if (!doubt || (question.isOpen() && !doubt.isOver)) return;
      const answer = await question.ask({ ...doubt, isPaying: false });
      if (answer && answer !== 'again') watch.accept(doubt.news, answer.reason);
    };
    void tell();
    return end;
  };

  useEffect(() => {
    if (!isReady || !savedBill) return;
    aside.current = askAside(savedBill.orderId);
    return aside.current;
    // What the check calls reads only what lasts.
    // eslint-disable-next-line react/exhaustive-deps
  }, [isReady, savedBill]);

  const {
    save: reload,
    busy: isReloading,
    error,
    forget,
  } = useSave(() =>
    whileStoringCart(async () => {
      const { outlet } = useAppStore.getState();
      const user = useAuthStore.getState().currentUser;
      if (!outlet || !user) return;
      const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
      const { approveDiscounts, hydrateFromOrder } = useCartStore.getState();
      const bill = await withApproval((approvedBy) => {
        if (approvedBy) approveDiscounts(approvedBy);
        const cart = useCartStore.getState();
        const saving = { cart, outlet, user, shiftId };
        return reloadBillFromCentral(saving, differsFromSavedBill(cart), hydrateFromOrder);
      });
      hydrateFromOrder(bill);
      // What was said of the guest's money was reckoned from the bill before.
      onRefused('');
      setReloadedBill(bill);
      question.answer(null);
    }),
  );
  const answer: typeof question.answer = (given) => {
    forget();
    question.answer(given);
  };

  return {
    answerDoubt: (doubt) => question.ask({ ...doubt, isPaying: !doubt.isOver }),
    showChanges: () => setReloadedBill(useCartStore.getState().savedBill),
    beforeNextPart: () => {
      if (savedBill) aside.current = askAside(savedBill.orderId);
    },
    closeIfOver: async (orderId) => {
      const news = await closedBillNews(orderId).catch(() => null);
      if (news) await question.ask({ is: 'news', news, isOver: true, isPaying: false });
    },
    endAside: () => aside.current?.(),
    isAskingAside,
    isReloaded: reloadedBill !== null && reloadedBill === savedBill,
    forgetReloaded: () => setReloadedBill(null),
    question: shown && {
      news: shown.news,
      isPaying: shown.isPaying,
      isClosedHere: shown.isOver,
      isReloading,
      error,
      onAccept: (reason) => answer({ reason }),
      onReload: () => reload(),
      onCheckAgain: () => answer('again'),
      onBack: () => answer(null),
      onCloseBill: () => {
        answer(null);
        // Of a bill in parts, some money may be in hand already.
        leaveScreen(() => {
          useCartStore.getState().clearCart();
          picuSinkronSegera();
        });
      },
    },
  };
}

/** A bill that is over doesn't go back to the counter with whoever has read at the checkout why its payment failed. */
export async function leaveIfOver(bill: ResumedOrder): Promise<void> {
  const news = await closedBillNews(bill.orderId).catch(() => null);
  if (news && useCartStore.getState().savedBill === bill) leaveCart();
}
