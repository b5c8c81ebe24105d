import { useEffect, useRef, useState, type ComponentProps } from 'react';
import { leaveScreen } from '@/components/leave-screen';
import { useIsOpen } from '@/components/use-is-open';
import { useSave } from '@/components/use-save';
import type { useWithApproval } from '@/components/use-with-approval';
import { messageOf } from '@/lib/message-of';
import { billCheckSignature, type BillCheckResult, type BillNews } from '@/lib/order/server-bill';
import { picuSinkronSegera } from '@/lib/sync-request';
import { askBeforePayment } from '@/services/bills/ask-before-payment';
import { changedSinceOpened } from '@/services/bills/bill-news';
import { checkBillWithServer, logBillPaidRegardless } from '@/services/bills/central-check';
import { reloadBillFromCentral } from '@/services/bills/reload-bill';
import { hearNewsFirst, isServerSilent, noteSilence } from '@/services/central/hear-news';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { UNTOLD_MS, whileStoringCart } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { differsFromSavedBill } from '@/stores/unsaved-changes';
import type { CentralBillCheckDialog } from './CentralBillCheckDialog';

interface Shown {
  news: BillNews;
  /** Goes on with the payment that waits for the answer. */
  pay: (() => void) | null;
  isClosedHere?: boolean;
}

