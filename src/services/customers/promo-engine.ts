/*
 * Decides which promotion each cart line gets and, in a second step, which one applies to the
 * order as a whole. Several sources each produce a map of discounts by line id: what saved
 * portions keep, item promotions, time promotions and buy-x-get-y. For each group of like lines
 * the source worth the most wins, and the others give nothing there. The order promotion has to be
 * computed afterwards, because it takes the chosen line discounts as input. Nothing is stored
 * between calls; the cart, the promotions, the vouchers and the moment are all passed in.
 */
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { discountWorth } from '@/lib/order/discount';
import { lineAmount } from '@/lib/money/order-totals';
import { toMilli } from '@/lib/money/quantity';
import { computeBuyXGetY, type PromoResult } from './buy-x-get-y';
import {
  groupCartLines,
  splitDiscountOverLines,
  type LineDiscounts,
  type LineGroup,
  type PromoLine,
} from './promo-lines';
import { isTargetOf } from './promo-target';
import { automaticPromotions, type Promotion, type Voucher } from './promo-period';
import { isEarnedFor } from './units-given';

export interface OrderPromotion {
  promotion_id: string;
  label: string;
  value_type: AppliedDiscount['value_type'];
  /**
   * The promotion's own setting, a percentage or rupiah depending on `value_type`; `amount` is
   * what it comes to in rupiah.
   */
  value: number;
  amount: number;
}

/** What the promotions give for each of these lines at one moment. */
export function applyPromotions(
  lines: readonly PromoLine[],
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
  /** The lines of the bill as it was saved. */
  saved?: readonly PromoLine[],
): PromoResult {
  // The order of these results is the tie-break: on equal worth a kept discount beats an item
  // promotion, then time, then buy-x-get-y.
  return pickBestPromotionPerGroup(
    lines,
    keptPromotions(lines, promotions),
    itemDiscountPromotions(lines, promotions, vouchers, at),
    timePromotions(lines, promotions, vouchers, at),
    computeBuyXGetY(lines, promotions, vouchers, at, saved),
  );
}

/** Portions keep what a promotion took off them when they were ordered, unless other dishes have earned it. */
function keptPromotions(lines: readonly PromoLine[], promotions: readonly Promotion[]): PromoResult {
  const known = new Map(promotions.map((promotion) => [promotion.id, promotion]));
  const lineDiscounts = new Map<string, AppliedDiscount>();
  for (const line of lines) {
    const promotion = line.ordered?.promotion;
    if (!promotion) continue;
    const by = known.get(promotion.promotion_id ?? '');
    // Skipped lines are left to the other results. A promotion that is no longer in the list can't
    // be checked, so its discount stays.
    if (by && isEarnedFor(by, line)) continue;
    // Everything but the amount is copied as it was saved, so a later change of the promotion's
    // value doesn't reach portions already ordered.
    lineDiscounts.set(line.line_id, { ...promotion, amount: keptAmount(line, promotion) });
  }
  return { lineDiscounts, triggeredBxgy: [] };
}

/** What is left of a saved line's discount with so many of its portions. */
function keptAmount({ quantity, ordered }: PromoLine, { value_type, amount }: AppliedDiscount): number {
  const [then, now] = [toMilli(ordered?.quantity ?? quantity), toMilli(quantity)];
  // What is weighed may have become more. Rupiah are given once all the same.
  const part = value_type === 'nominal' ? Math.min(now, then) : now;
  // An unchanged quantity returns the stored amount without rounding. Of 1,000 given for three
  // portions, two keep floor(1,000 × 2 / 3) = 666. A weight that grows from 0.5 to 0.75 raises a
  // percent discount of 1,000 to 1,500, while a nominal one stays at 1,000.
  return part === then ? amount : Math.floor((amount * part) / then);
}

export function itemDiscountPromotions(
  lines: readonly PromoLine[],
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
): PromoResult {
  const label = ({ name }: Promotion) => name;
  const lineDiscounts = computeGroupPromotions(lines, promotions, vouchers, at, 'discount_item', label);
  return { lineDiscounts, triggeredBxgy: [] };
}

export function timePromotions(
  lines: readonly PromoLine[],
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
): PromoResult {
  const label = ({ name, value_type, value }: Promotion) =>
    value_type === 'percent' ? `${name} (-${value}%)` : name;
  const lineDiscounts = computeGroupPromotions(lines, promotions, vouchers, at, 'time_promo', label);
  return { lineDiscounts, triggeredBxgy: [] };
}

/** The best promotion of one kind for the new lines of each group, shared out over them. */
export function computeGroupPromotions(
  lines: readonly PromoLine[],
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
  type: 'discount_item' | 'time_promo',
  label: (promotion: Promotion) => string,
): LineDiscounts {
  const running = automaticPromotions(promotions, vouchers, at).filter((one) => one.type === type);
  const discounts = new Map<string, AppliedDiscount>();
  if (running.length === 0) return discounts;
  for (const { baris } of groupCartLines(lines)) {
    // Grouping the new lines again gives a subtotal without the saved ones, which keep their own
    // discount. They share one key, so there is at most one group, and none when every line is
    // saved.
    const [group] = groupCartLines(baris.filter((line) => !line.ordered));
    // The saved lines go along too, because rupiah they already received are deducted from what
    // the new ones can get.
    const best = group && bestForGroup(group, running, baris);
    if (!best) continue;
    const shares = splitDiscountOverLines(best.amount, group);
    for (const [index, { line_id }] of group.baris.entries()) {
      discounts.set(line_id, {
        source: 'promo',
        value_type: valueType(best.promotion),
        value: best.promotion.value,
        amount: shares[index]!,
        label: label(best.promotion),
        promotion_id: best.promotion.id,
        voucher_id: null,
        approved_by: null,
      });
    }
  }
  return discounts;
}

