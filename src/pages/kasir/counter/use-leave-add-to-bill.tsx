import type { ReactNode } from 'react';
import { useStepBack } from '@/components/use-step-back';
import { countNewCartUnits } from '@/lib/order/cart-line';
import { formatQty } from '@/lib/money/quantity';
import { pathOf } from '@/lib/shell/screens';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { useCartStore } from '@/stores/cart.store';

/** Back to where the bill was chosen. */
export function useLeaveAddToBill(): { leave: () => void; question: ReactNode } {
  const stepBack = useStepBack();
  const { emptyCart, question } = useBillIntoCart();
  const leave = async () => {
    const { modeTambah, items } = useCartStore.getState();
    const isLeft = await emptyCart({
      title: 'Keluar dari bill ini?',
      message: `Buang ${formatQty(countNewCartUnits(items))} menu yang belum dikirim?`,
      confirmLabel: 'Ya, buang',
    });
    if (isLeft) stepBack(modeTambah?.kembali || pathOf('openBills'));
  };
  return { leave: () => void leave(), question };
}