/** Asks the central server what has become of a saved bill, when it is opened here and before money is taken. */
export function useCentralCheck(
  isReady: boolean,
  onRefused: (message: string) => void,
  withApproval: ReturnType<typeof useWithApproval>['withApproval'],
): {
  /** The payment goes on with `pay` once nothing speaks against it, or the cashier has answered what does. */
  beforePayment: (pay: () => void) => void;
  /** Another guest of a divided bill is about to pay. */
  beforeNextPart: () => void;
  /** A payment waits for the answer. */
  isAsking: boolean;
  isAskingAside: boolean;
  isReloaded: boolean;
  forgetReloaded: () => void;
  /** What the cashier must hear, and the answers to it. */
  question: ComponentProps<typeof CentralBillCheckDialog> | null;
} {
  const savedBill = useCartStore((cart) => cart.savedBill);
  const isOpen = useIsOpen();
  /** Still on its way: it holds for a payment too. Whatever has arrived may be outdated by another tablet's payment. */
  const awaited = useRef<{ bill: object; answer: Promise<BillCheckResult> } | null>(null);
  /** By their signatures; what has none needs no answer. */
  const answered = useRef(new Set<string | null>([null]));
  /** Lines from elsewhere that aren't paid here. */
  const leftOut = useRef(new Set<string>());
  /** What is asked for the next guest of a divided bill ends with the question before the payment. */
  const endAside = useRef<() => void>(null);
  const [isAsking, setAsking] = useState(false);
  const [isAskingAside, setAskingAside] = useState(false);
  const [shown, setShown] = useState<Shown | null>(null);
  const [reloadedBill, setReloadedBill] = useState<object | null>(null);

  const ask = async (): Promise<BillCheckResult> => {
    const cart = useCartStore.getState();
    const { savedBill: bill } = cart;
    if (!bill) return { jenis: 'lewati', sebab: 'tidak_berlaku' };
    if (awaited.current?.bill === bill) return awaited.current.answer;
    const question = { bill, answer: checkInTime(bill.orderId, cart) };
    awaited.current = question;
    const answer = await question.answer;
    if (awaited.current === question) awaited.current = null;
    return answer;
  };

  /** As soon as the checkout opens, while the guest still has the money. The cashier goes on meanwhile. */
  const askAside = (orderId: string): (() => void) => {
    let isOver = false;
    const timer = setTimeout(() => setAskingAside(true), UNTOLD_MS);
    const end = () => {
      isOver = true;
      clearTimeout(timer);
      setAskingAside(false);
    };
    void askBeforePayment(orderId, ask).then(({ refusal, result, closed }) => {
      if (isOver) return;
      end();
      if (closed) setShown({ news: closed, pay: null, isClosedHere: true });
      else if (refusal) onRefused(refusal);
      else if (isNews(result, answered.current)) setShown((now) => now ?? { news: result, pay: null });
    });
    return end;
  };

  useEffect(() => {
    if (isReady && savedBill) return askAside(savedBill.orderId);
    // What the check calls reads only what lasts.
    // eslint-disable-next-line react/exhaustive-deps
  }, [isReady, savedBill]);

  /** The cashier has gone on to another bill. */
  const isLeft = () => !isOpen() || useCartStore.getState().savedBill !== savedBill;
  const beforePayment = async (pay: () => void) => {
    if (!isReady || isAsking) return;
    endAside.current?.();
    const { orderDiscount, loyaltyInfo } = useCartStore.getState();
    // What may be given once only may just have been given at another tablet.
    const isForOnce = Boolean(orderDiscount?.voucher_id || loyaltyInfo?.isBirthday);
    if (!savedBill && !isForOnce) return pay();
    setAsking(true);
    const [answer] = await Promise.all([
      savedBill && askBeforePayment(savedBill.orderId, ask),
      isForOnce && hearNewsFirst(),
    ]);
    setAsking(false);
    if (isLeft()) return;
    if (!answer) return pay();
    const { refusal, result, closed } = answer;
    if (closed) setShown({ news: closed, pay: null, isClosedHere: true });
    else if (refusal) onRefused(refusal);
    else if (isNews(result, answered.current)) setShown({ news: result, pay });
    else await payAsStored(pay);
  };

  /** What a sync has brought since the bill was opened is on the screen before any money is taken. */
  const payAsStored = async (pay: () => void) => {
    setAsking(true);
    const changed = await changedSinceOpened(useCartStore.getState(), leftOut.current).catch(messageOf);
    setAsking(false);
    if (isLeft()) return;
    if (typeof changed === 'string') return onRefused(changed);
    if (!changed) return pay();
    useCartStore.getState().takeNews(changed);
    setReloadedBill(changed.savedBill);
  };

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
      setReloadedBill(bill);
      setShown(null);
    }),
  );
  const hide = () => {
    forget();
    setShown(null);
  };
  const acceptNews = (reason: string | null) => {
    if (!shown) return;
    const userId = useAuthStore.getState().currentUser?.id;
    answered.current.add(billCheckSignature(shown.news));
    if (shown.news.jenis === 'berubah') for (const { id } of shown.news.baru) leftOut.current.add(id);
    if (userId) logBillPaidRegardless(shown.news, userId, reason);
    hide();
    if (shown.pay) void payAsStored(shown.pay);
  };
  const checkAgain = () => {
    hide();
    if (shown?.pay) void beforePayment(shown.pay);
  };

  return {
    beforePayment: (pay) => void beforePayment(pay),
    beforeNextPart: () => {
      if (savedBill) endAside.current = askAside(savedBill.orderId);
    },
    isAsking,
    isAskingAside,
    isReloaded: reloadedBill !== null && reloadedBill === savedBill,
    forgetReloaded: () => setReloadedBill(null),
    question: shown && {
      news: shown.news,
      isPaying: shown.pay !== null,
      isClosedHere: shown.isClosedHere,
      isReloading,
      error,
      onAccept: acceptNews,
      onReload: () => reload(),
      onCheckAgain: checkAgain,
      onBack: hide,
      onCloseBill: () => {
        hide();
        // Of a bill in parts, some money may be in hand already.
        leaveScreen(() => {
          useCartStore.getState().clearCart();
          picuSinkronSegera();
        });
      },
    },
  };
}

/** Where the server is silent, one guest waits for it, and not each of them. */
async function checkInTime(
  ...[orderId, cart]: Parameters<typeof checkBillWithServer>
): Promise<BillCheckResult> {
  if (isServerSilent()) return { jenis: 'lewati', sebab: 'lambat' };
  const result = await checkBillWithServer(orderId, cart);
  if (result.jenis === 'lewati' && result.sebab === 'lambat') noteSilence();
  return result;
}

/** Whether the cashier must hear it. */
function isNews(result: BillCheckResult, answered: ReadonlySet<string | null>): result is BillNews {
  return !answered.has(billCheckSignature(result));
}
