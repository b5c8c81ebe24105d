import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { addFirstItem, openShift, payLater } from './business';
import { openBusiness } from './for-test';

test('a saved order is made, stands ready and is carried out', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(() =>
    appDatabase.execute(
      "INSERT OR REPLACE INTO app_settings (key, value) VALUES ('feature_kitchen_enabled', '1')",
    ),
  );
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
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
