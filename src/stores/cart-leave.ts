import { countNewCartUnits } from '@/lib/order/cart-line';
import { useAuthStore } from './auth.store';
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

// Whoever signs out leaves the counter, too, also from the lock screen above it.
useAuthStore.subscribe((now, before) => {
  if (before.currentUser && !now.currentUser) leaveCart();
});
