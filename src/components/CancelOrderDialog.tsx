import { useQueryClient } from '@tanstack/react-query';
import { arenaMapQuery } from '@/arena/games.queries';
import { useAuthStore } from '@/stores/auth.store';
import { CancelVoidRefundDialog, type ActedOrder } from './CancelVoidRefundDialog';

/** Calls off a bill that wasn't paid, with all its orders. */
export function CancelOrderDialog({
  order,
  orderIds = [order.id],
  intro = orderIds.length > 1
    ? `Bill ini terdiri dari ${orderIds.length} pesanan. Semuanya dibatalkan.`
    : undefined,
  hideMoney,
  onClose,
  onDone,
}: {
  order: ActedOrder;
  /** All orders of its bill. */
  orderIds?: readonly string[];
  intro?: string;
  hideMoney?: boolean;
  onClose: () => void;
  onDone: (message: string) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const queries = useQueryClient();
  return (
    <CancelVoidRefundDialog
      action="cancel"
      order={order}
      intro={intro}
      hideMoney={hideMoney}
      onClose={onClose}
      onConfirm={async (reason, approvedBy) => {
        if (!userId) throw new Error('Masuk dulu sebelum membatalkan pesanan.');
        const { cancelBillAndGame } = await import('@/arena/cancel-order-session');
        const unit = await cancelBillAndGame(orderIds, { userId, reason, approvedBy });
        if (unit) void queries.invalidateQueries(arenaMapQuery);
        const session = unit ? ` Sesi ${unit} ikut dibatalkan.` : '';
        onDone(`Pesanan #${order.local_order_number} dibatalkan.${session}`);
      }}
    />
  );
}
