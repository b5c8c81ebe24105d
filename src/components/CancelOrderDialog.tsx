import { useAuthStore } from '@/stores/auth.store';
import { CancelVoidRefundDialog, type ActedOrder } from './CancelVoidRefundDialog';

/** Calls off a bill that wasn't paid. */
export function CancelOrderDialog({
  order,
  intro,
  hideMoney,
  onClose,
  onDone,
}: {
  order: ActedOrder;
  intro?: string;
  hideMoney?: boolean;
  onClose: () => void;
  onDone: (message: string) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id);
  return (
    <CancelVoidRefundDialog
      action="cancel"
      order={order}
      intro={intro}
      hideMoney={hideMoney}
      onClose={onClose}
      onConfirm={async (reason, approvedBy) => {
        if (!userId) throw new Error('Masuk dulu sebelum membatalkan pesanan.');
        // TODO(arena): stop the running session of the bill
        const [{ cancelOrder }, { holdOrder }] = await Promise.all([
          import('@/services/order/cancel-void'),
          import('@/services/bills/take-over'),
        ]);
        await holdOrder(order.id);
        await cancelOrder({ orderId: order.id, userId, reason, approvedBy });
        onDone(`Pesanan #${order.local_order_number} dibatalkan.`);
      }}
    />
  );
}
