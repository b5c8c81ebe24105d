import { useCallback } from 'react';
import { useNavigate } from 'react-router';
import { useQuestion, type Question } from '@/components/use-question';
import { pathOf } from '@/lib/shell/screens';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';
import { hasUnsavedChanges } from '@/stores/unsaved-changes';
import { holdWholeBill } from './hold-whole-bill';

const OPEN_BILL: Question = {
  title: 'Buka bill ini?',
  message:
    'Keranjang saat ini berisi item yang belum disimpan. Buka bill ini? Item di keranjang akan hilang.',
  confirmLabel: 'Ya, buka',
};

interface Arrival {
  to?: string;
  /** Once the cart holds the bill, before the screen changes. */
  onReady?: (bill: ResumedOrder) => void;
}

/** The way of a stored bill to the counter, and the question before it takes the place of what was never saved. */
export function useBillIntoCart() {
  const navigate = useNavigate();
  const { ask, question } = useQuestion();
  const mayReplaceCart = useCallback(
    async (asked = OPEN_BILL) => !hasUnsavedChanges(useCartStore.getState()) || ask(asked),
    [ask],
  );
  const openBill = useCallback(
    async (orderId: string, { to = pathOf('cashier'), onReady }: Arrival = {}) => {
      const bill = await putIntoCart(await holdWholeBill(orderId));
      onReady?.(bill);
      void navigate(to);
    },
    [navigate],
  );
  return { mayReplaceCart, openBill, ask, question };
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
