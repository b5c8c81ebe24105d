import { expect, test } from 'vitest';
import { execute, getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { settingStatement } from '@/db/settings';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { ROUNDING_MODES, calculateOrderTotals } from '@/lib/money/order-totals';
import { priceTimesQty } from '@/lib/money/quantity';
import { newId } from '@/lib/uuid';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { exactBill } from '#test/exact-bill';
import { seededRandom } from '#test/random';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { getShiftSummary } from './cash/shift-summary.service';
import { bacaIsiNota, resumeOrderToCart } from './order/open-orders';
import { cancelOrder, voidOrder } from './order/cancel-void';
import { pratinjauReturSebagian, refundOrderItems } from './order/refund-items';
import { promoteOpenOrderToPaid } from './order/pay-bill';
import { refundOrder } from './order/refund-order';
import { saveOrder } from './order/save-paid';
import { saveOrderOpen } from './order/keep-bill';
import { updateOpenOrder } from './order/update-bill';
import { retryPendingPostings } from './stock/postings';

const OPENING_CASH = 9_000_000;
const STEPS = 60;
/** What a portion of the dish with this place in the menu takes. */
const gramsOf = (place: number) => 10 + place;

test.each([1, 2, 3])('random day %d: bills, drawer and stock agree after every step', async (seed) => {
  const day = await startDay(seededRandom(seed * 7919));
  for (let step = 0; step < STEPS; step += 1) {
    // Now and then no stock can be moved, and what was sold or returned waits for the retry.
    await setStockBroken(day.random(5) === 0);
    await day.act();
    expect((await getShiftSummary(day.counter.shiftId)).expected_cash).toBe(day.drawer);
  }

  await setStockBroken(false);
  expect((await retryPendingPostings(day.counter.owner)).gagal).toBe(0);
  const stock = await getFirst<{ quantity: number }>('SELECT quantity FROM outlet_stocks');
  expect(stock!.quantity).toBeCloseTo(-(await gramsSold()), 6);

  const orders = await query<Tables['orders']>("SELECT * FROM orders WHERE status <> 'cancelled'");
  expect(orders.length).toBeGreaterThan(STEPS / 4);
  for (const { id, total, subtotal, discount_amount } of orders) {
    const { items, orderDiscount } = await bacaIsiNota(id);
    const exact = exactBill(items, day.counter.outlet, orderDiscount?.amount);
    expect(exact.total).toContain(total);
    expect(exact).toMatchObject({ subtotal: [subtotal], discountAmount: [discount_amount] });
  }
});

/** A counter where anything may happen next, and the cash that should be in its drawer. */
class Day {
  drawer = OPENING_CASH;
  readonly #bills: string[] = [];
  readonly #sales = new Map<string, number>();

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
    readonly dishes: readonly CartLine[],
  ) {}

  act(): Promise<unknown> {
    const bill = this.#bills[this.random(this.#bills.length || 1)];
    const sale = [...this.#sales.keys()][this.random(this.#sales.size || 1)];
    const kind = this.random(10);
    if (kind >= 4 && kind <= 6 && bill) return this.#change(bill, kind === 6);
    if (kind >= 7 && kind <= 8 && sale) return this.#giveBack(sale);
    if (kind === 9 && bill) return this.#callOff(bill);
    return kind % 2 === 0 ? this.#sell() : this.#keep();
  }

  async #sell(): Promise<void> {
    const sale = cashSale(this.counter, this.#cart(), { orderDiscount: this.#discount(150) });
    this.#paid((await saveOrder(sale)).orderId, sale.totals.total);
  }

  async #keep(): Promise<void> {
    const { payment: _, ...bill } = cashSale(this.counter, this.#cart(), {
      orderDiscount: this.#discount(150),
    });
    this.#bills.push((await saveOrderOpen({ ...bill, deliveryPartnerId: null })).orderId);
  }

  /** The kitchen goes on, the guests change their minds, and perhaps they pay. */
  async #change(orderId: string, isPaying: boolean): Promise<void> {
    await run('UPDATE order_items SET jumlah_dibuat = MIN(quantity, ?) WHERE order_id = ?', [
      this.random(3),
      orderId,
    ]);
    const { items: saved, orderDiscount, potonganDimuat } = await resumeOrderToCart(orderId);
    const kept = saved.filter(() => this.random(5) > 0);
    const changed = kept.map((line) => (this.random(2) ? line : this.#served(line)));
    const items = this.random(2) && changed.length > 0 ? changed : [...changed, ...this.#cart()];
    const { owner: userId, shiftId, outlet } = this.counter;
    const pembatalan = { alasan: 'Tamu berubah pikiran' };
    const totals = calculateOrderTotals(items, outlet, orderDiscount ? [orderDiscount] : []);
    if (!isPaying) {
      return updateOpenOrder(orderId, items, totals, orderDiscount, { userId, pembatalan, potonganDimuat });
    }
    const { payment } = cashSale(this.counter, items, { orderDiscount });
    const bill = {
      orderId,
      userId,
      shiftId,
      payment,
      totals,
      items,
      orderDiscount,
      potonganDimuat,
      pembatalan,
    };
    await promoteOpenOrderToPaid(bill);
    this.#forget(orderId);
    return this.#paid(orderId, totals.total);
  }

  async #callOff(orderId: string): Promise<void> {
    await cancelOrder(this.#undoing(orderId));
    this.#forget(orderId);
  }

  async #giveBack(orderId: string): Promise<void> {
    const total = this.#sales.get(orderId)!;
    const { items, refunded_amount } = await pratinjauReturSebagian(orderId);
    if (refunded_amount === 0 && this.random(3) === 0) {
      await (this.random(2) ? voidOrder : refundOrder)(this.#undoing(orderId));
      this.drawer -= total;
      this.#sales.delete(orderId);
      return;
    }
    const [first, ...others] = items.filter(({ remaining }) => remaining > 0);
    const returned = [first!, ...others.filter(() => this.random(2))].map((line) => {
      const part = line.satuan ? Math.ceil(line.remaining * 500) / 1000 : 1 + this.random(line.remaining);
      return { order_item_id: line.order_item_id, quantity: this.random(2) ? part : line.remaining };
    });
    const refund = { ...this.#undoing(orderId), refundId: newId(), items: returned };
    this.drawer -= (await refundOrderItems(refund)).amount;
    const after = await pratinjauReturSebagian(orderId);
    if (after.can_refund) return;
    expect(after.refunded_amount).toBe(total);
    this.#sales.delete(orderId);
  }

  #paid(orderId: string, total: number): void {
    this.drawer += total;
    this.#sales.set(orderId, total);
  }

  #forget(bill: string): void {
    this.#bills.splice(this.#bills.indexOf(bill), 1);
  }

  #cart(): CartLine[] {
    return Array.from({ length: 1 + this.random(3) }, () => {
      const dish = this.dishes[this.random(this.dishes.length)]!;
      return this.#served({ ...dish, line_id: newId() });
    });
  }

  /** As much of the dish as the guests want now, and sometimes for less. */
  #served(line: CartLine): CartLine {
    const quantity = line.satuan ? (100 + this.random(2900)) / 1000 : 1 + this.random(4);
    const value = priceTimesQty(line.unit_price, quantity);
    return { ...line, quantity, discount: this.#discount(Math.floor(value / 20)) };
  }

  #discount(below: number): AppliedDiscount | null {
    if (this.random(3) > 0) return null;
    const amount = 1 + this.random(below);
    const none = { promotion_id: null, voucher_id: null, approved_by: null };
    return { source: 'manual', value_type: 'nominal', value: amount, amount, label: 'Diskon', ...none };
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
  await run('UPDATE menu_items SET base_price = base_price + ?', [random(1000)]);
  await run('UPDATE outlets SET price_mode = ?, rounding_mode = ?', [
    random(2) ? 'include' : 'exclude',
    ROUNDING_MODES[random(4)]!,
  ]);
  await run("UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled'");
  await execute(`CREATE TRIGGER stok_rusak BEFORE INSERT ON stock_mutations
    WHEN (SELECT value FROM app_settings WHERE key = 'stok_rusak') = '1'
    BEGIN SELECT RAISE(ABORT, 'stok rusak'); END`);
  await run("INSERT INTO inventory_materials (id, name, unit) VALUES ('beras', 'Beras', 'gram')");
  const [weighed, untaxed, ...others] = await cartOf(1, 1, 1, 1, 1);
  await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE id = ?", [
    weighed!.menu_item_id,
  ]);
  await run('UPDATE menu_items SET is_taxable = 0 WHERE id = ?', [untaxed!.menu_item_id]);
  const dishes = [{ ...weighed!, satuan: 'kg' }, { ...untaxed!, is_taxable: 0 }, ...others];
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
  await runBatch([settingStatement('stok_rusak', isBroken ? '1' : '0')]);
}

/** By the recipes, of all that was sold and has not come back. */
async function gramsSold(): Promise<number> {
  const row = await getFirst<{ grams: number }>(
    `SELECT SUM(resep.quantity * (oi.quantity - COALESCE(
         (SELECT SUM(quantity) FROM refund_items WHERE order_item_id = oi.id), 0))) AS grams
     FROM order_items AS oi JOIN orders AS o ON o.id = oi.order_id
     JOIN item_recipes AS resep ON resep.item_id = oi.menu_item_id
     WHERE o.status = 'paid' AND o.refunded_at IS NULL AND oi.cancelled = 0`,
  );
  return row!.grams;
}
