import { beforeEach, expect, test, vi } from 'vitest';
import { run } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { standInForSync } from '#test/sync-engine';
import { hearNewsFirst, isServerSilent, noteSilence } from './hear-news';

const sync = vi.fn<(limitMs?: number) => Promise<boolean>>();

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  sync.mockReset();
  standInForSync({ sinkronSegeraDanTunggu: sync });
});

const store = (key: string, value: string) =>
  run('INSERT OR REPLACE INTO app_settings (key, value) VALUES (?, ?)', [key, value]);

test('the news comes first; after silence nobody waits until a sync has got through', async () => {
  await hearNewsFirst();
  await store('sync_server_ready', '1');
  await store('mode', 'offline');
  await hearNewsFirst();
  expect(sync).not.toHaveBeenCalled();

  await store('mode', 'online');
  await store('last_sync_at', '2026-03-01T01:00:00.000Z');
  sync.mockResolvedValue(true);
  await hearNewsFirst();
  await hearNewsFirst();
  expect(sync.mock.calls).toEqual([[3000], [3000]]);

  sync.mockResolvedValue(false);
  await hearNewsFirst();
  await hearNewsFirst();
  expect(sync).toHaveBeenCalledTimes(3);
  expect(await isServerSilent()).toBe(true);

  await store('last_sync_at', '2026-03-01T01:02:00.000Z');
  expect(await isServerSilent()).toBe(false);
  sync.mockResolvedValue(true);
  await hearNewsFirst();
  expect(sync).toHaveBeenCalledTimes(4);

  // Also where it was a payment that waited.
  await noteSilence();
  await hearNewsFirst();
  expect(sync).toHaveBeenCalledTimes(4);
});
