import { onTestFinished, vi } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { ROUNDING_MODES, calculateOrderTotals } from '@/lib/money/order-totals';
import type { PaymentMethod } from '@/lib/money/payment-methods';
import { priceTimesQty } from '@/lib/money/quantity';
import { splitEvenly } from '@/lib/money/split-payment';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { reportDateRange, type Period } from '@/lib/report-period';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { recordExpense } from '@/services/cash/expense.service';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { pratinjauReturSebagian, refundOrderItems } from '@/services/order/undo/refund-items';
import { refundOrder } from '@/services/order/undo/refund-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { approvalBy } from './accounts';
import { openTestDatabase } from './database';
import { seededRandom } from './random';
import { cartOf, cashSale, openCounter, userOf, type Counter } from './sale';

const HOUR_MS = 3_600_000;
const NOW = '2026-05-31T16:00:00.000Z';

/** Seven weeks of a busy café, played through the counter's own operations. The period is the last 30 days. */
export async function playRandomMonth(seed: number): Promise<Period & { outletId: string }> {
  const random = seededRandom(seed);
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-04-12T01:00:00.000Z') });
  onTestFinished(() => void vi.useRealTimers());
  await openTestDatabase({ sample: true });
  const month = new Month(await openCounter(1_000_000_000), random);
  await month.prepare();
  while (Date.now() < Date.parse(NOW)) {
    vi.setSystemTime(Date.now() + random(12) * HOUR_MS + random(HOUR_MS));
    await month.act();
  }
  vi.setSystemTime(NOW);
  return { outletId: month.counter.outlet.id, ...reportDateRange('30d') };
}

