import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { addFirstItem, openShift, payLater, untilPaid } from './business';
import { openBusiness } from './for-test';

test('a saved order is made, stands ready and is carried out', async () => {
  const page = await orderFirstItem();
  await payLater(page, { name: 'Ratna' });
  await page.getByText('Keranjang kosong').waitFor();

  await page.evaluate(() => (location.hash = '/kasir/kds'));
  await page.getByText('1 dimasak · 0 siap diantar').waitFor();
  const order = page.getByRole('article', { name: /^Bawa Pulang/ });
  await order.getByRole('button', { name: /^Tandai barang siap/ }).click();
  await page.getByText('0 dimasak · 1 siap diantar').waitFor();
  // It keeps its place for who is about to touch the next one.
  await order.getByText('Selesai').waitFor();

  await page.getByRole('tab', { name: /^Siap Diantar/ }).click();
  await order.getByRole('button', { name: 'Sudah Diantar', exact: true }).click();
  await page.getByText('0 dimasak · 0 siap diantar').waitFor();
  const stored = () => page.evaluate(() => appDatabase.query('SELECT status FROM order_items'));
  await expect.poll(stored).toEqual([{ status: 'served' }]);
});

test('a dish on account that can’t be made leaves the debt', async () => {
  const page = await orderFirstItem();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByText('Bon (Piutang)').click();
  await page.getByLabel(/^Nama penanggung/).fill('Bu Sri');
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByRole('button', { name: 'Simpan Order sebagai Bon' }).click();
  await untilPaid(page);
  // One step back leads out of the counter, and not to it again.
  await page.goBack();
  await page.waitForURL(/#(?!\/pos)/);

  await page.evaluate(() => (location.hash = '/kasir/kds'));
  await page.getByRole('button', { name: /^Tolak / }).click();
  const sheet = page.getByRole('dialog');
  await sheet.getByText('Tagihan bonnya turun').waitFor();
  await sheet.getByRole('button', { name: 'Tolak', exact: true }).click();
  await page.getByText('0 dimasak · 0 siap diantar').waitFor();
  const debts = await page.evaluate(() => appDatabase.query('SELECT amount, status FROM receivables'));
  expect(debts).toEqual([{ amount: 0, status: 'settled' }]);
});

/** The kitchen has a display, and the cart a dish for it. */
async function orderFirstItem(): Promise<Page> {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(() =>
    appDatabase.execute(
      "INSERT OR REPLACE INTO app_settings (key, value) VALUES ('feature_kitchen_enabled', '1'); UPDATE outlets SET payment_credit = 1",
    ),
  );
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  return page;
}
