import { showToast } from '@/components/ui/Toast';
import { useTask } from '@/components/use-task';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import type { DpPreOrder } from '@/services/floor/dp-pre-order';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { currentUserId } from '@/stores/auth.store';
import { recallPrinter } from '@/stores/recall-printer';

interface Running {
  what: 'serve' | 'open' | 'print';
  task: () => Promise<unknown>;
}

/** From a pre-order to its bill. One of these runs at a time. */
export function useDepositOrderActions() {
  const { openBill, question } = useBillIntoCart();
  const { run, running } = useTask(({ task }: Running) => task(), {
    onFailed: (text) => showToast(text, { failed: true }),
  });
  const openOrder = (orderId: string) =>
    openBill(orderId, {
      asked: {
        title: 'Buka nota ini?',
        message:
          'Keranjang saat ini berisi barang yang belum disimpan. Buka nota pesanan ini? Isi keranjang akan hilang.',
        confirmLabel: 'Ya, buka',
      },
    });
  return {
    running: running?.what ?? null,
    question,
    serve: ({ id }: DpPreOrder) =>
      run({
        what: 'serve',
        task: async () => {
          const { processDpPreOrder } = await import('@/services/floor/serve-pre-order');
          const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
          const { orderId } = await processDpPreOrder({
            reservationId: id,
            userId: currentUserId(),
            shiftId,
          });
          await openOrder(orderId);
        },
      }),
    openBill: ({ order_id }: DpPreOrder) => run({ what: 'open', task: () => openOrder(order_id!) }),
    print: ({ id }: DpPreOrder) =>
      run({
        what: 'print',
        task: async () => {
          await recallPrinter(['kasir']);
          const { cetakTandaTerimaDp } = await import('@/services/printing/deposit-receipt');
          const result = await cetakTandaTerimaDp(id, currentUserId());
          if (result.status === 'tercetak') return showToast('Tanda terima DP tercetak.');
          const why =
            result.status === 'gagal'
              ? `Tanda terima DP tidak tercetak: ${result.pesan}`
              : 'Printer kasir belum diatur.';
          showToast(why, { failed: true });
        },
      }),
  };
}
