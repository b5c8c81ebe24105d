import { afterEach, expect, test, vi } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import * as history from './history';
import { pullFromServer } from './pull.service';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { OUTLET_ID } from '#test/accounts';
import { databaseImage, openFileDatabase } from '#test/database';
import { TRANSACTION_TABLES } from './transaction-tables';

const PULL = '/api/v1/mobile/sync/pull';
const PUSH = '/api/v1/mobile/sync/push';
const BILLS = 450;
const DAY_MS = 24 * 60 * 60_000;
const TODAY = Math.floor(Date.now() / DAY_MS) * DAY_MS;
let server: CentralServer;

afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

test('a long answer leaves the same rows as a short one', async () => {
  await connectToOldBusiness();
  expect(await syncNow(true)).toMatchObject({ success: true });
  const expected = await content();
  await server.close();
  await connectToOldBusiness({ isLong: true });
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await content()).toEqual(expected);
  expect(expected.orders).toHaveLength(BILLS);
});

test('an app that was ended while it took in a long answer goes on with it, and hears the news before it sends', async () => {
  await connectToOldBusiness({ isLong: true });
  const images: Uint8Array[] = [];
  await syncNow(true, (step, _, count) => step === 'orders' && count > 1000 && images.push(databaseImage()));
  const expected = await content();
  await openFileDatabase(images[0]!);
  expect((await query('SELECT 1 FROM orders')).length).toBeLessThan(BILLS);
  server.calls.length = 0;
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await content()).toEqual(expected);
  const asked = server.calls.filter(({ path }) => path === PULL || path === PUSH);
  expect(asked[0]).toMatchObject({ path: PULL });
  expect(asked[0]!.query.get('since')).toBeTruthy();
});

test('what stands here already comes back piece by piece, and leaves the same as in one piece', async () => {
  const again = async (isLong: boolean) => {
    await connectToOldBusiness();
    await syncNow(true);
    const { records } = server.business.sync;
    // The server writes down times of its own, and has given the sales to another account.
    for (const { id } of records.rows('orders')) {
      records.change('orders', id, { updated_at: new Date().toISOString(), notes: 'Ibu' });
    }
    records.change('order_items', 'nota-7-a', { notes: 'Tanpa gula' });
    records.change('order_items', 'nota-8-a', { quantity: 2, subtotal: 18_000 });
    records.change('orders', 'nota-9', { status: 'cancelled', void_reason: 'Salah pesan' });
    records.change('orders', 'nota-10', { status: 'void', void_reason: 'Salah pesan' });
    records.change('stock_mutations', 'nota-11-g', { notes: 'Tumpah' });
    // A dish of one bill stands on another by now, which is still to be paid.
    const { data: dish } = records.find('order_items', 'nota-12-b')!;
    records.store('order_items', { ...dish, order_id: 'nota-400' });
    await run("DELETE FROM app_settings WHERE key = 'pull_transaksi_since'");
    vi.stubEnv('VITE_LONG_ANSWER_BYTES', isLong ? '1000' : '100000000');
    expect(await syncNow(true)).toMatchObject({ success: true });
    return content();
  };
  const expected = await again(false);
  await server.close();
  const read = vi.spyOn(history, 'bringInHistory');
  expect(await again(true)).toEqual(expected);
  const { rest } = (await read.mock.results[0]!.value) as Awaited<ReturnType<typeof history.bringInHistory>>;
  // Only what happened in these days, or isn't over yet.
  expect((rest.orders as unknown[]).length).toBeLessThan(15);
  expect((rest.stock_mutations as unknown[]).length).toBeLessThan(15);
});

