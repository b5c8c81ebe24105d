import { beforeEach, describe, expect, test } from 'vitest';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { promotion } from '#test/promotions';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { writtenBy } from '#test/written';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { insertQuietly, insertRow } from '@/db/statements';
import { relatedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { orderedPortions, portionId } from '@/lib/order/portion-id';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { ALASAN_HADIAH_DITARIK } from '@/services/order/price/withdrawn-gifts';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { mergeOpenOrders } from './merge-orders';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  // What is added must not be rounded twice here.
  await run(
    "UPDATE outlets SET rounding_mode = 'none', rounding_to = 0, tax_rate = 0, service_charge_rate = 0",
  );
  counter.outlet = (await getFirst<Tables['outlets']>('SELECT * FROM outlets'))!;
});

const MANUAL: AppliedDiscount = {
  source: 'manual',
  value_type: 'nominal',
  value: 0,
  amount: 0,
  label: 'Diskon',
  promotion_id: null,
  voucher_id: null,
  approved_by: null,
};

async function openBill(quantities: number[], discount: Partial<AppliedDiscount> | null = null) {
  const orderDiscount = discount && { ...MANUAL, ...discount };
  const sale = cashSale(counter, await cartOf(...quantities), { customerName: 'Ratna', orderDiscount });
  return (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
}

const orderRow = async (id: string) =>
  (await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]))!;

async function cartTotal(orderId: string): Promise<number> {
  const { items, orderDiscount } = await resumeOrderToCart(orderId);
  return calculateOrderTotals(items, counter.outlet, orderDiscount ? [orderDiscount] : []).total;
}

