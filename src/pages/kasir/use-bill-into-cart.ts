import { useCallback } from 'react';
import { useNavigate } from 'react-router';
import { useQuestion, type Question } from '@/components/use-question';
import { pathOf } from '@/lib/shell/screens';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';
import { hasUnsavedChanges } from '@/stores/unsaved-changes';
import { holdWholeBill } from './hold-whole-bill';
import { withUnsavedSum } from './with-unsaved-sum';

/** Before an unsaved cart makes way for something else. */
type Replacement = Question & { message: string };

const OPEN_BILL: Replacement = {
  title: 'Buka bill ini?',
  message:
    'Keranjang saat ini berisi item yang belum disimpan. Buka bill ini? Item di keranjang akan hilang.',
  confirmLabel: 'Ya, buka',
};

interface Arrival {
  /** Without it the counter shows the bill itself, for whoever settles it. */
  to?: string;
  /** Once the cart holds the bill, before the screen changes. */
  onReady?: (bill: ResumedOrder) => void;
}

/** The way of a stored bill to the counter, and the question before it takes the place of what was never saved. */
export function useBillIntoCart() {
  const navigate = useNavigate();
  const { ask, question } = useQuestion();
  const mayReplaceCart = useCallback(
    async (asked = OPEN_BILL) =>
      !hasUnsavedChanges(useCartStore.getState()) ||
      ask({ ...asked, danger: true, message: withUnsavedSum(asked.message) }),
    [ask],
  );
  const openBill = useCallback(
    async (orderId: string, { to, onReady }: Arrival = {}) => {
      const bill = await putIntoCart(await holdWholeBill(orderId));
      onReady?.(bill);
      if (to) void navigate(to);
      else void navigate(pathOf('cashier'), { state: { tab: 'cart' } });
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
