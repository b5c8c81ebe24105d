/*
 * Takes one simulated device through the states of push registration: unsupported, refused,
 * waiting, failed, active, and a server that doesn't send yet. The tests share the permission, the
 * listeners and the service's own state, so they have to run in this order. The tablet is linked
 * to a foreign address first and moves to the expected server in the last test. What the test
 * server recorded shows when the address was really sent.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { setPushMessages, type PushMessages, type PushPermission } from '@/platform/push';
import { connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import {
  getPushStatus,
  initPushNotifications,
  keepPushRegistered,
  registerPushAddress,
  retryPushSetup,
  setPushHandlers,
  setPushIdentity,
} from './push-notification.service';

const ADDRESS = '/api/v1/mobile/sync/notif/alamat';
let server: CentralServer;
/**
 * Read at each call, so a test changes the device's answer by assigning to it.
 */
let permission: PushPermission = 'denied';
/**
 * Keeps every listener the service registers, so that tests can play the device's events and
 * notice a second one.
 */
const listeners: Parameters<PushMessages['listen']>[0][] = [];
const newToken = (token: string) => listeners.forEach(({ onToken }) => onToken(token));

const device: PushMessages = {
  tersedia: true,
  createChannel: async () => undefined,
  // The setup has to get past this failure.
  deleteChannel: () => Promise.reject(new Error('no such channel')),
  checkPermission: async () => permission,
  requestPermission: async () => permission,
  // The token arrives through the listener while registering, not as the return value.
  register: async () => newToken('alamat-1'),
  listen: async (given) => void listeners.push(given),
};

// One device throughout: each test goes on where the one before it ended.
beforeAll(async () => {
  await openTestDatabase();
  server = await reachCentralServer();
  await connectTablet('https://asing.test');
});
afterAll(() => server.close());

test('a browser has no notifications, and asking for them does no harm', async () => {
  // No device has been set yet, so the platform's default answers.
  await initPushNotifications();
  expect(getPushStatus()).toBe('tidak_didukung');
});

test('an attempt after a refusal listens no second time', async () => {
  setPushMessages(device);
  await initPushNotifications();
  expect(getPushStatus()).toBe('ditolak');
  permission = 'granted';
  expect(await retryPushSetup()).toBe('menunggu');

  const onMessage = vi.fn();
  setPushHandlers({ onMessage, onOpened: vi.fn() });
  // The message goes to every listener; one call therefore means that only one was registered.
  listeners.forEach((listener) => listener.onMessage({ data: {} }));
  expect(onMessage).toHaveBeenCalledTimes(1);
});

test('a registration that has failed is tried again after the next sync', async () => {
  listeners.forEach(({ onTokenError }) => onTokenError('tidak ada jaringan'));
  expect(getPushStatus()).toBe('gagal');
  await keepPushRegistered();
  expect(getPushStatus()).toBe('menunggu');
});

test("the tablet's secret goes to no foreign server", async () => {
  await setPushIdentity('ibu', 'pusat');
  // The tablet has both token and user by now, yet nothing may leave for the foreign address.
  expect(server.calls).toEqual([]);
  expect(getPushStatus()).toBe('menunggu');
});

test('the server learns whose address it is, once for each user', async () => {
  await runBatch([settingUpsertStatement('server_url', ALAMAT_SERVER_BAWAAN)]);
  // The first attempt fails on the server, which must leave the status waiting rather than active.
  void server.disturb(ADDRESS, { status: 500 });
  await registerPushAddress();
  expect(getPushStatus()).toBe('menunggu');

  await registerPushAddress();
  expect(getPushStatus()).toBe('aktif');
  await registerPushAddress();
  await setPushIdentity('ibu', 'pusat');
  // One call was answered with 500 and one succeeded; repeating the same address and user sends
  // nothing.
  expect(server.calls).toHaveLength(2);

  server.business.sendsPushMessages = false;
  await setPushIdentity('budi', 'pusat');
  // The address now belongs to the new user alone, and it is stored even though the server sends
  // no messages yet.
  expect(server.business.pushAddresses).toEqual({ 'alamat-1': 'budi' });
  expect(getPushStatus()).toBe('pusat_belum');
});