/** Promotions never add up on one group of lines; on equal worth the earlier result wins. */
export function pickBestPromotionPerGroup(
  lines: readonly PromoLine[],
  ...results: readonly PromoResult[]
): PromoResult {
  const lineDiscounts = new Map<string, AppliedDiscount>();
  // A saved line chooses for itself, while the new lines of a group choose together.
  for (const baris of groupCartLines(lines).flatMap(apartFromSaved)) {
    let best: [string, AppliedDiscount][] = [];
    // Below zero, so that a result whose entries add up to 0 can still be chosen over having none.
    let bestWorth = -1;
    for (const result of results) {
      const entries = baris.flatMap(({ line_id }): [string, AppliedDiscount][] => {
        const discount = result.lineDiscounts.get(line_id);
        return discount ? [[line_id, discount]] : [];
      });
      const worth = entries.reduce((sum, [, { amount }]) => sum + amount, 0);
      if (entries.length > 0 && worth > bestWorth) {
        best = entries;
        bestWorth = worth;
      }
    }
    // Only the winner's entries are copied. A line of the group that the winner doesn't cover
    // stays without a discount, even if another result had one for it.
    for (const [lineId, discount] of best) lineDiscounts.set(lineId, discount);
  }
  // Free units are passed on from every result, also where their discount lost on some group.
  return { lineDiscounts, triggeredBxgy: results.flatMap((result) => result.triggeredBxgy) };
}

/** The best promotion on what the discounts of the lines leave. */
export function computeOrderPromotion(
  lines: readonly PromoLine[],
  lineDiscounts: LineDiscounts,
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
): OrderPromotion | null {
  // Clamped line by line, so a discount larger than its line doesn't eat into what the other lines
  // leave.
  const left = lines.reduce(
    (sum, line) => sum + Math.max(0, lineAmount(line) - (lineDiscounts.get(line.line_id)?.amount ?? 0)),
    0,
  );
  let best: OrderPromotion | null = null;
  for (const promotion of automaticPromotions(promotions, vouchers, at)) {
    if (promotion.type !== 'discount_order') continue;
    const amount = worthOf(promotion, left);
    // Strictly more is needed: the first of equals stays, and a promotion worth 0 is never
    // returned.
    if (amount <= (best?.amount ?? 0)) continue;
    const { id, name, value } = promotion;
    best = { promotion_id: id, label: name, value_type: valueType(promotion), value, amount };
  }
  return best;
}

function bestForGroup(
  group: LineGroup,
  promotions: readonly Promotion[],
  withSaved: readonly PromoLine[],
): { promotion: Promotion; amount: number } | null {
  let best: { promotion: Promotion; amount: number } | null = null;
  for (const promotion of promotions) {
    // The first line can answer for all, since lines of one group share their menu item.
    if (!isTargetOf(promotion, group.baris[0]!)) continue;
    // A copy with the remainder, used for the sums alone; the result carries the original
    // promotion, whose value is shown on the line.
    const left = { ...promotion, value: promotion.value - givenOnce(promotion, withSaved) };
    const raw = rawDiscount(group.subtotal, left);
    // The uncapped worth is compared with a capped amount, so among promotions that exceed the
    // subtotal the last one is taken.
    if (raw > (best?.amount ?? 0)) best = { promotion, amount: worthOf(left, group.subtotal) };
  }
  return best;
}

/** Rupiah are given once for a dish, however often it is ordered. */
function givenOnce(promotion: Promotion, lines: readonly PromoLine[]): number {
  if (valueType(promotion) === 'percent') return 0;
  // Counts what the saved portions still keep. If 5,000 was given for two portions and one is
  // left, 2,500 counts as given and a new portion can get the other 2,500.
  return lines.reduce((sum, line) => {
    const given = line.ordered?.promotion;
    return given?.promotion_id === promotion.id ? sum + keptAmount(line, given) : sum;
  }, 0);
}

/** A saved line has its own history. */
function apartFromSaved({ baris }: LineGroup): PromoLine[][] {
  const added = baris.filter((line) => !line.ordered);
  // The new lines are added only if there are some, so no empty group reaches the comparison.
  return [
    ...baris.filter((line) => line.ordered).map((line) => [line]),
    ...(added.length > 0 ? [added] : []),
  ];
}

function worthOf(promotion: Promotion, base: number): number {
  return discountWorth(base, { source: 'promo', value_type: valueType(promotion), value: promotion.value });
}

/**
 * Neither capped at the base nor rounded. A negative value, also one left after deducting what was
 * given, counts as 0.
 */
function rawDiscount(base: number, promotion: Promotion): number {
  const value = Math.max(0, promotion.value);
  return valueType(promotion) === 'percent' ? (base * value) / 100 : value;
}

/**
 * Anything other than 'percent' is treated as rupiah.
 */
function valueType({ value_type }: Promotion): AppliedDiscount['value_type'] {
  return value_type === 'percent' ? 'percent' : 'nominal';
}
