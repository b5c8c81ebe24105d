import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { WITH_DATABASE } from './app';
import { addFirstItem, openShift } from './business';
import { openBusiness } from './for-test';
import { connectByCode } from './linked-tablet';

test('a member pays a saved bill from the balance at the central server', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await openShift(page, '100000');
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByLabel('Nama pembeli').fill('Ratna');
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText('Pesanan atas nama Ratna tersimpan').waitFor();
  await connectByCode(page, server);

  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  await page.getByRole('radio', { name: 'Saldo Member' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByLabel('Nomor HP atau kode member').fill('A-7');
  await page.keyboard.press('Enter');
  await page.getByText('Bu Ratna').waitFor();
  const pin = page.getByLabel('PIN member atau kode pribadi, diketik member sendiri');
  const pay = page.getByRole('button', { name: /^Bayar Rp/ });
  await pin.fill('1111');
  await pay.click();
  await page.getByText('PIN salah.').waitFor();
  await pin.fill('2468');
  await pay.click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const [order] = await page.evaluate(() =>
    appDatabase.query<{ status: string; payment_method: string; total: number }>(
      'SELECT status, payment_method, total FROM orders',
    ),
  );
  expect(order).toMatchObject({ status: 'paid', payment_method: 'saldo' });
  expect(server.business.members[0]!.saldo).toBe(500_000 - order!.total);
});
