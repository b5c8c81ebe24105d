import { useCallback } from 'react';
import { useNavigate } from 'react-router';
import { useIsOpen } from '@/components/use-is-open';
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
  asked?: Replacement;
  /** The bill's other orders stay apart, such as the rent of a game that goes on. */
  isAlone?: boolean;
  /** Without it the counter shows the bill itself, for whoever settles it. */
  to?: string;
  /** Once the cart holds the bill, before the screen changes. */
  onReady?: (bill: ResumedOrder) => void;
}

/** The way of anything else into the cart: what was never saved there is lost only after asking. */
export function useBillIntoCart() {
  const navigate = useNavigate();
  const isOpen = useIsOpen();
  const { ask, question } = useQuestion();
  const mayReplaceCart = useCallback(
    async (asked: Replacement) =>
      !hasUnsavedChanges(useCartStore.getState()) ||
      ask({ ...asked, danger: true, message: withUnsavedSum(asked.message) }),
    [ask],
  );
  /** For a new order. Tells whether the cart is empty now. */
  const emptyCart = useCallback(
    async (asked: Replacement) => {
      const isAgreed = await mayReplaceCart(asked);
      if (isAgreed) useCartStore.getState().clearCart();
      return isAgreed;
    },
    [mayReplaceCart],
  );
  const openBill = useCallback(
    async (orderId: string, { asked = OPEN_BILL, isAlone, to, onReady }: Arrival = {}) => {
      if (!(await mayReplaceCart(asked))) return;
      const { resumeOrderToCart } = await import('@/services/order/bill/resume-order');
      const bill = await resumeOrderToCart(isAlone ? orderId : await holdWholeBill(orderId));
      // Whoever has gone on meanwhile may have begun another sale.
      if (!isOpen()) return;
      const { currentOrderId, clearCart, hydrateFromOrder } = useCartStore.getState();
      // What another guest didn't want must not come along.
      if (currentOrderId !== bill.orderId) clearCart();
      hydrateFromOrder(bill);
      onReady?.(bill);
      if (to) void navigate(to);
      else void navigate(pathOf('cashier'), { state: { tab: 'cart' } });
    },
    [isOpen, mayReplaceCart, navigate],
  );
  return { openBill, emptyCart, ask, question };
}
