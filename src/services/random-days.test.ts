/*
 * Plays three random but repeatable days at a counter and compares the app with a simple model of
 * its own. Day picks what happens next, carries it out through the cart store and the real
 * services, and keeps the cash that should be in the drawer. After each step the test compares
 * that cash with the shift summary and looks for tables in a wrong state. At the end the postponed
 * stock postings are retried, the stock is compared with the recipes, and the stored bills are
 * calculated again by exactBill.
 */
import { expect, test } from 'vitest';
import { execute, getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { ROUNDING_MODES, calculateOrderTotals } from '@/lib/money/order-totals';
import { priceTimesQty } from '@/lib/money/quantity';
import { todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { useCartStore } from '@/stores/cart.store';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { exactBill } from '#test/exact-bill';
import { seededRandom } from '#test/random';
import { cartOf, openCounter, type Counter } from '#test/sale';
import { getShiftSummary } from './cash/shift-summary.service';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { bacaIsiNota } from '@/services/order/ground/bill-content';
import { cancelOrder, voidOrder } from './order/undo/cancel-void';
import { pratinjauReturSebagian, refundOrderItems } from './order/undo/refund-items';
import { refundOrder } from './order/undo/refund-order';
import { saveBillFromCart } from './bills/save-bill';
import { processPayment } from './payment/process-payment';
import { retryPendingPostings } from './stock/postings';

const OPENING_CASH = 9_000_000;
const STEPS = 60;
const DEPOSIT = 20_000;
const CANCELLED = { alasan: 'Tamu berubah pikiran' };
const NOBODY = { customerId: null, name: '', phone: '', due: '' };
/** What a portion of the dish with this place in the menu takes. */
const gramsOf = (place: number) => 10 + place;

test.each([1, 2, 3])('random day %d: bills, drawer and stock agree after every step', async (seed) => {
  // All chance comes from this one generator, so a seed that fails plays the same day again. An
  // extra draw anywhere changes everything after it.
  const day = await startDay(seededRandom(seed * 7919));
  for (let step = 0; step < STEPS; step += 1) {
    // Now and then no stock can be moved, and what was sold or returned waits for the retry.
    await setStockBroken(day.random(5) === 0);
    await day.act();
    // The drawer is reckoned by Day from what it paid in and gave back, apart from the service
    // that is tested here.
    expect((await getShiftSummary(day.counter.shiftId)).expected_cash).toBe(day.drawer);
    expect(await wrongTables()).toEqual([]);
  }

  // Stock must be movable again before the retry, or the postponed postings would fail once more.
  await setStockBroken(false);
  expect((await retryPendingPostings(day.counter.owner)).gagal).toBe(0);
  const stock = await getFirst<{ quantity: number }>('SELECT quantity FROM outlet_stocks');
  // The material starts without stock, so sales take it below zero. Three portions of 11 grams
  // with one returned leave -22. Weighed dishes bring fractions, hence the comparison to six
  // decimals.
  expect(stock!.quantity).toBeCloseTo(-(await gramsSold()), 6);

  const orders = await query<Tables['orders']>("SELECT * FROM orders WHERE status <> 'cancelled'");
  // More than 15 orders must remain, so that a day on which hardly anything was sold cannot pass
  // unnoticed.
  expect(orders.length).toBeGreaterThan(STEPS / 4);
  for (const { id, total, subtotal, discount_amount } of orders) {
    const { items, orderDiscount } = await bacaIsiNota(id);
    const exact = exactBill(items, day.counter.outlet, orderDiscount);
    // exactBill gives lists: the stored total has to be one of those it allows, while subtotal and
    // discount each have a single right amount.
    expect(exact.total).toContain(total);
    expect(exact).toMatchObject({ subtotal: [subtotal], discountAmount: [discount_amount] });
  }
});

/**
 * Called anew for each use, because a state that was read earlier does not show later changes to
 * the cart.
 */
const cart = useCartStore.getState;

/**
 * A paid order. The total includes the deposit, so the cash it brought in is the difference, and
 * never less than zero.
 */
interface Sale {
  total: number;
  /** Received beforehand, and so never in this drawer. */
  deposit: number;
}

/** A counter where anything may happen next, and the cash that should be in its drawer. */
class Day {
  drawer = OPENING_CASH;
  /**
   * Unpaid bills. An order leaves this list when it is paid or called off, and on payment it joins
   * the sales.
   */
  readonly #bills: string[] = [];
  /**
   * Paid orders of which something can still be given back; one that is voided or returned in full
   * is removed.
   */
  readonly #sales = new Map<string, Sale>();
  /** The order that has taken each reservation's deposit. */
  readonly #deposits = new Map<string, string | null>();

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
    readonly dishes: readonly CartLine[],
  ) {}

  act(): Promise<unknown> {
    // An empty list still draws a number, below 1, and finds nothing. Both picks are made before
    // the kind is known, whether they are used or not.
    const bill = this.#bills[this.random(this.#bills.length || 1)];
    const sale = [...this.#sales.keys()][this.random(this.#sales.size || 1)];
    // 0 to 3 bring new guests, 4 to 6 change a bill, 7 and 8 give back and 9 calls off. Without a
    // bill or sale to work on, new guests come instead: a 4 then pays at once, a 7 later.
    const kind = this.random(10);
    if (kind >= 4 && kind <= 6 && bill) return this.#change(bill, kind === 6);
    if (kind >= 7 && kind <= 8 && sale) return this.#giveBack(sale);
    if (kind === 9 && bill) return this.#callOff(bill);
    return this.#serve(kind % 2 === 0);
  }

  /** New guests, some of whom reserved, and who pay now or later. */
  async #serve(isPaying: boolean): Promise<void> {
    cart().clearCart();
    cart().setPriceLevel(this.counter.levelId);
    cart().setCustomer({ customerName: 'Ratna' });
    await this.#order();
    if (this.random(4) === 0) cart().setReservationId(await this.#reserve());
    const { reservationId } = cart();
    // A deposit counts for one order at a time. If the reservation already names an order that
    // took it, these guests pay in full.
    const deposit = reservationId && !this.#deposits.get(reservationId) ? DEPOSIT : 0;
    const id = isPaying ? await this.#pay(deposit) : await this.#save();
    if (!isPaying) this.#bills.push(id);
    if (deposit > 0) this.#deposits.set(reservationId!, id);
  }

  /** The kitchen goes on, the guests change their minds or their table, and perhaps they pay. */
  async #change(orderId: string, isPaying: boolean): Promise<void> {
    // What is made is capped at what was ordered: with 1 ordered and 2 drawn it stays 1.
    await run('UPDATE order_items SET jumlah_dibuat = MIN(quantity, ?) WHERE order_id = ?', [
      this.random(3),
      orderId,
    ]);
    cart().clearCart();
    cart().hydrateFromOrder(await resumeOrderToCart(orderId));
    for (const line of cart().items) {
      // 0 and 1 set a new quantity, 2 removes the line and 3 leaves it. The last line is never
      // removed, so the bill cannot become empty here.
      const wish = this.random(4);
      if (wish < 2) cart().updateQty(line.line_id, this.#quantityOf(line));
      else if (wish === 2 && cart().items.length > 1) cart().removeItem(line.line_id);
    }
    if (this.random(2)) await this.#order();
    if (isPaying) {
      // The deposit was taken when the bill was first saved, so it is looked up by order and not
      // by the reservation in the cart.
      await this.#pay([...this.#deposits.values()].includes(orderId) ? DEPOSIT : 0);
      this.#forget(orderId);
    } else {
      await this.#save();
    }
  }

  async #callOff(orderId: string): Promise<void> {
    // The bill was never paid, so the drawer stays as it is; only the deposit becomes free for
    // another order.
    await cancelOrder(this.#undoing(orderId));
    this.#forget(orderId);
    this.#freeDeposit(orderId);
  }

  async #giveBack(orderId: string): Promise<void> {
    const { total, deposit } = this.#sales.get(orderId)!;
    const { items, refunded_amount } = await pratinjauReturSebagian(orderId);
    // An order is undone as a whole only while nothing of it has been returned, and then in one of
    // three cases; otherwise single lines go back.
    if (refunded_amount === 0 && this.random(3) === 0) {
      const isVoid = this.random(2) === 0;
      // With a total of 50,000 and a deposit of 20,000, a void takes 30,000 from the drawer and a
      // refund the full 50,000.
      await (isVoid ? voidOrder : refundOrder)(this.#undoing(orderId));
      // A void keeps the deposit for the bill that takes its place.
      this.drawer -= isVoid ? Math.max(0, total - deposit) : total;
      if (isVoid) this.#freeDeposit(orderId);
      this.#sales.delete(orderId);
      return;
    }
    // The first line that has something left is always returned, so a refund is never empty. The
    // others join by chance.
    const [first, ...others] = items.filter(({ remaining }) => remaining > 0);
    const returned = [first!, ...others.filter(() => this.random(2))].map((line) => {
      // Half of a weighed line, rounded up to the gram: 1.235 kg gives 0.618. Of 3 pieces, 1 to 3
      // go back.
      const part = line.satuan ? Math.ceil(line.remaining * 500) / 1000 : 1 + this.random(line.remaining);
      return { order_item_id: line.order_item_id, quantity: this.random(2) ? part : line.remaining };
    });
    const refund = { ...this.#undoing(orderId), refundId: newId(), items: returned };
    // The amount is taken from the service as it is. Its sum is checked below: once nothing is
    // left to return, the parts must add up to exactly the total, whatever was rounded on the way.
    this.drawer -= (await refundOrderItems(refund)).amount;
    const after = await pratinjauReturSebagian(orderId);
    if (after.can_refund) return;
    expect(after.refunded_amount).toBe(total);
    this.#sales.delete(orderId);
  }

  async #save(): Promise<string> {
    const { outlet, owner: id, shiftId } = this.counter;
    const user = { id, role: 'owner' as const };
    const bill = await saveBillFromCart({ cart: cart(), outlet, user, shiftId, cancellation: CANCELLED });
    return bill.orderId;
  }

  async #pay(deposit: number): Promise<string> {
    const { outlet, owner: userId, shiftId } = this.counter;
    const { items, orderDiscount } = cart();
    const totals = calculateOrderTotals(items, outlet, orderDiscount ? [orderDiscount] : []);
    // A bill of 15,000 with a deposit of 20,000 asks for nothing, and the 5,000 left over do not
    // come out of the drawer.
    const toPay = Math.max(0, totals.total - deposit);
    const entered = { tip: 0, tippedId: null, debtor: NOBODY };
    const { orderId } = await processPayment(
      { ...entered, cart: cart(), outletId: outlet.id, userId, shiftId, totals, deposit, toPay },
      { method: 'cash', received: toPay, cancellation: CANCELLED },
    );
    this.drawer += toPay;
    this.#sales.set(orderId, { total: totals.total, deposit });
    return orderId;
  }

  #forget(bill: string): void {
    // The bill must be in the list: for an unknown one indexOf gives -1, and splice would drop the
    // last bill.
    this.#bills.splice(this.#bills.indexOf(bill), 1);
  }

  #freeDeposit(orderId: string): void {
    // Null marks a deposit that no order holds; #serve reads it so and gives the deposit to the
    // next order of that reservation.
    for (const [id, taker] of this.#deposits) if (taker === orderId) this.#deposits.set(id, null);
  }

  /** Guests who come now, or whose first bill was undone. */
  async #reserve(): Promise<string> {
    const known = [...this.#deposits.keys()];
    // Half of the time a known reservation comes back, even one whose deposit is still held by
    // another order.
    if (known.length > 0 && this.random(2)) return known[this.random(known.length)]!;
    const id = newId();
    const customer = { outlet_id: this.counter.outlet.id, customer_name: 'Ratna', arrival_time: '18:00' };
    const booked = { reservation_date: todayWib(), deposit_amount: DEPOSIT, status: 'seated' } as const;
    await runBatch([insertRow('dining_reservations', { id, ...customer, ...booked })]);
    this.#deposits.set(id, null);
    return id;
  }

  /** Dishes for whoever sits where they want, for less now and then; others may follow the discount. */
  async #order(): Promise<void> {
    for (let dishes = 1 + this.random(3); dishes > 0; dishes -= 1) {
      const dish = this.dishes[this.random(this.dishes.length)]!;
      cart().addItem({ ...dish, quantity: this.#quantityOf(dish) });
      const { line_id, quantity, unit_price } = cart().items.at(-1)!;
      // A twentieth of the line's price, so a fixed discount on a line of 20,000 is 1 to 1,000.
      const below = Math.floor(priceTimesQty(unit_price, quantity) / 20);
      if (this.random(3) === 0) cart().setItemDiscount(line_id, this.#discount(below));
      if (this.random(4) === 0) cart().setOrderDiscount(this.#discount(150));
    }
    // Whoever sits down with guests who have a deposit orders for them.
    const free = await query<{ id: string }>(
      `SELECT id FROM dining_tables WHERE status = 'available'
         AND id NOT IN (SELECT table_id FROM dining_reservations WHERE table_id IS NOT NULL)`,
    );
    // The draw goes over twice the number of free tables. With 6 free, 0 to 5 seat the guests and
    // 6 to 11 find no table, which makes it a takeaway.
    const table = free[this.random(free.length * 2)];
    cart().setOrderType(table ? 'dine_in' : 'takeaway');
    cart().setTable(table?.id ?? null);
  }

  #quantityOf(line: CartLine): number {
    // Weights run from 0.1 to 2.999 in whole thousandths, pieces from 1 to 4.
    return line.satuan ? (100 + this.random(2900)) / 1000 : 1 + this.random(4);
  }

  #discount(below: number): AppliedDiscount {
    const none = { promotion_id: null, voucher_id: null, approved_by: null };
    const given = { source: 'manual' as const, label: 'Diskon', ...none };
    // Percentages go from 2.5 to 22.5 in steps of 2.5 and carry no amount; a fixed discount gives
    // its amount in both fields.
    if (this.random(2))
      return { ...given, value_type: 'percent', value: 2.5 * (1 + this.random(9)), amount: 0 };
    const amount = 1 + this.random(below);
    return { ...given, value_type: 'nominal', value: amount, amount };
  }

  #undoing(orderId: string) {
    const { owner, shiftId } = this.counter;
    return {
      orderId,
      userId: owner,
      approvedBy: approvalBy(owner),
      reason: 'Salah pesan',
      activeShiftId: shiftId,
    };
  }
}

