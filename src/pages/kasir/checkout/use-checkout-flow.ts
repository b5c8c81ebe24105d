import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { leaveScreen } from '@/components/leave-screen';
import { refusedEntry } from '@/components/ui/refused-entry';
import { showToast } from '@/components/ui/Toast';
import { useStepBack } from '@/components/use-step-back';
import { useWithApproval } from '@/components/use-with-approval';
import { amountDue, amountDueWithTip, depositApplied } from '@/lib/money/order-totals';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import { isSplitPartKind } from '@/lib/money/split-payment';
import { asTask } from '@/lib/server-wait';
import { pathOf } from '@/lib/shell/screens';
import { useOrderDiscount } from '@/pages/kasir/counter/use-order-discount';
import type { Agreed, PaidOrder, PaymentInput, ShownBill } from '@/services/payment/process-payment';
import type { GuestMoney } from '@/services/payment/guest-money';
import { leaveCart } from '@/stores/cart-leave';
import { UNTOLD_MS, useCartStoring, whileStoringCart } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { settleBillInCart } from '@/stores/guest-payments';
import { forgetMoney } from '@/stores/kept-sale';
import { unstoredMoney, useKeptStep } from '@/stores/payment-steps';
import { useReceiptPrintStore } from '@/stores/receipt-print.store';
import { differsFromSavedBill } from '@/stores/unsaved-changes';
import { balanceBlock } from './balance-block';
import type { Charge } from './charged-twice';
import type { PaidAmounts } from './PaidPanel';
import { splitBlocks } from './split-blocks';
import { useBonApproval } from './use-bon-approval';
import { leaveIfOver, useCentralCheck } from './use-central-check';
import { useCheckout } from './use-checkout';
import { useCheckoutMember } from './use-checkout-member';
import { usePayPerMenu } from './use-pay-per-menu';
import { usePaymentWay } from './use-payment-way';
import { useRequestedStep } from './use-requested-step';
import { untilStored } from './until-stored';
import { useTill } from './use-till';
import { useWhoseBill } from './use-whose-bill';
import { useWordOfMoney } from './use-word-of-money';
import { adviceOn, createWayToMoney } from './way-to-money';

/** What the cashier has opened. The system's own questions lie above it and leave it as it is. */
type CheckoutStep =
  | { is: 'pilihan'; anchor: HTMLElement }
  | { is: 'bagi' }
  /** In equal parts for so many people, or in parts as they come; perhaps with what guests have paid by phone. */
  | ({ is: 'campuran'; people: number | null; byPhone?: number } & WhileGuestPays)
  | { is: 'sebagian' }
  | { is: 'gabung' }
  | ({ is: 'saldo' } & WhileGuestPays)
  | ({ is: 'konfirmasi'; isFromPhone: boolean } & WhileGuestPays);

interface WhileGuestPays {
  /** What was said before; null once that has to be asked anew. */
  agreed: Agreed | null;
  /** What has come by phone, and is this money or a part of it. */
  guestPayments?: readonly string[];
}

export type CheckoutFlow = ReturnType<typeof useCheckoutFlow>;

