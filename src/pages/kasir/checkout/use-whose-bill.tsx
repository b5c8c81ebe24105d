import { useQuery } from '@tanstack/react-query';
import { useEffect, useState, type ReactNode } from 'react';
import { useQuestion } from '@/components/use-question';
import { askWhoseOf, findWhoseBill } from '@/pages/kasir/whose-bill';
import { findPossibleGuests } from '@/services/order/ground/possible-guests';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';

/**
 * Guests at the bill's table may have paid a deposit, and only the cashier knows whether it is theirs. Until that is said,
 * a quick tap would take the same money once more.
 */
export function useWhoseBill(mayAsk: boolean): { isSaid: boolean; question: ReactNode } {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { currentOrderId: orderId, items, ...cart } = useCartStore();
  const { reservationId, strangersTo, orderType, tableId, customerName } = cart;
  const bill = { orderId, reservationId, strangersTo, orderType, tableId, outletId, customerName };
  const isEmpty = orderId === null && items.length === 0;
  const { ask, question } = useQuestion();
  const { data: guests, isError } = useQuery({
    queryKey: ['nota-siapa', bill],
    queryFn: () => findPossibleGuests(bill),
    enabled: !isEmpty,
    // Others may have sat down since.
    gcTime: 0,
  });
  /** An answer that can't be stored doesn't keep the bill from being paid. */
  const [answered, setAnswered] = useState<typeof guests | null>(null);
  useEffect(() => {
    if (!mayAsk || !guests?.length) return;
    const askAll = async () => {
      if (orderId) return findWhoseBill(orderId, ask);
      const answer = await askWhoseOf(guests, ask);
      const { noteStrangers, setReservationId } = useCartStore.getState();
      noteStrangers(answer.strangersTo);
      if (answer.theirs) setReservationId(answer.theirs);
    };
    void askAll().finally(() => setAnswered(guests));
  }, [mayAsk, guests, orderId, ask]);
  const isSaid = isEmpty || isError || guests?.length === 0 || guests === answered;
  return { isSaid, question: mayAsk && question };
}
