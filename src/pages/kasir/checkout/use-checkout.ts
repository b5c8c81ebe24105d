import { useState } from 'react';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { amountDueWithTip, cashTenderCheck, memberBase } from '@/lib/money/order-totals';
import { useCartDeposit } from '@/pages/kasir/use-cart-deposit';
import { useCartTariff, useCartTotals } from '@/pages/kasir/use-cart-totals';
import type { EnteredDebtor } from '@/services/payment/process-payment';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import type { BillOnScreen } from './way-to-money';

/** The amounts of the checkout, and what is typed there. */
export function useCheckout(method: PaymentKind | null) {
  const cart = useCartStore();
  const tariff = useCartTariff();
  const outlet = useAppStore((state) => state.outlet);
  const shiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);
  const [tendered, setTendered] = useState('');
  const user = useAuthStore((state) => state.currentUser);
  const { tip } = cart;
  // A waiter's tips can't go to nobody, whoever takes the money.
  const servedBy = user?.role === 'waiter' ? user.id : (cart.savedBill?.servedBy ?? null);
  const tippedId = cart.waiterId ?? servedBy;
  const debtor: EnteredDebtor = cart.debtor ?? {
    customerId: cart.customerId,
    name: cart.customerId ? cart.customerName : '',
    phone: '',
    due: '',
  };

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
  const isKnown = outlet && user && totals && deposit.isSuccess;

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
    servedBy,
    waiterId: tippedId,
    setWaiterId: (id: string | null) => cart.enterPayment({ waiterId: id }),
    debtor,
    setDebtor: (entered: EnteredDebtor) => cart.enterPayment({ debtor: entered }),
    /** What is paid when somebody taps now; null while that isn't known. */
    bill: isKnown
      ? ({
          outletId: outlet.id,
          userId: user.id,
          shiftId,
          totals,
          deposit: money.deposit_amount,
          tip: money.tip_amount,
          tippedId,
          debtor,
          toPay: cash.toPay,
        } satisfies BillOnScreen)
      : null,
  };
}
