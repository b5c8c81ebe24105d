import { lineAmount, roundRupiah, sumLineNet } from '@/lib/money/order-totals';
import { toMilli } from '@/lib/money/quantity';
import type { AppliedDiscount, CartLine } from './cart-line';

const CENT = 0.01;
/** What another device may have rounded otherwise. */
const HALF_RUPIAH = 0.5;

/** What a discount takes off this much. What staff give is exact; promotions and vouchers give whole rupiah. */
export function discountWorth(
  base: number,
  { source, value_type, value }: Pick<AppliedDiscount, 'source' | 'value_type' | 'value'>,
): number {
  const given = Math.max(0, value);
  const wanted = value_type === 'percent' ? (base * given) / 100 : given;
  if (source === 'manual') return Math.round(Math.min(base, wanted) * 100) / 100;
  return Math.min(roundRupiah(wanted), Math.floor(base));
}

/** The discount as it is on this much now: a percentage follows it, and no discount takes more than there is. */
export function discountOn(base: number, discount: AppliedDiscount): AppliedDiscount {
  const worth = discountWorth(base, discount);
  const amount = Math.min(worth, discount.saved ?? worth);
  const { approval } = discount;
  const approved_by = approval
    ? amount <= approval.amount + CENT
      ? approval.by
      : null
    : discount.approved_by;
  const isSame = discount.amount <= base && Math.abs(amount - discount.amount) <= HALF_RUPIAH;
  if (isSame && approved_by === discount.approved_by) return discount;
  return { ...discount, amount: isSame ? discount.amount : amount, approved_by };
}

/** The lines and the discount on all of them, each discount as it is on what is there now. */
export function withCurrentDiscounts(
  items: readonly CartLine[],
  orderDiscount: AppliedDiscount | null,
): { items: readonly CartLine[]; orderDiscount: AppliedDiscount | null } {
  const current = items.map(withCurrentDiscount);
  return {
    items: current.some((line, index) => line !== items[index]) ? current : items,
    orderDiscount: orderDiscount && discountOn(sumLineNet(current), orderDiscount),
  };
}

/** Of a promotion that the line was saved with, what its saved portions keep. */
export function keptPromotion({ savedPromotion, quantity, ...line }: CartLine): AppliedDiscount | null {
  const saved = line.jumlah_tersimpan ?? 0;
  if (!savedPromotion || saved <= 0) return null;
  const share = Math.min(toMilli(quantity), toMilli(saved)) / toMilli(saved);
  return { ...savedPromotion, amount: Math.floor(savedPromotion.amount * share) };
}

/** Promotions share their discount out over several lines, so they reckon it themselves. */
function withCurrentDiscount(line: CartLine): CartLine {
  if (!line.discount) return line;
  const amount = lineAmount(line);
  const { source } = line.discount;
  const discount =
    source !== 'promo'
      ? discountOn(amount, line.discount)
      : line.discount.amount > amount
        ? { ...line.discount, amount }
        : line.discount;
  return discount === line.discount ? line : { ...line, discount };
}
