import { beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase } from '#test/database';
import { promotion } from '#test/promotions';
import { cartOf, cashSale, makeRent, openCounter, type Counter } from '#test/sale';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { normalNama } from '@/lib/people/buyer-name';
import { markLineReady } from '@/services/kitchen/kitchen-marks';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { notaUntukDisatukan, satukanTagihan } from './bill-orders';
import { canCancelBill } from '@/lib/order/open-bill';
import { daftarOpenBill, hitungOpenBillKafe } from './open-bills';
import { billLainPembeli } from './other-bills';
import * as takeOver from './take-over';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
});

let minute = 0;
async function openBill(columns = '', quantities = [1]): Promise<string> {
  const sale = cashSale(counter, await cartOf(...quantities), { customerName: 'Ratna' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  minute += 1;
  const at = `2026-01-01T00:${String(minute % 60).padStart(2, '0')}:00.000Z`;
  await run(`UPDATE orders SET created_at = ? ${columns && `, ${columns}`} WHERE id = ?`, [at, orderId]);
  return orderId;
}

const cards = (semuaNota = false) => daftarOpenBill(counter.outlet.id, { semuaNota });

test('what guests order from their phones is one bill; a game leads its food', async () => {
  minute = 0;
  const GUEST = "tagihan_tamu_id = 't', tagihan_kode = '182'";
  const game = await openBill(
    `${GUEST}, arena_sesi_id = 's', notes = 'Sewa Meja 3', customer_name = 'Meja 3 · Hendra'`,
  );
  await makeRent(game);
  const food = await openBill(GUEST);
  const more = await openBill(GUEST);
  const alone = await openBill("customer_name = 'Sari'");
  expect(await cards()).toMatchObject([
    { orderIds: [alone], nama: 'Sari', kode: null },
    { orderIds: [game], nama: 'Hendra', mejaArena: 'Meja 3', kode: 'T-182' },
    { orderIds: [food, more], kunci: 'tagihan:t', kode: 'T-182', adaNotaKasir: true },
  ]);
  expect(await hitungOpenBillKafe(counter.outlet.id)).toBe(2);
});

test('a bill isn’t called off while guests wait for what they have ordered by phone, also among the house’s dishes', async () => {
  const GUEST = "tagihan_tamu_id = 't', tagihan_kode = '182'";
  const mayCancel = async () => (await cards()).map(canCancelBill);
  const own = await openBill(GUEST);
  await openBill(GUEST);
  expect(await mayCancel()).toEqual([true]);
  const phone = await openBill(`${GUEST}, asal_pusat = 1`);
  expect(await mayCancel()).toEqual([false]);
  expect(await satukanTagihan(own, counter.owner)).toBe(own);
  expect(await mayCancel()).toEqual([false]);
  await rejectDishesOf(phone);
  expect(await mayCancel()).toEqual([true]);
});

const fromServer = "tagihan_tamu_id = 't', tagihan_kode = '182', asal_pusat = 1";

/** The bill of a car, to which staff have added a coffee. */
async function openWash(): Promise<string> {
  const service = { id: 'cuci', name: 'Cuci Mobil', base_price: 45_000, sort_order: 99 };
  await runBatch([insertRow('menu_items', { ...service, jenis_item: 'jasa' })]);
  const wash = await openBill(fromServer, [1, 1]);
  const lines = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [wash]);
  await run("UPDATE order_items SET menu_item_id = 'cuci' WHERE id = ?", [lines[0]!.id]);
  return wash;
}

test('a wash that joins what its guests have sent before leaves that theirs', async () => {
  const phone = await openBill(fromServer);
  await openWash();
  expect(await satukanTagihan(phone, counter.owner)).toBe(phone);
  expect((await cards()).map(canCancelBill)).toEqual([false]);
});

test('the bill of a car that staff have entered can be called off, until its owner orders something by phone', async () => {
  const mayCancel = async () => (await cards()).map(canCancelBill);
  const wash = await openWash();
  expect(await mayCancel()).toEqual([true]);
  const phone = await openBill(fromServer);
  expect(await mayCancel()).toEqual([false]);
  expect(await satukanTagihan(wash, counter.owner)).toBe(wash);
  expect(await mayCancel()).toEqual([false]);
  await rejectDishesOf(phone);
  expect(await mayCancel()).toEqual([true]);
  // A game is ended where it is played.
  await run("UPDATE orders SET arena_sesi_id = 's'");
  expect(await mayCancel()).toEqual([false]);
});

/** Wherever they stand by now. */
async function rejectDishesOf(orderId: string): Promise<void> {
  const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]);
  await run('UPDATE order_items SET cancelled = 1 WHERE SUBSTR(id, 1, 12) = SUBSTR(?, 1, 12)', [line!.id]);
}

test('the order that its table shows is left to the floor plan', async () => {
  const table = (await getFirst<{ id: string }>('SELECT id FROM dining_tables LIMIT 1'))!.id;
  const seated = await openBill(`table_id = '${table}', order_type = 'dine_in'`);
  const second = await openBill(`table_id = '${table}', order_type = 'dine_in'`);
  expect((await cards()).flatMap(({ orderIds }) => orderIds)).toEqual([second]);
  expect((await cards(true)).flatMap(({ orderIds }) => orderIds)).toEqual([second, seated]);
});

