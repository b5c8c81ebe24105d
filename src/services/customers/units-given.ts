import type { AppliedDiscount } from '@/lib/order/cart-line';
import { roundRupiah } from '@/lib/money/order-totals';
import type { OrderedWith, PromoLine } from './promo-lines';
import { isTargetOf } from './promo-target';
import { wasRunningAt, type Promotion } from './promo-period';

/** What a promotion has given away of a saved line, or made cheaper. */
export interface GivenUnits {
  units: number;
  discount: AppliedDiscount | null;
}

/** By line id. */
export type GivenByLine = ReadonlyMap<string, GivenUnits>;

/** Whether other dishes still earn what the promotion has given for this one. Its owner may have changed it since. */
export function isEarnedFor(
  { type, get_item_id }: Promotion,
  { menu_item_id }: Pick<PromoLine, 'menu_item_id'>,
): boolean {
  return type === 'buy_x_get_y' && get_item_id === menu_item_id;
}

/** How much of the gift is given away. */
export function freePercent({ get_discount_pct }: Promotion): number {
  return Math.min(100, Math.max(0, get_discount_pct ?? 100));
}

/** Whether the promotion counts what was ordered then. */
export function wasRunningWith(by: Promotion, { at, along }: OrderedWith): boolean {
  return along?.has(by.id) === true || wasRunningAt(by, at);
}

/** How many units on these lines earn the promotion's gifts. */
export function unitsBought(by: Promotion, lines: readonly PromoLine[], isRunning: boolean): number {
  const earns = (line: PromoLine) =>
    !line.added_by_promo &&
    isTargetOf(by, line) &&
    (line.ordered ? wasRunningWith(by, line.ordered) : isRunning);
  return lines.reduce((sum, line) => sum + (earns(line) ? line.quantity : 0), 0);
}

/** What the promotion takes off so many units of a dish. */
export function unitsDiscount(by: Promotion, unitPrice: number, units: number): AppliedDiscount {
  const value = freePercent(by);
  return {
    source: 'promo',
    value_type: 'percent',
    value,
    amount: roundRupiah(((unitPrice * value) / 100) * units),
    label: `${by.name} (${value === 100 ? 'GRATIS' : `-${value}%`})`,
    promotion_id: by.id,
    voucher_id: null,
    approved_by: null,
  };
}

/**
 * What each promotion has given on a saved bill. Where several have made units of one line cheaper, its discount names
 * only the first of them: what was bought tells the others' part.
 */
export function unitsGiven(
  promotions: readonly Promotion[],
  saved: readonly PromoLine[],
): ReadonlyMap<Promotion, GivenByLine> {
  const given = new Map(promotions.map((promotion) => [promotion, new Map<string, GivenUnits>()]));
  const untaken = (by: Promotion) => {
    const earned = Math.floor(unitsBought(by, saved, false) / (by.buy_qty || 1)) * by.get_qty;
    return [...given.get(by)!.values()].reduce((left, { units }) => left - units, earned);
  };
  const gifts = saved.filter((line) => line.added_by_promo);
  for (const line of [...gifts, ...saved.filter((one) => !one.added_by_promo)]) {
    const { added_by_promo, line_id, quantity } = line;
    const discount = line.ordered?.promotion ?? null;
    const giving = promotions.filter((one) => isEarnedFor(one, line));
    const first = giving.find(({ id }) => id === (added_by_promo ?? discount?.promotion_id));
    if (!first) continue;
    if (added_by_promo || !discount) {
      given.get(first)!.set(line_id, { units: quantity, discount });
      continue;
    }
    const others = giving.filter((one) => one !== first);
    for (const [by, share] of sharesOf(line, discount, [first, ...others], untaken)) {
      given.get(by)!.set(line_id, share);
    }
  }
  return given;
}

/** Who has given what of one line's discount. What doesn't come out even is all the first one's. */
function sharesOf(
  { quantity, unit_price }: PromoLine,
  discount: AppliedDiscount,
  [first, ...others]: readonly [Promotion, ...Promotion[]],
  untaken: (by: Promotion) => number,
): [Promotion, GivenUnits][] {
  const each = discount.value_type === 'percent' ? (unit_price * discount.value) / 100 : 0;
  const unitsOf = (amount: number) =>
    Math.min(quantity, Math.max(1, each > 0 ? Math.round(amount / each) : quantity));
  const shares: [Promotion, GivenUnits][] = [];
  let { amount } = discount;
  let unitsLeft = quantity;
  for (const other of others) {
    const unexplained = amount - each * Math.max(1, untaken(first));
    const most = Math.round(unexplained / unitsDiscount(other, unit_price, 1).amount);
    const units = Math.min(most, untaken(other));
    if (!(units > 0)) continue;
    const share = unitsDiscount(other, unit_price, units);
    shares.push([other, { units, discount: share }]);
    amount -= share.amount;
    unitsLeft -= units;
  }
  const units = unitsOf(amount);
  // Each share was rounded by itself.
  const isEven = units <= unitsLeft && Math.abs(amount - each * units) <= shares.length;
  if (shares.length === 0 || !isEven) return [[first, { units: unitsOf(discount.amount), discount }]];
  return [[first, { units, discount: { ...discount, amount } }], ...shares];
}
