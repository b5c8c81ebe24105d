/*
 * Turns a cart into one text to compare, sorting lines and their options so that their order
 * doesn't count.
 */
import { discountAmountOf, type CartLine } from './cart-line';

type Signed = {
  items: readonly CartLine[];
  orderDiscount: { amount: number } | null;
};

/** Equal for carts that are charged and made alike, in whatever order their lines stand. */
export function cartSignature({ items, orderDiscount }: Signed): string {
  const lines = items.map(({ line_id, quantity, unit_price, notes, teknisi_id, discount, modifiers }) => {
    const options = modifiers.map(({ modifier_id, option_id, option_name, price }) =>
      JSON.stringify([modifier_id, option_id, option_name, price]),
    );
    // A missing note equals an empty one, and of a discount only the amount counts, not its source
    // or who approved it.
    const rest = [notes ?? '', teknisi_id ?? '', discountAmountOf(discount), options.toSorted()];
    return JSON.stringify([line_id, quantity, unit_price, ...rest]);
  });
  return JSON.stringify([lines.toSorted(), orderDiscount?.amount ?? 0]);
}
