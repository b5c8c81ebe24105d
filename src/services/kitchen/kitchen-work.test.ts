import { beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { openTestDatabase, stepsOf } from '#test/database';
import { promotion } from '#test/promotions';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { minutesSince } from '@/lib/kitchen/kitchen-board';
import { flattenKitchenCards, kitchenReadyCards, kitchenToMakeCards } from '@/lib/kitchen/kitchen-cards';
import { portionId } from '@/lib/order/portion-id';
import { recallClockLead } from '@/lib/server-clock';
import { newId } from '@/lib/uuid';
import { tolakBarang } from '@/services/bills/reject-item';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { loadKitchenOrders } from './kitchen-display';
import { markItemDelivered, markItemsMade, markLineReady, markLineServed } from './kitchen-marks';
import { barangBelumDibuat, daftarAntrean, hitungAntrean } from './kitchen-queue';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

async function openBill(...quantities: number[]): Promise<{ orderId: string; lines: string[] }> {
  const sale = cashSale(counter, await cartOf(...quantities), { customerName: 'Ratna' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const rows = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ? ORDER BY rowid', [
    orderId,
  ]);
  return { orderId, lines: rows.map(({ id }) => id) };
}

const cards = () => loadKitchenOrders(counter.outlet.id, null);
const shown = (view: typeof kitchenReadyCards) =>
  cards().then((all) => flattenKitchenCards(view(all)).map(({ qty }) => qty));
const lineOf = (id: string) =>
  getFirst('SELECT status, jumlah_dibuat, jumlah_diantar, ready_at FROM order_items WHERE id = ?', [id]);

describe('what the kitchen tells', () => {
  test('portions made one after the other add up, also when two people tap at once', async () => {
    const { lines } = await openBill(5);
    const id = lines[0]!;
    await Promise.all([markItemsMade(id, 1, false), markItemsMade(id, 2, false)]);
    expect([await shown(kitchenToMakeCards), await shown(kitchenReadyCards)]).toEqual([[2], [3]]);

    await markItemDelivered(id);
    expect([await shown(kitchenToMakeCards), await shown(kitchenReadyCards)]).toEqual([[2], []]);
    await markItemsMade(id, 2, false);
    expect(await lineOf(id)).toMatchObject({ status: 'ready', jumlah_dibuat: 5 });
    await markItemDelivered(id);
    expect(await daftarAntrean(counter.outlet.id)).toEqual([]);
    expect(await cards()).toEqual([]);
  });

  test('a tap on a stale screen neither takes food back nor wakes a cancelled dish', async () => {
    const { orderId, lines } = await openBill(1, 1);
    const [served, cancelled] = lines as [string, string];
    await markLineServed(served);
    await run('UPDATE order_items SET cancelled = 1 WHERE id = ?', [cancelled]);
    await run('UPDATE orders SET is_dirty = 0');
    await run('UPDATE order_items SET is_dirty = 0');
    await markLineReady(served, cancelled);
    await markItemsMade(served, 1, false);
    expect(
      await query('SELECT status FROM order_items WHERE order_id = ? ORDER BY rowid', [orderId]),
    ).toEqual([{ status: 'served' }, { status: 'pending' }]);
    expect(await getFirst('SELECT is_dirty FROM orders')).toEqual({ is_dirty: 0 });
  });

  test('the server hears of a mark with its order, and a second one keeps the first time', async () => {
    const { orderId, lines } = await openBill(1);
    await run('UPDATE orders SET is_dirty = 0');
    await run("UPDATE order_items SET is_dirty = 0, ready_at = '2026-01-01T00:00:00.000Z'");
    await markLineReady(lines[0]!);
    expect(
      await getFirst(
        'SELECT o.is_dirty AS nota, oi.is_dirty AS baris, ready_at FROM orders AS o JOIN order_items AS oi ON order_id = o.id WHERE o.id = ?',
        [orderId],
      ),
    ).toEqual({ nota: 1, baris: 1, ready_at: '2026-01-01T00:00:00.000Z' });
  });

  test('what is weighed is made whole', async () => {
    const { lines } = await openBill(2);
    await run("UPDATE order_items SET satuan = 'kg', quantity = 1.5");
    await markItemsMade(lines[0]!, 1, true);
    expect(await lineOf(lines[0]!)).toMatchObject({
      status: 'served',
      jumlah_dibuat: 1.5,
      jumlah_diantar: 1.5,
    });
  });

  test('refusals', async () => {
    const { lines } = await openBill(1);
    await expect(markItemsMade(lines[0]!, 0, false)).rejects.toThrow(
      'Jumlah yang sudah jadi harus lebih dari nol.',
    );
    await expect(markItemDelivered('tidak-ada')).rejects.toThrow('Menu tidak ditemukan.');
  });
});

test('later dishes come as a card of their own, after what was sent in between', async () => {
  const first = await openBill(1, 1);
  await openBill(1);
  const old = (minutes: number) => `datetime('now', '-${minutes} minutes')`;
  await run(`UPDATE order_items SET created_at = ${old(20)} WHERE order_id <> ?`, [first.orderId]);
  await run(`UPDATE order_items SET created_at = ${old(30)} WHERE id = ?`, [first.lines[0]!]);
  await run(`UPDATE order_items SET created_at = ${old(10)} WHERE id = ?`, [first.lines[1]!]);
  expect((await cards()).map(({ id, tambahan }) => [id === first.orderId, tambahan])).toEqual([
    [true, false],
    [false, false],
    [true, true],
  ]);
  expect((await daftarAntrean(counter.outlet.id)).map(({ tambahan }) => tambahan)).toEqual([
    false,
    false,
    true,
  ]);
});

test('a tablet whose clock is wrong has its dishes in their place, as old as they are', async () => {
  const minutes = (count: number) => count * 60_000;
  recallClockLead(JSON.stringify({ ms: minutes(15), seenAt: 0 }));
  onTestFinished(() => recallClockLead(null));
  const before = await openBill(1);
  const sent = new Date(Date.now() + minutes(15 - 5)).toISOString();
  await run('UPDATE order_items SET created_at = ?', [sent]);
  const { orderId, lines } = await openBill(1);
  const now = Date.now();
  const board = await cards();
  expect(board.map(({ id, created_at }) => [id, minutesSince(created_at, now)])).toEqual([
    [before.orderId, 5],
    [orderId, 0],
  ]);
  expect((await daftarAntrean(counter.outlet.id)).map(({ dikirim }) => minutesSince(dikirim, now))).toEqual([
    5, 0,
  ]);
  await markLineReady(lines[0]!);
  const times = await getFirst<{ ordered: string; sent: string; ready: string }>(
    `SELECT o.created_at AS ordered, oi.created_at AS sent, ready_at AS ready
     FROM orders AS o JOIN order_items AS oi ON order_id = o.id WHERE o.id = ?`,
    [orderId],
  );
  expect(minutesSince(times!.ordered, Date.parse(times!.sent))).toBe(15);
  expect(minutesSince(times!.sent, Date.parse(times!.ready))).toBe(0);
});

test.each<[string, number, number[]]>([
  ['paid for on two tablets is made once', 1, [1]],
  ['divided between two bills is made for both', 2, [1, 1]],
  ['paid for twice, and already made for one of them, isn’t asked for again', 1, []],
])('a dish that was %s', async (_, ordered, wanted) => {
  const [there, here] = [await saveOrder(cashSale(counter, await cartOf(1))), await openBill(1)];
  const first = newId();
  const second = portionId({ id: first, quantity: ordered }, [], here.orderId);
  await run('UPDATE order_items SET id = ? WHERE order_id = ?', [first, there.orderId]);
  await run('UPDATE order_items SET id = ? WHERE order_id = ?', [second, here.orderId]);
  await run("UPDATE orders SET status = 'paid'");
  if (wanted.length === 0) await markLineServed(second);
  expect(await shown(kitchenToMakeCards)).toEqual(wanted);
});

test('of what is weighed and stands on two bills, a piece that has got more on the scales is asked for whole', async () => {
  const { orderId, lines } = await openBill(3, 1);
  await run("UPDATE order_items SET satuan = 'kg' WHERE id = ?", [lines[0]!]);
  await pisahNotaTerbuka(orderId, [{ id: lines[0]!, jumlah: 1 }], counter.owner);
  await run('UPDATE order_items SET quantity = 3 WHERE quantity = 2');
  expect((await shown(kitchenToMakeCards)).toSorted((one, other) => one - other)).toEqual([1, 1, 3]);
});

test('a station sees its own dishes and those that no other station here would make', async () => {
  await openBill(1, 1, 1);
  await run("INSERT INTO kitchens (id, name) VALUES ('dapur', 'Dapur'), ('bar', 'Bar')");
  const [dish, drink] = await query<{ menu_item_id: string }>(
    'SELECT menu_item_id FROM order_items ORDER BY rowid',
  );
  await run("UPDATE menu_items SET kitchen_id = 'dapur' WHERE id = ?", [dish!.menu_item_id]);
  await run("UPDATE menu_items SET kitchen_id = 'bar' WHERE id = ?", [drink!.menu_item_id]);
  const dishesAtBar = async () => (await loadKitchenOrders(counter.outlet.id, 'bar'))[0]!.items.length;
  expect(await dishesAtBar()).toBe(2);
  // Nobody looks at the display of a station that is closed, or that stands in another outlet.
  await run("UPDATE kitchens SET is_active = 0 WHERE id = 'dapur'");
  expect(await dishesAtBar()).toBe(3);
  await run("UPDATE kitchens SET is_active = 1, outlet_id = 'cabang' WHERE id = 'dapur'");
  expect(await dishesAtBar()).toBe(3);
  await run("UPDATE kitchens SET outlet_id = NULL WHERE id = 'dapur'");
  expect(await dishesAtBar()).toBe(2);
  // Another tablet sells a dish that this one's menu doesn't have yet.
  await run('UPDATE order_items SET menu_item_id = NULL WHERE menu_item_id = ?', [dish!.menu_item_id]);
  expect(await dishesAtBar()).toBe(3);
});

test('the display names the variant, or nobody knows which size to make', async () => {
  await openBill(1, 1);
  const [here] = await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid');
  await run("UPDATE order_items SET name = 'Es Teh', variant_name = 'Besar'");
  await run("UPDATE order_items SET name = 'Es Teh (Besar)', variant_name = NULL WHERE id = ?", [here!.id]);
  const [card] = await cards();
  expect(card!.items.map(({ name }) => name)).toEqual(['Es Teh (Besar)', 'Es Teh (Besar)']);
});

test('display and queue tell how a dish is wanted, and what a bundle holds as people write it', async () => {
  const { lines } = await openBill(1);
  await run(
    `INSERT INTO order_item_components (id, order_item_id, name, quantity)
     VALUES ('a', ?1, 'Es Teh, manis', 2), ('b', ?1, 'Ayam', 0.5)`,
    lines,
  );
  await run(
    "INSERT INTO order_item_modifiers (id, order_item_id, option_name, price) VALUES ('p', ?, 'Pedas', 0)",
    lines,
  );
  const told = { komponen: 'Es Teh, manis ×2\nAyam ×0,5', modifiers: 'Pedas' };
  expect((await cards())[0]!.items).toMatchObject([told]);
  expect(await daftarAntrean(counter.outlet.id)).toMatchObject([told]);
});

test('what is paid, returned or a service is asked for as long as somebody waits for it', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(2)));
  const counts = async () => [(await cards()).length, await hitungAntrean(counter.outlet.id)];
  expect(await counts()).toEqual([1, 0]);
  const state = (sql: string) => run(`UPDATE orders SET ${sql} WHERE id = ?`, [orderId]);
  await state("asal_pusat = 1, owner_device_id = NULL, created_at = datetime('now', '-23 hours')");
  expect(await counts()).toEqual([1, 1]);
  await state("created_at = datetime('now', '-25 hours')");
  expect(await counts()).toEqual([0, 0]);
  await state("created_at = datetime('now'), refunded_at = datetime('now')");
  expect(await counts()).toEqual([0, 0]);
  await state('refunded_at = NULL');
  await run("UPDATE menu_items SET jenis_item = 'jasa'");
  expect(await counts()).toEqual([0, 0]);
});

