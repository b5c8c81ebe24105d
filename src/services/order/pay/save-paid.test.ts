import type { PaymentMethod } from '@/lib/money/payment-methods';
import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { paymentBreakdown } from '@/db/pembayaran-nota';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { ROUNDING_MODES, calculateOrderTotals } from '@/lib/money/order-totals';
import { priceTimesQty } from '@/lib/money/quantity';
import { splitEvenly, type PaymentPart } from '@/lib/money/split-payment';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { getShiftSummary } from '@/services/cash/shift-summary.service';
import { openTestDatabase } from '#test/database';
import { exactBill } from '#test/exact-bill';
import { seededRandom } from '#test/random';
import { cartOf, cashSale, openCounter, userOf, type Counter } from '#test/sale';
import { writtenBy } from '#test/written';
import { PESAN_DP_BERUBAH } from './checkout-checks';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder, type SaveOrderInput } from './save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import type { ReceivableRequest } from '@/services/order/pay/payment-terms';

const CASHLESS = { method: 'credit' as const, cashTendered: null, changeAmount: null, proofImage: null };

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

test('over a day of mixed sales every stored order proves itself, and the money is where it should be', async () => {
  const random = seededRandom(5);
  const pick = <T>(choices: readonly T[]) => choices[random(choices.length)]!;
  await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE name = 'Kentang Goreng'");
  await run('UPDATE outlets SET payment_credit = 1');
  const menu = await sellable();
  let cashTaken = 0;

  for (let sale = 0; sale < 80; sale++) {
    await run('UPDATE outlets SET price_mode = ?, rounding_mode = ?, rounding_to = ?, tax_rate = ?', [
      pick(['exclude', 'include']),
      pick(ROUNDING_MODES),
      pick([0, 100, 500]),
      pick([10, 11]),
    ]);
    counter.outlet = (await getFirst<Tables['outlets']>('SELECT * FROM outlets'))!;
    const items = Array.from({ length: 1 + random(6) }, () => {
      const line = pick(menu);
      const quantity = line.satuan ? (1 + random(3000)) / 1000 : 1 + random(4);
      const value = priceTimesQty(line.unit_price, quantity);
      const discount = random(4) === 0 ? percent(pick([5, 33, 100]), value) : null;
      return { ...line, line_id: newId(), quantity, discount };
    });
    const left = calculateOrderTotals(items, counter.outlet);
    const orderDiscount =
      random(3) === 0 ? percent(pick([7, 12.5]), left.subtotal - left.discountAmount) : null;
    const spare = left.subtotal - left.discountAmount - Math.ceil(orderDiscount?.amount ?? 0);
    const member = Math.max(0, Math.min(pick([0, 0, 1500]), spare));
    const totals = calculateOrderTotals(items, counter.outlet, orderDiscount ? [orderDiscount] : [], member);
    const fee = pick([0, 0, 7000]);
    totals.total += fee;
    const method =
      totals.total < 10 ? 'cash' : pick<PaymentMethod>(['cash', 'cash', 'qris', 'credit', 'split']);
    const deposit = method !== 'split' && random(5) === 0 ? await reserve(pick([5000, 500_000])) : null;
    const tip = method === 'split' || method === 'credit' || random(4) > 0 ? 0 : 2000;
    const due = Math.max(0, totals.total - (deposit?.amount ?? 0)) + tip;
    const parts = method === 'split' ? partsOf(totals.total, pick([2, 3])) : [];
    const received = method === 'cash' ? due + random(2) * 5000 : parts[0]?.diterima;
    cashTaken += method === 'cash' ? due : (parts[0]?.jumlah ?? 0);
    await saveOrder({
      ...cashSale(counter, items, { orderDiscount, totals }),
      orderType: fee > 0 ? 'delivery' : 'takeaway',
      delivery: fee > 0 ? { partnerId: null, fee } : null,
      loyaltyDiscountAmount: member,
      tipAmount: tip,
      reservationId: deposit?.id ?? null,
      receivable: method === 'credit' ? debtor('Bu Sri') : null,
      payment: {
        method,
        cashTendered: received ?? null,
        changeAmount: method === 'cash' ? received! - due : parts.length > 0 ? 0 : null,
        proofImage: method === 'qris' ? 'foto.jpg' : null,
        bagian: parts,
      },
    });
    await proveLastOrder(counter.outlet);
  }

  const { total } = (await getFirst<{ total: number }>('SELECT SUM(total) AS total FROM orders'))!;
  const breakdown = await paymentBreakdown('1', []);
  expect(breakdown.reduce((sum, kind) => sum + kind.total, 0)).toBe(total);
  expect((await getShiftSummary(counter.shiftId)).expected_cash).toBe(100_000 + cashTaken);
});

