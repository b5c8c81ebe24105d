import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { sumLineNet } from '@/lib/money/order-totals';
import type { CartLine } from '@/lib/order/cart-line';
import { tolakBarang } from '@/services/bills/reject-item';
import { saveBillFromCart } from '@/services/bills/save-bill';
import { voucherDiscount } from '@/services/customers/voucher-code';
import { markLineReady } from '@/services/kitchen/kitchen-marks';
import { resumeOrderToCart, type ResumedOrder } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';
import { loadOffers } from '@/stores/offers.store';
import { openTestDatabase } from './database';
import {
  earnedUnits,
  givenUnits,
  isWithoutHistory,
  leastFor,
  priceOf,
  PRICES,
  type Dish,
  type GivenUnits,
  type Ordered,
} from './promoted-price';
import { promotion, voucher } from './promotions';
import { seededRandom } from './random';
import { openCounter, type Counter } from './sale';

const DISHES = Object.keys(PRICES) as Dish[];
/** Promotions and guests meet at some of them more often. */
const CHOICE: readonly Dish[] = [...DISHES, 'kopi', 'kopi', 'kopi', 'kue', 'kue', 'kue', 'ikan', 'ikan'];
const TYPES = [
  'buy_x_get_y',
  'buy_x_get_y',
  'buy_x_get_y',
  'discount_item',
  'time_promo',
  'discount_order',
  'voucher',
] as const;
const VISITS = 3;
const ROUNDING = 2;
const cart = useCartStore.getState;

/** Where everything on the menu may be promoted. */
export async function openPromotedShop(): Promise<Counter> {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  await runBatch([
    insertRow('menu_categories', { id: 'manis', name: 'Manis' }),
    ...DISHES.map((id) =>
      insertRow('menu_items', {
        id,
        name: id,
        base_price: PRICES[id],
        category_id: id === 'kue' || id === 'teh' ? 'manis' : null,
        is_active: 1,
        jual_pecahan: id === 'ikan' ? 1 : 0,
      }),
    ),
  ]);
  return counter;
}

/** A bill of a few guests who come back, with up to three random promotions. Tells what is wrong with its sum. */
export async function playPromotedBill(
  counter: Counter,
  seed: number,
): Promise<{ faults: string[]; story: string[] }> {
  const bill = new PromotedBill(counter, seededRandom(seed * 7919));
  try {
    await bill.play();
  } catch (error) {
    bill.faults.push(String(error));
  }
  return bill;
}

