/*
 * Checks what becomes of a bill here when the server's answer brings its order row alone, without
 * dishes or discounts. The setup puts one bill with one dish and one discount on a test server and
 * syncs it, so that both sides start out equal. The tests then change one side or both, take the
 * order in through `takeIn` or a full sync, and compare the local tables, the server's records or
 * the kept notices. `server` and `outletId` are shared by the tests and set anew before each.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { query, runBatch } from '@/db/database';
import { insertQuietly, updateQuietly } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import { markLineReady } from '@/services/kitchen/kitchen-marks';
import { applyPullAnswer } from '@/sync/pull/apply';
import { PullCursor } from '@/sync/pull/cursor';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { openCounter } from '#test/sale';

let server: CentralServer;
let outletId: string;

// The order matters: the tablet is connected first, the counter's outlet gives the bill its
// `outlet_id`, and only then can the records be stored and fetched. The sums fit together: one Teh
// at 5000 less a nominal discount of 500 makes 4500.
beforeEach(async () => {
  server = await openConnectedTablet();
  outletId = (await openCounter()).outlet.id;
  const { records } = server.business.sync;
  const bill = {
    local_order_number: 'B-1',
    server_order_number: 'P-1',
    order_type: 'takeaway',
    status: 'open',
  };
  const sums = { subtotal: 5000, discount_amount: 500, total: 4500 };
  records.store('orders', { id: 'nota', outlet_id: outletId, ...bill, ...sums });
  const dish = { name: 'Teh', quantity: 1, unit_price: 5000, subtotal: 5000 };
  records.store('order_items', { id: 'teh', order_id: 'nota', ...dish });
  const off = { type: 'discount_order', value_type: 'nominal', value: 500, amount: 500 };
  records.store('order_discounts', { id: 'diskon', order_id: 'nota', ...off });
  await syncNow(true);
});
afterEach(async () => {
  await server.close();
  // Closing the server doesn't wait for a sync that is still under way here. Without this wait it
  // could run on into the next test.
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

test.each([
  ['a code was shown', { notes: 'QRIS' }, { status: 'open', total: 4500 }],
  ['its guest has paid by phone', { status: 'paid', struk_kode: 'ABC' }, { status: 'paid', total: 4500 }],
  ['it was called off', { status: 'cancelled', void_reason: 'Pulang' }, { status: 'cancelled', total: 4500 }],
])('a bill keeps its dishes and discount where the server only says that %s', async (_, change, expected) => {
  await takeIn(change);
  // Without a WHERE clause this also proves that there is still just one bill: none was split off
  // for the dish.
  expect(await query('SELECT status, total FROM orders')).toEqual([expected]);
  expect(await query('SELECT name, cancelled FROM order_items')).toEqual([{ name: 'Teh', cancelled: 0 }]);
  expect(await query('SELECT amount FROM order_discounts')).toEqual([{ amount: 500 }]);
  // One more sync, since a discount that had got lost here could otherwise still vanish from the
  // server with what this tablet sends next.
  await syncNow(true);
  expect(server.business.sync.records.rows('order_discounts')).toHaveLength(1);
});

test('a discount that was taken off here meanwhile isn’t deducted by the server’s older sums', async () => {
  // The discount's row goes and the order's sums follow, 4500 + 500 = 5000. The server still has
  // 500 and 4500 on its order, and `takeIn` sends these along with the new note.
  await runBatch([
    { statement: 'DELETE FROM order_discounts' },
    updateQuietly('orders', 'nota', { discount_amount: 0, total: 5000, is_dirty: 1 }),
  ]);
  await takeIn({ notes: 'QRIS' });
  expect(await query('SELECT discount_amount, notes FROM orders')).toEqual([
    { discount_amount: 0, notes: 'QRIS' },
  ]);
});

// The row stays marked for sending, yet it takes the server's `updated_at`: being dirty alone
// doesn't make the copy here the newer one.
test('a bill that is only to be sent once more doesn’t count as changed later', async () => {
  await runBatch([updateQuietly('orders', 'nota', { is_dirty: 1 })]);
  await takeIn({ notes: 'QRIS' });
  const { updated_at } = server.business.sync.records.find('orders', 'nota')!.data;
  expect(await query('SELECT is_dirty, updated_at FROM orders')).toEqual([{ is_dirty: 1, updated_at }]);
});

// The dish is marked ready before the sync, and the server's bill changes while that sync is at
// its collect step, so the bill there has the later time. Whichever way the server answers a late
// bill, the mark has to be there after the second sync.
test.each(['basi', 'conflict'] as const)(
  'a dish that was made here is so for everybody, though the server had a newer copy of its bill: %s',
  async (answer) => {
    const { habits, sync } = server.business;
    habits.lateBillsAre = answer;
    await markLineReady('teh');
    await syncNow(true, (step) => {
      if (step === 'collect') sync.records.change('orders', 'nota', { notes: 'Pedas', updated_at: nowIso() });
    });
    await syncNow(true);
    expect(sync.records.rows('order_items')).toMatchObject([{ status: 'ready' }]);
  },
);

test('a dish that nobody else had heard of when the guest paid by phone is still to be charged', async () => {
  const dish = { name: 'Mie', quantity: 1, unit_price: 8000, subtotal: 8000 };
  // With Mie the subtotal is 5000 + 8000 = 13,000, and less the discount of 500 the total is
  // 12,500. The guest's payment of 4500 covers only Teh, so Mie has to leave the paid bill, and a
  // notice asks for it instead.
  await runBatch([
    insertQuietly('order_items', { id: 'mie', order_id: 'nota', ...dish, is_dirty: 1 }),
    updateQuietly('orders', 'nota', { subtotal: 13_000, total: 12_500, is_dirty: 1 }),
  ]);
  await takeIn({ status: 'paid', struk_kode: 'ABC' });
  expect(await query('SELECT status, total FROM orders')).toEqual([{ status: 'paid', total: 4500 }]);
  expect(await query('SELECT name FROM order_items')).toEqual([{ name: 'Teh' }]);
  expect(await listKeptNotices()).toMatchObject([{ judul: 'Menu belum masuk bill' }]);
});

/**
 * Changes the order at the server and hands the same row to the pull, so that both agree on its
 * `updated_at`. The answer has no `order_items` or `order_discounts`, which is the case under
 * test. The new time makes the row later than the copy from the setup.
 */
async function takeIn(change: Record<string, unknown>): Promise<void> {
  const { data } = server.business.sync.records.find('orders', 'nota')!;
  const order = { ...data, ...change, updated_at: nowIso() };
  server.business.sync.records.change('orders', 'nota', order);
  await applyPullAnswer(outletId, { orders: [order], server_time: nowIso() }, await PullCursor.read());
}
