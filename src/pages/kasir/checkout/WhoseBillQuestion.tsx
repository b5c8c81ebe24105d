import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useQuestion } from '@/components/use-question';
import { askWhoseBill, findWhoseBill } from '@/pages/kasir/whose-bill';
import { findPossibleGuests } from '@/services/order/ground/deposit';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';

/** Guests at the bill's table may have paid a deposit, and only the cashier knows whether it is theirs. */
export function WhoseBillQuestion() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { currentOrderId: orderId, reservationId, orderType, tableId, customerName } = useCartStore();
  const billId = useCartStore(({ currentOrderId, items }) => currentOrderId ?? items[0]?.line_id);
  const { ask, question } = useQuestion();
  const { data: guests } = useQuery({
    queryKey: ['nota-siapa', orderId, reservationId, orderType, tableId, outletId, customerName],
    queryFn: () => findPossibleGuests({ orderId, reservationId, orderType, tableId, outletId, customerName }),
    enabled: billId !== undefined,
  });
  useEffect(() => {
    const askAll = async () => {
      if (!guests?.length) return;
      if (orderId) return findWhoseBill(orderId, ask);
      for (const one of guests) {
        if (!billId || !(await askWhoseBill({ id: billId }, one, ask))) continue;
        return useCartStore.getState().setReservationId(one.id);
      }
    };
    void askAll();
  }, [guests, billId, orderId, ask]);
  return question;
}
