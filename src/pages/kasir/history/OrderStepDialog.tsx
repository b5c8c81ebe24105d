import { CancelOrderDialog } from '@/components/CancelOrderDialog';
import { CancelVoidRefundDialog } from '@/components/CancelVoidRefundDialog';
import { showToast } from '@/components/ui/Toast';
import type { OrderDetail } from '@/services/order/lists/order-history';
import { refundOrder } from '@/services/order/undo/refund-order';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';
import { PartialReturnDialog } from './PartialReturnDialog';

export type OrderStep = 'cancel' | 'void' | 'refund' | 'return';

interface OrderStepDialogProps {
  step: OrderStep;
  detail: OrderDetail;
  hideMoney: boolean;
  onClose: () => void;
  onChanged: () => void;
}

/** Asks for what the chosen step needs, and takes it. */
export function OrderStepDialog({ step, detail, onChanged, ...dialog }: OrderStepDialogProps) {
  const { order, parts, shiftCashier } = detail;
  const activeShiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);

  const change = async (write: (userId: string) => Promise<unknown>) => {
    const userId = useAuthStore.getState().currentUser?.id;
    if (!userId) throw new Error('Masuk dulu sebelum mengubah transaksi.');
    await write(userId);
    onChanged();
  };

  if (step === 'cancel') {
    return (
      <CancelOrderDialog
        order={order}
        hideMoney={dialog.hideMoney}
        onClose={dialog.onClose}
        onDone={(message) => {
          showToast(message);
          onChanged();
        }}
      />
    );
  }
  if (step === 'return') {
    return (
      <PartialReturnDialog
        {...dialog}
        order={order}
        onConfirm={({ approverUserId: approvedBy, ...confirmed }) =>
          change((userId) =>
            refundOrderItems({ ...confirmed, orderId: order.id, userId, approvedBy, activeShiftId }),
          )
        }
      />
    );
  }
  const isOthersShift = step === 'void' && order.shift_id !== activeShiftId;
  return (
    <CancelVoidRefundDialog
      {...dialog}
      action={step}
      order={order}
      payments={order.payment_method === 'split' ? parts : []}
      note={
        isOthersShift
          ? `Transaksi ini tercatat di shift ${shiftCashier ?? 'kasir lain'} yang masih berjalan. Void mengurangi kas shift itu.`
          : undefined
      }
      onConfirm={(reason, approvedBy) =>
        change((userId) => {
          const request = { orderId: order.id, userId, reason, approvedBy };
          return step === 'void' ? voidOrder(request) : refundOrder({ ...request, activeShiftId });
        })
      }
    />
  );
}
