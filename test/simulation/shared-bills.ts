/*
 * Plays an evening on two linked tablets and holds their bills against a count kept apart from the
 * app. In each step one tablet syncs, does a random act, and virtual time passes; after about
 * every third step both tablets sync and each is compared with the count. Acts that order or
 * refuse dishes must change the count together with the app, while moving, joining, dividing and
 * paying must leave it as it is. An act that the app refuses goes into the story, whereas amounts
 * that disagree are faults and end the evening.
 */
import { exactBill } from '#test/exact-bill';
import type { Counter } from '#test/sale';
import type { Tables } from '@/db/rows';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import type { Business } from '#test/central-server/business';
import { addLine } from '#test/central-server/sync/new-bill';
import { discountOf } from './dishes';
import { openCheckout, payAtCheckout, saveCart } from './checkout';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import { openBill } from './outside';
import type { App } from './program';
import type { Stage } from './simulation';
import type { Tablet } from './tablet';
import type { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
const STEPS = 60;
const TAKEN_OFF = { alasan: 'Tamu berubah pikiran' };

/** Where a bill's amounts add up: the parts of a divided bill cost together what it did. */
const PLAIN = { tax_rate: 0, service_charge_rate: 0, price_mode: 'include', rounding_mode: 'off' };
/**
 * Tax, service and rounding are reckoned for each bill, so the parts of a divided one needn't add
 * up to the whole. The worth of all bills is therefore compared only under PLAIN.
 */
const CHARGED = { tax_rate: 10, service_charge_rate: 5, price_mode: 'exclude', rounding_mode: 'nearest' };

interface Counterpart {
  tablet: Tablet;
  counter: Counter;
}

/**
 * Two tablets at one counter, whose cashiers save, add to, move, join, divide and pay the same bills while the
 * kitchen refuses dishes. What was ordered less what was refused is counted beside them. Tells what is wrong.
 */
export async function shareBills(stage: Stage, seed: number): Promise<{ faults: string[]; story: string[] }> {
  // The remainders by 2 and by 3 mix, so six seeds in a row meet all four pairs of settings: seed
  // 3 is plain with tagih_hanya_dibuat on, seed 6 charged with it on.
  const isPlain = seed % 2 === 1;
  const { time, random, business, tablets } = linkTablets(stage, seed, 2, {
    ...(isPlain ? PLAIN : CHARGED),
    rounding_to: 100,
    tagih_hanya_dibuat: seed % 3 === 0 ? 1 : 0,
  });
  const play = async () => {
    const counterparts: Counterpart[] = [];
    for (const tablet of tablets) {
      await switchOn(tablet);
      counterparts.push({ tablet, counter: await tablet.app.openCounter(9_000_000) });
    }
    const evening = new Evening(business, counterparts, random, isPlain);
    await evening.play(time);
    return evening;
  };
  const { faults, story } = await playOut({ time, tablets }, play);
  return { faults, story };
}

/**
 * Holds the two tablets and the count of what was ordered. Every choice draws from the one random,
 * so an added or dropped draw changes all the choices after it for the same seed.
 */
class Evening {
  readonly faults: string[] = [];
  readonly story: string[] = [];
  /** What guests have ordered and not been refused: portions by dish, and what they cost. */
  readonly #portions = new Map<string, number>();
  /**
   * In the same measure as a bill's subtotal less its discountAmount, so before tax and service.
   * Discounts by percentage are not in it; they are given only where worth isn't compared.
   */
  #worth = 0;

  constructor(
    readonly business: Business,
    readonly counterparts: readonly Counterpart[],
    readonly random: (below: number) => number,
    readonly isPlain: boolean,
  ) {}

  async play(time: VirtualTime): Promise<void> {
    // Stops after the step that brought a fault, so the end of the story lies close to its cause.
    for (let step = 0; step < STEPS && this.faults.length === 0; step += 1) {
      const counterpart = this.counterparts[this.random(2)]!;
      // As the lists of bills do before they are shown.
      await counterpart.tablet.app.sinkronSegeraDanTunggu();
      await this.#act(counterpart);
      // Until the other tablets may know of it.
      await time.wait(10_000 + this.random(MINUTE_MS));
      // Two steps in three go on without a full sync, so the tablets often act on bills that the
      // other has changed meanwhile.
      if (this.random(3) > 0) continue;
      // Each tablet syncs twice, in turn. What the second one sends in the first round comes after
      // the first tablet's turn, which can fetch it only in the second round.
      for (const { tablet } of [...this.counterparts, ...this.counterparts])
        await tablet.app.sinkronSegeraDanTunggu();
      for (const each of this.counterparts) await this.#compare(each);
    }
  }

  async #act({ tablet: { app }, counter }: Counterpart): Promise<void> {
    const [act, here] = [this.random(20), [app, counter] as const];
    const work = () => {
      // The bounds share out twenty numbers: five open a bill, two each add, order by phone, join
      // or refuse, and one goes to each other act.
      if (act < 5) return this.#open(...here);
      if (act < 7) return this.#add(...here);
      if (act < 9) return this.#addByPhone(app);
      if (act < 10) return this.#move(...here);
      if (act < 12) return this.#join(...here);
      if (act < 13) return this.#joinPart(...here);
      if (act < 14) return this.#unite(...here);
      if (act < 15) return this.#divide(...here);
      if (act < 17) return this.#refuse(...here);
      if (act < 18) return this.#cook(app);
      if (act < 19) return this.#payPart(...here);
      return this.#pay(...here);
    };
    // All acts are async, so whatever they throw arrives here as a rejection. That is why an act
    // counts dishes only after the app has taken them: a refused act leaves the count alone.
    const told = await work().catch((error: unknown) => `refused: ${String(error)}`);
    this.story.push(`${counter.shiftId.slice(0, 4)} ${told}`);
  }

  async #open(app: App, counter: Counter): Promise<string> {
    const items = await this.#dishes(app);
    const tableId = this.random(2) ? await this.#anyTable(app) : null;
    const orderDiscount = this.#orderDiscount();
    // setState replaces only the fields it is given, so without this the rest of an earlier bill
    // would stay in the cart.
    app.useCartStore.getState().clearCart();
    app.useCartStore.setState({
      items,
      orderDiscount,
      tableId,
      orderType: tableId ? 'dine_in' : 'takeaway',
      customerName: 'Ratna',
      priceLevelId: counter.levelId,
    });
    const orderId = await this.#save(app, counter);
    this.#ordered(items);
    // The discount of the whole bill is taken off here, since #ordered sees only those of single
    // lines. Two portions at 20000 with 1000 off the bill add 39000.
    this.#worth -= orderDiscount?.amount ?? 0;
    return `opened ${orderId}`;
  }

  async #add(app: App, counter: Counter): Promise<string> {
    const orderId = await this.#billToSee(app);
    if (!orderId) return 'no bill to add to';
    // Puts the saved bill into the cart, and the new dishes go behind its lines. Only the new ones
    // are counted below, as the others were counted when they were ordered.
    await openCheckout(app, orderId);
    const items = await this.#dishes(app);
    app.useCartStore.setState((cart) => ({ items: [...cart.items, ...items] }));
    await this.#save(app, counter);
    this.#ordered(items);
    return `added to ${orderId}`;
  }

  /** The guests themselves: more for a bill that a cashier may have in the cart, or an order beside it. */
  async #addByPhone(app: App): Promise<string> {
    const { records } = this.business.sync;
    // These are the server's bills, so the tablet in turn may not have heard of the chosen one
    // yet.
    const bills = records.rows('orders').filter(({ status }) => status === 'open');
    const bill = bills[this.random(bills.length || 1)];
    if (!bill) return 'no bill for guests';
    let order = bill;
    // Half of the time the dish goes on the bill itself, otherwise on a new order that shares its
    // tagihan_tamu_id. An id that the bill already has is kept, so a third order comes to the same
    // group as the first two.
    if (this.random(2)) {
      const shared = {
        tagihan_tamu_id: bill.tagihan_tamu_id ?? records.newId(),
        tagihan_kode: '1',
      };
      order = openBill(this.business, this.random);
      for (const { id } of [bill, order]) records.change('orders', id, shared);
    }
    const [dish] = await app.cartOf(2);
    addLine(this.business, order.id, records.find('menu_items', dish!.menu_item_id)!.data, dish!.quantity);
    // The line is written from the server's menu row but counted at the tablet's unit_price, so
    // both must have the same price for the worth to come out right.
    this.#ordered([dish!]);
    return `guests ordered ${String(order.id)}, on the bill of ${String(bill.id)}`;
  }

  /** Before a bill is paid or printed, its orders become one. */
  async #unite(app: App, { owner }: Counter): Promise<string> {
    const orderId = await this.#anyBill(app);
    if (!orderId) return 'no bill to unite';
    const united = await app.satukanTagihan(orderId, owner);
    return `united the bill of ${orderId} as ${united}`;
  }

  async #move(app: App, { owner }: Counter): Promise<string> {
    const orderId = await this.#anyBill(app);
    const tableId = await this.#anyTable(app);
    if (!orderId || !tableId) return 'no bill to move';
    await app.moveOpenOrder(orderId, tableId, owner);
    return `moved ${orderId} to ${tableId}`;
  }

  async #join(app: App, { owner }: Counter): Promise<string> {
    // Both are drawn from the same list and may turn out to be one bill, which can't be joined to
    // itself. Each has been held by then.
    const [target, source] = [await this.#anyBill(app), await this.#anyBill(app)];
    if (!target || !source || target === source) return 'no bills to join';
    await app.gabungBillSemua(target, [source], owner);
    return `joined ${source} to ${target}`;
  }

  async #joinPart(app: App, { owner }: Counter): Promise<string> {
    const [target, source] = [await this.#anyBill(app), await this.#anyBill(app)];
    if (!target || !source || target === source) return 'no bills to join in part';
    await app.gabungBillSebagian(target, source, await this.#someOf(app, source), owner);
    return `joined a part of ${source} to ${target}`;
  }

  async #divide(app: App, { owner }: Counter): Promise<string> {
    const orderId = await this.#anyBill(app);
    if (!orderId) return 'no bill to divide';
    const { baruId } = await app.pisahNotaTerbuka(orderId, await this.#someOf(app, orderId), owner);
    return `divided ${baruId} from ${orderId}`;
  }

  async #refuse(app: App, { owner }: Counter): Promise<string> {
    // The bill is only looked up and not held, so a dish may be refused on a bill that the other
    // tablet has in hand.
    const orderId = await this.#billToSee(app);
    if (!orderId) return 'nothing to refuse';
    // Read before the refusal, because the discounts and the number of lines are needed for the
    // count afterwards.
    const before = await app.resumeOrderToCart(orderId);
    const line = before.items[this.random(before.items.length)]!;
    // A line with a discount is refused only as a whole, so that its discount can be given back in
    // full. Of three portions without one, a part is one or two.
    const isPart = line.quantity > 1 && !line.discount && this.random(2) === 0;
    const quantity = isPart ? 1 + this.random(line.quantity - 1) : line.quantity;
    const approvedBy = app.approvalBy(owner);
    await app.tolakBarang(line.line_id, 'Menu habis', { userId: owner, approvedBy }, quantity);
    // Lines that a promo added were never counted as ordered, and the query in #compare leaves
    // them out as well.
    if (!line.added_by_promo) {
      this.#ordered([{ ...line, quantity: -quantity, discount: null }]);
      // Undoes the discount that was taken off when the line was ordered. Two portions at 15000
      // with 700 off had added 29300; the refusal takes 30000 away and this gives 700 back, which
      // leaves nothing.
      this.#worth += line.discount?.amount ?? 0;
    }
    // With its last dish, the discount of the whole bill is gone too.
    if (before.items.length === 1 && !isPart) this.#worth += before.orderDiscount?.amount ?? 0;
    return `refused ${quantity} of ${line.line_id} of ${orderId}`;
  }

  async #cook(app: App): Promise<string> {
    const lines = await app.query<{ id: string }>(
      `SELECT id FROM order_items WHERE cancelled = 0 AND status = 'pending'
         AND order_id IN (SELECT id FROM orders WHERE status IN ('open', 'ready')) ORDER BY id`,
    );
    const line = lines[this.random(lines.length || 1)];
    if (!line) return 'nothing to cook';
    // One portion at a time, so a line of several can be partly made when it is divided, refused
    // or paid.
    await app.markItemsMade(line.id, 1, this.random(2) === 0);
    return `cooked one of ${line.id}`;
  }

  async #payPart(app: App, counter: Counter): Promise<string> {
    const orderId = await this.#anyBill(app);
    if (!orderId) return 'no bill to pay in part';
    // The chosen part gets an id of its own and is then paid like any other bill, with the same
    // checks of checkout and receipt.
    const { bayarId } = await app.bayarSebagian(orderId, await this.#someOf(app, orderId), counter.owner);
    return `${await this.#payWhole(app, counter, bayarId)}, a part of ${orderId}`;
  }

  async #pay(app: App, counter: Counter): Promise<string> {
    const orderId = await this.#anyBill(app);
    return orderId ? this.#payWhole(app, counter, orderId) : 'no bill to pay';
  }

  async #payWhole(app: App, counter: Counter, orderId: string): Promise<string> {
    const totals = await this.#checkout(app, orderId);
    // Works on the cart as #checkout has just left it, so no other bill may be opened between the
    // two.
    await payAtCheckout(app, counter, totals);
    const receipt = await receiptTotal(app, orderId);
    if (receipt !== totals.total) {
      this.faults.push(`${orderId} was paid with ${totals.total}, and its receipt says ${receipt}`);
    }
    return `paid ${orderId}`;
  }

  /** What the checkout asks for the bill. */
  async #checkout(app: App, orderId: string): Promise<OrderTotals> {
    const totals = await openCheckout(app, orderId);
    // The cart has to be read after openCheckout, which fills it with this bill.
    const cart = app.useCartStore.getState();
    const tariff = app.cartTariff(cart, app.useAppStore.getState().outlet!);
    const exact = exactBill(cart.items, tariff, cart.orderDiscount);
    // The exact reckoning may allow more than one total, and the checkout has to ask one of them.
    if (!exact.total.includes(totals.total)) {
      this.faults.push(`${orderId} costs ${exact.total.join(' or ')}, and the checkout asks ${totals.total}`);
    }
    return totals;
  }

  /** All that must be the same everywhere once the tablets have been in touch. */
  async #compare({ tablet: { app }, counter }: Counterpart): Promise<void> {
    const who = counter.shiftId.slice(0, 4);
    // A card can stand for several orders of the same guests, so its total is held against the sum
    // over its orderIds.
    const cards = await app.daftarOpenBill(counter.outlet.id, { semuaNota: true });
    let worth = 0;
    for (const { orderIds, total } of cards) {
      let owed = 0;
      for (const orderId of orderIds) {
        const asked = await this.#checkout(app, orderId);
        // Takes the whole bill, made or not, because the count takes in a dish as soon as it is
        // ordered. What the guests owe may be less, where only made dishes are charged.
        worth += asked.subtotal - asked.discountAmount;
        // Where only what is made is charged, the paper that guests get says so too.
        owed += ((await app.madeOnlyBill(orderId))?.totals ?? asked).total;
      }
      // What guests order several times is paid as one, and rounded once.
      const rounded = this.isPlain || orderIds.length === 1 ? 0 : 50 * (orderIds.length + 1);
      // Rounding to the nearest 100 shifts an amount by at most 50. For a card of two orders that
      // is once for each and once for the listed total, so 150; a single order must match exactly.
      if (Math.abs(total - owed) > rounded) {
        this.faults.push(`${who}: ${orderIds.join()} is listed with ${total}, and the guests owe ${owed}`);
      }
    }
    // Paid bills count as well as open ones, since paying takes nothing away from what was
    // ordered.
    const sales = await app.query<Tables['orders']>("SELECT * FROM orders WHERE status = 'paid'");
    for (const { id, total, subtotal, discount_amount } of sales) {
      const receipt = await receiptTotal(app, id);
      if (receipt !== total) this.faults.push(`${who}: the receipt of ${id} says ${receipt}, not ${total}`);
      worth += (subtotal ?? 0) - (discount_amount ?? 0);
    }
    // Joining, dividing and paying in part may move amounts between bills, but the sum over all of
    // them has to stay at what was ordered less what was refused.
    if (this.isPlain && worth !== this.#worth) {
      this.faults.push(`${who}: all bills are worth ${worth}, and what was ordered ${this.#worth}`);
    }
    const portions = await app.query<{ id: string; n: number }>(
      `SELECT menu_item_id AS id, SUM(quantity) AS n FROM order_items JOIN orders ON orders.id = order_id
       WHERE order_items.cancelled = 0 AND added_by_promo IS NULL AND orders.status IN ('open', 'ready', 'paid') GROUP BY menu_item_id`,
    );
    const counted = new Map(portions.map(({ id, n }) => [id, n]));
    for (const [dish, ordered] of this.#portions) {
      // A dish that is on no bill has no row in the result and counts as 0, which is right only if
      // all its portions were refused.
      const found = counted.get(dish) ?? 0;
      if (found !== ordered) this.faults.push(`${who}: ${found} of ${dish} are on bills, ${ordered} ordered`);
    }
  }

  /**
   * Adds to both counts. For a refusal the quantity comes in negative and without a discount, so
   * the same sum takes the portions and their price off again.
   */
  #ordered(items: readonly CartLine[]): void {
    for (const { menu_item_id: dish, quantity, unit_price, discount } of items) {
      this.#portions.set(dish, (this.#portions.get(dish) ?? 0) + quantity);
      this.#worth += quantity * unit_price - (discount?.amount ?? 0);
    }
  }

  #save(app: App, counter: Counter): Promise<string> {
    return saveCart(app, counter, TAKEN_OFF);
  }

  async #dishes(app: App): Promise<CartLine[]> {
    const menu = await app.cartOf(1, 1, 1, 1, 1);
    // The same dish can be drawn twice, so each line gets an id of its own. It has one to four
    // portions, and one line in five has 500 to 999 off.
    return Array.from({ length: 1 + this.random(3) }, () => ({
      ...menu[this.random(menu.length)]!,
      line_id: app.newId(),
      quantity: 1 + this.random(4),
      discount: this.random(5) === 0 ? discountOf(500 + this.random(500)) : null,
    }));
  }

  #orderDiscount(): AppliedDiscount | null {
    const kind = this.random(6);
    // Half of the draws take 1000 off the bill, one in three of these by voucher. Of the other
    // half, one draw in three gives a percentage, and only under CHARGED.
    if (kind < 2) return discountOf(1000);
    if (kind === 2) return { ...discountOf(1000), source: 'voucher', voucher_id: 'voucher' };
    // Of what leaves a bill, nobody gives the percentage any more.
    return kind === 3 && !this.isPlain ? { ...discountOf(0), value_type: 'percent', value: 12.5 } : null;
  }

  /** One that this tablet may change; another tablet's is taken over for that. */
  async #anyBill(app: App): Promise<string | undefined> {
    const id = await this.#billToSee(app);
    // Held before the id is handed on, as the callers change or pay the bill right away.
    if (id) await app.holdOrder(id);
    return id;
  }

  async #billToSee(app: App): Promise<string | undefined> {
    const bills = await app.query<{ id: string }>(
      "SELECT id FROM orders WHERE status IN ('open', 'ready') ORDER BY id",
    );
    // With no bills the draw is below 1 and gives index 0, where an empty list has nothing, so the
    // answer is undefined. The other draws with this fallback work the same way.
    return bills[this.random(bills.length || 1)]?.id;
  }

  async #someOf(app: App, orderId: string): Promise<{ id: string; jumlah: number }[]> {
    const lines = await app.bacaBarisPisah(orderId);
    const chosen = lines.filter(() => this.random(2));
    // Never empty for a bill that has lines: if none was drawn, the first one is taken. The amount
    // runs from 1 to the full quantity, so of three portions one, two or all three may go.
    return (chosen.length > 0 ? chosen : lines.slice(0, 1)).map(({ id, quantity }) => ({
      id,
      jumlah: this.random(2) ? quantity : 1 + this.random(quantity),
    }));
  }

  async #anyTable(app: App): Promise<string | null> {
    const tables = await app.query<{ id: string }>("SELECT id FROM dining_tables WHERE status = 'available'");
    return tables[this.random(tables.length || 1)]?.id ?? null;
  }
}

/** As the guest reads it. */
async function receiptTotal(app: App, orderId: string): Promise<number> {
  const { order, items, outlet, cashierName, tableNumber } = (await app.loadReceiptData(orderId))!;
  const options = { widthMm: 80, cashierName, tableNumber } as const;
  const { textContent } = app.buildReceiptText(order, items, outlet, options);
  // Finds the line that begins with TOTAL and drops the dots between thousands, so 47.500 reads as
  // 47500. If there is no such line the result is NaN, which equals no total and so shows up as a
  // fault.
  const [, amount] = /^TOTAL\D*([\d.]+)\s*$/m.exec(textContent) ?? [];
  return Number(amount?.replaceAll('.', ''));
}
