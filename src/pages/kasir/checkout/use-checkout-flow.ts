import { useState } from 'react';
import { useNavigate } from 'react-router';
import { refusedEntry } from '@/components/ui/refused-entry';
import { useStepBack } from '@/components/use-step-back';
import { useWithApproval } from '@/components/use-with-approval';
import { depositApplied } from '@/lib/money/order-totals';
import { amountDue, amountDueWithTip } from '@/lib/money/order-totals';
import type { SplitPartKind } from '@/lib/money/split-payment';
import { pathOf } from '@/lib/shell/screens';
import { useOrderDiscount } from '@/pages/kasir/counter/use-order-discount';
import type { Agreed, PaidOrder, PaymentInput } from '@/services/payment/process-payment';
import { UNTOLD_MS, useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { terimaBayarTamu } from '@/stores/guest-payments';
import { differsFromSavedBill, hasUnsavedChanges } from '@/stores/unsaved-changes';
import { balanceBlock } from './balance-block';
import type { PaidAmounts } from './PaidPanel';
import { splitBlocks } from './split-blocks';
import { useBonApproval } from './use-bon-approval';
import { useCentralCheck } from './use-central-check';
import { useCheckout } from './use-checkout';
import { useGuestMoney } from './use-guest-money';
import { usePayPerMenu } from './use-pay-per-menu';
import { usePaymentWay } from './use-payment-way';
import { useRequestedStep } from './use-requested-step';

/** What the cashier has opened. The system's own questions lie above it and leave it as it is. */
export type CheckoutStep =
  | { is: 'pilihan'; anchor: HTMLElement }
  | { is: 'bagi' }
  /** In equal parts for so many people, or in parts as they come; perhaps with what guests have paid by phone. */
  | { is: 'campuran'; people: number | null; fromGuests?: GuestPart; agreed: Agreed }
  | { is: 'sebagian' }
  | { is: 'gabung' }
  | { is: 'saldo' }
  | { is: 'konfirmasi'; isFromPhone?: boolean; agreed?: Agreed };

/** What guests have paid by phone is the first part, and they owe the rest. */
interface GuestPart {
  amount: number;
  payments: readonly string[];
}

export type CheckoutFlow = ReturnType<typeof useCheckoutFlow>;

/** The way from the opened checkout to the paid sale: what may be done now, and the step that is open. */
export function useCheckoutFlow() {
  const navigate = useNavigate();
  const stepBack = useStepBack();
  const way = usePaymentWay();
  const { methods, kind: method, namedId } = way;
  const { withApproval, askSuperior, pinPad } = useWithApproval();
  const checkout = useCheckout(method, withApproval);
  const { money, cash, debtor, question, setError } = checkout;
  const isStoring = useCartStoring((state) => state.isSlow);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const orderId = useCartStore((cart) => cart.currentOrderId);
  const savedBill = useCartStore((cart) => cart.savedBill);
  const isPartnered = useCartStore((cart) => cart.deliveryPartnerId !== null);
  const [step, setStep] = useState<CheckoutStep | null>(null);
  const [isPaid, setPaid] = useState(false);
  /** Loaded anew, a bill has to pass again: it may hold more then. */
  const [passedBill, setPassedBill] = useState<object | null>(null);
  const mayBePaid = passedBill === savedBill;

  const toPay = amountDueWithTip(money);
  const central = useCentralCheck(mayBePaid, setError, withApproval);
  // A tip is no debt.
  const bon = useBonApproval(debtor.name, amountDue(money), askSuperior);
  const discount = useOrderDiscount();
  const perMenu = usePayPerMenu({
    onError: setError,
    onReady: () => setStep({ is: 'sebagian' }),
    onSplit: () => {
      // Another bill is on the screen now.
      way.reset();
      checkout.setTendered('');
    },
    onEnd: () => setStep(null),
  });

  /** Tells whether it is paid. */
  const pay = async (input: PaymentInput): Promise<boolean> => {
    if (useCartStoring.getState().isStoring) return false;
    const slow = setTimeout(() => setPaid(true), UNTOLD_MS);
    const onPaid = ({ orderId: paidId, warning: text }: PaidOrder) => {
      const warning = text ? `&peringatan=${encodeURIComponent(text)}` : '';
      // The change is on the screen before the order is read again.
      const amounts = input.method === 'split' ? undefined : shownAmounts(input, { ...checkout, toPay });
      void navigate(`${pathOf('cashier')}?lunas=${encodeURIComponent(paidId)}${warning}`, {
        replace: true,
        state: { amounts, atOnce: true },
      });
    };
    const result = await checkout.pay(input, onPaid, (cancellation) => void pay({ ...input, cancellation }));
    clearTimeout(slow);
    if (result === 'lunas') return true;
    setPaid(false);
    // The photo of the proof, the parts that guests have paid and the member that was found are still good.
    if (result === null && input.method !== 'split' && input.method !== 'saldo') setStep(null);
    return false;
  };
  const openPayment = (isFromPhone: boolean) => {
    // The sheet that follows lies over the fields.
    const refused = refusedEntry();
    setError(refused ?? '');
    if (refused) return;
    if (method === 'cash') void pay({ method, namedId });
    else if (method === 'saldo') setStep({ is: 'saldo' });
    else if (method === 'credit' && bon.isMissing) void bon.ask(() => setStep({ is: 'konfirmasi' }));
    else if (method === 'credit') setStep({ is: 'konfirmasi' });
    else if (method) openConfirmation({ method, namedId }, isFromPhone);
  };
  const openConfirmation = (input: PaymentInput, isFromPhone: boolean) =>
    void checkout.ask(input, (agreed) => setStep({ is: 'konfirmasi', isFromPhone, agreed }));

  const splitKinds = methods
    .map(({ kind }) => kind)
    .filter((kind): kind is SplitPartKind => kind !== 'credit' && kind !== 'saldo');
  const blocks = {
    ...splitBlocks({ money, toPay, isLocked, isPartnered, ways: splitKinds.length }),
    balance: method === 'saldo' ? balanceBlock(money, orderId !== null) : '',
  };
  const isReady = mayBePaid && checkout.isDepositKnown;
  const canPay =
    isReady &&
    method !== null &&
    !blocks.balance &&
    (method !== 'cash' || cash.enough) &&
    (method !== 'credit' || debtor.name.trim() !== '');
  const hasQris = splitKinds.includes('qris');
  useRequestedStep(
    checkout.totals !== null && isReady,
    {
      split: () => (blocks.share ? setError(blocks.share) : setStep({ is: 'bagi' })),
      sebagian: perMenu.open,
    },
    setError,
  );
  const openParts = (people: number | null, fromGuests?: GuestPart) =>
    // The first guest's part is taken long before the last one's.
    central.beforePayment(
      () =>
        void checkout.ask({ method: 'split' }, (agreed) =>
          setStep({ is: 'campuran', people, fromGuests, agreed }),
        ),
    );
  const guestMoney = useGuestMoney({
    toPay,
    mayMix: hasQris && !blocks.mix,
    mayTakeQris: hasQris && !way.required,
    counted: way.guestPayments,
    onUnread: setError,
    goOn: (wayOn, { payments, amount }) => {
      const ids = payments.map(({ id }) => id);
      if (wayOn === 'campuran') return openParts(null, { amount, payments: ids });
      const cart = useCartStore.getState();
      if (wayOn === 'kartu' && !hasUnsavedChanges(cart)) {
        // Nothing settles a bill that somebody has open.
        cart.clearCart();
        return void terimaBayarTamu(payments[0]!, true);
      }
      way.countGuestPayments(ids);
      central.beforePayment(() => openConfirmation({ method: 'qris' }, true));
    },
  });

  return {
    way,
    checkout,
    central,
    discount,
    toPay,
    orderId,
    isStoring,
    isPaid,
    isReady,
    canPay,
    splitKinds,
    blocks,
    step,
    open: setStep,
    close: () => setStep(null),
    pinPad,
    /** Whether anything speaks against the payment. */
    isChecking: central.isAsking || checkout.isAsking,
    /** Something is asked that the open step has to wait for. */
    isAsking: question !== null || (pinPad !== null && central.question === null),
    mayBePaid,
    passBill: () => setPassedBill(savedBill),
    leave: () => stepBack(pathOf('cashier')),
    payLater: () => void navigate(`${pathOf('cashier')}?simpan=bayar-nanti`, { replace: true }),
    perMenu,
    guestMoney,
    openMixed: (people: number | null) => {
      // The menu refuses these bills, but an address can ask for the division of any.
      const block = people === null ? blocks.mix : blocks.share;
      setError(block);
      setStep(null);
      const by = people === null ? 'campuran' : 'bagi-rata';
      if (!block) guestMoney.beforeCharging(by, () => openParts(people));
    },
    openMerge: () => {
      // The bill is loaded anew afterwards.
      const isUnsaved = differsFromSavedBill(useCartStore.getState());
      setError(isUnsaved ? 'Simpan pesanannya dulu lewat Bayar Nanti, lalu gabungkan.' : '');
      if (!isUnsaved) setStep({ is: 'gabung' });
    },
    pay: (input: PaymentInput) => void pay(input),
    payNow: () => {
      if (!method) return;
      guestMoney.beforeCharging(method, (isFromPhone) =>
        central.beforePayment(() => openPayment(isFromPhone)),
      );
    },
    payExactly: () =>
      guestMoney.beforeCharging('cash', () =>
        central.beforePayment(() => {
          void pay({ method: 'cash', namedId, received: toPay }).then((isDone) => {
            if (!isDone) checkout.setTendered(String(toPay));
          });
        }),
      ),
    payInParts: (parts: NonNullable<PaymentInput['parts']>) => {
      if (step?.is !== 'campuran') return;
      const { fromGuests, agreed } = step;
      central.beforePayment(
        () => void pay({ method: 'split', parts, guestPayments: fromGuests?.payments, ...agreed }),
      );
    },
    payConfirmed: (proof: Blob | null) => {
      if (!method || method === 'cash' || method === 'saldo') return;
      if (method !== 'credit' || !bon.isMissing) {
        const { guestPayments } = way;
        const agreed = step?.is === 'konfirmasi' ? step.agreed : undefined;
        return void pay({
          method,
          namedId,
          proof,
          bonApprovedBy: bon.approverId,
          guestPayments,
          ...agreed,
        });
      }
      // The bill or the outlet's rule has changed under the open sheet.
      setStep(null);
      setError('Bon di outlet ini wajib disetujui owner. Minta owner mengetik PIN-nya.');
    },
  };
}

function shownAmounts(
  { method: metodeBayar, received }: PaymentInput,
  { money, tendered, toPay }: Pick<ReturnType<typeof useCheckout>, 'money' | 'tendered'> & { toPay: number },
): PaidAmounts {
  const given = received ?? Number(tendered);
  const diterima = metodeBayar === 'cash' && given > 0 ? given : null;
  return {
    metodeBayar,
    tip: money.tip_amount,
    totalDibayar: money.total + money.tip_amount,
    dp: depositApplied(money),
    diterima,
    kembalian: diterima && diterima - toPay,
  };
}
