import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { execute, getFirst, query, run } from '@/db/database';
import { onTablesWritten } from '@/db/written-tables';
import {
  sinkronSedangBerjalan,
  sinkronSegeraDanTunggu,
  startAutoSync,
  stopAutoSync,
  syncNow,
} from '@/sync/sync.service';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import type { Verdict } from '#test/central-server/sync/push';
import { stepsOf } from '#test/database';
import { openCounter } from '#test/sale';
import { sendingPace } from './push-place';
import type { PushRecord } from './units';

/** A café that has worked alone joins its business: as many sales wait as would fill years, for portions so small. */

const SALES = 40;
const PUSH = '/api/v1/mobile/sync/push';
const PACE = { ...sendingPace };
let server: CentralServer;

beforeEach(async () => {
  Object.assign(sendingPace, { orders: 5, rows: 6, newsAfterMs: 0, followUpMs: 20 });
  server = await openConnectedTablet();
  await openCounter();
  await syncNow(true);
  await execute(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${SALES})
    INSERT INTO orders (id, local_order_number, outlet_id, order_type, status, is_dirty)
    SELECT 'nota-' || i, 'X1-20260101-' || i, (SELECT id FROM outlets LIMIT 1), 'takeaway',
      IIF(i = ${SALES}, 'open', 'paid'), 1 FROM n`);
  server.calls.length = 0;
});
afterEach(async () => {
  stopAutoSync();
  Object.assign(sendingPace, PACE);
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const unsent = () => query('SELECT id FROM orders WHERE is_dirty = 1');
const sent = () =>
  server.calls
    .filter(({ path }) => path === PUSH)
    .flatMap(({ body }) => body.records as PushRecord[])
    .map(({ table, data }) => (table === 'orders' ? String(data.id) : table));

test('the menu and what guests still have to pay go first, and others’ orders come in between', async () => {
  await run("UPDATE menu_items SET is_dirty = 1 WHERE name = 'Kopi Susu'");
  // Whom sales name: without him, others would fetch all of these once more.
  await run(`INSERT INTO loyalty_members (id, outlet_id, name, phone, joined_at, is_dirty)
    SELECT 'budi', id, 'Budi', '081234567890', '2021-01-01', 1 FROM outlets LIMIT 1`);
  const { sync } = server.business;
  const fromOutside = { id: 'dari-luar', order_type: 'takeaway', status: 'open' };
  let wasKnown: unknown;
  sync.overrule = (_, { id, outlet_id }) => {
    if (id === 'nota-10') sync.records.store('orders', { ...fromOutside, outlet_id });
    if (id === 'nota-39')
      void getFirst("SELECT id FROM orders WHERE id = 'dari-luar'").then((row) => (wasKnown = row));
    return undefined;
  };
  const progress: number[] = [];
  const running = syncNow(true, (step, _label, _count, share) => step === 'sending' && progress.push(share!));
  // Whoever wants to know that a bill has gone doesn't wait for years of others.
  const heard = sinkronSegeraDanTunggu().then(unsent);
  expect(await running).toMatchObject({ success: true });
  expect((await heard).length).toBeGreaterThan(SALES / 2);
  expect(wasKnown).toBeTruthy();
  expect(sent().slice(0, 8)).toEqual(
    expect.arrayContaining(['menu_items', 'loyalty_members', `nota-${SALES}`]),
  );
  expect(progress).toEqual(progress.toSorted((one, other) => one - other));
  expect(await unsent()).toEqual([]);
  expect(sync.records.rows('orders')).toHaveLength(SALES + 1);
});

test('the screens aren’t told of each portion', async () => {
  sendingPace.newsAfterMs = 60_000;
  let told = 0;
  onTestFinished(onTablesWritten((tables) => void (told += Number(tables.has('orders')))));
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([]);
  expect(told).toBe(1);
});

test('what is noted of a bill that has gone doesn’t look through all that still waits', async () => {
  const lines = 5;
  const each = `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${lines})`;
  await execute(`
    ${each} INSERT INTO order_items (id, order_id, name, unit_price, quantity, subtotal, is_dirty)
      SELECT orders.id || '-' || i, orders.id, 'Kopi', 1000, 1, 1000, 1 FROM orders, n;
    ${each} INSERT INTO order_item_components (id, order_item_id, child_item_id, name, quantity, is_dirty)
      SELECT 'isi-' || id, id, (SELECT id FROM menu_items LIMIT 1), 'Gula', 1, 1 FROM order_items;`);
  const steps = await stepsOf(() => syncNow(true));
  expect(await unsent()).toEqual([]);
  const noted = [...steps].filter(([sql]) => sql.startsWith('UPDATE orders SET push_gagal'));
  expect(noted.length).toBeGreaterThan(0);
  expect(noted.filter(([, taken]) => taken > 1000)).toEqual([]);
});

test('what the server says nothing of, or refuses, keeps nothing behind it from going, and is offered once', async () => {
  await run('UPDATE menu_items SET is_dirty = 1');
  const silent = { status: 'nanti' } as unknown as Verdict;
  server.business.sync.overrule = (table, { id }) => {
    if (table === 'menu_items') return silent;
    return id === 'nota-3' ? { status: 'rejected', error: 'Tidak bisa.' } : undefined;
  };
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([{ id: 'nota-3' }]);
  expect(sent().filter((what) => what === 'nota-3')).toHaveLength(1);
});

test('a sending that a lost answer has cut off goes on by itself', async () => {
  startAutoSync();
  let batches = 0;
  server.business.sync.overrule = (table) => {
    if (table === 'orders') batches += 1;
    if (batches === 12) void server.disturb(PUSH, 'lost');
    return undefined;
  };
  expect(await syncNow(true)).toMatchObject({ success: false });
  expect((await unsent()).length).toBeGreaterThan(0);
  await expect.poll(unsent, { timeout: 5000 }).toEqual([]);
});
