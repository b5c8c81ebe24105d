import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import '#test/local-storage';
import '#test/secure-store';
import '#test/workers';
import { runBatch } from '@/db/database';
import { readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import { storeBackupKeyWithPassword } from '@/services/device/backup-keys';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useOffers } from '@/stores/offers.store';
import { ONLINE_SWITCH_MARKER, startApp } from './startup';

beforeEach(() => openTestDatabase({ sample: true }));

test.each([
  ['is new', {}, '1'],
  ['was registered by an older version', { auth_token: 'lama', sync_server_ready: '1' }, 'tunda'],
  ['was signed in, but never registered', { auth_token: 'lama' }, '1'],
  ['is registered without the old token', { auth_token: '', sync_server_ready: '1' }, '1'],
  ['has switched', { auth_token: 'lama', sync_server_ready: '1', [ONLINE_SWITCH_MARKER]: '1' }, '1'],
])('a tablet that %s opens its outlet, and goes online only once', async (_, settings, marker) => {
  await runBatch(Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value)));
  await startApp();
  expect(await readSettings([ONLINE_SWITCH_MARKER, 'auth_token'])).toEqual({
    [ONLINE_SWITCH_MARKER]: marker,
  });
  expect(useAppStore.getState()).toMatchObject({ hydrated: true, outlet: { is_active: 1 } });
});

test('a change of the backup password that was broken off is finished at the start, with nobody signed in', async () => {
  keepFilesInMemory();
  await storeBackupKeyWithPassword('rahasia123');
  await runBatch([settingUpsertStatement('cadangan_lama_selesai', '0')]);
  useAuthStore.setState({ currentUser: null });
  await startApp();
  await expect.poll(() => readSetting('cadangan_lama_selesai')).toBe('1');
});

test('a start knows the prices and promotions before anybody sells', async () => {
  await startApp();
  expect(useOffers.getState().items.size).toBeGreaterThan(0);
  expect(useOffers.getState().promotions.length).toBeGreaterThan(0);
});
