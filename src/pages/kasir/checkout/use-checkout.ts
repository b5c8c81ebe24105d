import { useRef, useState } from 'react';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { afterNextFrame } from '@/components/ui/next-frame';
import { refusedEntry } from '@/components/ui/refused-entry';
import { showToast } from '@/components/ui/Toast';
import { useIsOpen } from '@/components/use-is-open';
import type { useWithApproval } from '@/components/use-with-approval';
import { messageOf } from '@/lib/message-of';
import { amountDueWithTip, cashTenderCheck, memberBase } from '@/lib/money/order-totals';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { UNTOLD_MS, whileStoringCart } from '@/stores/cart-storing';
import type { ItemCancellation } from '@/services/order/bill/item-cancellation';
import { PerluPembatalanBarang, StokDitolak, type CancelledLine } from '@/services/order/ground/refusals';
import {
  askBeforeCharging,
  processPayment,
  type Agreed,
  type EnteredDebtor,
  type PaidOrder,
  type PaymentInput,
  type ShownBill,
} from '@/services/payment/process-payment';
import { useCartDeposit } from '@/pages/kasir/use-cart-deposit';
import { useCartTariff, useCartTotals } from '@/pages/kasir/use-cart-totals';

const UNPAID_MS = 8000;
const SHOWN_MS = 500;

/** What stands between a payment and its being stored; after the answer, the same payment goes on. */
interface PaymentQuestion {
  lines: readonly CancelledLine[];
  goOn: (cancellation: ItemCancellation) => void;
}

/** The amounts of the checkout, and the payment itself. */
export function useCheckout(
  method: PaymentKind | null,
  withApproval: ReturnType<typeof useWithApproval>['withApproval'],
) {
  const cart = useCartStore();
  const tariff = useCartTariff();
  const outlet = useAppStore((state) => state.outlet);
  const [tendered, setTendered] = useState('');
  const user = useAuthStore((state) => state.currentUser);
  const { tip } = cart;
  // A waiter's own tips can't go to nobody.
  const tippedId = cart.waiterId ?? (user?.role === 'waiter' ? user.id : null);
  const debtor: EnteredDebtor = cart.debtor ?? {
    customerId: cart.customerId,
    name: cart.customerId ? cart.customerName : '',
    phone: '',
    due: '',
  };
  const [error, setError] = useState('');
  const isOpen = useIsOpen();
  const [question, setQuestion] = useState<PaymentQuestion | null>(null);
  const isAsked = useRef(false);
  const [isAsking, setAsking] = useState(false);

  const totals = useCartTotals();
  const deposit = useCartDeposit();
  const money = {
    total: totals?.total ?? 0,
    deposit_amount: deposit.data?.dp ?? 0,
    dp_saldo: deposit.data?.dpSaldo ?? 0,
    // Nobody has paid a tip that is written up.
    tip_amount: method === 'credit' ? 0 : Number(tip) || 0,
  };
  // Where nothing is due, nothing has to be typed.
  const isTyped = tendered !== '' || amountDueWithTip(money) === 0;
  const cash = cashTenderCheck(money, isTyped ? Number(tendered) : Number.NaN);

  /** Otherwise the cashier must do something first, or may try the same payment again. */
  const attempt = async <Done>(
    given: PaymentInput,
    act: (bill: ShownBill, input: PaymentInput) => Promise<Done>,
    goOn: PaymentQuestion['goOn'],
  ): Promise<Done | 'ulangi' | null> => {
    if (!outlet || !user || !totals || !deposit.isSuccess) return null;
    const bill = {
      outletId: outlet.id,
      userId: user.id,
      shiftId: useActiveShiftStore.getState().activeShift?.id ?? null,
      totals,
      deposit: money.deposit_amount,
      tip: money.tip_amount,
      tippedId,
      debtor,
      toPay: cash.toPay,
    };
    const input = { received: Number(tendered) || 0, ...given };
    const refused = refusedEntry();
    setError(refused ?? '');
    if (refused) return null;
    try {
      return await withApproval((approvedBy) => {
        if (approvedBy) useCartStore.getState().approveDiscounts(approvedBy);
        return act({ ...bill, cart: useCartStore.getState() }, input);
      });
    } catch (failure) {
      if (failure instanceof PerluPembatalanBarang) setQuestion({ lines: failure.barang, goOn });
      else if (isOpen()) setError(messageOf(failure));
      // The cashier has gone on, and would take the sale for paid.
      else showToast(`Belum dibayar. ${messageOf(failure)}`, { failed: true, ms: UNPAID_MS });
      return failure instanceof StokDitolak ? 'ulangi' : null;
    }
  };
  /** Tells `onPaid` of the paid order as the cart empties. */
  const pay = (given: PaymentInput, onPaid: (paid: PaidOrder) => void, goOn: PaymentQuestion['goOn']) =>
    attempt(
      given,
      async (bill, input) => {
        const hasRun = await whileStoringCart(
          () => untilStored(bill, input),
          (paid) => {
            cart.clearCart();
            onPaid(paid);
          },
        );
        return hasRun ? 'lunas' : null;
      },
      goOn,
    );
  /** `onAgreed` may show what the guest pays by; the payment then brings along what was agreed on. */
  const ask = async (given: PaymentInput, onAgreed: (agreed: Agreed) => void) => {
    if (isAsked.current) return;
    isAsked.current = true;
    const slow = setTimeout(() => setAsking(true), UNTOLD_MS);
    const agreed = await attempt(
      given,
      askBeforeCharging,
      (cancellation) => void ask({ ...given, cancellation }, onAgreed),
    );
    clearTimeout(slow);
    isAsked.current = false;
    setAsking(false);
    if (agreed && agreed !== 'ulangi') onAgreed(agreed);
  };

  return {
    tariff,
    totals,
    memberBase: memberBase(cart.items, cart.orderDiscount),
    money,
    cash,
    isDepositKnown: deposit.isSuccess,
    lostDeposit: deposit.data?.hilang ?? 0,
    tendered,
    setTendered,
    tip,
    setTip: (digits: string) => cart.enterPayment({ tip: digits }),
    waiterId: tippedId,
    setWaiterId: (id: string | null) => cart.enterPayment({ waiterId: id }),
    debtor,
    setDebtor: (entered: EnteredDebtor) => cart.enterPayment({ debtor: entered }),
    error,
    setError,
    question,
    setQuestion,
    ask,
    isAsking,
    pay,
  };
}

/** The change is due as soon as the money is stored: printers, drawer and stock follow once it is on the screen. */
function untilStored(bill: ShownBill, input: PaymentInput): Promise<PaidOrder> {
  return new Promise((resolve, refuse) => {
    const onStored = (paid: PaidOrder) => {
      resolve(paid);
      return new Promise<void>((isShown) => {
        afterNextFrame(isShown);
        // A screen that has gone dark draws nothing.
        setTimeout(isShown, SHOWN_MS);
      });
    };
    processPayment(bill, input, onStored).then(resolve, refuse);
  });
}
