import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { unsavedSubtotal } from '@/lib/order/cart-line';
import { useCartStore } from '@/stores/cart.store';

/** A question whose "yes" empties the cart, and what the dishes cost that would be lost. */
export function withUnsavedSum(question: string): ReactNode {
  const sum = unsavedSubtotal(useCartStore.getState().items);
  if (sum === 0) return question;
  return (
    <>
      {question}
      <span className="mt-3 flex flex-wrap items-baseline justify-between gap-x-3 text-tinta">
        Belum disimpan <Amount value={sum} size="judul" className="ml-auto" />
      </span>
    </>
  );
}
