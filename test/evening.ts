/*
 * Plays a random evening at a counter against the real services and test database, while a
 * separate model reckons what each open bill should cost. An evening is begun from a seed and then
 * moved on step by step: each step shifts the clock, lets one thing happen to the offers, the
 * charges or a bill, and then checks all open bills. Each event is applied twice, once through the
 * app's cart, services or tables and once to the model's bills, so the two must be changed
 * together. A total that differs from the model throws, with the story so far in the message.
 */
import { vi } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { ROUNDING_MODES, sumLineNet } from '@/lib/money/order-totals';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { discountOn } from '@/lib/order/discount';
import { wibTimeHm } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { changedSinceOpened } from '@/services/bills/bill-news';
import { mergeOpenOrders } from '@/services/bills/merge-orders';
import { tolakBarang } from '@/services/bills/reject-item';
import { saveBillFromCart } from '@/services/bills/save-bill';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { cartTotals } from '@/services/order/bill/cart-content';
import { orderBillSummary } from '@/services/order/bill/amounts-due';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { recomputeOrderTotalsStatement } from '@/services/order/bill/recompute-totals';
import { processPayment } from '@/services/payment/process-payment';
import { useCartStore } from '@/stores/cart.store';
import { loadOffers } from '@/stores/offers.store';
import { openTestDatabase } from './database';
import {
  DISHES,
  NOTHING,
  joinedDiscount,
  kept,
  reckon,
  totalsOf,
  type Besides,
  type Dish,
  type ModelBill,
  type ModelLine,
  type Moment,
  type Offer,
} from './evening-model';
import { promotion } from './promotions';
import { seededRandom } from './random';
import { openCounter, type Counter } from './sale';

const MINUTE_MS = 60_000;
const START = new Date('2026-05-01T15:30:00+07:00').getTime();
/**
 * Goes with saving as well as paying, because guests may have taken off dishes that were already
 * stored.
 */
const REASON = { alasan: 'Tamu berubah pikiran' };
const NOBODY = { customerId: null, name: '', phone: '', due: '' };
/**
 * The keys serve as the model's offer names and as the ids of the stored promotions. The model has
 * the same terms written into its own sums: a fifth off kopi, one pisang at half price for every
 * two soto, ten percent off the bill. Whoever changes a number here must change it there too.
 */
const OFFERS: Record<Offer, Partial<Tables['promotions']>> = {
  happy: { type: 'time_promo', item_id: 'kopi', value: 20 },
  gift: { type: 'buy_x_get_y', item_id: 'teh', get_item_id: 'kue' },
  half: { type: 'buy_x_get_y', item_id: 'soto', buy_qty: 2, get_item_id: 'pisang', get_discount_pct: 50 },
  tenth: { type: 'discount_order', value: 10 },
};
/**
 * Called anew as `cart()` for each use, since the store replaces its state on a change and a kept
 * result would show the old cart.
 */
const cart = useCartStore.getState;

/** An evening on which offers, prices and guests come and go, beside a model that reckons every bill by itself. */
export class Evening {
  /**
   * One line for each event, with its time. Failures print it whole, which makes it the way to
   * retrace a failing seed.
   */
  readonly story: string[] = [];
  /**
   * What each open bill should be, by order id. Bills leave it when they are paid or joined to
   * another.
   */
  readonly #bills = new Map<string, ModelBill>();
  /** What the dashboard has stored with a bill besides its dishes. */
  readonly #besides = new Map<string, Besides>();
  readonly #isOn = new Set<Offer>(['happy', 'gift', 'half', 'tenth']);
  /**
   * Changes together with `menu_items`. The model reads it for new lines only; a stored line keeps
   * the price it was ordered at.
   */
  readonly #prices = { kopi: 18_000, teh: 8000, soto: 24_000, pisang: 12_000, nasi: 25_000 };

  private constructor(
    readonly random: (below: number) => number,
    readonly counter: Counter,
    readonly hours: Record<Offer, [from: string, to: string]>,
  ) {}

