import { useQuery } from '@tanstack/react-query';
import { readOrderDeposit, resolveReservationDeposit } from '@/services/order/ground/deposit';
import type { OrderMoney } from '@/lib/money/order-totals';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useCartTotals } from './use-cart-totals';

/** What the bill in the cart costs, and what of it is paid already. */
export function useCartMoney(): Required<Pick<OrderMoney, 'deposit_amount' | 'dp_saldo'>> & {
  total: number;
} {
  const totals = useCartTotals();
  const { data } = useCartDeposit();
  return { total: totals?.total ?? 0, deposit_amount: data?.dp ?? 0, dp_saldo: data?.dpSaldo ?? 0 };
}

/** What the guests have paid for this bill before it is settled. */
export function useCartDeposit() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { currentOrderId, reservationId, strangersTo, orderType, tableId, ...cart } = useCartStore();
  // Where it is known whose bill it is, typing a name doesn't ask anew.
  const customerName = currentOrderId || reservationId !== null ? null : cart.customerName;
  const bill = ['dp-checkout', currentOrderId, outletId, reservationId, strangersTo, orderType, tableId];
  return useQuery({
    queryKey: [...bill, customerName],
    // Otherwise it would come and go with each letter of the name.
    placeholderData: (before, asked) =>
      bill.every((part, at) => part === asked?.queryKey[at]) ? before : undefined,
    queryFn: async () => {
      if (currentOrderId) return readOrderDeposit(currentOrderId);
      const request = { reservationId, strangersTo, orderType, tableId, outletId, customerName };
      return { dp: (await resolveReservationDeposit(request)).dp, dpSaldo: 0, hilang: 0 };
    },
  });
}
