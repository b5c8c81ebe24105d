import { useAuthStore } from '@/stores/auth.store';
import { CancelVoidRefundDialog, type ActedOrder } from './CancelVoidRefundDialog';

/** Calls off a bill that wasn't paid. */
export function CancelOrderDialog({
  pesanan,
  pengantar,
  sembunyikanUang,
  onClose,
  onSelesai,
}: {
  pesanan: ActedOrder;
  pengantar?: string;
  sembunyikanUang?: boolean;
  onClose: () => void;
  onSelesai: (message: string) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id);
  return (
    <CancelVoidRefundDialog
      action="cancel"
      order={pesanan}
      pengantar={pengantar}
      sembunyikanUang={sembunyikanUang}
      onClose={onClose}
      onConfirm={async (reason, approvedBy) => {
        if (!userId) throw new Error('Masuk dulu sebelum membatalkan pesanan.');
        // TODO(bills): take the order over from another device first
        // TODO(arena): stop the running session of the bill
        const { cancelOrder } = await import('@/services/order/cancel-void');
        await cancelOrder({ orderId: pesanan.id, userId, reason, approvedBy });
        onSelesai(`Pesanan #${pesanan.local_order_number} dibatalkan.`);
      }}
    />
  );
}
