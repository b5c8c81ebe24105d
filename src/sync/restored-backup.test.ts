import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { query, run } from '@/db/database';
import type { Row } from '@/platform/sqlite';
import { BACKUP_TABLES } from '@/services/device/backup-tables';
import { replaceTablesFromBackup } from '@/services/device/restore-tables';
import { saveOrder } from '@/services/order/pay/save-paid';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { approvalBy } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

let server: CentralServer;
let counter: Counter;
let orderId: string;

beforeEach(async () => {
  server = await openConnectedTablet();
  // Sales of the accounts that a new tablet comes with would stay here anyway.
  await syncNow(true);
  counter = await openCounter();
  // Nothing but the tablet keeps old data away from it.
  server.business.sync.believesTablets = true;
  ({ orderId } = await saveOrder(cashSale(counter, await cartOf(1))));
});
afterEach(async () => {
  await server.close();
  await vi.waitUntil(() => !sinkronSedangBerjalan());
});

const undo = () => {
  const { owner } = counter;
  return voidOrder({ orderId, userId: owner, approvedBy: approvalBy(owner), reason: 'Salah pesan' });
};
const closeDrawer = () =>
  run("UPDATE shifts SET status = 'closed', closing_cash_actual = 500000, is_dirty = 1");

test.each<[string, () => Promise<unknown>, string]>([
  ['a void', undo, 'SELECT status FROM orders'],
  ['a counted drawer', closeDrawer, 'SELECT status, closing_cash_actual FROM shifts'],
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
  void server.disturb('/api/v1/mobile/sync/pull', { status: 500 });
  expect(await syncNow(true)).toMatchObject({ success: false });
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

/** Returns the way back. */
async function backUp(): Promise<() => Promise<void>> {
  const kept = new Map<string, Row[]>();
  for (const table of BACKUP_TABLES) kept.set(table, await query(`SELECT * FROM ${table}`));
  return () =>
    replaceTablesFromBackup({
      tables: new Set(kept.keys()),
      read: async (table) => ({ rows: kept.get(table)!, next: null }),
    });
}
