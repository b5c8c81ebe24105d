import { countNewCartUnits } from '@/lib/order/cart-line';
import { useCartStore } from './cart.store';
import { hasUnsavedChanges } from './unsaved-changes';

/** Empties the cart of a saved bill, unless it holds something that isn't saved yet. */
export function leaveCart(): void {
  const cart = useCartStore.getState();
  const isSafe = cart.modeTambah
    ? countNewCartUnits(cart.items) === 0
    : cart.isResumed && cart.currentOrderId !== null && !hasUnsavedChanges(cart);
  if (isSafe) cart.clearCart();
}