test.each([false, true])(
  'old sales have their member, whom the server tells of later (long: %s)',
  async (isLong) => {
    await connectToOldBusiness({ isLong });
    const { records } = server.business.sync;
    records.change('orders', 'nota-430', { loyalty_member_id: 'ratna' });
    expect(await syncNow(true)).toMatchObject({ success: true });
    const of = { outlet_id: OUTLET_ID, created_at: '', updated_at: '' };
    records.store('loyalty_programs', { id: 'program', ...of, points_per_rupiah: 0.001 });
    records.store('loyalty_tiers', { id: 'perak', ...of, tier_order: 1, name: 'Perak', min_points: 0 });
    const person = { name: 'Ratna', phone: '0812345678', joined_at: '2026-01-01' };
    records.store('loyalty_members', { id: 'ratna', outlet_id: OUTLET_ID, tier_id: 'perak', ...person });
    await syncNow(true);
    // Ended amid the answer that brings the sale once more, the app asks again.
    const images: Uint8Array[] = [];
    await syncNow(true, (step) => step === 'orders' && images.push(databaseImage()));
    if (isLong) await openFileDatabase(images[2]!);
    await syncNow(true);
    const sale = "SELECT loyalty_member_id AS member FROM orders WHERE id = 'nota-430'";
    expect(await getFirst(sale)).toEqual({ member: 'ratna' });
  },
);

test.each([
  ['breaks off', 'cut off', 'jaringan'],
  ['is a page of the wifi', { status: 200, body: '<html>'.repeat(500) }, 'jaringan'],
] as const)('nothing of a long answer comes in that %s', async (_, trouble, tahap) => {
  await connectToOldBusiness({ isLong: true });
  const broken = server.disturb(PULL, trouble);
  expect(await pullFromServer(OUTLET_ID)).toMatchObject({ success: false, tahap });
  await broken;
  expect(await query('SELECT id FROM orders')).toEqual([]);
  expect(await pullFromServer(OUTLET_ID)).toMatchObject({ success: true });
  expect(await getFirst('SELECT COUNT(*) AS n FROM orders')).toEqual({ n: BILLS });
});

/** Each of its bills has two dishes, an extra, a discount and its goods. */
async function connectToOldBusiness({ isLong = false } = {}): Promise<void> {
  vi.stubEnv('VITE_LONG_ANSWER_BYTES', isLong ? '1000' : '100000000');
  server = await openConnectedTablet();
  const { records } = server.business.sync;
  records.store('menu_items', { id: 'kopi', name: 'Kopi', base_price: 9000, is_active: 1 });
  records.store('inventory_materials', { id: 'biji', name: 'Biji', unit: 'gram' });
  records.store('outlet_stocks', { id: 's', outlet_id: OUTLET_ID, material_id: 'biji', quantity: 1234 });
  for (let n = 1; n <= BILLS; n += 1) {
    const id = `nota-${n}`;
    // The last ones are of these days, and some are still open.
    const created_at = new Date(TODAY - (BILLS - n) * DAY_MS).toISOString();
    const of = { outlet_id: OUTLET_ID, created_at };
    const order = { id, order_type: 'takeaway', status: n % 100 === 0 ? 'open' : 'paid', subtotal: 18_000 };
    records.store('orders', { ...of, ...order, local_order_number: `K9-${n}`, total: 17_500 });
    for (const dish of ['a', 'b']) {
      const line = { id: `${id}-${dish}`, order_id: id, menu_item_id: 'kopi', name: 'Kopi', created_at };
      records.store('order_items', { ...line, quantity: 1, unit_price: 9000, subtotal: 9000 });
    }
    const extra = { order_item_id: `${id}-a`, option_name: 'Es', price: 0 };
    records.store('order_item_modifiers', { id: `${id}-m`, ...extra });
    const off = { type: 'discount_order', value_type: 'nominal', value: 500, amount: 500 } as const;
    records.store('order_discounts', { id: `${id}-d`, order_id: id, ...off });
    const goods = { material_id: 'biji', reference_id: id, type: 'order_deduct', quantity: -10 };
    records.store('stock_mutations', { id: `${id}-g`, ...of, ...goods });
  }
}

/** All that the server sends only once, and the stock. */
async function content(): Promise<Record<string, unknown[]>> {
  const tables = [...TRANSACTION_TABLES, 'outlet_stocks', 'menu_items', 'tarikan_datang'];
  const lists = await Promise.all(
    tables.map(async (table) => {
      const rows = await query(`SELECT * FROM ${table}`);
      const bare = rows.map((row) => JSON.stringify({ ...row, synced_at: null, updated_at: null }));
      return [table, bare.toSorted()] as const;
    }),
  );
  return Object.fromEntries(lists);
}
