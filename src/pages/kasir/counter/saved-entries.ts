import type { AppliedDiscount } from '@/lib/order/cart-line';
import type { ResumedOrder } from '@/services/order/open-orders';
import type { Cart } from '@/stores/cart.store';

const TYPED = ['customerName', 'customerPhone', 'customerAddress', 'notes'] as const;

/** Whether the bill has saved what staff typed into the cart and gave away in it; its quantities aside. */
export function hasSavedEntries(cart: Cart, saved: ResumedOrder): boolean {
  const lines = new Map(saved.items.map((line) => [line.line_id, line]));
  return (
    TYPED.every((field) => cart[field].trim() === saved[field].trim()) &&
    givenByHand(cart.orderDiscount) === givenByHand(saved.orderDiscount) &&
    cart.items.every(({ line_id, notes, discount }) => {
      const line = lines.get(line_id);
      return (notes ?? '') === (line?.notes ?? '') && givenByHand(discount) === givenByHand(line?.discount);
    })
  );
}

/** Promotions come and go with the hour, and find the new bill by themselves. */
function givenByHand(discount: AppliedDiscount | null | undefined): number {
  return discount && discount.source !== 'promo' ? discount.amount : 0;
}