  /**
   * Setup has to wait for the database, which a constructor can't, so an evening is only made
   * here. The same seed draws the same choices in the same order; one more draw anywhere shifts
   * all that follow.
   */
  static async begin(seed: number): Promise<Evening> {
    vi.setSystemTime(START);
    const random = seededRandom(seed * 7919);
    await openTestDatabase({ sample: true });
    // The `true` replaces the whole state instead of merging into it, so nothing of an earlier
    // cart stays behind.
    useCartStore.setState(useCartStore.getInitialState(), true);
    await run('UPDATE outlets SET price_mode = ?, rounding_mode = ?', [
      random(2) ? 'include' : 'exclude',
      ROUNDING_MODES[random(4)]!,
    ]);
    // The sample data's own offers and price levels would change totals in ways the model knows
    // nothing of. They go off before the four offers of this evening are added.
    await run('UPDATE promotions SET is_active = 0');
    await run('UPDATE price_levels SET is_active = 0');
    const counter = await openCounter();
    // Starts fall on 15:00 to 17:00 and ends on 17:30 to 23:30, so a window has some length
    // whatever is drawn and doesn't cross midnight. Draws of 1 and 0, for example, give 16:00 to
    // 17:30.
    const hours = Object.fromEntries(
      Object.keys(OFFERS).map((id) => [id, [`${15 + random(3)}:00`, `${17 + random(7)}:30`]]),
    ) as Evening['hours'];
    const evening = new Evening(random, counter, hours);
    // The kue has a real price in the menu although the model counts it as free: it comes only as
    // a gift, and a wrongly charged one shows up in the total.
    await runBatch([
      ...[...DISHES, 'kue'].map((id) =>
        insertRow('menu_items', {
          id,
          name: id,
          base_price: id === 'kue' ? 22_000 : evening.#prices[id as Dish],
          is_active: 1,
          is_available: 1,
        }),
      ),
      ...Object.entries(OFFERS).map(([id, offer]) => {
        const [active_hours_start, active_hours_end] = hours[id as Offer];
        return insertRow(
          'promotions',
          promotion({ ...offer, id, name: id, active_hours_start, active_hours_end }),
        );
      }),
    ]);
    // Has to follow the inserts, so that the offers just stored are the ones loaded.
    await loadOffers();
    // Of another test's business.
    cart().setPriceLevel(null);
    return evening;
  }

