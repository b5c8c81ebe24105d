import { setTimeout as pause } from 'node:timers/promises';
import { QueryObserver, queryOptions } from '@tanstack/react-query';
import { expect, onTestFinished, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import * as background from '@/db/background';
import { tellTogether } from '@/db/background';
import { bacaSerentak, query, run } from '@/db/database';
import { menuCategoriesQuery } from '@/services/menu/sale-menu.queries';
import { keepFresh } from './freshness';
import { createQueryClient } from './query-client';

function openCache() {
  const cache = createQueryClient();
  onTestFinished(keepFresh(cache));
  return cache;
}

test('a reader reads anew once its table was written, and not for other tables', async () => {
  await openTestDatabase({ sample: true });
  const cache = openCache();
  await cache.fetchQuery(menuCategoriesQuery);
  const isStale = () => cache.getQueryState(menuCategoriesQuery.queryKey)?.isInvalidated;
  await run("UPDATE customers SET name = ''");
  expect(isStale()).toBe(false);
  await tellTogether(async () => {
    await background.run("UPDATE menu_categories SET name = 'Minuman dingin'");
    expect(isStale()).toBe(false);
  });
  expect(isStale()).toBe(true);
});

test('what is written while a screen still reads for the first time is shown, now or at the next visit', async () => {
  await openTestDatabase({ sample: true });
  const cache = openCache();
  const slow = queryOptions({
    queryKey: ['slow'],
    queryFn: async () => [await query('SELECT name FROM outlets'), await pause(100)][0],
  });
  const screen = new QueryObserver(cache, slow);
  const reading = cache.fetchQuery({ ...slow, queryKey: ['left'] });
  onTestFinished(screen.subscribe(() => {}));
  await pause(20);
  await run("UPDATE outlets SET name = 'Kedai Baru'");
  await reading;
  await expect.poll(() => screen.getCurrentResult().data).toEqual([{ name: 'Kedai Baru' }]);
  expect(await cache.fetchQuery({ ...slow, queryKey: ['left'] })).toEqual([{ name: 'Kedai Baru' }]);
});

test('readers that run side by side each hear of their own tables only', async () => {
  await openTestDatabase();
  const cache = openCache();
  const count = (table: string) => query(`SELECT COUNT(*) FROM ${table}`);
  const readers = {
    steps: async () => [await count('orders'), await count('shifts'), await count('refunds')],
    together: () => Promise.all([count('users'), count('outlets').then(() => count('promotions'))]),
    turn: () => bacaSerentak(async (read) => [await read('SELECT 1 FROM vouchers JOIN suppliers')]),
    // What it asks for after another wait can't be told from what others ask: it may hear of more.
    late: async () => [await pause(20), await count('customers')],
    outside: () => count('app_settings'),
  };
  await Promise.all(
    Object.entries(readers).map(([name, read]) =>
      cache.fetchQuery(
        queryOptions({
          queryKey: [name],
          queryFn: read as () => Promise<unknown>,
          meta: name === 'outside' ? { outside: true } : {},
        }),
      ),
    ),
  );
  const heard: Record<string, unknown> = {};
  for (const table of [
    'orders',
    'refunds',
    'users',
    'promotions',
    'vouchers',
    'suppliers',
    'customers',
    'app_settings',
  ]) {
    await run(`DELETE FROM ${table} WHERE 0`);
    const stale = cache.getQueryCache().findAll({ predicate: ({ state }) => state.isInvalidated });
    heard[table] = stale
      .map(({ queryKey }) => queryKey[0])
      .filter((name) => name !== 'late' || table === 'customers');
    for (const reader of stale) reader.setState({ isInvalidated: false });
  }
  expect(heard).toEqual({
    orders: ['steps'],
    refunds: ['steps'],
    users: ['together'],
    promotions: ['together'],
    vouchers: ['turn'],
    suppliers: ['turn'],
    customers: ['late'],
    app_settings: [],
  });
});
