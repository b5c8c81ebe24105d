import type { ReactNode } from 'react';
import { cartHasUnsavedChanges } from '@/lib/order/cart-line';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { useCartStore } from '@/stores/cart.store';

/** Takes the saved bill out of the cart for a new sale. */
export function useNewSale(onBegun?: () => void): { begin: () => void; question: ReactNode } {
  const { emptyCart, question } = useBillIntoCart();
  const begin = async () => {
    const lost = cartHasUnsavedChanges(useCartStore.getState().items) ? 'Menu' : 'Perubahan';
    const isBegun = await emptyCart({
      title: 'Mulai pembelian baru?',
      message: `Ada ${lost.toLowerCase()} yang belum disimpan ke bill ini. Mulai pembelian baru? ${lost} itu hilang, bill-nya tetap tersimpan di Open Bill.`,
      confirmLabel: 'Ya, mulai baru',
    });
    if (isBegun) onBegun?.();
  };
  return { begin: () => void begin(), question };
}