test.each([
  ['the table', 'UPDATE dining_tables SET is_active = 0'],
  ['its room', 'UPDATE dining_rooms SET is_active = 0'],
])('a bill is listed where the floor plan no longer has %s', async (_, leaves) => {
  const table = (await getFirst<{ id: string }>('SELECT id FROM dining_tables LIMIT 1'))!.id;
  // Chosen for a sale that the owner has interrupted to change the plan.
  await run(leaves);
  const orderId = await openBill(`table_id = '${table}', order_type = 'dine_in'`);
  expect((await cards()).flatMap(({ orderIds }) => orderIds)).toEqual([orderId]);
});

test('where only what is made is charged, a bill shows with its first dish and its price', async () => {
  await run('UPDATE outlets SET tagih_hanya_dibuat = 1');
  const orderId = await openBill('', [1, 1]);
  expect(await hitungOpenBillKafe(counter.outlet.id)).toBe(0);
  const line = (await getFirst<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]))!;
  await markLineReady(line.id);
  expect(await hitungOpenBillKafe(counter.outlet.id)).toBe(1);
  const [card] = await cards();
  const whole = (await getFirst<{ total: number }>('SELECT total FROM orders WHERE id = ?', [orderId]))!
    .total;
  expect(card).toMatchObject({ jumlahMenu: 1, jumlahSemua: 2, belumDibuat: 1 });
  expect(card!.total).toBeGreaterThan(0);
  expect(card!.total).toBeLessThan(whole);
});

test('a bill of three orders is paid as one; what an earlier shift left stays by itself', async () => {
  await run(`INSERT INTO shifts (id, outlet_id, user_id, status, opened_at)
    SELECT 'kemarin', outlet_id, user_id, 'closed', opened_at FROM shifts LIMIT 1`);
  const GUEST = "tagihan_tamu_id = 't', tagihan_kode = '182'";
  const old = await openBill(`${GUEST}, shift_id = 'kemarin'`);
  const [a, b, c] = [await openBill(GUEST), await openBill(GUEST), await openBill(GUEST)];
  expect((await notaUntukDisatukan(old)).map(({ id }) => id)).toEqual([old]);
  expect(await satukanTagihan(b, counter.owner)).toBe(a);
  expect((await cards())[0]!.orderIds).toEqual([old, a]);
  expect(
    await getFirst('SELECT COUNT(*) AS n FROM orders WHERE id = ? AND status = ?', [c, 'cancelled']),
  ).toEqual({
    n: 1,
  });
  expect((await billLainPembeli(a)).map(({ cocok, orderIds }) => [cocok, ...orderIds])).toEqual([
    ['bill', old],
  ]);
});

test('of two orders with a voucher, one joins the rest of its bill, and the other is paid by itself', async () => {
  const GUEST = "tagihan_tamu_id = 't', tagihan_kode = '182'";
  const [a, b, c] = [await openBill(GUEST), await openBill(GUEST), await openBill(GUEST)];
  await run(
    `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount, voucher_id)
     SELECT 'v-' || orders.id, orders.id, 'discount_order', 'nominal', 1000, 1000, vouchers.id
     FROM orders, (SELECT id FROM vouchers LIMIT 1) AS vouchers WHERE orders.id IN (?, ?)`,
    [b, c],
  );
  expect((await notaUntukDisatukan(c)).map(({ id }) => id)).toEqual([c]);
  expect(await satukanTagihan(a, counter.owner)).toBe(a);
  expect((await cards())[0]!.orderIds).toEqual([a, c]);
  expect(await satukanTagihan(a, counter.owner)).toBe(a);
});

test('an order that comes while the others of its bill are taken over stays with whoever holds it', async () => {
  const GUEST = "tagihan_tamu_id = 't', tagihan_kode = '182'";
  const [a, b] = [await openBill(GUEST), await openBill(GUEST)];
  let late = '';
  vi.spyOn(takeOver, 'holdOrder').mockImplementationOnce(async () => {
    late = await openBill(`${GUEST}, owner_device_id = 'lain'`);
  });
  expect(await satukanTagihan(b, counter.owner)).toBe(a);
  expect((await cards())[0]!.orderIds).toEqual([a, late]);
});

test('guests who order bit by bit pay what their list says: no promotion is found in all of it together', async () => {
  const GUEST = "tagihan_tamu_id = 't', tagihan_kode = '182'";
  const [first] = [await openBill(GUEST), await openBill(GUEST), await openBill(GUEST)];
  const [dish, gift] = await cartOf(1, 1);
  const three = { item_id: dish!.menu_item_id, buy_qty: 3, get_item_id: gift!.menu_item_id };
  await runBatch([insertRow('promotions', promotion({ type: 'buy_x_get_y', ...three }))]);
  await run("UPDATE outlets SET rounding_mode = 'nearest', rounding_to = 1000");
  const [{ total } = { total: 0 }] = await cards();
  await satukanTagihan(first, counter.owner);
  expect(await query('SELECT id FROM order_items WHERE cancelled = 0')).toHaveLength(3);
  expect(await getFirst('SELECT total FROM orders WHERE id = ?', [first])).toEqual({ total });
  expect(await cards()).toMatchObject([{ total }]);
});

test('other bills of the same buyer are found by phone, then by name', async () => {
  const asked = await openBill("customer_phone = '0812-3456-7800', customer_name = 'Hendra'");
  const phone = await openBill("customer_phone = '+62 812 3456 7800', customer_name = 'Ibu Hendra'");
  const name = await openBill("customer_name = ' hendra  · Meja 2'");
  await openBill("customer_name = 'Sari', customer_phone = '081111111111'");
  const found = await billLainPembeli(asked);
  expect(found.map(({ cocok, orderIds }) => [cocok, ...orderIds])).toEqual([
    ['nama', name],
    ['hp', phone],
  ]);
  expect(normalNama('  Ibu   Sari · Meja 2')).toBe('ibu sari');
});
