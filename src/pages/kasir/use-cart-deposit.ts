import { useQuery } from '@tanstack/react-query';
import { readOrderDeposit } from '@/services/order/price/money-rules';
import { resolveReservationDeposit } from '@/services/order/price/deposit';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';

/** What the guests have paid for this bill before it is settled. */
export function useCartDeposit() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { currentOrderId, reservationId, orderType, tableId } = useCartStore();
  return useQuery({
    queryKey: ['dp-checkout', currentOrderId, outletId, reservationId, orderType, tableId],
    queryFn: async () => {
      if (currentOrderId) return readOrderDeposit(currentOrderId);
      const request = { reservationId, orderType, tableId, outletId };
      return { dp: (await resolveReservationDeposit(request)).dp, dpSaldo: 0 };
    },
  });
}
