import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { groupBy } from '@/lib/group-by';
import { lineAmount, sumLineGross } from '@/lib/money/order-totals';

/** A cart line with what promotions ask of its menu item. */
export interface PromoLine extends Pick<
  CartLine,
  | 'line_id'
  | 'menu_item_id'
  | 'variant_id'
  | 'unit_price'
  | 'quantity'
  | 'satuan'
  | 'modifiers'
  | 'notes'
  | 'added_by_promo'
  | 'diproses'
> {
  category_id: string | null;
  jual_pecahan: boolean;
  /** The business has made the dish or changed it. */
  isOwn?: boolean;
  /** Of a line that is on a saved bill: what it was ordered with. A new line has none. */
  ordered?: OrderedWith;
}

export interface OrderedWith {
  at: string;
  quantity: number;
  /** What a promotion gave for all of them. */
  promotion: AppliedDiscount | null;
  /** Promotions that gave something with the same order, which may have been saved just after their hour. */
  along?: ReadonlySet<string>;
  /** Which of the bills that have been joined it was ordered on. */
  bill?: number;
}

/** By line id. */
export type LineDiscounts = ReadonlyMap<string, AppliedDiscount>;

/** Lines that the guest sees as one: a saved line and a new one of the same, for instance. */
export interface LineGroup {
  baris: PromoLine[];
  subtotal: number;
}

export function groupCartLines(lines: readonly PromoLine[]): LineGroup[] {
  return [...groupBy(lines, groupKey).values()].map((baris) => ({ baris, subtotal: sumLineGross(baris) }));
}

/** Each line's share in whole rupiah; together exactly the amount, none above its own line. */
export function splitDiscountOverLines(amount: number, { baris, subtotal }: LineGroup): number[] {
  if (subtotal <= 0) return baris.map(() => 0);
  const values = baris.map(lineAmount);
  const last = values.length - 1;
  const shares = values.map((value) => Math.floor((amount * value) / subtotal));
  shares[last] = amount - shares.slice(0, last).reduce((sum, share) => sum + share, 0);
  let excess = Math.max(0, shares[last] - values[last]!);
  for (let index = last - 1; index >= 0 && excess > 0; index -= 1) {
    const moved = Math.min(excess, values[index]! - shares[index]!);
    shares[index]! += moved;
    shares[last] -= moved;
    excess -= moved;
  }
  return shares;
}

function groupKey(line: PromoLine): string {
  return [
    line.menu_item_id,
    line.unit_price,
    Boolean(line.added_by_promo),
    line.variant_id ?? '',
    line.modifiers
      .map(({ option_id }) => option_id ?? '')
      .toSorted()
      .join(','),
    line.notes ?? '',
  ].join('|');
}
