import type { PricedLine, Tariff } from '@/lib/money/order-totals';
import { exactBill } from './exact-bill';

/** What guests order: some of it is cheaper, or brings something else along. */
export const DISHES = ['kopi', 'teh', 'soto', 'pisang', 'nasi'] as const;
export type Dish = (typeof DISHES)[number];

export type Offer = 'happy' | 'gift' | 'half' | 'tenth';

/** Which offers run by the clock, and which are switched on besides. */
export interface Moment {
  inTime: ReadonlySet<Offer>;
  isOn: ReadonlySet<Offer>;
  prices: Readonly<Record<Dish, number>>;
}

type Discount = { percent: number } | { rupiah: number };

export interface ModelLine {
  dish: Dish | 'kue';
  quantity: number;
  price: number;
  /** Offers of the time when it was ordered; a line that isn't saved has none yet. */
  since: ReadonlySet<Offer> | null;
  /** Portions at half price. */
  halves: number;
  isHappy: boolean;
  discount: Discount | null;
}

export interface ModelBill {
  lines: ModelLine[];
  discount: (Discount & { by: 'staff' | 'offer' }) | null;
}

/** What a bill costs besides its dishes: less for its member, more for whoever carries it. */
export interface Besides {
  member: number;
  fee: number;
}

export const NOTHING: Besides = { member: 0, fee: 0 };

/** A saved bill, and what somebody is making of it: the same lines first, some of them smaller or gone. */
export function reckon(saved: ModelBill, wanted: ModelBill, now: Moment, isJoined = false): ModelBill {
  const runs = (offer: Offer) => now.inTime.has(offer) && now.isOn.has(offer);
  const isNew = (line: ModelLine) => line.since === null;
  const isAdding = isJoined || wanted.lines.some(isNew);
  const ordered = (lines: readonly ModelLine[], dish: Dish, offer: Offer) =>
    total(lines, (line) =>
      line.dish === dish && (line.since?.has(offer) ?? runs(offer)) ? line.quantity : 0,
    );
  /** Each `buy` of a dish, here or paid apart, earn one. */
  const earned = (offer: Offer, dish: Dish, buy: number, given: number, by = wanted.lines): number => {
    const paidApart = Math.max(0, given * buy - ordered(saved.lines, dish, offer));
    const all = Math.floor((ordered(by, dish, offer) + paidApart) / buy);
    return isAdding && runs(offer) ? all : Math.min(all, given);
  };

  const lines = wanted.lines
    .filter(({ dish }) => dish !== 'kue')
    .map((line) => ({
      ...line,
      price: isNew(line) ? now.prices[line.dish as Dish] : line.price,
      isHappy: isNew(line) ? line.dish === 'kopi' && runs('happy') : line.isHappy,
    }));
  const cakes = saved.lines.filter(({ dish }) => dish === 'kue');
  const gifts = earned(
    'gift',
    'teh',
    1,
    total(cakes, ({ quantity }) => quantity),
  );

  const halves = total(saved.lines, (line) => line.halves);
  let left = earned('half', 'soto', 2, halves);
  const bananas = lines.filter(({ dish }) => dish === 'pisang');
  for (const line of bananas) left -= line.halves = Math.min(line.halves, line.quantity, left);
  if (isAdding && runs('half')) {
    const known = wanted.lines.filter((line) => !isNew(line));
    const all = earned('half', 'soto', 2, halves);
    // What was ordered at its full price gets cheaper only by what is ordered now.
    let late = isJoined ? all : all - earned('half', 'soto', 2, halves, known);
    for (const line of bananas.filter(({ since }) => since?.has('half') ?? true)) {
      const more = Math.min(left, line.quantity - line.halves, isNew(line) ? left : late);
      line.halves += more;
      left -= more;
      if (!isNew(line)) late -= more;
    }
  }
  const bill = { lines: gifts > 0 ? [...lines, cake(gifts)] : lines, discount: wanted.discount };
  if (bill.discount?.by === 'staff') return bill;
  bill.discount = saved.discount?.by === 'offer' ? saved.discount : null;
  const tenth = { percent: 10, by: 'offer' as const };
  if (isAdding && !isJoined && runs('tenth') && rupiah(bill, tenth) > rupiah(bill, bill.discount)) {
    bill.discount = tenth;
  }
  return bill;
}

/** What two bills had off, which nobody gets more or less of by joining them. The same percentage stays one. */
export function joinedDiscount(one: ModelBill, other: ModelBill): ModelBill['discount'] {
  const [first, second] = [one.discount, other.discount];
  const both = rupiah(one, first) + rupiah(other, second);
  const lines = [...one.lines, ...other.lines];
  const isSame =
    first && second && 'percent' in first && 'percent' in second && first.percent === second.percent;
  if (isSame && rupiah({ lines, discount: first }, first) === both) return first;
  const by = (first ?? second)?.by;
  return by ? { rupiah: both, by } : null;
}

/** The bill once it is stored, where a discount of nothing is none. */
export function kept(bill: ModelBill, now: Moment): ModelBill {
  const lines = bill.lines.map((line) => ({ ...line, since: line.since ?? now.inTime }));
  return { lines, discount: rupiah(bill, bill.discount) > 0 ? bill.discount : null };
}

/** What the bill comes to; more than one where a double can't tell. */
export function totalsOf(bill: ModelBill, tariff: Tariff, { member, fee }: Besides): number[] {
  const discount = bill.discount && { amount: rupiah(bill, bill.discount) };
  return exactBill(pricedLines(bill), tariff, discount, member).total.map((total) => total + fee);
}

function pricedLines({ lines }: ModelBill): PricedLine[] {
  return lines.map((line) => ({
    unit_price: line.price,
    quantity: line.quantity,
    discount: { amount: takenOff(line) },
  }));
}

function takenOff(line: ModelLine): number {
  const worth = line.price * line.quantity;
  if (line.isHappy) return worth / 5;
  if (line.halves > 0) return (line.price / 2) * line.halves;
  return line.discount ? amountOf(line.discount, worth) : 0;
}

function rupiah(bill: ModelBill, discount: ModelBill['discount']): number {
  if (!discount) return 0;
  const net = total(bill.lines, (line) => line.price * line.quantity - takenOff(line));
  if (discount.by === 'staff') return amountOf(discount, net);
  // What staff gave on a dish takes nothing from what the offer promises, as long as there is anything left.
  const promised = total(
    bill.lines,
    (line) => line.price * line.quantity - takenOff({ ...line, discount: null }),
  );
  return Math.min(Math.floor(net), Math.round(amountOf(discount, promised)));
}

function amountOf(discount: Discount, of: number): number {
  return 'percent' in discount ? Math.round(of * discount.percent) / 100 : Math.min(of, discount.rupiah);
}

/** It costs nothing, whatever its price. */
function cake(quantity: number): ModelLine {
  return { dish: 'kue', quantity, price: 0, since: new Set(), halves: 0, isHappy: false, discount: null };
}

function total(lines: readonly ModelLine[], count: (line: ModelLine) => number): number {
  return lines.reduce((sum, line) => sum + count(line), 0);
}
