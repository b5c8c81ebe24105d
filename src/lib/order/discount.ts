import { lineAmount, roundRupiah, sumLineNet, type PricedLine } from '@/lib/money/order-totals';
import type { Approval } from '@/lib/people/approval';
import type { AppliedDiscount, CartLine } from './cart-line';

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
  return asStored(discount, discountOn(base, discount), base);
}

function asStored(stored: AppliedDiscount, current: AppliedDiscount, most: number): AppliedDiscount {
  const isSame = stored.amount <= most && Math.abs(current.amount - stored.amount) <= HALF_RUPIAH;
  return isSame ? stored : current;
}

/** A line with what has made it cheaper. */
export type DiscountedLine = Omit<PricedLine, 'discount'> & {
  discount?: Pick<AppliedDiscount, 'amount' | 'source'> | null;
};

/**
 * What a discount of the whole bill is one of. Staff take what the lines leave; a promotion promises its part of the
 * dishes' prices, also of one that staff have made cheaper.
 */
export function orderDiscountBase(
  lines: readonly DiscountedLine[],
  { source }: Pick<AppliedDiscount, 'source'>,
): number {
  const isByStaff = ({ discount }: DiscountedLine) => discount?.source === 'manual';
  if (source !== 'promo' || !lines.some(isByStaff)) return sumLineNet(lines);
  return sumLineNet(lines.map((line) => (isByStaff(line) ? { ...line, discount: null } : line)));
}

/** A discount of the whole bill as it is on these lines. It takes no more than they leave. */
export function orderDiscountOn(
  lines: readonly DiscountedLine[],
  discount: AppliedDiscount,
): AppliedDiscount {
  const current = discountOn(orderDiscountBase(lines, discount), discount);
  const left = sumLineNet(lines);
  return current.amount > left ? { ...current, amount: Math.floor(left) } : current;
}

export function storedOrderDiscountOn(
  lines: readonly DiscountedLine[],
  discount: AppliedDiscount,
): AppliedDiscount {
  return asStored(discount, orderDiscountOn(lines, discount), sumLineNet(lines));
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

interface WithDiscounts {
  items: readonly CartLine[];
  orderDiscount: AppliedDiscount | null;
}

/** Somebody has allowed what staff have given, as it is now. */
export function withDiscountsAllowed({ items, orderDiscount }: WithDiscounts, by: Approval) {
  return {
    items: items.map((line) => ({ ...line, discount: allowed(line.discount, lineAmount(line), by) })),
    orderDiscount: allowed(orderDiscount, sumLineNet(items), by),
  };
}

/** The bill as it is stored, with what somebody has allowed in the cart. Nobody is asked for the same discount again. */
export function withApprovalsOf<Bill extends WithDiscounts>(bill: Bill, cart: WithDiscounts): Bill {
  const before = new Map(cart.items.map((line) => [line.line_id, line.discount]));
  const items = bill.items.map((line) => ({
    ...line,
    discount: stillAllowed(line.discount, before.get(line.line_id), lineAmount(line)),
  }));
  return {
    ...bill,
    items,
    orderDiscount: stillAllowed(bill.orderDiscount, cart.orderDiscount, sumLineNet(items)),
  };
}

function stillAllowed(
  stored: AppliedDiscount | null,
  before: AppliedDiscount | null | undefined,
  base: number,
): AppliedDiscount | null {
  const { approval } = before ?? {};
  if (!stored || !approval || givenByHand(stored) !== givenByHand(before)) return stored;
  const { approved_by } = discountOn(base, { ...stored, approval });
  return { ...stored, approval, approved_by };
}

function allowed(discount: AppliedDiscount | null, of: number, by: Approval): AppliedDiscount | null {
  if (discount?.source !== 'manual' || discount.approved_by) return discount;
  return { ...discount, approved_by: by, approval: { by, amount: discount.amount, of } };
}
