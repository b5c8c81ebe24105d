import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useQuestion } from '@/components/use-question';
import { askWhoseOf, findWhoseBill } from '@/pages/kasir/whose-bill';
import { findPossibleGuests } from '@/services/order/ground/possible-guests';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';

/** Guests at the bill's table may have paid a deposit, and only the cashier knows whether it is theirs. */
export function WhoseBillQuestion() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { currentOrderId: orderId, items, ...cart } = useCartStore();
  const { reservationId, strangersTo, orderType, tableId, customerName } = cart;
  const bill = { orderId, reservationId, strangersTo, orderType, tableId, outletId, customerName };
  const { ask, question } = useQuestion();
  const { data: guests } = useQuery({
    queryKey: ['nota-siapa', bill],
    queryFn: () => findPossibleGuests(bill),
    enabled: orderId !== null || items.length > 0,
  });
  useEffect(() => {
    const askAll = async () => {
      if (!guests?.length) return;
      if (orderId) return findWhoseBill(orderId, ask);
      const answer = await askWhoseOf(guests, ask);
      const { noteStrangers, setReservationId } = useCartStore.getState();
      noteStrangers(answer.strangersTo);
      if (answer.theirs) setReservationId(answer.theirs);
    };
    void askAll();
  }, [guests, orderId, ask]);
  return question;
}