describe('a sale', () => {
  test('takes its place in the day, with its lines, its buyer, its charges, its stock and a receipt', async () => {
    const sale = cashSale(counter, await cartOf(2, 1));
    const total = sale.totals.total + 9000;
    const { orders, order_items, inventory_postings } = await writtenBy(async () =>
      saveOrder({
        ...sale,
        customerName: 'Ratna',
        customerPhone: '0812',
        customerAddress: 'Jl. Melati 2',
        notes: 'Pagar hijau',
        waiterId: await userOf('manager'),
        orderType: 'delivery',
        delivery: { partnerId: null, fee: 9000 },
        totals: { ...sale.totals, total },
        tipAmount: 2000,
        payment: { ...sale.payment, cashTendered: 100_000, changeAmount: 98_000 - total },
      }),
    );
    expect(orders).toEqual([
      {
        local_order_number: 'T1-today-0001',
        status: 'paid',
        shift_id: 'Pagi',
        outlet_id: 'Sorvena Cafe Pusat',
        user_id: 'Owner Sorvena',
        waiter_id: 'Manajer Demo',
        order_type: 'delivery',
        customer_name: 'Ratna',
        customer_phone: '0812',
        customer_address: 'Jl. Melati 2',
        notes: 'Pagar hijau',
        price_level_id: 'Standard',
        subtotal: 72_000,
        service_charge_amount: 3600,
        tax_amount: 7560,
        rounding_amount: 40,
        delivery_fee: 9000,
        total: 92_200,
        tip_amount: 2000,
        payment_method: 'cash',
        cash_tendered: 100_000,
        change_amount: 5800,
        tax_type_snapshot: 'pb1',
        tax_rate_snapshot: 10,
        service_charge_rate_snapshot: 5,
        price_mode_snapshot: 'exclude',
        struk_kode: expect.stringMatching(/^[a-z0-9]{12}$/),
      },
    ]);
    const line = {
      order_id: 'orders',
      status: 'pending',
      is_taxable: 1,
      is_service_charged: 1,
      is_dirty: 0,
    };
    const [nasi, mie] = ['Nasi Goreng Spesial', 'Mie Goreng Ayam'].map((name) => ({
      ...line,
      name,
      menu_item_id: name,
    }));
    expect(order_items).toEqual([
      { ...nasi, unit_price: 25_000, quantity: 2, subtotal: 50_000, hpp_snapshot: 9000 },
      { ...mie, unit_price: 22_000, quantity: 1, subtotal: 22_000, hpp_snapshot: 8000 },
    ]);
    expect(inventory_postings).toMatchObject([{ kind: 'deduct', status: 'done' }]);
  });

  test.each<[string, Partial<SaveOrderInput>, string]>([
    ['an empty cart', { items: [] }, 'Cart kosong, tidak ada yang disimpan.'],
    [
      'a member balance',
      { payment: { ...CASHLESS, method: 'saldo' } },
      'hanya untuk nota yang sudah tersimpan',
    ],
    ['a debt of nobody', { payment: CASHLESS, receivable: debtor('  ') }, 'Nama pelanggan wajib diisi'],
    ['a debt of one who left', { payment: CASHLESS, receivable: debtor('', 'budi') }, 'sudah nonaktif'],
  ])('with %s is refused, and nothing is written', async (_, changes, refusal) => {
    await run('UPDATE outlets SET payment_credit = 1');
    await customer('budi', 0);
    await expect(saveOrder(cashSale(counter, await cartOf(1), changes))).rejects.toThrow(refusal);
    for (const table of ['orders', 'order_items', 'receivables', 'inventory_postings']) {
      expect(await query(`SELECT id FROM ${table}`)).toEqual([]);
    }
  });

  test.each<[string, ReceivableRequest, Partial<Tables['receivables']>]>([
    [
      'a typed name',
      debtor(' Bu  Sri '),
      { customer_name: 'Bu Sri', customer_phone: null, customer_id: null },
    ],
    ['a customer', debtor('', 'sri'), { customer_name: 'sri', customer_phone: '0812', customer_id: 'sri' }],
    ['the buyer', debtor(''), { customer_name: 'budi', customer_phone: '0812', customer_id: 'budi' }],
  ])('on account becomes the debt of %s', async (_, receivable, expected) => {
    await run('UPDATE outlets SET payment_credit = 1');
    await customer('sri', 1);
    await customer('budi', 1);
    await run(`INSERT INTO loyalty_members (id, outlet_id, name, phone, joined_at)
      SELECT 'ani', id, 'Ani', '0811', created_at FROM outlets`);
    const sale = cashSale(counter, await cartOf(1), { payment: CASHLESS, customerId: 'budi', receivable });
    const { localOrderNumber } = await saveOrder({ ...sale, loyaltyMemberId: 'ani' });
    expect(await getFirst('SELECT * FROM receivables')).toMatchObject({
      ...expected,
      member_id: 'ani',
      amount: sale.totals.total,
      paid_amount: 0,
      notes: `Order ${localOrderNumber}`,
    });
  });

  test('with the id of one that is already stored is refused, and leaves its number to the next', async () => {
    const orderId = newId();
    const sell = async (changes: Partial<SaveOrderInput> = {}) =>
      saveOrder(cashSale(counter, await cartOf(1), changes));
    await sell({ orderId });
    await expect(sell({ orderId })).rejects.toThrow();
    expect(await query('SELECT id FROM order_items')).toHaveLength(1);
    expect((await sell()).localOrderNumber).toMatch(/-0002$/);
  });

  test('and another at the same moment count a deposit once', async () => {
    const { id: reservationId } = await reserve(5000);
    const sale = cashSale(counter, await cartOf(1), { reservationId, dpLayar: 5000 });
    const { total } = sale.totals;
    const payment = { ...sale.payment, cashTendered: total - 5000 };
    const results = await Promise.allSettled([
      saveOrder({ ...sale, payment }),
      saveOrder({ ...sale, payment }),
    ]);
    expect(results.map((result) => (result.status === 'rejected' ? String(result.reason) : 'lunas'))).toEqual(
      ['lunas', `Error: ${PESAN_DP_BERUBAH}`],
    );
    expect(await query('SELECT total FROM orders')).toEqual([{ total }]);
  });

  test('is refused when its shift is closed elsewhere while it is checked', async () => {
    const items = await cartOf(1);
    const closing = () => run("UPDATE shifts SET status = 'closed'");
    Object.defineProperty(items[0], 'notes', { enumerable: true, get: () => (void closing(), null) });
    await expect(saveOrder(cashSale(counter, items))).rejects.toThrow('Shift sudah ditutup.');
    expect(await query('SELECT id FROM orders')).toEqual([]);
  });

  test('that a member gets for nothing leaves no fraction of a rupiah to pay', async () => {
    const orderDiscount = { ...percent(33.333, 25_000), value: 33.333 };
    const items = await cartOf(1);
    const totals = calculateOrderTotals(items, counter.outlet, [orderDiscount], 25_000);
    const free = { loyaltyDiscountAmount: totals.loyaltyDiscountAmount, totals };
    const payment = { method: 'cash' as const, cashTendered: 0, changeAmount: 0, proofImage: null };
    await saveOrder(cashSale(counter, items, { orderDiscount, payment, ...free }));
    expect(await query('SELECT total, tax_amount FROM orders')).toEqual([{ total: 0, tax_amount: 0 }]);
  });

  test('uses its voucher once', async () => {
    const voucher = (await getFirst<{ id: string }>('SELECT id FROM vouchers'))!;
    const orderDiscount = { ...percent(10, 25_000), source: 'voucher' as const, voucher_id: voucher.id };
    const { orderId } = await saveOrder(cashSale(counter, await cartOf(1), { orderDiscount }));
    expect(await query('SELECT order_id FROM voucher_usages')).toEqual([{ order_id: orderId }]);
    expect(await query('SELECT type FROM order_discounts')).toEqual([{ type: 'voucher' }]);
    expect(await getFirst('SELECT used_count FROM vouchers WHERE id = ?', [voucher.id])).toEqual({
      used_count: 1,
    });
  });

  test('of a bundle remembers what was in it and what that cost', async () => {
    const bundle = (await sellable()).find(({ name }) => name === 'Paket Keluarga')!;
    await saveOrder(cashSale(counter, [{ ...bundle, quantity: 2 }]));
    expect(await query('SELECT name, quantity, hpp_snapshot FROM order_item_components')).toEqual([
      { name: 'Nasi Goreng Spesial', quantity: 2, hpp_snapshot: 9000 },
      { name: 'Ayam Bakar Madu', quantity: 1, hpp_snapshot: 12_000 },
      { name: 'Es Teh Manis', quantity: 3, hpp_snapshot: 2000 },
    ]);
    expect(await query('SELECT hpp_snapshot FROM order_items')).toEqual([{ hpp_snapshot: 36_000 }]);
  });

  test('at a table gives it back to the bill that waits there', async () => {
    const { id: tableId } = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
    const atTable = { orderType: 'dine_in' as const, tableId };
    const { payment: _, ...bill } = cashSale(counter, await cartOf(1), atTable);
    const waiting = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await saveOrder(cashSale(counter, await cartOf(1), atTable));
    expect(
      await getFirst('SELECT status, current_order_id FROM dining_tables WHERE id = ?', [tableId]),
    ).toEqual({ status: 'occupied', current_order_id: waiting.orderId });
    expect((await resumeOrderToCart(waiting.orderId)).tableId).toBe(tableId);
  });

  test('stands when its stock could not be taken, which then waits', async () => {
    const [line] = await cartOf(1);
    await runBatch([
      insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'gram' }),
      settingUpsertStatement('feature_recipe_enabled', '1'),
      insertRow('item_recipes', {
        id: 'r',
        item_id: line!.menu_item_id,
        material_id: 'beras',
        quantity: 5,
      }),
    ]);
    await run(
      `CREATE TRIGGER penuh BEFORE INSERT ON stock_mutations BEGIN SELECT RAISE(ABORT, 'penuh'); END`,
    );
    const { orderId } = await saveOrder(cashSale(counter, [line!]));
    expect(await getFirst('SELECT status FROM orders WHERE id = ?', [orderId])).toEqual({ status: 'paid' });
    expect(await query('SELECT status, attempts FROM inventory_postings')).toEqual([
      { status: 'failed', attempts: 1 },
    ]);
  });

  test('is not taken by a device that shows orders to the kitchen', async () => {
    await run("INSERT INTO app_settings (key, value) VALUES ('device_kind', 'dapur'), ('device_id', 'd1')");
    await expect(saveOrder(cashSale(counter, await cartOf(1)))).rejects.toThrow('terdaftar sebagai Dapur');
  });
});

