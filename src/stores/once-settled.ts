import { onTablesWritten } from '@/db/written-tables';
import { isStillToStore } from '@/services/order/ground/order-row';
import { useCartStore, type Cart } from './cart.store';

/**
 * Tells once a sale needn't be stored any more: a new one is out of the cart, a saved bill is closed, by whomever.
 * Returns the way to stop.
 */
export function onceSettled({ saleId, currentOrderId }: Cart, tell: () => void): () => void {
  if (!currentOrderId) return useCartStore.subscribe((now) => now.saleId !== saleId && tell());
  const look = async () => {
    if (!(await isStillToStore(saleId, currentOrderId).catch(() => true))) tell();
  };
  return onTablesWritten((tables) => tables.has('orders') && void look());
}
