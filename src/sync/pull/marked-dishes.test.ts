import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addAccount } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { decide } from '#test/central-server/sync/proposals';
import { landBeforeReading } from '#test/database';
import { query } from '@/db/database';
import { isDeviceLocalSetting } from '@/lib/backup/device-local-settings';
import { listSellableMenuItems } from '@/services/menu/sale-menu.queries';
import { setMenuItemAvailable, updateMenuItem } from '@/services/menu/menu.service';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';

let server: CentralServer;

beforeEach(async () => {
  server = await openConnectedTablet();
  await addAccount({ id: 'owner', role: 'owner' });
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-02T12:40:00+07:00') });
  const dish = { name: 'Nasi Rames', base_price: 22_000, is_active: 1, is_available: 1 };
  server.business.sync.records.store('menu_items', { id: 'rames', ...dish });
  await sync();
});
afterEach(async () => {
  vi.useRealTimers();
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

async function sync(times = 1): Promise<void> {
  for (let run = 0; run < times; run += 1) await syncNow(true);
}

const mark = (isAvailable: boolean) => setMenuItemAvailable('rames', isAvailable, 'owner');
const settings = async () =>
  (await query<{ key: string }>('SELECT key FROM app_settings')).map(({ key }) => key);
const isSold = async () => (await listSellableMenuItems()).some(({ id }) => id === 'rames');

/** The owner changes it on the dashboard. */
function say(isAvailable: boolean): void {
  server.business.sync.records.change('menu_items', 'rames', { is_available: isAvailable });
}

test('a dish that is sold out here isn’t offered again before the owner has decided', async () => {
  await mark(false);
  await sync(3);
  expect(await isSold()).toBe(false);
  // Another change of the same dish says nothing about that.
  await updateMenuItem('rames', { base_price: 23_000 }, 'owner');
  await sync(3);
  vi.setSystemTime(new Date('2026-05-05T05:00:00+07:00'));
  await sync();
  expect(await isSold()).toBe(false);
});

test('what is put back in the morning, after the owner has agreed that it was sold out, is there the next day, too', async () => {
  await mark(false);
  await sync();
  decide(server.business, 'menu_items:rames', true);
  await sync();
  expect(await isSold()).toBe(false);
  vi.setSystemTime(new Date('2026-05-03T08:00:00+07:00'));
  await mark(true);
  await sync();
  vi.setSystemTime(new Date('2026-05-04T08:00:00+07:00'));
  await sync();
  expect(await isSold()).toBe(true);
});

test.each([
  ['refuses that', false],
  ['has agreed, and then put it back before the tablet hears of either', true],
])('a dish that is sold out here is offered again once the owner %s', async (_, isApproved) => {
  await mark(false);
  await sync();
  decide(server.business, 'menu_items:rames', isApproved);
  if (isApproved) say(true);
  await sync();
  expect(await isSold()).toBe(true);
});

test('a dish that is sold out here is offered again where the server’s own copy counts', async () => {
  const { records } = server.business.sync;
  server.business.sync.overrule = (table) =>
    table === 'menu_items'
      ? { status: 'conflict', server_data: records.find('menu_items', 'rames')!.data }
      : undefined;
  await mark(false);
  await sync(2);
  expect(await isSold()).toBe(true);
});

test('what the owner says to an earlier change decides nothing about a mark that is still to be sent', async () => {
  await updateMenuItem('rames', { base_price: 23_000 }, 'owner');
  await sync();
  decide(server.business, 'menu_items:rames', false);
  await mark(false);
  await sync(3);
  expect(await isSold()).toBe(false);
});

test('once the owner has agreed, the dashboard is heard at once', async () => {
  await mark(false);
  await sync(2);
  decide(server.business, 'menu_items:rames', true);
  await sync();
  expect(await isSold()).toBe(false);
  say(true);
  await sync();
  expect(await isSold()).toBe(true);
});

test('an owner who says that a dish is sold out is heard after somebody here had put it back', async () => {
  await mark(false);
  await sync();
  await mark(true);
  await sync();
  say(false);
  await sync();
  expect(await isSold()).toBe(false);
  await mark(true);
  await sync(2);
  expect(await isSold()).toBe(true);
});

test('what was marked is in no backup: on another tablet the dish may be there', async () => {
  const known = await settings();
  await mark(false);
  const marks = (await settings()).filter((key) => !known.includes(key));
  expect(marks.map(isDeviceLocalSetting)).toEqual([true]);
});

test('a dish that is marked anew while the server agrees with what was said before stays as it is marked', async () => {
  say(false);
  await sync();
  await mark(true);
  await sync();
  say(true);
  const comparison = 'json_each(?) AS baris LEFT JOIN menu_items AS sini';
  landBeforeReading(comparison, "UPDATE app_settings SET value = '0' WHERE key GLOB 'tersedia:*'");
  await sync(2);
  expect(await isSold()).toBe(false);
});