function debtor(customerName: string, customerId: string | null = null): ReceivableRequest {
  return { customerId, customerName, customerPhone: '', dueDate: null, notes: '' };
}

function customer(id: string, is_active: number): Promise<void> {
  const outlet_id = counter.outlet.id;
  return runBatch([insertRow('customers', { id, name: id, phone: '0812', outlet_id, is_active })]);
}

/** Everything that can be sold, one line each: plain, with variant and option, by weight, as a bundle. */
async function sellable(): Promise<CartLine[]> {
  const [plain] = await cartOf(1);
  const items = await query<Tables['menu_items']>('SELECT * FROM menu_items ORDER BY sort_order');
  const variants = await query<Tables['item_variants']>('SELECT * FROM item_variants ORDER BY name');
  const options = await query<Tables['modifier_options']>('SELECT * FROM modifier_options ORDER BY name');
  const lines = items.map((item, index): CartLine => {
    const variant = variants.find(({ item_id }) => item_id === item.id);
    const price = variant?.price ?? item.base_price;
    const option = item.is_bundle === 1 ? undefined : options[index % options.length];
    return {
      ...plain!,
      menu_item_id: item.id,
      name: item.name,
      variant_id: variant?.id ?? null,
      base_unit_price: price,
      unit_price: price + (option?.price ?? 0),
      satuan: item.jual_pecahan === 1 ? item.satuan_jual : null,
      modifiers: option
        ? [{ modifier_id: '', option_id: option.id, option_name: option.name, price: option.price }]
        : [],
    };
  });
  return lines;
}