/** One dish is weighed and one is free of tax; prices, mode and rounding differ from day to day. */
async function startDay(random: (below: number) => number): Promise<Day> {
  await openTestDatabase({ sample: true });
  // One number is drawn for the whole menu, so all prices rise by the same 0 to 999.
  await run('UPDATE menu_items SET base_price = base_price + ?', [random(1000)]);
  await run('UPDATE outlets SET price_mode = ?, rounding_mode = ?', [
    random(2) ? 'include' : 'exclude',
    ROUNDING_MODES[random(4)]!,
  ]);
  await run("UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled'");
  // While the setting is '1', each insert into stock_mutations is aborted. Without the setting the
  // condition is null and the trigger does not fire.
  await execute(`CREATE TRIGGER stok_rusak BEFORE INSERT ON stock_mutations
    WHEN (SELECT value FROM app_settings WHERE key = 'stok_rusak') = '1'
    BEGIN SELECT RAISE(ABORT, 'stok rusak'); END`);
  await run("INSERT INTO inventory_materials (id, name, unit) VALUES ('beras', 'Beras', 'gram')");
  const [weighed, untaxed, ...others] = await cartOf(1, 1, 1, 1, 1);
  await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE id = ?", [
    weighed!.menu_item_id,
  ]);
  await run('UPDATE menu_items SET is_taxable = 0 WHERE id = ?', [untaxed!.menu_item_id]);
  // The cart lines were read before the two updates above, so the same unit and tax freedom are
  // put on them by hand.
  const dishes = [{ ...weighed!, satuan: 'kg' }, { ...untaxed!, is_taxable: 0 }, ...others];
  // Each dish gets one recipe line of the same material, which lets a single stock figure answer
  // for the whole day.
  for (const [place, { menu_item_id }] of dishes.entries()) {
    const values = [newId(), menu_item_id, gramsOf(place)];
    await run(
      "INSERT INTO item_recipes (id, item_id, material_id, quantity) VALUES (?, ?, 'beras', ?)",
      values,
    );
  }
  return new Day(await openCounter(OPENING_CASH), random, dishes);
}

