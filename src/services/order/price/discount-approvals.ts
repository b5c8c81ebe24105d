import { discountLimits, isOverAmountLimit, isOverPercentLimit } from '@/lib/money/discount-limit';
import { lineAmount, sumLineNet } from '@/lib/money/order-totals';
import { toMilli } from '@/lib/money/quantity';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { discountToApprove, dishToApprove, type RowToApprove } from '@/lib/order/to-approve';
import { holderOf } from '@/lib/people/hak-akses';
import { ownApproval } from '@/services/accounts/rights/approval';
import { PESAN_PERSETUJUAN_TIDAK_SAH, may } from '@/services/accounts/rights/person';
import { billContent } from '@/services/order/ground/bill-content';
import type { BillContent } from './price-bill';
import { PerluPersetujuanDiskon } from '@/services/order/ground/refusals';
import type { SaleFacts } from '@/services/order/ground/sale-facts';
import type { StoredBill } from '@/services/order/ground/stored-bill';

const CENT = 0.01;

/** What the discounts of a cart are judged by. */
export interface GivenDiscounts extends BillContent {
  userId: string;
  /** The kitchen takes dishes off the bill: whoever gave something on them didn't know. */
  refusedLine?: string;
  /** The bill is paid now, and doesn't only grow. */
  isPaid?: boolean;
}

/**
 * Who gives a discount answers for it, once: what is stored with a bill stands, whoever takes the money. Only a
 * percentage may have grown with the bill, or with what is weighed, beyond what anybody has allowed. That ends with the
 * payment.
 * Gives the cart with the approver of each large discount.
 */
export function withApprovals(
  facts: Pick<SaleFacts, 'settings' | 'person'>,
  bill: StoredBill | null,
  given: GivenDiscounts,
): BillContent {
  const added = addedDiscounts(bill, given);
  const approved = (
    discount: AppliedDiscount | null,
    base: number,
    kind: 'item' | 'order',
    lineId?: string,
  ) => {
    const isAdded = discount !== null && added.has(discount);
    if (!discount || (!isAdded && !(given.isPaid && mayHaveGrown(bill, discount, lineId)))) return discount;
    if (isAdded) assertMayDiscount(facts, given, kind);
    return allowed(facts, given, discount, base, kind);
  };
  return {
    items: given.items.map((line) => {
      const discount = approved(line.discount, lineAmount(line), 'item', line.line_id);
      return discount === line.discount ? line : { ...line, discount };
    }),
    orderDiscount: approved(given.orderDiscount, sumLineNet(given.items), 'order'),
  };
}

/** The discounts by hand that the bill didn't have, or not as large a part of it. */
export function addedDiscounts(
  bill: StoredBill | null,
  { items, orderDiscount, refusedLine }: Omit<GivenDiscounts, 'userId'>,
): ReadonlySet<AppliedDiscount> {
  const saved = bill && billContent(bill);
  const lines = new Map(items.map((line) => [line.line_id, line]));
  const savedLines = new Map(saved?.items.map((line) => [line.line_id, line]));
  const isLess = (before: CartLine) =>
    !refusedLine && toMilli(lines.get(before.line_id)?.quantity ?? 0) < toMilli(before.quantity);
  const added = items.filter(({ line_id, discount }) => {
    const before = savedLines.get(line_id);
    return discount && isMore(discount, before?.discount, before !== undefined && isLess(before));
  });
  const isWholeLess = saved?.items.some((line) => !line.added_by_promo && isLess(line)) ?? false;
  return new Set([
    ...added.map(({ discount }) => discount!),
    ...(orderDiscount && isMore(orderDiscount, saved?.orderDiscount, isWholeLess) ? [orderDiscount] : []),
  ]);
}

function isMore(
  given: AppliedDiscount,
  before: AppliedDiscount | null | undefined,
  /** Of fewer dishes the same rupiah are a larger part. */
  isOnLess: boolean,
): boolean {
  if (given.source !== 'manual') return false;
  if (before?.source !== 'manual') return true;
  if (given.value_type === 'percent' && before.value_type === 'percent') return given.value > before.value;
  return isOnLess || given.amount > before.amount + CENT;
}

/** Unless whoever has allowed it did so for as much as it is now. */
function mayHaveGrown(bill: StoredBill | null, discount: AppliedDiscount, lineId?: string): boolean {
  if (discount.source !== 'manual' || discount.value_type !== 'percent') return false;
  const { approved_by: by } = discount;
  const isIts = (row: { order_item_id: string | null }) => (row.order_item_id ?? undefined) === lineId;
  return !by || !bill?.discounts.some((row) => isIts(row) && row.approved_by === by);
}

function assertMayDiscount(
  { person }: Pick<SaleFacts, 'person'>,
  { userId }: GivenDiscounts,
  kind: 'item' | 'order',
): void {
  if (may(person(userId), holderOf(`can_discount_${kind}`))) return;
  throw new Error(`User tidak memiliki izin memberi diskon ${kind}.`);
}

function allowed(
  { settings, person }: Pick<SaleFacts, 'settings' | 'person'>,
  given: GivenDiscounts,
  discount: AppliedDiscount,
  base: number,
  kind: 'item' | 'order',
): AppliedDiscount {
  const limits = discountLimits(settings);
  if (!isOverPercentLimit(discount.amount, base, limits) && !isOverAmountLimit(discount.amount, limits)) {
    return discount;
  }
  const alone = holderOf('can_discount_bypass_approval');
  const own = ownApproval(person(given.userId), alone);
  if (own) return { ...discount, approved_by: discount.approved_by || own };
  if (!discount.approved_by) {
    throw new PerluPersetujuanDiskon(`Diskon ${kind} memerlukan persetujuan manager.`, unapproved(given));
  }
  if (!may(person(discount.approved_by), alone)) throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
  return discount;
}

/** All that the superior's name will stand under, and not only the discount that has made us ask. The largest first. */
function unapproved({ items, orderDiscount }: GivenDiscounts): RowToApprove[] {
  const given = [
    ...items.map((line) => ({
      what: dishToApprove(line),
      base: lineAmount(line),
      discount: line.discount,
    })),
    { what: 'Diskon order', base: sumLineNet(items), discount: orderDiscount },
  ];
  return given
    .flatMap(({ what, base, discount }) =>
      discount?.source === 'manual' && !discount.approved_by ? [{ what, base, amount: discount.amount }] : [],
    )
    .sort((one, other) => other.amount - one.amount)
    .map(({ what, base, amount }) => discountToApprove(what, amount, base));
}
