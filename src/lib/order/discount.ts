import { roundRupiah } from '@/lib/money/order-totals';
import type { AppliedDiscount } from './cart-line';

const CENT = 0.01;
/** What another device may have rounded otherwise. */
const HALF_RUPIAH = 0.5;

/** Given by staff, rather than earned with a promotion or a voucher. */
export const isByHand = (row: { promotion_id?: unknown; voucher_id?: unknown }) =>
  !row.promotion_id && !row.voucher_id;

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
  const amount = discountWorth(base, discount);
  const { approval, approved_by: by } = discount;
  const approved_by = approval && amount > allowedOn(base, approval) + CENT ? null : (approval?.by ?? by);
  return amount === discount.amount && approved_by === by ? discount : { ...discount, amount, approved_by };
}

/** The same for one that comes from the database, where it stands as it was reckoned for what was there then. */
export function storedDiscountOn(base: number, discount: AppliedDiscount): AppliedDiscount {
  const current = discountOn(base, discount);
  const isSame = discount.amount <= base && Math.abs(current.amount - discount.amount) <= HALF_RUPIAH;
  return isSame ? discount : current;
}

/** A tenth of a party's dishes that a superior has allowed isn't the whole price of the one that is left. */
function allowedOn(base: number, { amount, of = 0 }: NonNullable<AppliedDiscount['approval']>): number {
  return of > base ? (amount * base) / of : amount;
}

/** What somebody has given, to be compared. Promotions come and go with the hour, and find the bill by themselves. */
export function givenByHand(discount: AppliedDiscount | null | undefined): string {
  if (!discount || discount.source === 'promo') return '';
  return `${discount.value_type} ${discount.value} ${discount.voucher_id ?? ''}`;
}