  /** Something happens; afterwards every place names what the model says. */
  async step(): Promise<void> {
    // Moves on by 0 to 24 minutes, so offers begin and end between steps, and between the saving
    // of a bill and its next visit.
    vi.setSystemTime(Date.now() + this.random(25) * MINUTE_MS);
    const ids = [...this.#bills.keys()];
    // With no open bill this draws from 1 and finds undefined. The events that need a bill are
    // then passed over, and new guests are served instead.
    const id = ids[this.random(ids.length || 1)];
    // With a bill at hand, 5 to 10 serve its guests and 11 to 13 serve new ones; the other numbers
    // have an event each.
    const kind = this.random(16);
    if (kind === 0) await this.#changeOffers();
    else if (kind === 14) await this.#changeCharges();
    else if (id && kind === 1) await this.#divide(id);
    else if (id && kind === 2) await this.#join(id);
    else if (id && kind === 3) await this.#refuse(id);
    else if (id && kind === 4) await this.#guestOrders(id);
    else if (id && kind === 15) await this.#storeBesides(id);
    else await this.#serve(kind < 11 ? id : undefined);
    // Bills that the step didn't touch are checked as well: a new price, or an offer that starts
    // or ends, must leave them as they were.
    for (const bill of this.#bills.keys()) await this.#check(bill);
  }

  #tell(what: string): void {
    this.story.push(`${wibTimeHm(new Date())} ${what}`);
  }

  /**
   * `inTime` is a new set at each call, which matters because stored lines keep it as their
   * `since`. The other two are the live objects, so a Moment shouldn't be held across a change of
   * offers.
   */
  get #now(): Moment {
    const time = wibTimeHm(new Date());
    // Both ends count as inside. Comparing the times as text works because the hours have two
    // digits; after midnight, 00:10 sorts before every start and all offers are over.
    const isInTime = (offer: Offer) => this.hours[offer][0] <= time && time <= this.hours[offer][1];
    const inTime = new Set((Object.keys(OFFERS) as Offer[]).filter(isInTime));
    return { inTime, isOn: this.#isOn, prices: this.#prices };
  }

  async #changeOffers(): Promise<void> {
    const offer = (Object.keys(OFFERS) as Offer[])[this.random(4)]!;
    const dish = DISHES[this.random(DISHES.length)]!;
    if (this.random(2)) {
      // `delete` returns false when the offer was off, and only then is it added. This mirrors the
      // `1 - is_active` of the next statement.
      if (!this.#isOn.delete(offer)) this.#isOn.add(offer);
      await run('UPDATE promotions SET is_active = 1 - is_active WHERE id = ?', [offer]);
      this.#tell(`${offer} switched`);
    } else {
      // Gives 8,000 to 30,000 in steps of 2,000, so a fifth or a half of a price is a whole number
      // of rupiah.
      this.#prices[dish] = 2000 * (4 + this.random(12));
      await run('UPDATE menu_items SET base_price = ? WHERE id = ?', [this.#prices[dish], dish]);
      this.#tell(`${dish} costs ${this.#prices[dish]}`);
    }
    await loadOffers();
  }

  async #changeCharges(): Promise<void> {
    const rounding_to = [0, 100, 500][this.random(3)]!;
    const changes = { tax_rate: this.random(12), service_charge_rate: this.random(8), rounding_to };
    await runBatch([updateRow('outlets', this.counter.outlet.id, changes)]);
    // The cart's totals and the model both read the charges from this object and not from the
    // table, so it has to follow the stored row.
    Object.assign(this.counter.outlet, changes);
    this.#tell(`charges ${JSON.stringify(changes)}`);
  }

  /** New guests or those of a bill order, change their minds, and save, leave or pay. */
  async #serve(id: string | undefined): Promise<void> {
    // New guests start from an empty bill, which lets `reckon` treat them like any others: all
    // their lines are new.
    let saved: ModelBill = (id && this.#bills.get(id)) || { lines: [], discount: null };
    cart().clearCart();
    if (id) cart().hydrateFromOrder(await resumeOrderToCart(id));
    else cart().setCustomer({ customerName: 'Ratna' });
    // The lines are copied because `#change` alters them in place, while `saved` must stay as
    // stored for `reckon` to compare with. Gifts and an offer's discount are left out, as `reckon`
    // derives both from `saved`.
    const wanted: ModelBill = {
      lines: saved.lines.filter(({ dish }) => dish !== 'kue').map((line) => ({ ...line })),
      discount: saved.discount?.by === 'staff' ? saved.discount : null,
    };
    this.#tell(`serves ${id ?? 'new guests'}`);
    // New guests make one to four changes and so order something; those of a stored bill make none
    // to three, which also covers saving it untouched.
    for (let times = (id ? 0 : 1) + this.random(4); times > 0; times -= 1) {
      this.#change(wanted);
      this.#expect(
        cartTotals(cart(), this.counter.outlet).total,
        reckon(saved, wanted, this.#now),
        'the cart',
        id,
      );
    }
    if (cart().items.length === 0) return;
    // Compares the objects themselves: `#change` puts a new one, or null, in place as soon as
    // staff touch the discount here. Setting the same percentage again therefore counts as a
    // change.
    const isOurs = wanted.discount !== (saved.discount?.by === 'staff' ? saved.discount : null);
    if (id && this.random(6) === 0) await this.#storeBesides(id);
    const elsewhere = id && !isOurs && this.random(3) === 0 && (await this.#giveElsewhere(id));
    if (elsewhere) {
      // Both sides take the other tablet's discount, otherwise `reckon` would see a difference
      // that nobody made here. The stored bill takes it too, because it holds even if these guests
      // are left without saving.
      saved = { ...saved, discount: elsewhere };
      wanted.discount = elsewhere;
      this.#bills.set(id, saved);
    }
    const end = this.random(6);
    // The model's bill isn't replaced, so the check after the step shows whether an abandoned cart
    // left traces in the stored one.
    if (end === 0) return this.#tell('leaves it');
    const bill = reckon(saved, wanted, this.#now);
    if (end === 1) {
      // The cart was filled before anything was stored from elsewhere. It takes that news in
      // first, so that the amount paid includes it.
      const news = await changedSinceOpened(cart(), new Set());
      if (news) cart().takeNews(news);
      const paid = await this.#pay();
      this.#bills.delete(id ?? '');
      return this.#expect((await this.#order(paid)).total!, bill, 'the receipt', id);
    }
    // Comes after the bill was reckoned and while the cart knows nothing of it: the save must
    // neither lose this dish nor let it alter the rest.
    const arrived = id && this.random(4) === 0 ? await this.#arrive(id) : [];
    const { outlet, owner, shiftId } = this.counter;
    const user = { id: owner, role: 'owner' as const };
    const { orderId } = await saveBillFromCart({ cart: cart(), outlet, user, shiftId, cancellation: REASON });
    const isKnown = ({ since }: ModelLine) => since !== null;
    // Keeps the order in which the rows were stored, because `#paired` matches by position: the
    // known lines, then the guest's dish, then what this save adds.
    const lines = [...bill.lines.filter(isKnown), ...arrived, ...bill.lines.filter((line) => !isKnown(line))];
    // `kept` gives the new lines the offers of this moment, which count for them from now on,
    // whatever the clock says later.
    this.#bills.set(orderId, kept({ ...bill, lines }, this.#now));
    this.#tell(`saves ${orderId}`);
  }

  #change(wanted: ModelBill): void {
    // Without the gifts, the cart's lines and the model's stand at the same positions, so one
    // index serves for both. Each branch below has to keep them in step.
    const lines = cart().items.filter((line) => !line.added_by_promo);
    const at = this.random(lines.length || 1);
    const [line, model] = [lines[at], wanted.lines[at]];
    const quantity = 1 + this.random(3);
    // An empty cart can only be added to. Some draws do nothing, such as 4 with a single line or 5
    // on another dish than nasi.
    const kind = line && model ? this.random(8) : 0;
    if (!line || !model || kind < 3) {
      const dish = DISHES[this.random(DISHES.length)]!;
      this.#tell(`+${quantity} ${dish}`);
      cart().addItem({
        menu_item_id: dish,
        name: dish,
        quantity,
        variant_id: null,
        modifiers: [],
        base_unit_price: this.#prices[dish],
      });
      this.#add(wanted, dish, quantity);
    } else if (kind === 3) {
      this.#tell(`+${quantity} of ${model.dish}`);
      cart().updateQty(line.line_id, line.quantity + quantity);
      // First what was taken off comes back.
      const back = model.since ? Math.min(quantity, line.jumlah_tersimpan! - model.quantity) : quantity;
      // With 3 stored, 1 left and 3 more wanted, 2 return to the stored line at its old price and
      // terms. The third becomes a new line at today's.
      model.quantity += back;
      if (quantity > back) this.#add(wanted, model.dish as Dish, quantity - back);
    } else if (kind === 4 && lines.length > 1) {
      // Draws from 0 to one less than there is, so this always takes something off. The condition
      // above demands a second line, so the cart isn't emptied.
      const left = this.random(line.quantity);
      this.#tell(`${left} of ${line.quantity} ${model.dish}`);
      if (left > 0) cart().updateQty(line.line_id, left);
      else cart().removeItem(line.line_id);
      model.quantity = left;
      wanted.lines = wanted.lines.filter((one) => one.quantity > 0);
    } else if (kind === 5 && model.dish === 'nasi') {
      // Limited to nasi because no dish offer applies to it, so the discount doesn't meet another
      // on the same line. It may exceed the price: 9,000 off one nasi at 8,000 takes 8,000 in the
      // model.
      const [given, discount] = this.#discount(9000);
      this.#tell(`nasi for ${JSON.stringify(discount)} less`);
      cart().setItemDiscount(line.line_id, given);
      model.discount = discount;
    } else if (kind === 6) {
      const [given, discount] = this.#discount(20_000);
      this.#tell(`all for ${JSON.stringify(discount)} less`);
      cart().setOrderDiscount(given);
      wanted.discount = { ...discount, by: 'staff' };
    } else if (kind === 7 && cart().orderDiscount?.source === 'manual') {
      this.#tell('no discount');
      cart().clearOrderDiscount();
      wanted.discount = null;
    }
  }

  #add(wanted: ModelBill, dish: Dish, quantity: number): void {
    // Only a line that isn't stored yet grows. A stored one has its own price and offers, so the
    // same dish ordered again stands beside it. The price of 0 is filled in by `reckon`.
    const same = wanted.lines.find((line) => line.dish === dish && !line.since);
    if (same) same.quantity += quantity;
    else
      wanted.lines.push({ dish, quantity, price: 0, since: null, halves: 0, isHappy: false, discount: null });
  }

  /**
   * Returns the same discount twice, for the cart and for the model. Percentages run from 2.5 to
   * 30 in steps of 2.5, amounts from 1 to `most` rupiah.
   */
  #discount(most: number): [AppliedDiscount, { percent: number } | { rupiah: number }] {
    const isPercent = this.random(2) === 0;
    const value = isPercent ? 2.5 * (1 + this.random(12)) : 1 + this.random(most);
    const none = { promotion_id: null, voucher_id: null, approved_by: null };
    const value_type = isPercent ? ('percent' as const) : ('nominal' as const);
    const given = { source: 'manual' as const, value_type, value, amount: 0, label: 'Diskon', ...none };
    return [given, isPercent ? { percent: value } : { rupiah: value }];
  }

  /** Another tablet takes something off the bill that is open here. */
  async #giveElsewhere(id: string): Promise<ModelBill['discount']> {
    const [given, discount] = this.#discount(20_000);
    const { items } = await resumeOrderToCart(id);
    // Reckoned on the lines as stored, since the other tablet can't see what is being changed in
    // the cart here.
    const { value_type, value, amount } = discountOn(sumLineNet(items), given);
    if (amount === 0) return null;
    // Removing the old discount and adding the new one in one batch leaves the bill with a single
    // discount on the whole. Those on single dishes carry an item id and stay.
    await runBatch([
      {
        statement: 'DELETE FROM order_discounts WHERE order_id = ? AND order_item_id IS NULL',
        values: [id],
      },
      insertRow('order_discounts', {
        id: newId(),
        order_id: id,
        type: 'discount_order',
        value_type,
        value,
        amount,
      }),
    ]);
    await runBatch([(await recomputeOrderTotalsStatement(await this.#order(id)))!]);
    this.#tell(`${JSON.stringify(discount)} less for all of ${id}, on another tablet`);
    return { ...discount, by: 'staff' };
  }

  async #storeBesides(id: string): Promise<void> {
    const wanted = { member: 500 * this.random(8), fee: 1000 * this.random(10) };
    const stored = { loyalty_discount_amount: wanted.member, delivery_fee: wanted.fee };
    await runBatch([updateRow('orders', id, stored)]);
    // A batch of its own, because the order is read again for it and must already hold the new
    // amounts.
    await runBatch([(await recomputeOrderTotalsStatement(await this.#order(id)))!]);
    this.#besides.set(id, wanted);
    this.#tell(`the dashboard stores ${JSON.stringify(wanted)} with ${id}`);
  }

  async #pay(): Promise<string> {
    const { outlet, owner: userId, shiftId } = this.counter;
    const totals = cartTotals(cart(), outlet);
    this.#tell('pays');
    const shown = { tip: 0, tippedId: null, deposit: 0, debtor: NOBODY };
    const paid = await processPayment(
      { ...shown, cart: cart(), outletId: outlet.id, userId, shiftId, totals, toPay: totals.total },
      { method: 'cash', received: totals.total, cancellation: REASON },
    );
    return paid.orderId;
  }

  /** Some guests pay apart from the others. */
  async #divide(id: string): Promise<void> {
    const bill = this.#bills.get(id)!;
    // Its member pays it whole.
    if (this.#besidesOf(id).member > 0) return;
    const rows = await this.#rows(id);
    const moved = rows.filter(() => this.random(2));
    // Moving nothing or everything wouldn't divide the bill.
    if (moved.length === 0 || moved.length === rows.length) return;
    const choices = moved.map((row) => ({ id: row.id, jumlah: row.quantity }));
    const { baruId } = await pisahNotaTerbuka(id, choices, this.counter.owner);
    this.#tell(`divides ${baruId} from ${id}`);
    const isMoved = new Set(moved);
    const parts = this.#paired(bill, rows);
    const left = parts.filter(([row]) => !isMoved.has(row)).map(([, line]) => line);
    // Neither part goes through `reckon`: dividing sells nothing new, so each line keeps its
    // price, its halves and its gifts.
    this.#bills.set(id, kept({ ...bill, lines: left }, this.#now));
    const lines = parts.filter(([row]) => isMoved.has(row)).map(([, line]) => line);
    // A percentage goes along to the new bill and holds for both parts. A fixed amount stays with
    // the old one, or it would be given twice.
    const along = bill.discount && 'percent' in bill.discount ? bill.discount : null;
    this.#bills.set(baruId, kept({ lines, discount: along }, this.#now));
  }

  async #join(id: string): Promise<void> {
    const other = [...this.#bills.keys()].find((one) => one !== id);
    const [target, source] = [this.#bills.get(id)!, this.#bills.get(other ?? '')];
    if (!other || !source) return;
    const given = [target.discount, source.discount].filter((one) => one !== null);
    // One that an offer gave would go to the dishes of its bill.
    if (new Set(given.map(({ by }) => by)).size === 2) return;
    await mergeOpenOrders(id, [other]);
    this.#tell(`joins ${other} to ${id}`);
    const saved: ModelBill = {
      lines: [...target.lines, ...source.lines],
      discount: joinedDiscount(target, source),
    };
    const [ours, theirs] = [this.#besidesOf(id), this.#besidesOf(other)];
    // The model expects both bills' member discounts and fees to be added up on the one that
    // remains.
    this.#besides.set(id, { member: ours.member + theirs.member, fee: ours.fee + theirs.fee });
    this.#bills.delete(other);
    // Joining can complete an offer: with one soto on each bill, both ordered in the offer's time,
    // the two earn one pisang at half price while the offer still runs. Nothing is new here, so
    // `reckon` has to be told of the joining.
    this.#bills.set(id, kept(reckon(saved, saved, this.#now, true), this.#now));
  }

  /** The kitchen can't make one portion. */
  async #refuse(id: string): Promise<void> {
    const bill = this.#bills.get(id)!;
    const rows = await this.#rows(id);
    const pairs = this.#paired(bill, rows).filter(([row]) => !row.added_by_promo);
    // The draw from 1 covers an empty list. At least two dishes are asked for next, so that
    // refusing one doesn't leave the bill without any.
    const [row, line] = pairs[this.random(pairs.length || 1)] ?? [];
    if (!row || !line || pairs.length < 2) return;
    await tolakBarang(row.id, 'Menu habis', { userId: this.counter.owner }, 1);
    this.#tell(`refuses one of ${row.quantity} ${line.dish} of ${id}`);
    const left = { ...line, quantity: line.quantity - 1 };
    if (left.discount && 'rupiah' in left.discount) {
      // A fixed discount shrinks with the portions, rounded down: 5,000 on three becomes 3,333 on
      // two.
      left.discount = { rupiah: Math.floor((left.discount.rupiah * left.quantity) / line.quantity) };
    }
    const lines = bill.lines.flatMap((one) => (one !== line ? one : left.quantity > 0 ? left : []));
    // Without a new line `reckon` can only take gifts and halves back. Two teh that brought two
    // kue keep one kue when one teh is refused.
    this.#bills.set(id, kept(reckon(bill, { ...bill, lines }, this.#now), this.#now));
  }

  async #guestOrders(id: string): Promise<void> {
    const bill = this.#bills.get(id)!;
    // Just added at the end, without `reckon`: a guest's own order earns the bill no offers.
    this.#bills.set(id, { ...bill, lines: [...bill.lines, ...(await this.#arrive(id))] });
    const order = await this.#order(id);
    // As the central server does when it takes the dish in.
    await runBatch([(await recomputeOrderTotalsStatement(order))!]);
  }

  /** A dish from a guest's phone, at the price that was read there. */
  async #arrive(id: string): Promise<ModelLine[]> {
    // Drawn apart from the menu's price, so a total is wrong if the dish gets repriced later.
    const price = 1000 * (10 + this.random(10));
    const rupiah = this.random(2) ? 500 * this.random(4) : 0;
    await runBatch([
      insertRow('order_items', {
        id: newId(),
        order_id: id,
        menu_item_id: 'nasi',
        name: 'nasi',
        unit_price: price,
        quantity: 1,
        subtotal: price,
        discount_amount: rupiah,
        status: 'pending',
        cancelled: 0,
        created_at: new Date().toISOString(),
      }),
    ]);
    this.#tell(`a guest orders nasi for ${price - rupiah} on ${id}`);
    const discount = rupiah > 0 ? { rupiah } : null;
    return [
      { dish: 'nasi', quantity: 1, price, since: this.#now.inTime, halves: 0, isHappy: false, discount },
    ];
  }

  /** The stored lines with those of the model, whose gifts are one. */
  #paired(bill: ModelBill, rows: readonly Tables['order_items'][]): [Tables['order_items'], ModelLine][] {
    // The filter makes a new array, so the `shift` below doesn't empty the bill itself. The lines
    // in it are the same objects, which `#refuse` relies on to find its line again.
    const lines = bill.lines.filter(({ dish }) => dish !== 'kue');
    const cake = bill.lines.find(({ dish }) => dish === 'kue');
    return rows.map((row) => {
      const line = row.added_by_promo ? { ...cake!, quantity: row.quantity } : lines.shift();
      // Stops at the first mismatch, since every later pair would be wrong too. A gift row without
      // a gift in the model ends here as well, as its dish is undefined.
      if (line?.dish !== row.menu_item_id || line.quantity !== row.quantity) {
        throw new Error(`${row.quantity} ${row.menu_item_id} is ${line?.quantity} ${line?.dish}`);
      }
      return [row, line];
    });
  }

  #rows(id: string): Promise<Tables['order_items'][]> {
    // The order of insertion is the order of the model's lines, and refused or removed ones are
    // gone from both.
    return query('SELECT * FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY rowid', [id]);
  }

  async #order(id: string): Promise<Tables['orders']> {
    return (await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]))!;
  }

  /** On the list, in the cart that has just opened it, and in one that was touched. */
  async #check(id: string): Promise<void> {
    const bill = this.#bills.get(id)!;
    const { total } = await orderBillSummary(id, false);
    this.#expect(total, bill, `the list of ${id}`, id);
    cart().clearCart();
    cart().hydrateFromOrder(await resumeOrderToCart(id));
    const opened = cartTotals(cart(), this.counter.outlet).total;
    // Reckons the cart again although nothing was changed, which must not bring in the offers or
    // prices of now. The cart stays filled afterwards, so whoever uses it next has to clear it
    // first.
    cart().reprice();
    const touched = cartTotals(cart(), this.counter.outlet).total;
    if (opened !== total || touched !== total) {
      throw new Error(`${id} is ${total}, opened ${opened}, touched ${touched}\n${this.story.join('\n')}`);
    }
  }

  #besidesOf = (id: string | undefined) => this.#besides.get(id ?? '') ?? NOTHING;

  #expect(total: number, bill: ModelBill, where: string, id?: string): void {
    const right = totalsOf(bill, this.counter.outlet, this.#besidesOf(id));
    // Any of the model's totals will do, for there is more than one where the exact sum can't
    // settle the rounding.
    if (right.includes(total)) return;
    const lines = (all: readonly CartLine[]) =>
      all.map((line) => `${line.quantity} ${line.name} à ${line.unit_price} −${line.discount?.amount ?? 0}`);
    // Sets are spread into arrays because JSON would print them as empty objects and hide which
    // offers a line was ordered under.
    throw new Error(
      `${where} says ${total} instead of ${right.join(' or ')}\n${this.story.join('\n')}\n${JSON.stringify(bill, (_, value: unknown) => (value instanceof Set ? [...value] : value))}\n${lines(cart().items).join('\n')} ${JSON.stringify(cart().orderDiscount)}`,
    );
  }
}
