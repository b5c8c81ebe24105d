import { useCallback, useState, type ReactNode } from 'react';
import { CancelOrderDialog } from '@/components/CancelOrderDialog';
import type { ActedOrder } from '@/components/CancelVoidRefundDialog';
import { showToast } from '@/components/ui/Toast';
import { PESAN_TANPA_HAK_BATAL } from '@/lib/people/hak-akses';
import { messageOf } from '@/lib/message-of';
import { useCartStore } from '@/stores/cart.store';
import { useHasCancelRight } from '@/stores/hak-akses';

/** Changes lines of the cart; taking the last one off a saved bill means calling off the bill. */
export function useWholeBillCancellation(): {
  removeLine: (lineId: string) => void;
  changeQty: (lineId: string, quantity: number) => void;
  dialog: ReactNode;
} {
  const mayCancel = useHasCancelRight();
  const [bill, setBill] = useState<ActedOrder | null>(null);

  const removeLine = useCallback(
    (lineId: string) => {
      const { items, isResumed, currentOrderId, kunciHarga, removeItem } = useCartStore.getState();
      const line = items.find((candidate) => candidate.line_id === lineId);
      if (!line || kunciHarga) return;
      const rest = items.filter((candidate) => candidate !== line);
      const isLast =
        rest.length === 0 || (!line.added_by_promo && rest.every((other) => other.added_by_promo));
      if (!isResumed || !currentOrderId || !isLast) return removeItem(lineId);
      if (!mayCancel) return showToast(PESAN_TANPA_HAK_BATAL, { failed: true });
      void readBill(currentOrderId).then(
        (order) => {
          if (useCartStore.getState().currentOrderId === order.id) setBill(order);
        },
        (error: unknown) =>
          showToast(error instanceof Error ? messageOf(error) : 'Pesanan belum bisa dibaca. Coba lagi.', {
            failed: true,
          }),
      );
    },
    [mayCancel],
  );
  const changeQty = useCallback(
    (lineId: string, quantity: number) => {
      if (!Number.isFinite(quantity)) return;
      if (quantity <= 0) removeLine(lineId);
      else useCartStore.getState().updateQty(lineId, quantity);
    },
    [removeLine],
  );
  return {
    removeLine,
    changeQty,
    dialog: bill && (
      <CancelOrderDialog
        order={bill}
        intro="Anda akan menghapus item terakhir. Batalkan seluruh pesanan? Item tetap dipertahankan sampai pembatalan berhasil."
        onClose={() => setBill(null)}
        onDone={(message) => {
          const { currentOrderId, clearCart } = useCartStore.getState();
          if (currentOrderId === bill.id) clearCart();
          setBill(null);
          showToast(message);
        }}
      />
    ),
  };
}

async function readBill(orderId: string): Promise<ActedOrder> {
  const { belumLunas, getOrderOrFail } = await import('@/services/order/ground/order-row');
  const order = await getOrderOrFail(orderId);
  if (belumLunas(order.status)) return order;
  throw new Error('Pesanan sudah berubah atau selesai. Tutup keranjang lalu buka ulang pesanannya.');
}
