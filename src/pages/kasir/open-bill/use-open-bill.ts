import { useCallback } from 'react';
import { showToast } from '@/components/ui/Toast';
import { useTask } from '@/components/use-task';
import { billDisplayName } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { pathOf } from '@/lib/shell/screens';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { currentUserId } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { recallPrinter } from '@/stores/recall-printer';

const ROUTE = pathOf('openBills');

/** What the counter opens the bill for. */
export type OpenBillPurpose = 'tambah' | 'bayar' | 'split' | 'sebagian';

/** What is done from the list of bills, one thing at a time. */
export function useOpenBill() {
  const { openBill, question } = useBillIntoCart();
  const {
    run: start,
    running,
    giveUp,
  } = useTask(({ task }: { orderId: string; task: () => Promise<void> }) => task(), {
    onFailed: (text) => showToast(text, { failed: true }),
    givesWay: true,
  });
  // The same functions at every drawing: two hundred cards hold them.
  const run = useCallback(
    (card: OpenBillCard, task: () => Promise<void>) => start({ orderId: card.orderIds[0]!, task }),
    [start],
  );
  const open = useCallback(
    (card: OpenBillCard, purpose: OpenBillPurpose) =>
      run(card, () =>
        openBill(card.orderIds[0]!, {
          to: screenFor(purpose),
          onReady: ({ kunciHarga }) => {
            if (purpose !== 'tambah' || kunciHarga) return;
            useCartStore.getState().setModeTambah({ nama: billDisplayName(card), kembali: ROUTE });
          },
        }),
      ),
    [openBill, run],
  );
  return { busyOrderId: running?.orderId ?? null, run, open, giveUp, question };
}

/** Where the counter goes on with the bill. */
export function screenFor(purpose: OpenBillPurpose): string {
  if (purpose === 'tambah') return pathOf('cashier');
  return `${pathOf('checkout')}${purpose === 'bayar' ? '' : `?aksi=${purpose}`}`;
}

/** The guests' copy, on paper. A single order is printed as it is known here, whoever holds it. */
export async function printOpenBill(card: OpenBillCard): Promise<void> {
  await recallPrinter(['kasir']);
  const [{ satukanTagihan }, { cetakTagihanNota, pesanCetakTagihan }] = await Promise.all([
    import('@/services/bills/bill-orders'),
    import('@/services/printing/receipt-print.service'),
  ]);
  const whole = await satukanTagihan(card.orderIds[0]!, currentUserId());
  const result = await cetakTagihanNota(whole, currentUserId());
  showToast(pesanCetakTagihan(result, `#${card.nomor[0]}`), { failed: result.status !== 'tercetak' });
}
