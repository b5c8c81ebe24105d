import { cartHasUnsavedChanges } from '@/lib/order/cart-line';
import { cartSignature } from '@/lib/order/cart-signature';
import { givenByHand } from '@/lib/order/discount';
import { toMilli } from '@/lib/money/quantity';
import { ENTRY_NAMES } from '@/services/order/bill/cart-content';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import type { Cart } from './cart.store';

/** Whether the cart of a saved bill holds or lacks something that would be lost with it. */
export function hasUnsavedChanges(cart: Cart): boolean {
  const { items, savedBill } = cart;
  return (
    cartHasUnsavedChanges(items) ||
    (savedBill !== null && hasLess(cart, savedBill)) ||
    hasUnsavedEntries(cart)
  );
}

/** Whether loading the bill anew would lose anything, also what promotions have given the cart since. */
export function differsFromSavedBill(cart: Cart): boolean {
  const { savedBill } = cart;
  if (!savedBill) return false;
  return cartSignature(cart) !== cartSignature(savedBill) || hasUnsavedEntries(cart);
}

/** What staff typed into the cart, gave away in it or chose for it since the bill was opened. */
export function hasUnsavedEntries(cart: Cart): boolean {
  const { savedBill } = cart;
  if (!savedBill) return false;
  const lines = new Map(savedBill.items.map((line) => [line.line_id, line]));
  return (
    ENTRY_NAMES.some((name) => typedIn(cart[name]) !== typedIn(savedBill[name])) ||
    givenByHand(cart.orderDiscount) !== givenByHand(savedBill.orderDiscount) ||
    cart.items.some(({ line_id, notes, teknisi_id, discount }) => {
      const line = lines.get(line_id);
      return (
        (notes ?? '') !== (line?.notes ?? '') ||
        (teknisi_id ?? '') !== (line?.teknisi_id ?? '') ||
        givenByHand(discount) !== givenByHand(line?.discount)
      );
    })
  );
}

const typedIn = (entry: string | number | null) => (typeof entry === 'string' ? entry.trim() : entry);

function hasLess({ items }: Cart, saved: ResumedOrder): boolean {
  const quantities = new Map(items.map((line) => [line.line_id, line.quantity]));
  return saved.items.some(
    ({ line_id, quantity, added_by_promo }) =>
      !added_by_promo && toMilli(quantities.get(line_id) ?? 0) < toMilli(quantity),
  );
}