/** The way from the opened checkout to the paid sale: what may be done now, and the step that is open. */
export function useCheckoutFlow() {
  const navigate = useNavigate();
  const stepBack = useStepBack();
  const way = usePaymentWay();
  const { methods, kind: method, namedId } = way;
  const approval = useWithApproval();
  const [error, setError] = useState('');
  const checkout = useCheckout(method);
  const { money, cash, debtor, bill } = checkout;
  const isStoring = useCartStoring((state) => state.isSlow);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const orderId = useCartStore((cart) => cart.currentOrderId);
  const savedBill = useCartStore((cart) => cart.savedBill);
  const isPartnered = useCartStore((cart) => cart.deliveryPartnerId !== null);
  /** Others have taken off or paid whatever was to be paid here. */
  const hasLostDishes = useCartStore((cart) => cart.savedBill !== null && cart.items.length === 0);
  const [step, setStep] = useKeptStep<CheckoutStep | null>('open step', null, whileGuestPays);
  const [isPaid, setPaid] = useState(false);
  /** Loaded anew, a bill has to pass again: it may hold more then. */
  const [passedBill, setPassedBill] = useState<object | null>(null);
  /** Its guest has paid, though that isn't stored yet, or may have before the app started anew: nothing is asked of it. */
  const [paidBill, setPaidBill] = useState<object | null>(() => (hasUnstoredMoney() ? savedBill : null));
  const hasPassed = passedBill === savedBill;
  const mayBePaid = !hasLostDishes && (hasPassed || paidBill === savedBill);

  const toPay = amountDueWithTip(money);
  const [toldOf, setToldOf] = useState(toPay);
  if (toldOf !== toPay) {
    setToldOf(toPay);
    // An open step has its own say about another sum.
    if (!step) setError('');
  }
  const [toMoney] = useState(createWayToMoney);
  const central = useCentralCheck(toMoney.watch, hasPassed, setError, approval.withApproval);
  // A tip is no debt.
  const bon = useBonApproval(debtor.name, amountDue(money), approval.askSuperior);
  const till = useTill({
    central,
    allowDebt: bon.ask,
    withApproval: approval.withApproval,
    onTold: setError,
  });
  /** Whatever else is stored, such as the bill that is loaded anew, tells nothing of the guests' money. */
  const isStoringMoney = useRef(false);
  useWordOfMoney(() => till.isCharging() || isStoringMoney.current);
  const onLeft = useEffectEvent(() => {
    if (savedBill && paidBill === savedBill) void leaveIfOver(savedBill);
  });
  useEffect(() => () => onLeft(), []);
  const discount = useOrderDiscount();
  const member = useCheckoutMember(checkout.memberBase);
  const perMenu = usePayPerMenu({
    onError: setError,
    onReady: () => setStep({ is: 'sebagian' }),
    // A friend may pay first: what a member may have once a year is for their own dishes.
    onDivided: member.release,
    onSplit: () => {
      // Another bill is on the screen now.
      way.reset();
      checkout.setTendered('');
    },
    onEnd: () => setStep(null),
  });

  const splitKinds = methods.map(({ kind }) => kind).filter(isSplitPartKind);
  const blocks = {
    ...splitBlocks({ money, toPay, isLocked, isPartnered, ways: splitKinds.length }),
    balance: method === 'saldo' ? balanceBlock(money, orderId !== null) : '',
  };
  // Below another question, the way back from that would answer it unseen.
  const whoseBill = useWhoseBill(mayBePaid && !isPaid);
  const isReady = mayBePaid && whoseBill.isSaid && checkout.isDepositKnown;
  const canPay =
    isReady &&
    method !== null &&
    !blocks.balance &&
    (method !== 'cash' || cash.enough) &&
    (method !== 'credit' || debtor.name.trim() !== '');
  const hasQris = splitKinds.includes('qris');
  const ways = { toPay, mayMix: hasQris && !blocks.mix, mayTakeQris: hasQris && !way.required };
  useRequestedStep(
    checkout.totals !== null && isReady,
    {
      split: () => (blocks.share ? setError(blocks.share) : setStep({ is: 'bagi' })),
      sebagian: perMenu.open,
    },
    setError,
  );

  /** What is typed wrongly would be paid as it stood before. */
  const hasRefusedEntry = (): boolean => {
    const refused = refusedEntry();
    setError(refused ?? '');
    return refused !== null;
  };
  /** Whatever is tapped once more would find the screen closed, and call the bill unpaid. */
  const isBusy = () => useCartStoring.getState().isStoring || till.isCharging();
  /** Tells whether it is paid. */
  const pay = async (input: PaymentInput & { agreed: Agreed | null }): Promise<boolean> => {
    if (!bill || isBusy() || hasRefusedEntry()) return false;
    central.endAside();
    const { saleId } = useCartStore.getState();
    const onPaid = ({ orderId: paidId, warning: text }: PaidOrder, paidWith: PaymentInput) => {
      // Whoever has left while the bill was checked may have opened another one, or the same once more.
      const { clearCart, saleId: nowOpen } = useCartStore.getState();
      if (nowOpen === saleId) clearCart();
      else leaveCart();
      forgetMoney(saleId);
      // Its receipt is no copy from the first moment on.
      useReceiptPrintStore.getState().notePaid(paidId);
      const warning = text ? `&peringatan=${encodeURIComponent(text)}` : '';
      // The change is on the screen before the order is read again.
      const amounts = shownAmounts(paidWith, { ...checkout, toPay });
      void navigate(`${pathOf('cashier')}?lunas=${encodeURIComponent(paidId)}${warning}`, {
        replace: true,
        state: { amounts, atOnce: true },
      });
    };
    const given = { received: Number(checkout.tendered) || 0, ...input };
    const store = (shown: ShownBill, paidWith: PaymentInput) => {
      const slow = setTimeout(() => setPaid(true), UNTOLD_MS);
      isStoringMoney.current = true;
      return whileStoringCart(
        () => untilStored(shown, paidWith),
        (order) => onPaid(order, paidWith),
      ).finally(() => {
        clearTimeout(slow);
        isStoringMoney.current = false;
      });
    };
    const payNow = () => asTask(() => toMoney.pay(bill, given, till, store), 'money');
    // Something is asked once more.
    const isDone = await (input.parts || !input.agreed ? till.whileCharging(payNow) : payNow());
    if (isDone) return true;
    setPaid(false);
    // What others have ordered since the guest has paid isn't paid here: nobody has to say whether it was made.
    if (input.proof ?? input.parts) setPaidBill(useCartStore.getState().savedBill);
    return false;
  };

  /** `received` is cash, `people` share the bill equally. */
  const charge = async (
    by: Charge,
    { people = null, received }: { received?: number; people?: number | null } = {},
  ) => {
    if (!bill || !isReady || member.isBusy || isBusy() || hasRefusedEntry()) return;
    if (member.isUnchecked) {
      member.lookUp();
      return showToast('Nomor member baru saja dicek. Periksa totalnya, lalu tekan sekali lagi.');
    }
    central.endAside();
    const charged = await till.whileCharging(() =>
      asTask(() => toMoney.charge({ ...ways, by, namedId, bill, counted: way.guestPayments }, till), 'money'),
    );
    if (!charged) return;
    const { money: come, isFromPhone, agreed } = charged;
    const { guestPayments } = agreed;
    if (come && charged.by !== 'campuran') way.countGuestPayments(come.payments.map(({ id }) => id));
    switch (charged.by) {
      case 'cash': {
        const isDone = await pay({ method: 'cash', namedId, agreed, ...(received && { received }) });
        if (!isDone && received) checkout.setTendered(String(received));
        return;
      }
      case 'kartu':
        return void settleBillInCart(come!.payments[0]!, approval.withApproval);
      case 'campuran':
      case 'bagi-rata': {
        // What has come by phone is no equal share.
        const shares = charged.by === 'bagi-rata' ? people : null;
        return setStep({ is: 'campuran', people: shares, byPhone: come?.amount, agreed, guestPayments });
      }
      case 'saldo':
        return setStep({ is: 'saldo', agreed });
      default:
        return setStep({ is: 'konfirmasi', isFromPhone, agreed, guestPayments });
    }
  };

  return {
    way,
    checkout,
    error,
    forgetError: () => setError(''),
    central,
    discount,
    member,
    toPay,
    orderId,
    hasLostDishes,
    isStoring,
    isPaid,
    whoseBill: whoseBill.question,
    isReady,
    canPay,
    splitKinds,
    blocks,
    step,
    open: setStep,
    close: () => {
      setStep(null);
      // What it has said of a guest's money is over with it.
      setError('');
      // Something has refused the payment.
      if (savedBill && paidBill === savedBill) void central.closeIfOver(savedBill.orderId);
    },
    pinPad: approval.pinPad,
    till,
    /** Something is asked that the open step has to wait for. */
    isAsking: till.reason.asked !== null || (approval.pinPad !== null && central.question === null),
    mayBePaid,
    passBill: () => setPassedBill(savedBill),
    // Of a bill in parts, some money may be in hand already.
    leave: () => leaveScreen(() => stepBack(pathOf('cashier'))),
    payLater: () => void navigate(`${pathOf('cashier')}?simpan=bayar-nanti`, { replace: true }),
    perMenu,
    adviceOn: (money: GuestMoney) => adviceOn(money, ways),
    openMixed: (people: number | null) => {
      // The menu refuses these bills, but an address can ask for the division of any.
      const block = people === null ? blocks.mix : blocks.share;
      setError(block);
      setStep(null);
      if (!block) void charge(people === null ? 'campuran' : 'bagi-rata', { people });
    },
    openMerge: () => {
      // The bill is loaded anew afterwards.
      const isUnsaved = differsFromSavedBill(useCartStore.getState());
      setError(isUnsaved ? 'Simpan pesanannya dulu lewat Bayar Nanti, lalu gabungkan.' : '');
      if (!isUnsaved) setStep({ is: 'gabung' });
    },
    payNow: () => method && void charge(method),
    payExactly: () => void charge('cash', { received: toPay }),
    /** With what the open step has brought: the parts, the member's PIN or the photo. */
    pay: async (input: PaymentInput) => {
      if (!step || !('agreed' in step)) return;
      // An owner has allowed this debt, and no other.
      const agreed = input.method === 'credit' && bon.isMissing ? null : step.agreed;
      if (await pay({ ...input, guestPayments: step.guestPayments, agreed })) return;
      // What the guest has given is still good, and the next press may ask again.
      if (input.method === 'credit') setStep(null);
      else setStep((now) => (now === step ? { ...step, agreed: null } : now));
    },
  };
}

function hasUnstoredMoney(): boolean {
  const { taken, maybePaid } = unstoredMoney(useCartStore.getState().saleId);
  return taken + maybePaid > 0;
}

/** Of a payment that goes on after a start of the app, everything is asked once more. */
function whileGuestPays(step: CheckoutStep | null): CheckoutStep | null {
  return step?.is === 'konfirmasi' || step?.is === 'campuran' ? { ...step, agreed: null } : null;
}

function shownAmounts(
  { method: metodeBayar, received, parts }: PaymentInput,
  { money, tendered, toPay }: Pick<ReturnType<typeof useCheckout>, 'money' | 'tendered'> & { toPay: number },
): PaidAmounts {
  const given = received ?? Number(tendered);
  const diterima = metodeBayar === 'cash' && given > 0 ? given : null;
  const last = metodeBayar === SPLIT_METHOD ? parts?.at(-1) : undefined;
  return {
    metodeBayar,
    tip: money.tip_amount,
    totalDibayar: money.total + money.tip_amount,
    dp: depositApplied(money),
    diterima,
    kembalianTerakhir: last?.metode === 'cash' ? last.kembalian : diterima && diterima - toPay,
  };
}
