import type { AppliedDiscount } from '@/lib/order/cart-line';
import { roundRupiah } from '@/lib/money/order-totals';
import { isTargetOf, type OrderedWith, type PromoLine } from './promo-lines';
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
    const earned = Math.floor(unitsBought(by, saved, false) / (by.buy_qty || 1)) * (by.get_qty ?? 0);
    return [...given.get(by)!.values()].reduce((left, { units }) => left - units, earned);
  };
  const gifts = saved.filter((line) => line.added_by_promo);
  for (const line of [...gifts, ...saved.filter((one) => !one.added_by_promo)]) {
    const { added_by_promo, line_id, quantity, unit_price: price } = line;
    const discount = line.ordered?.promotion ?? null;
    const giving = promotions.filter((one) => isEarnedFor(one, line));
    const first = giving.find(({ id }) => id === (added_by_promo ?? discount?.promotion_id));
    if (!first) continue;
    if (added_by_promo || !discount) {
      given.get(first)!.set(line_id, { units: quantity, discount });
      continue;
    }
    const each = discount.value_type === 'percent' ? (price * discount.value) / 100 : 0;
    const unitsOf = (amount: number) =>
      Math.min(quantity, Math.max(1, each > 0 ? Math.round(amount / each) : quantity));
    let { amount } = discount;
    for (const other of giving) {
      if (other === first) continue;
      const unexplained = amount - each * Math.max(1, untaken(first));
      const most = Math.round(unexplained / unitsDiscount(other, price, 1).amount);
      const units = Math.min(most, untaken(other));
      if (!(units > 0)) continue;
      const share = unitsDiscount(other, price, units);
      given.get(other)!.set(line_id, { units, discount: share });
      amount -= share.amount;
    }
    given.get(first)!.set(line_id, { units: unitsOf(amount), discount: { ...discount, amount } });
  }
  return given;
}
