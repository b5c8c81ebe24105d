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
  // In hundredths: as a quotient, half of one would come out a hair below it.
  const wanted = value_type === 'percent' ? base * given : given * 100;
  if (source === 'manual') return Math.round(Math.min(base * 100, wanted)) / 100;
  return Math.min(roundRupiah(wanted / 100), Math.floor(base));
}

/** The discount as it is on this much now: a percentage follows it, and no discount takes more than there is. */
export function discountOn(base: number, discount: AppliedDiscount): AppliedDiscount {
  const worth = discountWorth(base, discount);
  const amount = Math.min(worth, discount.saved ?? worth);
  const { approval, approved_by: by } = discount;
  const approved_by = approval && amount > approval.amount + CENT ? null : (approval?.by ?? by);
  return amount === discount.amount && approved_by === by ? discount : { ...discount, amount, approved_by };
}

/** The same for one that comes from the database, where it stands as it was reckoned for what was there then. */
export function storedDiscountOn(base: number, discount: AppliedDiscount): AppliedDiscount {
  const current = discountOn(base, discount);
  const isSame = discount.amount <= base && Math.abs(current.amount - discount.amount) <= HALF_RUPIAH;
  return isSame ? discount : current;
}

type Discounted = Readonly<{ items: readonly CartLine[]; orderDiscount: AppliedDiscount | null }>;

/** The discounts of a cart that has changed, each as it is on what is there now. */
export function withCurrentDiscounts(now: Discounted, before: Discounted): Discounted {
  const known = new Set(before.items);
  const items = now.items.map((line) => (known.has(line) ? line : withCurrentDiscount(line)));
  const left = sumLineNet(items);
  const { orderDiscount } = now;
  const isSame = orderDiscount === before.orderDiscount && left === sumLineNet(before.items);
  return {
    items: items.some((line, index) => line !== now.items[index]) ? items : now.items,
    orderDiscount: isSame ? orderDiscount : orderDiscount && discountOn(left, orderDiscount),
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
