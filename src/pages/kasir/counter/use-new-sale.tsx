import { useState, type ReactNode } from 'react';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { cartHasUnsavedChanges } from '@/lib/order/cart-line';
import { withUnsavedSum } from '@/pages/kasir/with-unsaved-sum';
import { useCartStore } from '@/stores/cart.store';
import { hasUnsavedChanges } from '@/stores/unsaved-changes';

/** Takes the saved bill out of the cart for a new sale; what it hasn't saved goes only after asking. */
export function useNewSale(onBegun?: () => void): { begin: () => void; question: ReactNode } {
  const [lost, setLost] = useState<'Menu' | 'Perubahan' | null>(null);
  const clear = () => {
    setLost(null);
    useCartStore.getState().clearCart();
    onBegun?.();
  };
  return {
    begin: () => {
      const cart = useCartStore.getState();
      if (!hasUnsavedChanges(cart)) clear();
      else setLost(cartHasUnsavedChanges(cart.items) ? 'Menu' : 'Perubahan');
    },
    question: lost && (
      <ConfirmDialog
        title="Mulai pembelian baru?"
        message={withUnsavedSum(
          `Ada ${lost.toLowerCase()} yang belum disimpan ke bill ini. Mulai pembelian baru? ${lost} itu hilang, bill-nya tetap tersimpan di Open Bill.`,
        )}
        danger
        confirmLabel="Ya, mulai baru"
        onCancel={() => setLost(null)}
        onConfirm={clear}
      />
    ),
  };
}
