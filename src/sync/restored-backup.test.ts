import { afterEach, beforeEach, expect, test } from 'vitest';
import { query, run } from '@/db/database';
import type { Row } from '@/platform/sqlite';
import { toFill } from '@/lib/backup/payload';
import { BACKUP_TABLES } from '@/services/device/backup-tables';
import { replaceTablesFromBackup } from '@/services/device/restore-tables';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { setReservationStatus } from '@/services/floor/reservations';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { approvalBy } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { reserveTable } from '#test/reservations';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

let server: CentralServer;
let counter: Counter;
let orderId: string;
let reservationId: string;

beforeEach(async () => {
  server = await openConnectedTablet();
  // Sales of the accounts that a new tablet comes with would stay here anyway.
  await syncNow(true);
  counter = await openCounter();
  // Nothing but the tablet keeps old data away from it.
  server.business.sync.believesTablets = true;
  ({ orderId } = await saveOrder(cashSale(counter, await cartOf(1))));
  await run('DELETE FROM dining_reservations');
  reservationId = await reserveTable(counter, { depositAmount: 0, depositMethod: null });
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const undo = () => {
  const { owner } = counter;
  return voidOrder({ orderId, userId: owner, approvedBy: approvalBy(owner), reason: 'Salah pesan' });
};
const sendGuestsAway = () => setReservationStatus(reservationId, 'cancelled', counter.owner);
const closeDrawer = () =>
  run("UPDATE shifts SET status = 'closed', closing_cash_actual = 500000, is_dirty = 1");

test.each<[string, () => Promise<unknown>, string]>([
  ['a void', undo, 'SELECT status FROM orders'],
  ['a counted drawer', closeDrawer, 'SELECT status, closing_cash_actual FROM shifts'],
  ['a cancelled reservation', sendGuestsAway, 'SELECT status FROM dining_reservations'],
])('%s that the server knows outlives a backup that holds the day as unsent', async (_, act, read) => {
  const restore = await backUp();
  expect(await syncNow(true)).toMatchObject({ success: true });
  await act();
  expect(await syncNow(true)).toMatchObject({ success: true });
  const before = await query(read);
  await restore();
  expect(await query(read)).not.toEqual(before);

  // Nothing leaves before the server has told what it knows.
  const asked = server.calls.length;
  for (const trouble of [{ status: 500 }, { status: 200, body: {} }]) {
    void server.disturb('/api/v1/mobile/sync/pull', trouble);
    expect(await syncNow(true)).toMatchObject({ success: false });
  }
  expect(server.calls.slice(asked).filter(({ path }) => path.endsWith('/push'))).toEqual([]);

  for (let time = 0; time < 2; time += 1) expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await query(read)).toEqual(before);
  const [table] = read.split(' ').slice(-1);
  expect(server.business.sync.records.rows(table!)).toMatchObject(before);
});

test('what no server has heard of goes there after a restore, too', async () => {
  const restore = await backUp();
  await restore();
  for (let time = 0; time < 2; time += 1) expect(await syncNow(true)).toMatchObject({ success: true });
  expect(server.business.sync.records.rows('orders')).toMatchObject([{ id: orderId, status: 'paid' }]);
});

test('dishes that were added offline to a bill that the server knows are sent after a restore', async () => {
  const dishes = await cartOf(1, 1);
  const { payment: _, ...bill } = cashSale(counter, dishes.slice(0, 1));
  const { orderId: id } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  expect(await syncNow(true)).toMatchObject({ success: true });
  const { items, potonganDimuat } = await resumeOrderToCart(id);
  const all = [...items, dishes[1]!];
  const totals = calculateOrderTotals(all, counter.outlet);
  await updateOpenOrder(id, all, totals, null, { userId: counter.owner, potonganDimuat });
  const restore = await backUp();
  await restore();
  for (let time = 0; time < 2; time += 1) expect(await syncNow(true)).toMatchObject({ success: true });
  const { records } = server.business.sync;
  expect(records.find('orders', id)?.data).toMatchObject({ total: totals.total });
  expect(records.under('order_items', id)).toHaveLength(2);
  expect(await query('SELECT total FROM orders WHERE id = ?', [id])).toEqual([{ total: totals.total }]);
});

test('of what waits to come in, a restored backup keeps what the server will not tell again', async () => {
  expect(await syncNow(true)).toMatchObject({ success: true });
  const [{ at }] = (await query<{ at: string }>(
    "SELECT updated_at AS at FROM app_settings WHERE key = 'pull_transaksi_since'",
  )) as [{ at: string }];
  const restore = await backUp();
  const told = { before: at, since: new Date(Date.parse(at) + 1).toISOString() };
  for (const [unit, pertama] of Object.entries(told)) {
    await run(
      `INSERT INTO tarikan_tertunda (unit, tabel, baris, pernyataan, pertama, terakhir)
       VALUES (?1, 'stock_mutations', ?1, '[]', ?2, ?2)`,
      [unit, pertama],
    );
  }
  await restore();
  expect(await query('SELECT unit FROM tarikan_tertunda')).toEqual([{ unit: 'before' }]);
});

test('what waited to come in when the backup was made, and is no longer told, comes again', async () => {
  const { records } = server.business.sync;
  const cashIn = { type: 'cash_in', amount: 5000 };
  records.store('cash_mutations', { ...cashIn, id: 'kas', shift_id: 'belum-ada' });
  records.store('cash_mutations', { ...cashIn, id: 'lain', shift_id: 'tidak-pernah-ada' });
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await query('SELECT baris FROM tarikan_tertunda')).toEqual([{ baris: 'kas' }, { baris: 'lain' }]);
  // With it, the cursor has moved on.
  expect(await syncNow(true)).toMatchObject({ success: true });
  const restore = await backUp();
  records.store('shifts', { ...records.rows('shifts')[0], id: 'belum-ada', status: 'closed' });
  expect(await syncNow(true)).toMatchObject({ success: true });
  const cash = "SELECT amount FROM cash_mutations WHERE id = 'kas'";
  expect(await query(cash)).toEqual([{ amount: 5000 }]);
  await restore();
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await query(cash)).toEqual([{ amount: 5000 }]);
});

/** Returns the way back. */
async function backUp(): Promise<() => Promise<void>> {
  const kept = new Map<string, Row[]>();
  for (const table of BACKUP_TABLES) kept.set(table, await query(`SELECT * FROM ${table}`));
  return () =>
    replaceTablesFromBackup({
      tables: new Set(kept.keys()),
      read: async (table) => ({ rows: toFill(table, kept.get(table)!), next: null }),
    });
}
