import { tailFor, tailOf } from '@/lib/derived-id';
import type { CartLine } from '@/lib/order/cart-line';

/** What people did with one dish, in portions. */
export interface Portions {
  name: string;
  price: number;
  /** It is put on the scales, and stays in one piece. */
  isWeighed: boolean;
  ordered: number;
  calledOff: number;
  /** By a second person, who hadn't heard of the first. */
  calledOffAgain: number;
  paid: number;
  made: number;
  /** Of those ordered, by phone; and of these, beside the bill. */
  byGuests: number;
  beside: number;
  /** How many were ordered at happy hour, and what each of them costs less. */
  reduced: number;
  reduction: number;
}

const UNTOUCHED = {
  ordered: 0,
  calledOff: 0,
  calledOffAgain: 0,
  paid: 0,
  made: 0,
  byGuests: 0,
  beside: 0,
  reduced: 0,
  reduction: 0,
};

interface Discount {
  amount: number;
  isByHand: boolean;
}

/** Of the whole bill. A voucher stays in one piece. */
export type OwnDiscount = { amount: number } | { percent: number; isVoucher?: true };

/** The least and the most that something may be. */
export type Range = readonly [least: number, most: number];

/** As it stood on a tablet when somebody called portions of it off. */
interface SeenLine {
  id: string;
  dish: string;
  quantity: number;
}

interface PaidLine {
  menu_item_id: string;
  quantity: number;
  /** What a promotion has taken off it. */
  reduction: number;
}

type DishOnMenu = Pick<CartLine, 'menu_item_id' | 'name' | 'unit_price' | 'quantity' | 'discount'> &
  Partial<Pick<CartLine, 'satuan'>>;

/** Of those on the menu. */
const ANIS_DISH = 2;

/** What stayed on the bill when a dish was divided is the same line for whoever hasn't heard of that. */
const isRestOf = (id: string, line: string) => tailOf(id) === tailFor(line, 'sisa');

/** What two tablets and their guests did, as anybody would remember who stood beside them. */
export class Book {
  readonly dishes = new Map<string, Portions>();
  readonly #calledOff = new Map<string, { most: number; off: number }>();

  /** After many changes nobody could say which bill a discount has gone with: it may have been paid or called off. */
  constructor(readonly isLongStory: boolean) {}

  /** What Budi's bill was opened with, and keeps whatever comes to it or leaves it. */
  ownDiscount: OwnDiscount | null = null;
  /** For bringing his dishes. */
  fee = 0;
  /** How often a part of it became a bill of its own. */
  divisions = 0;

  /** What was taken off Budi's bill, and not yet off a payment. */
  discounts: Discount[] = [];
  /** The guests have paid with the bill's own percentage off: more than what somebody had put in its place. */
  hasTakenShare = false;
  /** By two people, who may have meant two portions or the same one. */
  isCalledOffTwice = false;
  /** How often somebody led Budi to another table, or joined his bill to Ani's. */
  moves = 0;
  joins = 0;
  /** How often a dish of his went to her bill, and which of them to another table with that. */
  passes = 0;
  carried: string[] = [];
  /** Budi's bill was called off or joined to Ani's: it stays so, unless somebody has taken the money for it. */
  hasEnded = false;
  /** Where the guests were last led. */
  tableId: string | null = null;

  /** At what guests pay for one portion. */
  know({ menu_item_id, name, unit_price, quantity, discount, satuan }: DishOnMenu): void {
    const price = unit_price - (discount?.amount ?? 0) / quantity;
    this.dishes.set(menu_item_id, { name, price, isWeighed: Boolean(satuan), ...UNTOUCHED });
  }

  add(what: 'ordered' | 'calledOff' | 'paid' | 'byGuests' | 'beside', dish: string, portions: number): void {
    this.dishes.get(dish)![what] += portions;
  }

  /** More of it is another piece than the one that was made. */
  weigh(line: SeenLine, weight: number): void {
    const { id, dish, quantity } = line;
    const more = weight - quantity;
    if (more < 0) return this.callOff(line, -more);
    const { most, off } = this.#calledOff.get(id) ?? { most: quantity, off: 0 };
    this.add('ordered', dish, more);
    this.dishes.get(dish)!.made = 0;
    // Whoever refused the piece meant all of it, whatever it weighed by then.
    const moreOff = off === most ? more : 0;
    this.add('calledOff', dish, moreOff);
    this.#calledOff.set(id, { most: most + more, off: off + moreOff });
  }

  /** The portion that was just ordered costs so much less than others. */
  reduce(dish: string, reduction: number): void {
    if (reduction === 0) return;
    const portions = this.dishes.get(dish)!;
    portions.reduced += 1;
    portions.reduction = reduction;
  }

