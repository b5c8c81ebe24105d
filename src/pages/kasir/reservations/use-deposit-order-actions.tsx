import { useRef, useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import type { DpPreOrder } from '@/services/floor/dp-pre-order';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { currentUserId } from '@/stores/auth.store';

type Running = 'serve' | 'open' | 'print';

/** From a pre-order to its bill. One of these runs at a time. */
export function useDepositOrderActions() {
  const { mayReplaceCart, openBill, question } = useBillIntoCart();
  const [running, setRunning] = useState<Running | null>(null);
  const isRunning = useRef(false);
  const run = async (what: Running, task: () => Promise<unknown>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(what);
    try {
      await task();
    } catch (error) {
      showToast(messageOf(error), { failed: true });
    } finally {
      isRunning.current = false;
      setRunning(null);
    }
  };
  const openOrder = async (orderId: string) => {
    const isAgreed = await mayReplaceCart({
      title: 'Buka nota ini?',
      message:
        'Keranjang saat ini berisi barang yang belum disimpan. Buka nota pesanan ini? Isi keranjang akan hilang.',
      confirmLabel: 'Ya, buka',
    });
    if (isAgreed) await openBill(orderId);
  };
  return {
    running,
    question,
    serve: ({ id }: DpPreOrder) =>
      void run('serve', async () => {
        const { processDpPreOrder } = await import('@/services/floor/serve-pre-order');
        const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
        const { orderId } = await processDpPreOrder({ reservationId: id, userId: currentUserId(), shiftId });
        await openOrder(orderId);
      }),
    openBill: ({ order_id }: DpPreOrder) => void run('open', () => openOrder(order_id!)),
    print: ({ id }: DpPreOrder) =>
      void run('print', async () => {
        const { cetakTandaTerimaDp } = await import('@/services/printing/deposit-receipt');
        const result = await cetakTandaTerimaDp(id, currentUserId());
        if (result.status === 'tercetak') return showToast('Tanda terima DP tercetak.');
        const why =
          result.status === 'gagal'
            ? `Tanda terima DP tidak tercetak: ${result.pesan}`
            : 'Printer kasir belum diatur.';
        showToast(why, { failed: true });
      }),
  };
}
