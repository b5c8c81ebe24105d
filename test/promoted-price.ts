import type { Tables } from '@/db/rows';

type Promotion = Tables['promotions'];

/** Fish is sold by the kilo, cake and tea are sweets. */
export const PRICES = { kopi: 18_000, teh: 8000, kue: 22_000, ikan: 90_000 };
export type Dish = keyof typeof PRICES;

/** How much of each dish the guests want, without what comes as a gift. */
export type Ordered = ReadonlyMap<Dish, number>;

/**
 * What dishes that are ordered at one moment cost with these promotions. Reckoned by dish, and not line by
 * line: gifts cost nothing, so they don't appear.
 */
export function priceOf(
  ordered: Ordered,
  promotions: readonly Promotion[],
  voucherId: string | null,
  /** What the saved bill has been given: without new dishes it is never more. */
  before?: GivenUnits,
): number {
  const units = givenUnits(ordered, promotions, before);
  const given = new Map<Dish, number>();
  for (const gift of promotions) {
    const dish = gift.get_item_id as Dish;
    const worth = ((units.get(gift.id) ?? 0) * PRICES[dish] * (gift.get_discount_pct ?? 0)) / 100;
    given.set(dish, (given.get(dish) ?? 0) + worth);
  }
  const net = sum([...ordered], ([dish, quantity]) => {
    const worth = PRICES[dish] * quantity;
    const offers = promotions.filter((one) => isForDishes(one) && isFor(one, dish));
    return worth - Math.max(given.get(dish) ?? 0, ...offers.map((one) => takenOff(worth, one)));
  });
  const voucher = promotions.find(({ id }) => id === voucherId);
  const whole = promotions.filter(({ type }) => type === 'discount_order');
  return net - Math.max(0, ...(voucher ? [voucher] : whole).map((one) => takenOff(net, one)));
}

/**
 * Whether only the dishes count, and not how they came together. What they had off when they were ordered they keep, even
 * where fewer of them would get something better.
 */
export function isWithoutHistory(promotions: readonly Promotion[]): boolean {
  return promotions.every(({ type }) => type === 'buy_x_get_y' || type === 'voucher');
}

/** By promotion, how many portions that the guests ordered themselves cost less because others were bought. */
export type GivenUnits = ReadonlyMap<string, number>;

export function givenUnits(
  ordered: Ordered,
  promotions: readonly Promotion[],
  before?: GivenUnits,
): GivenUnits {
  const left = new Map(ordered);
  const given = new Map<string, number>();
  const gifts = promotions
    .filter(({ type }) => type === 'buy_x_get_y')
    .toSorted((a, b) => b.get_discount_pct! - a.get_discount_pct! || (a.id < b.id ? -1 : 1));
  for (const gift of gifts) {
    const dish = gift.get_item_id as Dish;
    if (dish === 'ikan') continue;
    const most = before ? (before.get(gift.id) ?? 0) : Infinity;
    const units = Math.min(earnedUnits(ordered, gift), left.get(dish) ?? 0, most);
    left.set(dish, (left.get(dish) ?? 0) - units);
    given.set(gift.id, units);
  }
  return given;
}

/** How many portions these dishes make cheaper, ordered already or not. */
export function earnedUnits(ordered: Ordered, gift: Promotion): number {
  if (gift.type !== 'buy_x_get_y') return 0;
  const bought = sum([...ordered], ([dish, quantity]) =>
    dish !== 'ikan' && isFor(gift, dish) ? quantity : 0,
  );
  return Math.floor(bought / gift.buy_qty!) * gift.get_qty!;
}

/** The least that more of a dish can cost: of what comes later, only percentages take anything off. */
export function leastFor(dish: Dish, quantity: number, promotions: readonly Promotion[]): number {
  const left = (among: readonly Promotion[]) =>
    Math.min(1, ...among.map(({ value_type, value }) => (value_type === 'percent' ? 1 - value / 100 : 1)));
  const onDish = promotions.filter((one) => isForDishes(one) && isFor(one, dish));
  const onBill = promotions.filter(({ type }) => type === 'discount_order' || type === 'voucher');
  return PRICES[dish] * quantity * left(onDish) * left(onBill);
}

function isForDishes({ type }: Promotion): boolean {
  return type === 'discount_item' || type === 'time_promo';
}

function isFor({ item_id, category_id }: Promotion, dish: Dish): boolean {
  if (item_id) return item_id === dish;
  return !category_id || dish === 'kue' || dish === 'teh';
}

function takenOff(worth: number, { value_type, value }: Promotion): number {
  return value_type === 'percent' ? Math.round((worth * value) / 100) : Math.min(worth, value);
}

function sum<Value>(values: readonly Value[], of: (value: Value) => number): number {
  return values.reduce((total, value) => total + of(value), 0);
}