/** Reckons the order from its stored rows alone. */
async function proveLastOrder(outlet: Tables['outlets']): Promise<void> {
  const order = (await getFirst<Tables['orders']>('SELECT * FROM orders ORDER BY rowid DESC LIMIT 1'))!;
  const lines = await query<Tables['order_items']>('SELECT * FROM order_items WHERE order_id = ?', [
    order.id,
  ]);
  const discounts = await query<Tables['order_discounts']>(
    'SELECT * FROM order_discounts WHERE order_id = ?',
    [order.id],
  );
  const ordered = discounts.find((row) => row.order_item_id === null);
  const bill = exactBill(
    lines.map((line) => ({ ...line, discount: { amount: line.discount_amount } })),
    { ...outlet, tax_rate: order.tax_rate_snapshot, price_mode: order.price_mode_snapshot },
    ordered ? { amount: ordered.amount } : null,
    order.loyalty_discount_amount,
  );
  const food = order.total! - order.delivery_fee!;
  expect(bill.total).toContain(food);
  expect(bill.discountAmount).toContain(order.discount_amount);
  expect(bill.taxAmount).toContain(order.tax_amount);
  const charges =
    order.price_mode_snapshot === 'include' ? 0 : order.tax_amount! + order.service_charge_amount!;
  const reduced = order.subtotal! - order.discount_amount! - order.loyalty_discount_amount!;
  expect(reduced + charges + order.rounding_amount!).toBe(food);
  expect(lines.reduce((sum, { subtotal }) => sum + subtotal, 0)).toBe(order.subtotal);

  const due = Math.max(0, order.total! - order.deposit_amount!);
  const paid = await getFirst<{ parts: number | null; owed: number | null }>(
    `SELECT (SELECT SUM(jumlah) FROM order_payments WHERE order_id = ?) AS parts,
       (SELECT amount FROM receivables WHERE order_id = ?) AS owed`,
    [order.id, order.id],
  );
  expect(paid).toEqual({
    parts: order.payment_method === 'split' ? due : null,
    owed: order.payment_method === 'credit' ? due : null,
  });
}

async function reserve(amount: number): Promise<{ id: string; amount: number }> {
  const id = newId();
  await runBatch([
    insertRow('dining_reservations', {
      id,
      outlet_id: counter.outlet.id,
      customer_name: 'Ratna',
      reservation_date: todayWib(),
      arrival_time: '18:00',
      deposit_amount: amount,
      status: 'seated',
      created_at: nowIso(),
    }),
  ]);
  return { id, amount };
}

/** The first part in cash, the others by QRIS. */
function partsOf(total: number, people: number): PaymentPart[] {
  return splitEvenly(total, people).map((jumlah, index) => ({
    id: newId(),
    urutan: index + 1,
    metode: index === 0 ? 'cash' : 'qris',
    payment_method_id: null,
    jumlah,
    diterima: index === 0 ? jumlah : 0,
    kembalian: 0,
    bagian_ke: index + 1,
    bagian_dari: people,
    bukti: index === 0 ? null : 'foto.jpg',
  }));
}

function percent(value: number, base: number): AppliedDiscount {
  const ids = { promotion_id: null, voucher_id: null, approved_by: null };
  const amount = Math.round(base * value) / 100;
  return { source: 'manual', value_type: 'percent', value, amount, label: '', ...ids };
}