test('what was paid today is made, though the clock of one of the tablets is a day off', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  const yesterday = new Date(Date.now() - 25 * 60 * 60_000).toISOString();
  await run('UPDATE orders SET created_at = ?', [yesterday]);
  expect((await cards()).map(({ id }) => id)).toEqual([orderId]);
  await run('UPDATE order_items SET created_at = ?', [yesterday]);
  expect(await cards()).toEqual([]);
  // Here it is a day too late.
  recallClockLead(JSON.stringify({ ms: -24 * 60 * 60_000, seenAt: 0 }));
  onTestFinished(() => recallClockLead(null));
  expect((await cards()).map(({ id }) => id)).toEqual([orderId]);
});

test('the sales of years don’t hold up the queue', async () => {
  await openBill(1);
  const count = () => hitungAntrean(counter.outlet.id);
  const steps = async () => Math.max(...(await stepsOf(count)).values());
  const before = await steps();
  await run(
    `INSERT INTO orders (id, local_order_number, order_type, outlet_id, status, created_at)
     WITH RECURSIVE numbers(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 1000)
     SELECT 'lama' || i, i, 'takeaway', ?, 'paid', '2025-01-01T05:00:00.000Z' FROM numbers`,
    [counter.outlet.id],
  );
  expect(await steps()).toBeLessThan(2 * before);
});

