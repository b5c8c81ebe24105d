import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { openShift } from './business';
import { openBusiness } from './for-test';

test('whatever comes up during a sale, every dish stays under the finger until it is over', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '100000');
  const dish = (name: string) => page.locator('[data-menu]', { hasText: name });
  const reminder = page.getByText(/^1 pesanan belum dibayar/);
  const heightOf = async (name: string) => (await dish(name).boundingBox())!.y;
  await dish('Es Jeruk').tap();
  await page.getByRole('button', { name: '1× Es Jeruk, kurangi' }).waitFor();
  const before = await heightOf('Roti Bakar');

  await page.evaluate(async () => {
    const { getFirst, insertRow, run, runBatch } = appDatabase;
    const { id: outlet_id } = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!;
    const created_at = new Date(Date.now() - 3 * 3_600_000).toISOString();
    const bill = { id: 'lama', outlet_id, created_at, order_type: 'takeaway', status: 'open' } as const;
    await runBatch([insertRow('orders', { ...bill, local_order_number: 'K1-1', total: 20_000 })]);
    await run("UPDATE menu_items SET is_available = 0 WHERE name = 'Mie Goreng Ayam'");
  });
  await expect.poll(() => dish('Mie Goreng Ayam').locator('..').textContent()).toContain('Habis');
  expect(await heightOf('Roti Bakar')).toBe(before);
  expect(await reminder.count()).toBe(0);
  await dish('Mie Goreng Ayam').tap();
  await page.getByText('Mie Goreng Ayam sudah habis.').waitFor();

  await page.getByRole('button', { name: '1× Es Jeruk, kurangi' }).tap();
  await reminder.waitFor();
  await dish('Mie Goreng Ayam').waitFor({ state: 'detached' });
});
