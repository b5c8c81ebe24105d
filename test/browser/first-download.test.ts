import { gzipSync } from 'node:zlib';
import { beforeEach, expect, test } from 'vitest';
import type { OpenedApp } from './app';
import { openForTest } from './for-test';

let app: OpenedApp;
beforeEach(async () => {
  app = await openForTest();
});

test('the login screen needs less than 235 kB beside the database engine', async () => {
  // What comes in quiet moments isn't waited for.
  await app.page.addInitScript(() => (globalThis.requestIdleCallback = () => 0));
  await app.page.reload();
  await app.page.getByRole('button', { name: 'Masuk', exact: true }).waitFor();
  const loaded = await app.page.evaluate(() =>
    performance.getEntriesByType('resource').map(({ name }) => name),
  );
  const files = loaded.filter((url) => /\.(js|css)$/.test(url) && !url.includes('worker'));
  expect(files.length).toBeGreaterThan(2);
  const sizes = files.map(async (url) => gzipSync(await (await fetch(url)).bytes()).length);
  expect((await Promise.all(sizes)).reduce((sum, size) => sum + size)).toBeLessThan(235_000);
});