class Month {
  #dishes: CartLine[] = [];
  #sales: string[] = [];
  #shifts: [user: string, shift: string][] = [];

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
  ) {}

  /** Two drawers, dishes that are weighed, free of tax or without a cost, and a reason for each discount. */
  async prepare(): Promise<void> {
    const { outlet, owner, shiftId } = this.counter;
    const cashier = await userOf('cashier');
    await run("UPDATE users SET role = 'owner' WHERE id = ?", [cashier]);
    await run('UPDATE outlets SET payment_credit = 1');
    await run('UPDATE menu_items SET hpp = ROUND(base_price * 0.4) + 1');
    const [weighed, untaxed, costless, ...others] = await cartOf(1, 1, 1, 1, 1);
    await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE id = ?", [
      weighed!.menu_item_id,
    ]);
    await run('UPDATE menu_items SET is_taxable = 0 WHERE id = ?', [untaxed!.menu_item_id]);
    await run('UPDATE menu_items SET hpp = 0 WHERE id = ?', [costless!.menu_item_id]);
    this.#dishes = [{ ...weighed!, satuan: 'kg' }, { ...untaxed!, is_taxable: 0 }, costless!, ...others];
    await runBatch([
      insertRow('shifts', {
        id: 'laci-2',
        outlet_id: outlet.id,
        user_id: cashier,
        opened_at: nowIso(),
        opening_cash: 1_000_000_000,
        status: 'open',
      }),
      insertRow('price_levels', { id: 'ojol', name: 'Ojol', outlet_id: outlet.id, is_active: 1 }),
      insertRow('promotions', {
        id: 'promo',
        name: 'Hemat',
        type: 'discount_order',
        value_type: 'nominal',
        value: 1,
      }),
      insertRow('suppliers', { id: 'toko', name: 'Toko Makmur' }),
      insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg' }),
      insertRow('vouchers', { id: 'kupon', code: 'KUPON', promotion_id: 'promo', max_uses: 1000 }),
    ]);
    this.#shifts = [
      [owner, shiftId],
      [cashier, 'laci-2'],
    ];
  }

  async act(): Promise<void> {
    const kind = this.random(10);
    const sale = this.#sales[this.random(this.#sales.length || 1)];
    if (kind === 0 && sale) return this.#giveBack(sale);
    if (kind === 1) return this.#spend();
    if (kind === 2) return this.#buy();
    await this.#sell();
    if (kind < 8) await this.#cook();
  }

  async #sell(): Promise<void> {
    await run('UPDATE outlets SET price_mode = ?, rounding_mode = ?, rounding_to = ?, tax_rate = ?', [
      this.#pick(['exclude', 'include']),
      this.#pick(ROUNDING_MODES),
      this.#pick([0, 100, 500]),
      this.#pick([10, 11]),
    ]);
    const outlet = (await getFirst<Tables['outlets']>('SELECT * FROM outlets'))!;
    const items = Array.from({ length: 1 + this.random(4) }, () => {
      const dish = this.#pick(this.#dishes);
      const quantity = dish.satuan ? (100 + this.random(2900)) / 1000 : 1 + this.random(4);
      const discount = this.random(4) ? null : this.#percent(priceTimesQty(dish.unit_price, quantity));
      return { ...dish, line_id: newId(), quantity, discount };
    });
    const left = calculateOrderTotals(items, outlet);
    const orderDiscount = this.random(3) ? null : this.#percent(left.subtotal - left.discountAmount);
    const member = this.#pick([0, 0, 1500]);
    const totals = calculateOrderTotals(items, outlet, orderDiscount ? [orderDiscount] : [], member);
    const fee = this.#pick([0, 0, 7000]);
    totals.total += fee;
    const method = this.#pick<PaymentMethod>(['cash', 'qris', 'credit', 'split']);
    const [userId, shiftId] = this.#pick(this.#shifts);
    const deposit = method === 'cash' && this.random(3) === 0 ? await this.#reserve() : null;
    const tip = method === 'split' || method === 'credit' ? 0 : this.#pick([0, 2000]);
    const toPay = Math.max(0, totals.total - (deposit ? DEPOSIT : 0)) + tip;
    const parts = splitEvenly(totals.total, 2).map((jumlah, index) => ({
      id: newId(),
      urutan: index + 1,
      metode: index === 0 ? ('cash' as const) : ('qris' as const),
      payment_method_id: null,
      jumlah,
      diterima: index === 0 ? jumlah : 0,
      kembalian: 0,
      bagian_ke: null,
      bagian_dari: null,
      bukti: index === 0 ? null : 'foto.jpg',
    }));
    const { orderId } = await saveOrder({
      ...cashSale({ ...this.counter, outlet, seller: userId, shiftId }, items, { orderDiscount, totals }),
      orderType: fee > 0 ? 'delivery' : 'takeaway',
      delivery: fee > 0 ? { partnerId: null, fee } : null,
      loyaltyDiscountAmount: member,
      tipAmount: tip,
      waiterId: this.#pick([null, userId]),
      reservationId: deposit,
      receivable:
        method === 'credit'
          ? { customerId: null, customerName: 'Bu Sri', customerPhone: '', dueDate: null, notes: '' }
          : null,
      payment: {
        method,
        cashTendered: method === 'cash' ? toPay : method === 'split' ? parts[0]!.jumlah : null,
        changeAmount: method === 'credit' || method === 'qris' ? null : 0,
        proofImage: method === 'qris' ? 'foto.jpg' : null,
        bagian: method === 'split' ? parts : [],
      },
    });
    await this.#tellWhy(orderId);
    this.#sales.push(orderId);
  }

  /** Orders of other devices come with other reasons for a discount, or with none, and with their own price list. */
  async #tellWhy(orderId: string): Promise<void> {
    const ofOrder = 'WHERE order_id = ? AND order_item_id IS NULL';
    const reasons = [
      null,
      `UPDATE order_discounts SET promotion_id = 'promo' ${ofOrder}`,
      `UPDATE order_discounts SET voucher_id = 'kupon', type = 'voucher' ${ofOrder}`,
      'DELETE FROM order_discounts WHERE order_id = ?',
    ];
    const change = this.#pick(reasons);
    if (change) await run(change, [orderId]);
    if (this.random(3) === 0) await run("UPDATE orders SET price_level_id = 'ojol' WHERE id = ?", [orderId]);
  }

  async #giveBack(orderId: string): Promise<void> {
    const { shiftId, owner } = this.counter;
    const undoing = {
      orderId,
      userId: owner,
      approvedBy: approvalBy(owner),
      reason: this.#pick(['Salah pesan', ' Basi ']),
      activeShiftId: shiftId,
    };
    const { items, refunded_amount: refunded, can_refund: mayReturn } = await pratinjauReturSebagian(orderId);
    const order = await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [orderId]);
    const kind = this.random(3);
    if (kind === 0 && refunded === 0 && order!.shift_id === shiftId) {
      await voidOrder(undoing);
    } else if (kind === 1 && refunded === 0) {
      await refundOrder(undoing);
    } else if (mayReturn) {
      const [line] = items.filter(({ remaining }) => remaining > 0);
      const quantity = line!.satuan ? line!.remaining : 1;
      const returned = [{ order_item_id: line!.order_item_id, quantity }];
      await refundOrderItems({ ...undoing, refundId: newId(), items: returned });
      return;
    }
    this.#sales.splice(this.#sales.indexOf(orderId), 1);
  }

  async #spend(): Promise<void> {
    await recordExpense({
      outletId: this.counter.outlet.id,
      categoryId: null,
      shiftId: this.counter.shiftId,
      description: 'Listrik',
      amount: 1000 + this.random(50_000),
      expenseDate: todayWib(),
      paymentSource: this.#pick(['cash', 'bank']),
      isRecurring: false,
      notes: null,
      userId: this.counter.owner,
    });
  }

  async #buy(): Promise<void> {
    const id = newId();
    const amount = 50_000 + this.random(100_000);
    await runBatch([
      insertRow('purchase_orders', {
        id,
        outlet_id: this.counter.outlet.id,
        supplier_id: this.#pick([null, 'toko']),
        purchase_date: todayWib(),
        total_amount: amount,
        paid_amount: this.random(amount),
        created_at: nowIso(),
        dibatalkan_pada: this.random(5) ? null : nowIso(),
      }),
      insertRow('purchase_order_items', {
        id: newId(),
        purchase_order_id: id,
        material_id: 'beras',
        quantity: 1,
        unit_cost: amount,
        total_cost: amount,
      }),
    ]);
  }

  /** The dishes of the last sale, each as quickly as it goes. */
  async #cook(): Promise<void> {
    const minutes = this.#pick([15, 5 + this.random(20)]);
    const ready = new Date(Date.now() + minutes * 60_000).toISOString();
    await run("UPDATE order_items SET status = 'ready', ready_at = ? WHERE order_id = ? AND quantity > 1", [
      ready,
      this.#sales.at(-1)!,
    ]);
  }

  async #reserve(): Promise<string> {
    const id = newId();
    const guest = { outlet_id: this.counter.outlet.id, customer_name: 'Ratna', arrival_time: '18:00' };
    const booked = { reservation_date: todayWib(), deposit_amount: DEPOSIT };
    await runBatch([insertRow('dining_reservations', { id, ...guest, ...booked, status: 'seated' })]);
    return id;
  }

  #percent(base: number): AppliedDiscount {
    const value = this.#pick([5, 12.5, 33]);
    const ids = { promotion_id: null, voucher_id: null, approved_by: null };
    const amount = Math.round(base * value) / 100;
    return { source: 'manual', value_type: 'percent', value, amount, label: '', ...ids };
  }

  #pick<T>(choices: readonly T[]): T {
    return choices[this.random(choices.length)]!;
  }
}

const DEPOSIT = 20_000;

/** Every row of a table, for sums that owe nothing to the reports. */
export function allRows<Table extends keyof Tables>(table: Table): Promise<Tables[Table][]> {
  return query(`SELECT * FROM ${table}`);
}
