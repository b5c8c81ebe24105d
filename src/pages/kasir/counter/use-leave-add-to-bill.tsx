import { useState, type ReactNode } from 'react';
import { useStepBack } from '@/components/use-step-back';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { countNewCartUnits } from '@/lib/order/cart-line';
import { formatQty } from '@/lib/money/quantity';
import { pathOf } from '@/lib/shell/screens';
import { withUnsavedSum } from '@/pages/kasir/with-unsaved-sum';
import { useCartStore } from '@/stores/cart.store';

/** Back to where the bill was chosen; what wasn't sent is thrown away only after asking. */
export function useLeaveAddToBill(): { leave: () => void; question: ReactNode } {
  const stepBack = useStepBack();
  const [unsent, setUnsent] = useState(0);
  const goBack = () => {
    const { modeTambah, clearCart } = useCartStore.getState();
    setUnsent(0);
    clearCart();
    stepBack(modeTambah?.kembali || pathOf('openBills'));
  };
  return {
    leave: () => {
      const units = countNewCartUnits(useCartStore.getState().items);
      if (units > 0) setUnsent(units);
      else goBack();
    },
    question: unsent > 0 && (
      <ConfirmDialog
        danger
        title="Keluar dari bill ini?"
        message={withUnsavedSum(`Buang ${formatQty(unsent)} menu yang belum dikirim?`)}
        confirmLabel="Ya, buang"
        onCancel={() => setUnsent(0)}
        onConfirm={goBack}
      />
    ),
  };
}
