import { beforeEach, expect, test, vi } from 'vitest';
import { run } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { standInForSync } from '#test/sync-engine';
import { connectToServer } from '#test/central-server/connected';
import { askServer } from './ask-server';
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
  expect(sync.mock.calls.map(([limitMs]) => limitMs)).toEqual([3000, 3000]);

  // What it sends may be refused for days: questions are answered all the same.
  sync.mockResolvedValue(false);
  await hearNewsFirst();
  await hearNewsFirst();
  expect(sync).toHaveBeenCalledTimes(3);
  expect(isServerSilent()).toBe(false);

  await store('last_sync_at', '2026-03-01T01:02:00.000Z');
  sync.mockResolvedValue(true);
  await hearNewsFirst();
  expect(sync).toHaveBeenCalledTimes(4);
});

test('after a question without an answer nobody waits for the server until it has said anything', async () => {
  const server = await connectToServer();
  sync.mockResolvedValue(true);
  noteSilence();
  await hearNewsFirst();
  expect([isServerSilent(), sync.mock.calls]).toEqual([true, []]);
  void server.disturb('/api/v1/mobile/apa-saja', { status: 500 });
  await askServer({ path: '/api/v1/mobile/apa-saja', limitMs: 5000 });
  expect(isServerSilent()).toBe(false);
  await hearNewsFirst();
  expect(sync).toHaveBeenCalledTimes(1);
  await server.close();
});
