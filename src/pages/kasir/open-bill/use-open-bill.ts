import { useCallback, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { billDisplayName } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { pathOf } from '@/lib/shell/screens';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';

const ROUTE = pathOf('openBills');

/** What the counter opens the bill for. */
export type OpenBillPurpose = 'tambah' | 'bayar' | 'split' | 'sebagian';

/** Everything that needs the bill as one order that this tablet holds; one of them at a time. */
export function useOpenBill() {
  const navigate = useNavigate();
  const [busyKey, setBusyKey] = useState<string | null>(null);
  const isBusy = useRef(false);

  // The same functions at every drawing: two hundred cards hold them.
  const run = useCallback(async (card: OpenBillCard, task: (orderId: string) => Promise<void>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setBusyKey(card.kunci);
    try {
      await task(await holdWholeBill(card.orderIds[0]!));
    } catch (error) {
      showToast(messageOf(error), { failed: true });
    } finally {
      isBusy.current = false;
      setBusyKey(null);
    }
  }, []);

  const open = useCallback(
    (card: OpenBillCard, purpose: OpenBillPurpose) =>
      run(card, async (orderId) => {
        const bill = await putIntoCart(orderId);
        if (purpose === 'tambah') {
          const { setModeTambah } = useCartStore.getState();
          if (!bill.kunciHarga) setModeTambah({ nama: billDisplayName(card), kembali: ROUTE });
          return void navigate(pathOf('cashier'));
        }
        void navigate(checkoutFor(purpose));
      }),
    [navigate, run],
  );
  return { busyKey, run, open };
}

export const checkoutFor = (purpose: Exclude<OpenBillPurpose, 'tambah'>) =>
  `${pathOf('checkout')}${purpose === 'bayar' ? '' : `?aksi=${purpose}`}`;

/** Makes one order of the bill, held by this tablet, and tells which. */
export async function holdWholeBill(orderId: string): Promise<string> {
  const [{ satukanTagihan }, { holdOrder }] = await Promise.all([
    import('@/services/bills/bill-orders'),
    import('@/services/bills/take-over'),
  ]);
  const whole = await satukanTagihan(orderId, currentUserId());
  await holdOrder(whole);
  return whole;
}

export async function putIntoCart(orderId: string): Promise<ResumedOrder> {
  const { resumeOrderToCart } = await import('@/services/order/bill/resume-order');
  const bill = await resumeOrderToCart(orderId);
  const { clearCart, hydrateFromOrder } = useCartStore.getState();
  // What another guest didn't want must not come along.
  clearCart();
  hydrateFromOrder(bill);
  return bill;
}

/** The guests' copy, on paper. */
export async function printOpenBill(card: OpenBillCard, orderId: string): Promise<void> {
  const { cetakTagihanNota, pesanCetakTagihan } = await import('@/services/printing/receipt-print.service');
  const result = await cetakTagihanNota(orderId, currentUserId());
  showToast(pesanCetakTagihan(result, `#${card.nomor[0]}`), { failed: result.status !== 'tercetak' });
}

export const currentUserId = () => useAuthStore.getState().currentUser?.id ?? '';
