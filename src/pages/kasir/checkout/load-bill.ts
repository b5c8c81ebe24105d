import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';

/** The cart holds the bill as it is stored now. */
export async function loadBill(orderId: string): Promise<void> {
  useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId));
}
