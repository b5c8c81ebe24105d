import { useQueryClient } from '@tanstack/react-query';
import type { HistoryOrder } from '@/services/order/order-history';
import { ORDER_HISTORY_KEY } from '@/services/order/order-history.queries';
import { refundOrder, refundOrderItems, voidOrder } from '@/services/order/order.service';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';
import type { ConfirmedReturn } from './use-partial-return';

const NOT_SIGNED_IN = 'Masuk dulu sebelum mengubah transaksi.';

/** Gives a paid order's money back, all or in part. */
export function useOrderActions(order: HistoryOrder, onChanged: () => void) {
  const queries = useQueryClient();
  const userId = useAuthStore((state) => state.currentUser?.id);
  const activeShiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);

  const finish = async () => {
    // TODO(printing): open the drawer for the cash that goes back
    await queries.invalidateQueries({ queryKey: ORDER_HISTORY_KEY });
    onChanged();
  };
  return {
    undoOrder: async (action: 'void' | 'refund', reason: string, approvedBy: string | null) => {
      if (!userId) throw new Error(NOT_SIGNED_IN);
      const request = { orderId: order.id, userId, reason, approvedBy };
      await (action === 'void' ? voidOrder(request) : refundOrder({ ...request, activeShiftId }));
      await finish();
    },
    returnItems: async ({ approverUserId: approvedBy, ...confirmed }: ConfirmedReturn) => {
      if (!userId) throw new Error(NOT_SIGNED_IN);
      await refundOrderItems({ ...confirmed, orderId: order.id, userId, approvedBy, activeShiftId });
      await finish();
    },
  };
}
