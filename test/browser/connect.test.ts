import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { WITH_DATABASE } from './app';
import { addFirstItem, openShift, payLater, tapPin } from './business';
import { openBusiness, openForTest } from './for-test';
import { connectByCode, reachServer, SERVER_PIN, typeCode } from './linked-tablet';

test('a café that has sold offline connects amid a sale, and no sale or bill is lost', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { records } = server.business.sync;
  await page.evaluate(async () => {
    const { insertRow, runBatch } = appDatabase;
    await runBatch([
      insertRow('menu_items', { id: 'risoles', name: 'Risoles', base_price: 5000, is_active: 1 }),
    ]);
  });
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await sell(page);
  await addFirstItem(page);
  await payLater(page, { name: 'Ratna' });
  // Until then the counter takes no other order.
  await page.getByText(/^Pesanan atas nama Ratna tersimpan/).waitFor();
  await page.locator('[data-menu]', { hasText: 'Risoles' }).click();

  await connectByCode(page, server, 'Pertahankan yang sudah terjual');

  await page.evaluate(() => (location.hash = '/pos'));
  await pay(page);
  // What was sold of the examples, and what the café has made.
  await expect.poll(() => page.locator('[data-menu]').count()).toBe(2);
  const unsent = 'SELECT COUNT(*) AS n FROM orders WHERE is_dirty = 1';
  await expect.poll(() => page.evaluate((sql) => appDatabase.query(sql), unsent)).toEqual([{ n: 0 }]);
  expect(records.rows('orders').map(({ status }) => status)).toEqual(['paid', 'open', 'paid']);
  expect(records.rows('shifts')).toMatchObject([{ status: 'open', opening_cash: 100_000 }]);

  await page.reload();
  const lock = page.getByRole('dialog', { name: 'Terkunci' });
  await lock.waitFor();
  await tapPin(page, SERVER_PIN);
  await lock.waitFor({ state: 'detached' });
});

test('the owner of a business sets a new tablet up with a code, and stands before the menu as it is now', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  server.business.sync.records.store('menu_items', { id: 'risoles', name: 'Risoles', base_price: 5000 });
  await page.getByText('Isi otomatis').waitFor();
  // The minute's own runs would hide what makes one at once.
  await page.evaluate(() => {
    const repeat = globalThis.setInterval;
    globalThis.setInterval = ((act: TimerHandler, ms?: number) =>
      ms === 60_000 ? 0 : repeat(act, ms)) as typeof setInterval;
  });
  await connectByCode(page, server);
  await page.getByText('Ibu Sari · Owner').waitFor();
  await page.evaluate(() => (location.hash = '/admin/menu'));
  await page.getByText('Risoles', { exact: true }).waitFor();

  server.business.sync.records.store('menu_items', { id: 'lemper', name: 'Lemper', base_price: 4000 });
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('Lemper', { exact: true }).waitFor();
});

test('a second tablet says where its menu waits, so that nobody enters it once more', async () => {
  const { page } = await openForTest();
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await page.getByText('Isi otomatis').waitFor();
  await connectByCode(page, server);
  await page.evaluate(() => (location.hash = '/shift/open'));
  await page.getByLabel('Modal Awal (uang di laci)').fill('100000');
  await page.getByRole('button', { name: 'Buka Shift', exact: true }).click();

  await page.getByText('Yang ada di tablet lain muncul di sini setelah disetujui owner').waitFor();
  await page.evaluate(() => (location.hash = '/admin/menu'));
  await page.getByText('Tambah Produk').waitFor();
  await page.getByText('Yang ada di tablet lain muncul di sini setelah disetujui owner').waitFor();
});

test.each([
  ['waits at the entrance', async () => undefined],
  [
    'comes in with the first password',
    async (page: Page) => {
      await page.getByText('Isi otomatis').click();
      await page.getByRole('button', { name: 'Masuk', exact: true }).click();
      await page.getByText('Tablet ini tersambung ke pusat.').waitFor();
    },
  ],
])('whoever %s until the first download goes on is asked for the PIN of the owner', async (_, happens) => {
  const { page } = await openForTest();
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await page.getByText('Isi otomatis').waitFor();
  await reachServer(page, server);
  const download = '**/sync/pull**';
  await page.route(download, (route) => route.abort());
  await typeCode(page);
  await page.getByText('Sebagian data belum tertarik.').waitFor();
  await page.getByRole('button', { name: 'Tunggu di layar masuk' }).click();
  await page.getByText('Data usaha Anda masih ditarik di latar.').waitFor();
  await happens(page);

  await page.unroute(download);
  const owner = page.getByText('Ibu Sari', { exact: true });
  const isHere = async () => {
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    return owner.isVisible();
  };
  await expect.poll(isHere, { timeout: 60_000 }).toBe(true);
  await owner.click();
  await tapPin(page, SERVER_PIN);
  await page.getByText('Kasir Demo').waitFor();
});

async function sell(page: Page): Promise<void> {
  await addFirstItem(page);
  await pay(page);
}

async function pay(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
}
