import { beforeEach, describe, expect, test } from 'vitest';
import { execute, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { validateSplitSelection, type SplitLine } from '@/lib/money/bill-split';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { writtenBy } from '#test/written';
import { mergeOpenOrders } from './merge-orders';
import { bayarSebagian, pratinjauBayarSebagian } from './pay-part';
import { pisahNotaTerbuka } from './split-bill';
import { bacaBarisPisah } from './split-lines';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

describe('a part of a bill is paid by itself', () => {
  test('two of three cups leave, money and portions are neither lost nor doubled', async () => {
    const { orderId, lines } = await openBill(3, 1);
    const [cups] = lines;
    await run(
      "UPDATE order_items SET jumlah_dibuat = 2, jumlah_diantar = 1, status = 'cooking' WHERE id = ?",
      [cups!.id],
    );
    await run(
      "INSERT INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda) VALUES (?, 'dapur', ?, 'x', 3, '')",
      [cups!.id, orderId],
    );
    const before = await orderRow(orderId);

    const { bayarId, sisaId } = await bayarSebagian(orderId, [{ id: cups!.id, jumlah: 2 }], counter.owner);

    expect(sisaId).toBe(orderId);
    const [paid, rest] = [await orderRow(bayarId), await orderRow(orderId)];
    expect(paid.subtotal! + rest.subtotal!).toBe(before.subtotal);
    expect(paid.notes).toBe(`Dipisah dari nota ${before.local_order_number}`);
    expect(await portions(bayarId)).toEqual([
      { quantity: 2, status: 'ready', jumlah_dibuat: 2, jumlah_diantar: 1, tercetak: 2 },
    ]);
    expect(await portions(orderId)).toEqual([
      { quantity: 1, status: 'pending', jumlah_dibuat: 0, jumlah_diantar: 0, tercetak: null },
      { quantity: 1, status: 'cooking', jumlah_dibuat: 0, jumlah_diantar: 0, tercetak: 1 },
    ]);
    const old = await query('SELECT cancelled, cancel_reason FROM order_items WHERE id = ?', [cups!.id]);
    expect(old).toEqual([{ cancelled: 1, cancel_reason: `Dipisah ke nota ${paid.local_order_number}` }]);
  });

  test("dishes that wait to be served don't count as served, on neither bill", async () => {
    const { orderId, lines } = await openBill(5, 1);
    await run("UPDATE order_items SET jumlah_dibuat = 5, jumlah_diantar = 3, status = 'ready' WHERE id = ?", [
      lines[0]!.id,
    ]);
    const { bayarId } = await bayarSebagian(orderId, [{ id: lines[0]!.id, jumlah: 2 }], counter.owner);
    expect(await portions(bayarId)).toMatchObject([{ quantity: 2, status: 'served', jumlah_diantar: 2 }]);
    expect((await portions(orderId))[1]).toMatchObject({ quantity: 3, status: 'ready', jumlah_diantar: 1 });
  });

  test('a dish that moves whole takes along what the kitchen must still be told to stop making', async () => {
    const { orderId, lines } = await openBill(2, 1);
    await run(
      "INSERT INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda) VALUES (?, 'dapur', ?, 'x', 3, '')",
      [lines[0]!.id, orderId],
    );
    const { bayarId } = await bayarSebagian(orderId, [{ id: lines[0]!.id, jumlah: 2 }], counter.owner);
    expect(await portions(bayarId)).toMatchObject([{ quantity: 2, tercetak: 3 }]);
    expect(await query('SELECT order_id FROM kot_tercetak')).toEqual([{ order_id: bayarId }]);
  });

  test('what each part costs is what the cart then says', async () => {
    const { orderId, lines } = await openBill(1, 2, 1);
    const { bayarId } = await bayarSebagian(orderId, [{ id: lines[0]!.id, jumlah: 1 }], counter.owner);
    for (const id of [orderId, bayarId]) expect((await orderRow(id)).total).toBe(await cartTotal(id));
  });

  test.each([
    ['stays at its table', '', 'meja'],
    [
      'has none where that stands in another outlet',
      "INSERT INTO outlets (id, name) VALUES ('cabang', 'Cabang'); UPDATE dining_rooms SET outlet_id = 'cabang'",
      null,
    ],
  ])('a part of a bill %s', async (_, change, table_id) => {
    const { orderId, lines } = await openBill(1, 1);
    await execute(`UPDATE dining_tables SET id = 'meja' WHERE id = (SELECT MIN(id) FROM dining_tables);
      UPDATE orders SET order_type = 'dine_in', table_id = 'meja'; ${change}`);
    const choices = [{ id: lines[0]!.id, jumlah: 1 }];
    const { baruId } = await pisahNotaTerbuka(orderId, choices, counter.owner);
    expect(await orderRow(baruId)).toMatchObject({ table_id });
  });

  test('a percentage on the bill is one of each part, in its rows too', async () => {
    const { orderId, lines } = await openBill(1, 2);
    const { subtotal } = await orderRow(orderId);
    await run(
      `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
       VALUES ('potongan', ?, 'discount_order', 'percent', 10, ?)`,
      [orderId, subtotal! / 10],
    );
    const choices = [{ id: lines[0]!.id, jumlah: 1 }];
    const { bayarId } = await bayarSebagian(orderId, choices, counter.owner);
    for (const id of [orderId, bayarId]) {
      const part = await orderRow(id);
      expect(part.discount_amount).toBe(part.subtotal! / 10);
      expect(await query('SELECT value, amount FROM order_discounts WHERE order_id = ?', [id])).toEqual([
        { value: 10, amount: part.subtotal! / 10 },
      ]);
    }
  });

  test('a voucher is used once: what it took off the whole bill stays with what is left', async () => {
    const { orderId, lines } = await openBill(1, 2);
    await run(
      `INSERT INTO order_discounts (id, order_id, voucher_id, type, value_type, value, amount)
       SELECT 'potongan', orders.id, vouchers.id, 'voucher', 'percent', 10, subtotal / 10 FROM orders, vouchers LIMIT 1`,
    );
    const { subtotal } = await orderRow(orderId);
    const choices = [{ id: lines[0]!.id, jumlah: 1 }];
    const { bayarId } = await bayarSebagian(orderId, choices, counter.owner);
    const amounts = await Promise.all(
      [orderId, bayarId].map(async (id) => (await orderRow(id)).discount_amount),
    );
    expect(amounts).toEqual([subtotal! / 10, 0]);
    expect((await resumeOrderToCart(orderId)).orderDiscount).toMatchObject({ amount: subtotal! / 10 });
  });

  test.each([
    ['nominal', 30_000, 9300],
    ['percent', 10, 0],
  ])(
    'what each part will cost is told before, with what a %s discount loses by it',
    async (type, value, lost) => {
      const { orderId, lines } = await openBill(1, 1);
      await run(
        `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
       SELECT 'potongan', id, 'discount_order', ?, ?, CASE ? WHEN 'percent' THEN subtotal / 10 ELSE ? END FROM orders`,
        [type, value, type, value],
      );
      const choices = [{ id: lines[0]!.id, jumlah: 1 }];
      const told = (await pratinjauBayarSebagian(orderId, choices))!;
      const whole = await cartTotal(orderId);
      const { bayarId } = await bayarSebagian(orderId, choices, counter.owner);
      expect([told.now, told.later]).toEqual([await cartTotal(bayarId), await cartTotal(orderId)]);
      expect(told.dearer).toBe(told.now + told.later - whole);
      expect(told.dearer).toBe(lost);
    },
  );

  test('what is left can be paid, also when its discount was worth more than that', async () => {
    const { orderId, lines } = await openBill(1, 1);
    await run(
      `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
       VALUES ('potongan', ?, 'discount_order', 'nominal', 30000, 30000)`,
      [orderId],
    );
    await bayarSebagian(orderId, [{ id: lines[0]!.id, jumlah: 1 }], counter.owner);
    const { items, orderDiscount, potonganDimuat } = await resumeOrderToCart(orderId);
    const { payment, totals } = cashSale(counter, items, { orderDiscount });
    const { owner: userId, shiftId } = counter;
    const paid = { orderId, userId, shiftId, payment, totals, items, orderDiscount, potonganDimuat };
    await promoteOpenOrderToPaid(paid);
    expect(await orderRow(orderId)).toMatchObject({ status: 'paid', total: 0, discount_amount: 22_000 });
  });

  test('a discount that was larger than its bill is still as large for what comes later', async () => {
    const { orderId, lines } = await openBill(1, 1);
    await run(
      `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
       SELECT 'potongan', id, 'discount_order', 'nominal', 60000, subtotal FROM orders`,
    );
    await bayarSebagian(orderId, [{ id: lines[0]!.id, jumlah: 1 }], counter.owner);
    expect((await resumeOrderToCart(orderId)).orderDiscount).toMatchObject({ value: 60_000, amount: 22_000 });
  });

  test('everything ticked pays the bill itself; nothing ticked is refused', async () => {
    const { orderId, lines } = await openBill(2);
    const all = lines.map(({ id, quantity }) => ({ id, jumlah: quantity }));
    expect(await bayarSebagian(orderId, all, counter.owner)).toEqual({ bayarId: orderId, sisaId: null });
    await expect(bayarSebagian(orderId, [], counter.owner)).rejects.toThrow('Centang menu');
  });

  test('a part of a bill takes all along that belongs to it, and brings it back', async () => {
    const [table] = await query<{ id: string }>('SELECT id FROM dining_tables');
    const { orderId, lines } = await openBill(1, 1);
    const [nasi] = lines;
    await execute(`UPDATE orders SET order_type = 'dine_in', table_id = '${table!.id}', customer_phone = '62812',
        customer_address = 'Jl. Melati', asal_publik = 1, waiter_id = user_id, tax_type_snapshot = 'pb1',
        tax_rate_snapshot = 10, service_charge_rate_snapshot = 5, price_mode_snapshot = 'exclude',
        rounding_mode_snapshot = 'up', rounding_to_snapshot = 500,
        tagihan_tamu_id = 'tamu', tagihan_kode = '182', tagihan_rahasia = 'r', tagihan_jalur = '/t/182';
      UPDATE order_items SET discount_amount = 1000, synced_at = '2026' WHERE id = '${nasi!.id}';
      INSERT INTO order_discounts (id, order_id, order_item_id, type, value_type, value, amount)
        VALUES ('diskon', '${orderId}', '${nasi!.id}', 'discount_item', 'nominal', 1000, 1000);
      INSERT INTO order_item_modifiers (id, order_item_id, option_name, price)
        VALUES ('pedas', '${nasi!.id}', 'Pedas', 500);
      INSERT INTO order_item_components (id, order_item_id, name, quantity)
        VALUES ('teh', '${nasi!.id}', 'Teh', 2);`);
    const order_item_id = 'Nasi Goreng Spesial';
    const money = { value_type: 'nominal', value: 1000, amount: 1000 };
    const belongings = {
      order_discounts: [
        { order_id: 'orders', order_item_id, type: 'discount_item', ...money },
        { gone: expect.any(String) },
      ],
      order_item_modifiers: [{ order_item_id, option_name: 'Pedas', price: 500 }],
      order_item_components: [{ order_item_id, name: 'Teh', quantity: 2 }],
    };
    const dish = {
      order_id: 'orders',
      menu_item_id: order_item_id,
      name: order_item_id,
      unit_price: 25_000,
      quantity: 1,
      subtotal: 25_000,
      discount_amount: 1000,
      status: 'pending',
      is_taxable: 1,
      is_service_charged: 1,
      created_at: expect.any(String),
    };
    let part = '';
    const divided = await writtenBy(async () => {
      const choices = [{ id: nasi!.id, jumlah: 1 }];
      part = (await pisahNotaTerbuka(orderId, choices, counter.owner, { bawaTagihan: true })).baruId;
    });
    const left = { id: order_item_id, cancelled: 1, discount_amount: 0 };
    expect(divided).toMatchObject({
      ...belongings,
      order_items: [{ ...left, cancel_reason: 'Dipisah ke nota T1-today-0002' }, dish],
      potongan_dilepas: [{ order_id: 'orders', discount_id: 'diskon' }],
    });
    const { id, local_order_number, notes, created_at, updated_at, versi_lokal, ...moved } =
      await orderRow(part);
    const sums = { subtotal: 25_000, discount_amount: 1000, service_charge_amount: 1200, tax_amount: 2520 };
    expect(moved).toEqual({
      ...omit(await orderRow(orderId), {
        id,
        local_order_number,
        notes,
        created_at,
        updated_at,
        versi_lokal,
      }),
      ...sums,
      rounding_amount: 280,
      total: 28_000,
    });

    const sent = 'SELECT synced_at FROM order_items WHERE order_id = ?';
    expect(await query(sent, [part])).toEqual([{ synced_at: null }]);

    const joined = await writtenBy(() => mergeOpenOrders(orderId, [part]));
    expect(joined).toMatchObject({
      ...belongings,
      order_items: [{ ...left, cancel_reason: 'Digabung ke nota T1-today-0001' }, dish],
    });
    expect(await orderRow(part)).toMatchObject({
      status: 'cancelled',
      subtotal: 0,
      discount_amount: 0,
      total: 0,
    });
  });

  test.each([
    ['that was paid', "status = 'paid'", 'belum lunas'],
    ['with a discount for its member', 'loyalty_discount_amount = 1000', 'diskon member'],
    ['whose prices were promised', 'harga_terkunci = 1', 'DP'],
    ['that its guest has paid in part from the balance', 'deposit_amount = 5000, dp_saldo = 5000', 'ber-DP'],
  ])('a bill %s is not divided', async (_, state, message) => {
    const { orderId, lines } = await openBill(1, 1);
    await run(`UPDATE orders SET ${state}`);
    const before = await orderRow(orderId);
    const choices = [{ id: lines[0]!.id, jumlah: 1 }];
    await expect(pisahNotaTerbuka(orderId, choices, counter.owner)).rejects.toThrow(message);
    expect(await query('SELECT * FROM orders')).toEqual([before]);
  });

  test('what its parts cost is known also while another tablet holds it, which only divides it itself', async () => {
    const { orderId, lines } = await openBill(1, 1);
    const choices = [{ id: lines[0]!.id, jumlah: 1 }];
    const costs = await pratinjauBayarSebagian(orderId, choices);
    await runBatch([settingUpsertStatement('device_id', 'perangkat-1')]);
    await run("UPDATE orders SET owner_device_id = 'perangkat-2'");
    expect(await pratinjauBayarSebagian(orderId, choices)).toEqual(costs);
    await expect(pisahNotaTerbuka(orderId, choices, counter.owner)).rejects.toThrow(
      'dipegang perangkat lain',
    );
  });

  test('two taps split once', async () => {
    const { orderId, lines } = await openBill(1, 1);
    const split = () => pisahNotaTerbuka(orderId, [{ id: lines[0]!.id, jumlah: 1 }], counter.owner);
    const [first, second] = await Promise.allSettled([split(), split()]);
    expect([first.status, second.status]).toEqual(['fulfilled', 'rejected']);
    expect(await query('SELECT id FROM orders')).toHaveLength(2);
  });
});

test.each([
  ['a line that is gone', {}, [{ id: 'lain', jumlah: 1 }], 'sudah berubah'],
  ['the same line twice', {}, [pick(1), pick(1)], 'sudah berubah'],
  ['more than was ordered', {}, [pick(5)], 'melebihi pesanan'],
  ['a part of a discounted line', { discount_amount: 500 }, [pick(1)], 'Pisahkan seluruh barisnya'],
  ['a part of a measured line', { quantity: 2.5 }, [pick(1)], 'Pisahkan seluruh barisnya'],
  ['a part whose price is no whole rupiah', { subtotal: 10_001 }, [pick(1)], 'Pisahkan seluruh barisnya'],
  ['rent of a games table', { sewa: true }, [pick(4)], 'sewa meja'],
  ['everything', {}, [pick(4)], 'Semua barang terpilih'],
])('%s is refused', (_, changes, choices, message) => {
  const line: SplitLine = { ...LINE, ...changes };
  const lines = message === 'Semua barang terpilih' ? [line] : [line, { ...LINE, id: 'b' }];
  expect(() => validateSplitSelection(lines, choices)).toThrow(message);
});

const LINE: SplitLine = {
  id: 'a',
  name: 'Kopi',
  variant_name: null,
  quantity: 4,
  subtotal: 40_000,
  discount_amount: 0,
  promo: false,
  paket: false,
  berpotongan: false,
  sewa: false,
  bertahap: false,
  dibuat: 0,
  diantar: 0,
  menunggu: true,
};

function pick(jumlah: number) {
  return { id: 'a', jumlah };
}

async function openBill(...quantities: number[]) {
  const sale = cashSale(counter, await cartOf(...quantities), { customerName: 'Ratna' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  return { orderId, lines: await bacaBarisPisah(orderId) };
}

async function cartTotal(orderId: string): Promise<number> {
  const { items, orderDiscount } = await resumeOrderToCart(orderId);
  return calculateOrderTotals(items, counter.outlet, orderDiscount ? [orderDiscount] : []).total;
}

function omit(row: object, columns: object): object {
  return Object.fromEntries(Object.entries(row).filter(([column]) => !(column in columns)));
}

async function orderRow(id: string): Promise<Tables['orders']> {
  return (await query<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]))[0]!;
}

function portions(orderId: string) {
  return query(
    `SELECT quantity, status, jumlah_dibuat, jumlah_diantar,
       (SELECT qty FROM kot_tercetak WHERE order_item_id = order_items.id) AS tercetak
     FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY rowid`,
    [orderId],
  );
}