  /** Two may mean the same portions: nobody calls off more of a line than was on it. */
  callOff({ id: seen, dish, quantity }: SeenLine, portions = quantity): void {
    if (this.#isPresent(dish)) return;
    const id =
      [...this.#calledOff.keys()].find((known) => isRestOf(seen, known) || isRestOf(known, seen)) ?? seen;
    const { most, off } = this.#calledOff.get(id) ?? { most: 0, off: 0 };
    const line = { most: Math.max(most, quantity), off: 0 };
    const isWholePiece = portions === quantity && this.dishes.get(dish)!.isWeighed;
    line.off = isWholePiece ? line.most : Math.min(line.most, off + portions);
    const again = Math.max(0, off + portions - line.off);
    this.isCalledOffTwice ||= again > 0;
    this.dishes.get(dish)!.calledOffAgain += again;
    this.#calledOff.set(id, line);
    this.add('calledOff', dish, line.off - off);
    // What was made of it has gone, too.
    if (line.off === line.most) this.dishes.get(dish)!.made = 0;
  }

  /** Where both make a portion, they may mean the same; of what is called off already, it goes to nobody. */
  make({ id, dish, quantity }: SeenLine): void {
    if (this.#isPresent(dish)) return;
    const line = this.#calledOff.get(id);
    const left = line ? line.most - line.off : quantity;
    // Whoever hasn't heard that a piece weighs more has made the old one.
    const isOld = this.dishes.get(dish)!.isWeighed && left > quantity;
    if (left > 0 && !isOld) this.dishes.get(dish)!.made = 1;
  }

  take(money: number, lines: readonly PaidLine[]): void {
    const ordered = lines.filter(({ menu_item_id }) => !this.#isPresent(menu_item_id));
    for (const { menu_item_id, quantity } of ordered) this.add('paid', menu_item_id, quantity);
    const worth = ordered.reduce(
      (sum, line) => sum + this.dishes.get(line.menu_item_id)!.price * line.quantity - line.reduction,
      0,
    );
    if (worth > money) this.discounts = this.isLongStory ? this.#discountsWithout(worth - money) : [];
  }

  /** Whatever nobody has ordered. */
  #isPresent(dish: string): boolean {
    return !this.dishes.has(dish);
  }

  #discountsWithout(amount: number): Discount[] {
    let left = amount;
    return this.discounts.filter((one) => {
      if (one.amount > left) return true;
      left -= one.amount;
      return false;
    });
  }

  /** Portions that somebody has yet to pay. */
  dueOf(dish: string): number {
    const { ordered, calledOff, paid } = this.dishes.get(dish)!;
    return Math.max(0, ordered - calledOff - paid);
  }

  /** Portions that were paid though somebody had paid them before, or called them off. */
  overpaidOf(dish: string): number {
    const { ordered, calledOff, paid } = this.dishes.get(dish)!;
    return Math.min(paid, Math.max(0, paid + calledOff - ordered));
  }

  /** What somebody gave off, and the guests had paid without: of two discounts only those that people give by hand add up. */
  get lostDiscounts(): readonly number[] {
    const own = [...this.dishes].slice(0, 2);
    const isLost =
      !this.isLongStory && own.every(([id]) => this.dueOf(id) === 0) && own.some(([, { paid }]) => paid > 0);
    return isLost ? this.#given : [];
  }

  /** The same of what is left to pay, less the fee for bringing it. Whatever comes to a bill that is paid may have neither. */
  discountDue(dueOf: (dish: string) => number): Range {
    const budis = [...this.dishes].filter((_, index) => index !== ANIS_DISH);
    const worth = budis.reduce((sum, [id, { price }]) => sum + price * dueOf(id), 0);
    const [least, most] = this.ownDiscountOn(worth);
    const fee = worth > 0 ? this.fee : 0;
    return budis.some(([, { paid }]) => paid > 0) ? [-fee, most] : [least - fee, most - fee];
  }

  /** What the bill's own discount takes off so much of it. A bill costs whole rupiah. */
  ownDiscountOn(worth: number): Range {
    const own = this.ownDiscount;
    if (!own || worth === 0) return [0, 0];
    const on = (base: number) => ('amount' in own ? Math.min(own.amount, base) : (base * own.percent) / 100);
    if (this.#isOwnDiscountKnown(own)) return [Math.floor(on(worth)), Math.ceil(on(worth))];
    const all = [...this.dishes.values()].reduce((sum, { price, ordered }) => sum + price * ordered, 0);
    return [0, Math.ceil(on(all))];
  }

  /** Once the bill was joined or divided, or has got another discount, it depends on what came first. */
  #isOwnDiscountKnown(own: OwnDiscount): boolean {
    const isDivided = 'isVoucher' in own && this.divisions > 0;
    const isJoined =
      this.joins + this.passes > 0 || [...this.dishes.values()].some(({ beside }) => beside > 0);
    return !this.isLongStory && !isDivided && !isJoined && this.discounts.length === 0;
  }

  get #given(): readonly number[] {
    const amounts = this.discounts.map(({ amount }) => amount);
    const areByHand = amounts.length > 0 && this.discounts.every(({ isByHand }) => isByHand);
    return areByHand ? [amounts.reduce((sum, amount) => sum + amount)] : amounts;
  }

  /** What all guests together may have yet to pay, where so many portions of each dish are due. */
  sumsOf(dueOf: (dish: string) => number): readonly number[] {
    const worths = [...this.dishes].reduce(
      (sums, [id, portions]) =>
        worthsOf(portions, dueOf(id)).flatMap((worth) => sums.map((sum) => sum + worth)),
      [0],
    );
    return worths.flatMap((worth) => this.#givenOff.map((amount) => worth - amount));
  }

  get #givenOff(): readonly number[] {
    if (this.isLongStory) {
      return this.discounts.reduce((all, { amount }) => [...all, ...all.map((sum) => sum + amount)], [0]);
    }
    // The discount is one of Budi's dishes, as long as there are any.
    const isGone = [...this.dishes.keys()].slice(0, 2).every((id) => this.dueOf(id) === 0);
    return isGone || this.#given.length === 0 ? [0] : this.#given;
  }
}

/** Of a dish that was ordered at happy hour and outside it, nobody could say which portions are left. */
function worthsOf({ price, ordered, reduced, reduction }: Portions, due: number): number[] {
  const least = Math.max(0, due - (ordered - reduced));
  const most = Math.max(least, Math.min(reduced, due));
  return Array.from({ length: most - least + 1 }, (_, more) => price * due - reduction * (least + more));
}