async function setStockBroken(isBroken: boolean): Promise<void> {
  await runBatch([settingUpsertStatement('stok_rusak', isBroken ? '1' : '0')]);
}

/** By the recipes, of all that was sold and has not come back. */
async function gramsSold(): Promise<number> {
  // Portions returned singly are subtracted, and orders refunded as a whole are left out by
  // refunded_at. COALESCE matters for lines without returns: null would drop them from the sum.
  const row = await getFirst<{ grams: number }>(
    `SELECT SUM(resep.quantity * (oi.quantity - COALESCE(
         (SELECT SUM(quantity) FROM refund_items WHERE order_item_id = oi.id), 0))) AS grams
     FROM order_items AS oi JOIN orders AS o ON o.id = oi.order_id
     JOIN item_recipes AS resep ON resep.item_id = oi.menu_item_id
     WHERE o.status = 'paid' AND o.refunded_at IS NULL AND oi.cancelled = 0`,
  );
  return row!.grams;
}

/** Tables that are taken by nobody, or free with guests at them. */
function wrongTables(): Promise<unknown[]> {
  // Both sides are 0 or 1, and a table is listed when they differ: an available one with an open
  // order gives 0 against 1.
  return query(`SELECT id, status FROM dining_tables AS meja
    WHERE (status = 'occupied') IS NOT EXISTS (
      SELECT 1 FROM orders WHERE table_id = meja.id AND status IN ('open', 'ready'))`);
}
