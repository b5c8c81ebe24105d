import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { unsavedSubtotal } from '@/lib/order/cart-line';
import { useCartStore } from '@/stores/cart.store';
import { readCartTotals } from './use-cart-totals';

/**
 * A question whose "yes" empties the cart, and what would be lost: the total that the cart shows, or of a saved bill
 * the dishes that were added to it.
 */
export function withUnsavedSum(question: string): ReactNode {
  const { items, currentOrderId } = useCartStore.getState();
  const lost = unsavedSubtotal(items);
  if (lost === 0) return question;
  return (
    <>
      {question}
      <span className="mt-3 flex flex-wrap items-baseline justify-between gap-x-3 text-tinta">
        Belum disimpan{' '}
        <Amount
          value={currentOrderId ? lost : (readCartTotals()?.total ?? lost)}
          size="judul"
          className="ml-auto"
        />
      </span>
      {currentOrderId && <span className="block text-kecil">Harga sebelum pajak dan service.</span>}
    </>
  );
}