describe('two bills become one', () => {
  const PROMO = { source: 'promo', promotion_id: 'p' } as const;
  test.each<[string, Partial<AppliedDiscount> | null, Partial<AppliedDiscount> | null]>([
    ['without discounts', null, null],
    ['staff gave both a discount', { value: 3000, amount: 3000 }, { value: 1500, amount: 1500 }],
    ['one has a percentage', null, { value_type: 'percent', value: 10, amount: -1 }],
    ['the other has a percentage', { value_type: 'percent', value: 10, amount: -1 }, null],
    ['a promotion and a discount', { ...PROMO, value: 3000, amount: 3000 }, { value: 1501, amount: 1501 }],
    ['a discount and a promotion', { value: 1501, amount: 1501 }, { ...PROMO, value: 3000, amount: 3000 }],
  ])('%s: the counter asks what both had cost', async (_, first, second) => {
    await run(
      "INSERT INTO promotions (id, name, type, value_type, value, is_active) VALUES ('p', 'Promo', 'nominal_order', 'nominal', 3000, 1)",
    );
    const worth = async (quantities: number[], discount: Partial<AppliedDiscount> | null) => {
      if (discount?.amount !== -1) return discount;
      const { subtotal } = calculateOrderTotals(await cartOf(...quantities), counter.outlet);
      return { ...discount, amount: subtotal / 10 };
    };
    const target = await openBill([1, 1], await worth([1, 1], first));
    const source = await openBill([2, 1, 1], await worth([2, 1, 1], second));
    const [a, b] = [await orderRow(target), await orderRow(source)];
    await mergeOpenOrders(target, [source]);

    const merged = await orderRow(target);
    expect(merged.total).toBe(a.total! + b.total!);
    expect(await cartTotal(target)).toBe(merged.total);
    expect(await orderRow(source)).toMatchObject({
      status: 'cancelled',
      total: 0,
      void_reason: `Digabung ke nota ${a.local_order_number}`,
    });
  });

  test.each([0, 1])('where a dish is reduced already, joined into bill %i', async (into) => {
    await run(
      "INSERT INTO promotions (id, name, type, value_type, value, is_active) VALUES ('p', 'Promo', 'discount_order', 'percent', 10, 1)",
    );
    const percent = { ...PROMO, value_type: 'percent', value: 10 } as const;
    const { subtotal } = calculateOrderTotals(await cartOf(1, 1), counter.outlet);
    const ani = await openBill([1, 1], { ...percent, amount: subtotal / 10 });
    const [drink] = await cartOf(1);
    const discount = { ...MANUAL, ...PROMO, value: 5000, amount: 5000 };
    const left = drink!.unit_price - 5000;
    const orderDiscount = { ...MANUAL, ...percent, amount: left / 10 };
    const sale = cashSale(counter, [{ ...drink!, discount }], { orderDiscount });
    const { orderId: budi } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
    const sum = (await orderRow(ani)).total! + (await orderRow(budi)).total!;
    const [target, source] = into === 0 ? [ani, budi] : [budi, ani];
    await mergeOpenOrders(target, [source]);
    expect([(await orderRow(target)).total, await cartTotal(target)]).toEqual([sum, sum]);
  });

  test('a percentage that both have is one of what comes later, too', async () => {
    await runBatch([insertRow('promotions', promotion({ id: 'p', type: 'discount_order' }))]);
    const { subtotal } = calculateOrderTotals(await cartOf(1, 1), counter.outlet);
    const tenth = { ...PROMO, value_type: 'percent', value: 10, amount: subtotal / 10 } as const;
    const [target, source] = [await openBill([1, 1], tenth), await openBill([1, 1], tenth)];
    await mergeOpenOrders(target, [source]);
    expect(await query('SELECT order_item_id, value_type, value, amount FROM order_discounts')).toEqual([
      { order_item_id: null, value_type: 'percent', value: 10, amount: subtotal / 5 },
    ]);
  });

  test('their discounts are one, with who allowed it; their vouchers are not', async () => {
    const voucher = (await getFirst<{ id: string }>('SELECT id FROM vouchers'))!.id;
    const approved_by = approvalBy(counter.owner);
    const target = await openBill([1], { value: 1000, amount: 1000 });
    await run('UPDATE order_discounts SET approved_by = NULL');
    const source = await openBill([2], { value: 9000, amount: 9000, approved_by });
    await mergeOpenOrders(target, [source]);
    expect(await query('SELECT order_id, amount, approved_by FROM order_discounts')).toEqual([
      { order_id: target, amount: 10_000, approved_by },
    ]);

    const given = { source: 'voucher', voucher_id: voucher, value: 1000, amount: 1000 } as const;
    const [first, second] = [await openBill([1], given), await openBill([1], given)];
    await expect(mergeOpenOrders(first, [second])).rejects.toThrow('Kedua nota memakai voucher.');
  });

  test('two discounts that two tablets have given stay two, so that each knows its own again', async () => {
    const [target, source] = [await openBill([1]), await openBill([2], { value: 1000, amount: 1000 })];
    const [given] = await query<Tables['order_discounts']>('SELECT * FROM order_discounts');
    await runBatch([insertQuietly('order_discounts', { ...given!, id: newId(), value: 500, amount: 500 })]);
    const ids = await query<{ id: string }>('SELECT id FROM order_discounts ORDER BY amount');
    await mergeOpenOrders(target, [source]);
    expect(await query('SELECT id, order_id, amount FROM order_discounts ORDER BY amount')).toEqual(
      ids.map(({ id }, index) => ({
        id: relatedId(id, target),
        order_id: target,
        amount: [500, 1000][index],
      })),
    );
  });

  test('three with a discount each: the counter asks what all had cost', async () => {
    const bills = [
      await openBill([2], { value: 3000, amount: 3000 }),
      await openBill([1, 1], { value: 1500, amount: 1500 }),
      await openBill([3], { value_type: 'percent', value: 10, amount: 7500 }),
    ];
    const totals = await Promise.all(bills.map(async (id) => (await orderRow(id)).total!));
    const [target, ...sources] = bills;
    await mergeOpenOrders(target!, sources);
    const sum = totals.reduce((one, other) => one + other);
    expect([(await orderRow(target!)).total, await cartTotal(target!)]).toEqual([sum, sum]);
  });

  test('a dish moves with all that belongs to it, and the other bill is left empty', async () => {
    const target = await openBill([1]);
    const [nasi] = await cartOf(2);
    const egg = (await getFirst<{ id: string }>(
      "SELECT id FROM modifier_options WHERE name = 'Telur Ceplok'",
    ))!;
    const option = { modifier_id: '', option_id: egg.id, option_name: 'Telur Ceplok', price: 3000 };
    const dish = { unit_price: 28_000, notes: 'pedas', teknisi_id: counter.owner, modifiers: [option] };
    const { payment: _, ...sale } = cashSale(counter, [{ ...nasi!, ...dish }], { customerName: 'Budi' });
    const { orderId: source } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
    await run('UPDATE orders SET delivery_fee = 9000, total = total + 9000 WHERE id = ?', [source]);
    const { kot_nota: __, ...written } = await writtenBy(() => mergeOpenOrders(target, [source]));
    const reason = 'Digabung ke nota T1-today-0001';
    expect(written).toEqual({
      order_item_modifiers: [
        {
          order_item_id: 'Nasi Goreng Spesial',
          option_id: 'Telur Ceplok',
          option_name: 'Telur Ceplok',
          price: 3000,
        },
      ],
      order_items: [
        { id: 'Nasi Goreng Spesial', cancelled: 1, cancel_reason: reason },
        {
          order_id: 'orders',
          menu_item_id: 'Nasi Goreng Spesial',
          name: 'Nasi Goreng Spesial',
          unit_price: 28_000,
          quantity: 2,
          subtotal: 56_000,
          notes: 'pedas',
          teknisi_id: 'Owner Sorvena',
          status: 'pending',
          is_taxable: 1,
          is_service_charged: 1,
          created_at: expect.any(String),
        },
      ],
      orders: [
        { id: 'orders', subtotal: 81_000, delivery_fee: 9000, total: 90_000 },
        {
          id: 'orders',
          status: 'cancelled',
          void_reason: reason,
          subtotal: 0,
          delivery_fee: 0,
          total: 0,
        },
      ],
    });
  });

  test('the kitchen keeps what it has printed and made, and the table goes with its guests', async () => {
    const target = await openBill([1]);
    const source = await openBill([3]);
    const table = (await getFirst<{ id: string }>('SELECT id FROM dining_tables LIMIT 1'))!.id;
    await run("UPDATE orders SET table_id = ?, order_type = 'dine_in' WHERE id = ?", [table, source]);
    await run('UPDATE order_items SET jumlah_dibuat = 2 WHERE order_id = ?', [source]);
    await run('DELETE FROM kot_tercetak');
    await run(`INSERT INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda)
      SELECT id, 'dapur', order_id, name, quantity, '' FROM order_items WHERE order_id = '${source}'`);
    await mergeOpenOrders(target, [source], { takesTableOf: [source] });
    expect(
      await query(
        `SELECT oi.quantity, jumlah_dibuat, qty FROM kot_tercetak JOIN order_items AS oi ON oi.id = order_item_id
         WHERE oi.order_id = ?`,
        [target],
      ),
    ).toEqual([{ quantity: 3, jumlah_dibuat: 2, qty: 3 }]);
    expect(await orderRow(target)).toMatchObject({ table_id: table, order_type: 'dine_in' });
    expect(
      await getFirst('SELECT status, current_order_id FROM dining_tables WHERE id = ?', [table]),
    ).toEqual({
      status: 'occupied',
      current_order_id: target,
    });
  });

  test.each([
    ["status = 'paid'", 'Hanya order yang belum lunas yang bisa digabung.'],
    ['deposit_amount = 5000', 'ber-DP tidak bisa digabung'],
    ["owner_device_id = 'lain'", 'sedang dipegang perangkat lain'],
    ["shift_id = 'kemarin'", 'Pesanan dari shift sebelumnya tidak bisa digabung.'],
  ])('%s: refused, and nothing changes', async (state, message) => {
    const [target, source] = [await openBill([1]), await openBill([1])];
    await runBatch([settingUpsertStatement('device_id', 'ini')]);
    await run(
      `INSERT INTO shifts (id, outlet_id, user_id, status, opened_at) SELECT 'kemarin', outlet_id, user_id, 'closed', opened_at FROM shifts LIMIT 1`,
    );
    await run(`UPDATE orders SET ${state} WHERE id = ?`, [source]);
    const before = await query('SELECT * FROM order_items');
    await expect(mergeOpenOrders(target, [source])).rejects.toThrow(message);
    expect(await query('SELECT * FROM order_items')).toEqual(before);
  });

  test('a gift that was withdrawn can be earned again by joining more bills', async () => {
    const [dish, gift] = await cartOf(1, 1);
    const two = { item_id: dish!.menu_item_id, buy_qty: 2, get_item_id: gift!.menu_item_id };
    await runBatch([insertRow('promotions', promotion({ type: 'buy_x_get_y', ...two }))]);
    const bills = [await openBill([1]), await openBill([1]), await openBill([1]), await openBill([1])];
    await mergeOpenOrders(bills[0]!, [bills[1]!]);
    await run('UPDATE order_items SET cancelled = 1, cancel_reason = ? WHERE added_by_promo IS NOT NULL', [
      ALASAN_HADIAH_DITARIK,
    ]);
    await mergeOpenOrders(bills[0]!, [bills[2]!, bills[3]!]);
    const gifts = await query('SELECT cancelled FROM order_items WHERE added_by_promo IS NOT NULL');
    expect(gifts).toEqual([{ cancelled: 1 }, { cancelled: 0 }]);
  });

  test('a second tap finds the bill merged already', async () => {
    const [target, source] = [await openBill([1]), await openBill([1])];
    const results = await Promise.allSettled([
      mergeOpenOrders(target, [source]),
      mergeOpenOrders(source, [target]),
    ]);
    expect(results.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    const sum = await getFirst('SELECT SUM(quantity) AS porsi FROM order_items WHERE cancelled = 0');
    expect(sum).toEqual({ porsi: 2 });
  });
});

test('a dish that joins another bill tells how many were ordered, also where another tablet has moved some elsewhere', async () => {
  const [target, source, third] = [await openBill([1]), await openBill([0, 1]), await openBill([1])];
  const line = (await getFirst<Tables['order_items']>('SELECT * FROM order_items WHERE order_id = ?', [
    source,
  ]))!;
  const moved = { ...line, id: portionId({ ...line, quantity: 2 }, [], third), order_id: third };
  await runBatch([insertRow('order_items', moved)]);
  await mergeOpenOrders(target, [source]);
  const joined = await query<{ id: string; quantity: number }>(
    'SELECT id, quantity FROM order_items WHERE order_id = ? AND menu_item_id = ?',
    [target, line.menu_item_id],
  );
  expect(orderedPortions(joined)).toBe(2000);
});
