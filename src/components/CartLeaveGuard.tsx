import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { cartHasUnsavedChanges, countNewCartUnits } from '@/lib/cart-line';
import { isPosPath, useCartStore } from '@/stores/cart.store';

/** A saved bill in the cart doesn't follow the cashier to other screens, to come back as a stale copy. */
export function CartLeaveGuard() {
  const { pathname } = useLocation();
  const current = useRef(pathname);
  useEffect(() => {
    const previous = current.current;
    current.current = pathname;
    if (isPosPath(previous) && !isPosPath(pathname)) {
      void leaveCart(() => isPosPath(current.current)).catch((error: unknown) =>
        console.warn('[keranjang] nota tetap di keranjang:', error),
      );
    }
  }, [pathname]);
  return null;
}

async function leaveCart(hasReturned: () => boolean): Promise<void> {
  const { modeTambah, isResumed, currentOrderId, items, clearCart } = useCartStore.getState();
  if (modeTambah) {
    if (countNewCartUnits(items) === 0) clearCart();
    return;
  }
  if (!isResumed || !currentOrderId || cartHasUnsavedChanges(items)) return;
  const { barangTersimpanYangDikurangi } = await import('@/services/order/order.service');
  if ((await barangTersimpanYangDikurangi(currentOrderId, items)).length > 0) return;
  const now = useCartStore.getState();
  if (now.isResumed && now.currentOrderId === currentOrderId && !hasReturned()) clearCart();
}