describe('a dish that can’t be made', () => {
  test('leaves the bill with its share of the discount; what is made stays', async () => {
    const { orderId, lines } = await openBill(3, 1);
    const id = lines[0]!;
    await markItemsMade(id, 1, false);
    const price = (await getFirst<{ unit_price: number }>('SELECT unit_price FROM order_items WHERE id = ?', [
      id,
    ]))!;
    await run('UPDATE order_items SET discount_amount = 3001 WHERE id = ?', [id]);
    await tolakBarang(id, ' Menu habis ', { userId: counter.owner });
    const rows = await query(
      `SELECT quantity, cancelled, cancel_reason, subtotal, discount_amount FROM order_items
       WHERE order_id = ? ORDER BY rowid`,
      [orderId],
    );
    expect(rows).toMatchObject([
      { quantity: 1, cancelled: 0, subtotal: price.unit_price, discount_amount: 1000 },
      { quantity: 1, cancelled: 0 },
      { quantity: 2, cancelled: 1, cancel_reason: 'Ditolak: Menu habis' },
    ]);
    expect(await barangBelumDibuat([orderId])).toHaveLength(1);
  });

  test.each([
    ['it was the only one', [2]],
    ['all the others came free with it', [2, 1]],
  ])('ends the bill when %s', async (_, quantities) => {
    const { orderId, lines } = await openBill(...quantities);
    const [item, gift] = await query<{ id: string }>(
      'SELECT menu_item_id AS id FROM order_items ORDER BY rowid',
    );
    const offer = promotion({ type: 'buy_x_get_y', item_id: item!.id, get_item_id: gift?.id ?? null });
    await runBatch([insertRow('promotions', offer)]);
    await run('UPDATE order_items SET added_by_promo = ? WHERE id <> ?', [offer.id, lines[0]!]);
    await tolakBarang(lines[0]!, 'Menu habis', { userId: counter.owner });
    expect(await getFirst('SELECT status, void_reason FROM orders WHERE id = ?', [orderId])).toEqual({
      status: 'cancelled',
      void_reason: 'Ditolak: Menu habis',
    });
  });

  test.each([
    ['ok', undefined, 'Pilih atau isi alasan.'],
    ['Menu habis', 0, 'Jumlah yang ditolak harus antara 1 dan 2.'],
    ['Menu habis', 3, 'Jumlah yang ditolak harus antara 1 dan 2.'],
  ])('%s, %s: refused', async (reason, quantity, message) => {
    const { lines } = await openBill(2);
    await expect(tolakBarang(lines[0]!, reason, { userId: counter.owner }, quantity)).rejects.toThrow(
      message,
    );
  });
});
