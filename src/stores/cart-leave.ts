import { cartHasUnsavedChanges, countNewCartUnits } from '@/lib/order/cart-line';
import { useCartStore } from './cart.store';

/** Empties the cart of a saved bill, unless it holds something that isn't saved yet. */
export async function leaveCart(hasReturned: () => boolean): Promise<void> {
  const { modeTambah, isResumed, currentOrderId, items, clearCart } = useCartStore.getState();
  if (modeTambah) {
    if (countNewCartUnits(items) === 0) clearCart();
    return;
  }
  if (!isResumed || !currentOrderId || cartHasUnsavedChanges(items)) return;
  const { barangTersimpanYangDikurangi } = await import('@/services/order/item-cancellation');
  if ((await barangTersimpanYangDikurangi(currentOrderId, items)).length > 0) return;
  const now = useCartStore.getState();
  if (now.isResumed && now.currentOrderId === currentOrderId && !hasReturned()) clearCart();
}