class PromotedBill {
  readonly faults: string[] = [];
  readonly story: string[] = [];
  #promotions: Tables['promotions'][] = [];
  #orderId: string | null = null;
  #ordered: Ordered = new Map();
  #given: GivenUnits | undefined;
  /** What the guests have ordered costs the same however it came about. */
  #isPlain = true;

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
  ) {}

  async play(): Promise<void> {
    await this.#promote();
    cart().clearCart();
    for (let visit = 0; visit < VISITS; visit += 1) {
      for (let changes = 2 + this.random(4); changes > 0; changes -= 1) {
        this.#change();
        this.#check();
      }
      if (cart().items.length === 0) return;
      await this.#save();
      await this.#cook();
      if (!this.#orderId || this.faults.length > 0) return;
      if (this.random(4) === 0) await this.#changePromotions();
    }
  }

  async #promote(): Promise<void> {
    this.#promotions = Array.from({ length: this.#pick([1, 1, 1, 2, 3]) }, (_, index) =>
      this.#promotion(`${index}`),
    );
    await runBatch([
      ...['order_discounts', 'vouchers', 'promotions'].map((table) => ({
        statement: `DELETE FROM ${table}`,
        values: [],
      })),
      ...this.#promotions.map((one) => insertRow('promotions', one)),
      ...this.#promotions
        .filter(({ type }) => type === 'voucher')
        .map(({ id }) => insertRow('vouchers', voucher({ id, code: id, promotion_id: id }))),
    ]);
    await loadOffers();
  }

  #promotion(id: string): Tables['promotions'] {
    const type = this.#pick(TYPES);
    const isPercent = this.random(2) === 0;
    const value = isPercent ? 10 * (1 + this.random(5)) : 1000 * (1 + this.random(12));
    const target = this.random(6);
    const item_id = target > 0 ? this.#pick(CHOICE) : null;
    const category_id = target === 0 && (type === 'buy_x_get_y' || this.random(2)) ? 'manis' : null;
    const get_item_id = this.#pick(CHOICE);
    const get_qty = 1 + this.random(2);
    const buy_qty = item_id === get_item_id ? get_qty + 1 : 1 + this.random(2);
    const gift = { buy_qty, get_qty, get_item_id, get_discount_pct: this.#pick([100, 100, 50]) };
    const takes = { value_type: isPercent ? ('percent' as const) : ('nominal' as const), value };
    const what = { type, item_id, category_id, ...(type === 'buy_x_get_y' ? gift : takes) };
    this.#tell(`promotion ${id}: ${JSON.stringify(what)}`);
    return promotion({ id, name: id, ...what, is_active: this.random(8) ? 1 : 0 });
  }

  #change(): void {
    const { items } = cart();
    const line = items[this.random(items.length || 1)];
    const kind = line ? this.random(8) : 0;
    const vouchers = this.#promotions.filter(({ type, is_active }) => type === 'voucher' && is_active);
    if (!line || kind < 4) {
      const dish = this.#pick(CHOICE);
      const quantity = dish === 'ikan' ? 0.25 * (1 + this.random(6)) : 1 + this.random(3);
      this.#tell(`+${quantity} ${dish}`);
      const [gifts, earned] = [giftPortions(), this.#earned];
      cart().addItem({
        menu_item_id: dish,
        name: dish,
        quantity,
        satuan: dish === 'ikan' ? 'kg' : null,
        variant_id: null,
        modifiers: [],
        base_unit_price: PRICES[dish],
      });
      this.#ordered = this.#with(dish, quantity);
      if (giftPortions() - gifts > this.#earned - earned)
        this.faults.push('a gift came that nobody has earned');
      this.#isPlain &&= this.#orderId === null;
    } else if (kind === 4 && vouchers.length > 0) {
      const used = this.#pick(vouchers);
      this.#tell(`voucher ${used.id}`);
      cart().setOrderDiscount(voucherDiscount(used, used.id, sumLineNet(items)));
    } else if (kind < 6 && line.quantity > 1 && !line.added_by_promo && !line.satuan) {
      this.#tell(`one ${line.menu_item_id} less`);
      cart().updateQty(line.line_id, line.quantity - 1);
      this.#ordered = this.#without(line, 1);
    } else if (kind < 6 && line.satuan) {
      this.#tell(`weighs 0.5 ${line.menu_item_id} more`);
      const [before, least] = [shown().sum, leastFor('ikan', 0.5, this.#promotions)];
      cart().updateQty(line.line_id, line.quantity + 0.5);
      this.#ordered = this.#with('ikan', 0.5);
      if (shown().sum - before < least - ROUNDING) this.faults.push(`it should cost at least ${least} more`);
    } else {
      const removed = (kind === 7 && items.find((one) => one.added_by_promo)) || line;
      this.#tell(`without ${removed.quantity} ${removed.menu_item_id}`);
      cart().removeItem(removed.line_id);
      this.#ordered = this.#without(removed, removed.quantity);
    }
  }

  async #save(): Promise<void> {
    const { outlet, owner, shiftId } = this.counter;
    const user = { id: owner, role: 'owner' as const };
    const cancellation = { alasan: 'Tamu berubah pikiran' };
    cart().setCustomer({ customerName: 'Ratna' });
    const before = shown();
    const { orderId } = await saveBillFromCart({ cart: cart(), outlet, user, shiftId, cancellation });
    this.#orderId = orderId;
    this.#given = givenUnits(this.#ordered, this.#running, this.#given);
    this.#tell('saved');
    await this.#open();
    this.#expectSame(before);
  }

  /** With any of its dishes called off, the bill would be right, too. */
  async #open(): Promise<void> {
    const bill = await resumeOrderToCart(this.#orderId!);
    for (const line of bill.items) {
      load(bill);
      const less = line.satuan ? line.quantity : 1;
      cart().updateQty(line.line_id, line.quantity - less);
      this.#check(this.#without(line, less));
    }
    load(bill);
    this.#check();
  }

  /** The kitchen makes everything, or can't make some of one dish. */
  async #cook(): Promise<void> {
    const lines = await query<Tables['order_items']>(
      'SELECT * FROM order_items WHERE order_id = ? AND cancelled = 0',
      [this.#orderId],
    );
    const before = portions();
    let refused = 0;
    if (this.random(2)) {
      this.#tell('made');
      await markLineReady(...lines.map(({ id }) => id));
      this.#isPlain = false;
    } else {
      const line = this.#pick(lines);
      const { id, menu_item_id, quantity, satuan } = line;
      refused = satuan ? quantity : 1 + this.random(quantity);
      this.#tell(`refused ${refused} of ${quantity} ${menu_item_id}`);
      await tolakBarang(id, 'Menu habis', { userId: this.counter.owner }, refused);
      this.#ordered = this.#without(line, refused);
      this.#given = givenUnits(this.#ordered, this.#running, this.#given);
      const order = await getFirst('SELECT 1 FROM orders WHERE id = ? AND status = ?', [
        this.#orderId,
        'open',
      ]);
      if (!order) this.#orderId = null;
    }
    if (!this.#orderId) return;
    await this.#open();
    if (portions() > before - refused) this.faults.push('the refusal ordered something else');
  }

  async #changePromotions(): Promise<void> {
    this.#tell('other promotions run');
    const before = shown();
    await run('UPDATE promotions SET is_active = 1 - is_active');
    this.#promotions = this.#promotions.map((one) => ({ ...one, is_active: 1 - one.is_active! }));
    await loadOffers();
    this.#expectSame(before);
    this.#isPlain = false;
  }

  /** What is priced already costs the same when it is priced again, and a plain bill what it costs by the book. */
  #check(ordered = this.#ordered): void {
    const before = shown();
    this.#tell(`  ${before.text}`);
    if (sumLineNet(gifts()) > 0) this.faults.push(`${before.text}, though gifts cost nothing`);
    cart().reprice();
    this.#expectSame(before);
    const isComparable = this.#orderId === null || (this.#isPlain && isWithoutHistory(this.#promotions));
    const right = priceOf(ordered, this.#running, cart().orderDiscount?.voucher_id ?? null, this.#given);
    if (isComparable && before.sum !== right) this.faults.push(`${before.text}, and should be ${right}`);
  }

  get #running(): Tables['promotions'][] {
    return this.#promotions.filter((one) => one.is_active);
  }

  /** What all dishes together have earned, whether the guests want it or not. */
  get #earned(): number {
    return this.#running.reduce((sum, one) => sum + earnedUnits(this.#ordered, one), 0);
  }

  #with(dish: Dish, quantity: number): Ordered {
    return new Map(this.#ordered).set(dish, (this.#ordered.get(dish) ?? 0) + quantity);
  }

  #without(line: { menu_item_id: string | null; added_by_promo: string | null }, quantity: number): Ordered {
    return line.added_by_promo ? this.#ordered : this.#with(line.menu_item_id as Dish, -quantity);
  }

  #expectSame(before: ReturnType<typeof shown>): void {
    const after = shown();
    if (after.sum !== before.sum) this.faults.push(`${before.text} became ${after.text}`);
  }

  #tell(what: string): void {
    this.story.push(what);
  }

  #pick<Value>(from: readonly Value[]): Value {
    return from[this.random(from.length)]!;
  }
}

function load(bill: ResumedOrder): void {
  cart().clearCart();
  cart().hydrateFromOrder(bill);
}

function shown(): { sum: number; text: string } {
  const { items, orderDiscount } = cart();
  const off = (amount = 0) => (amount > 0 ? ` -${amount}` : '');
  const lines = items.map(
    ({ quantity, menu_item_id, added_by_promo, discount }) =>
      `${quantity} ${menu_item_id}${added_by_promo ? ' as a gift' : ''}${off(discount?.amount)}`,
  );
  const sum = sumLineNet(items) - (orderDiscount?.amount ?? 0);
  return { sum, text: `${lines.join(', ')}${off(orderDiscount?.amount)} = ${sum}` };
}

function portions(items = cart().items): number {
  return items.reduce((sum, { quantity }) => sum + quantity, 0);
}

function giftPortions(): number {
  return portions(gifts());
}

function gifts(): CartLine[] {
  return cart().items.filter((line) => line.added_by_promo);
}
