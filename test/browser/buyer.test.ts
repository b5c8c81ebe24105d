import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import { addFirstItem, buyerName, openShift, payLater } from './business';
import { openBusiness } from './for-test';
import { linkTablet, reachServer } from './linked-tablet';
import { WITH_DATABASE } from './app';

let server: CentralServer;
let page: Page;
/** The server's next answer to a registration waits for this. */
let mayAnswer: Promise<void> | undefined;

beforeEach(async () => {
  mayAnswer = undefined;
  server = await startCentralServer();
  ({ page } = await openBusiness(WITH_DATABASE));
  await reachServer(page, server);
  await page.route(`${ALAMAT_SERVER_BAWAAN}/**`, async (route) => {
    if (route.request().method() === 'PUT') await mayAnswer;
    await route.fallback();
  });
  await linkTablet(page);
  await openShift(page, '100000');
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
});
afterEach(() => server.close());

test('a returning buyer is known by phone, and the bill gets the personal code', async () => {
  server.business.customers = [{ hp: '081270000055', nama: 'Ratna', kode: '4821' }];
  const phone = page.getByLabel('Nomor HP pembeli');
  const name = await buyerName(page);
  await phone.fill('+62 812-7000-0055');
  await page.getByText('Pelanggan lama').waitFor();
  await expect.poll(() => name.inputValue()).toBe('Ratna');
  await phone.fill('081398765432');
  await page.getByText('Nomor baru').waitFor();
  await expect.poll(() => name.inputValue()).toBe('');
  await name.fill('Wayan');
  await phone.fill('081270000055');
  await page.getByText('Pelanggan lama').waitFor();
  expect(await name.inputValue()).toBe('Wayan');

  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText('Sebutkan kode ini ke pembeli').waitFor();
  await page.getByText('4821').waitFor();
  expect(await storedBills()).toEqual([
    { customer_name: 'Wayan', customer_phone: '081270000055', pelanggan_kode: '4821' },
  ]);
});

test('a bill that is called off while the server is asked is not kept', async () => {
  let answer = () => {};
  mayAnswer = new Promise((resolve) => (answer = resolve));
  const wayan = { name: 'Wayan', phone: '081398765432' };
  await payLater(page, wayan);
  await page.getByText('Menyimpan…').waitFor();
  await page.getByRole('button', { name: 'Batal' }).click();
  const answered = page.waitForResponse((response) => response.request().method() === 'PUT');
  answer();
  await (await answered).finished();
  // The same bill is kept once it is wanted, and only that one.
  await payLater(page, wayan);
  await page
    .getByText(/atas nama Wayan tersimpan|Sebutkan kode ini/)
    .first()
    .waitFor();
  expect(await storedBills()).toMatchObject([{ customer_name: 'Wayan' }]);
});

const storedBills = () =>
  page.evaluate(() =>
    appDatabase.query('SELECT customer_name, customer_phone, pelanggan_kode FROM orders ORDER BY created_at'),
  );
