import { expect, test } from 'vitest';
import { arriveAt, WITH_DATABASE } from './app';
import { addFirstItem, openShift, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';

test('a drawer is counted without a hint of what should be in it, then closed over the difference', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(() =>
    appDatabase.run("INSERT INTO app_settings (key, value) VALUES ('laci_tersambung', '1')"),
  );
  const openings = () =>
    page.evaluate(async () => {
      const entries = await appDatabase.query<{ why: string | null }>(
        "SELECT json_extract(detail, '$.keterangan') AS why FROM audit_log WHERE category = 'laci' ORDER BY rowid",
      );
      return entries.map(({ why }) => why);
    });
  await page.evaluate(() => (location.hash = '/shift/cash'));
  await page.getByLabel('Jumlah', { exact: true }).fill('31500');
  // What is typed waits while somebody looks at another tab, or serves a guest.
  await page.getByText('Riwayat', { exact: true }).click();
  await page.getByText('Belum ada mutasi kas').waitFor();
  await arriveAt(page, '/pos');
  await arriveAt(page, '/shift/cash');
  await page.getByRole('button', { name: 'Catat' }).click();
  await page.getByText('Belum ada mutasi kas').waitFor({ state: 'detached' });
  await expect.poll(openings).toEqual(['Kas masuk']);
  await page.evaluate(() => (location.hash = '/shift/close'));

  await page.getByText('Per pecahan').click();
  await page.getByLabel('Jumlah lembar/koin 100000').fill('2');
  // Whoever is called away finds what was counted.
  await page.evaluate(() => (location.hash = '/pos'));
  await addFirstItem(page);
  await page.evaluate(() => (location.hash = '/shift/close'));
  await expect.poll(() => page.getByLabel('Jumlah lembar/koin 100000').inputValue()).toBe('2');
  // So does whoever looks into another app, behind which the system throws this one away.
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await expect.poll(() => page.getByLabel('Jumlah lembar/koin 100000').inputValue()).toBe('2');
  expect(await page.content()).not.toMatch(/231\.?500|31\.?500/);

  await page.getByRole('button', { name: /Sudah saya hitung/ }).click();
  await page.getByText('31.500').first().waitFor();

  // The drawer springs open for every count that begins, and for none that goes on.
  const again = page.getByRole('button', { name: 'Hitung ulang', exact: true });
  await again.click();
  await expect.poll(openings).toEqual(['Kas masuk', null, 'Hitung ulang']);
  await page.evaluate(() => (location.hash = '/pos'));
  await page.locator('[data-menu]').first().waitFor();
  await page.evaluate(() => (location.hash = '/shift/close'));
  await again.click();
  await expect.poll(openings).toEqual(['Kas masuk', null, 'Hitung ulang', 'Hitung ulang']);
  await page.getByRole('button', { name: /Sudah saya hitung/ }).click();
  await again.waitFor();

  await page.getByRole('button', { name: 'Semua ditinggal' }).click();
  await page.getByRole('button', { name: 'Tutup Shift', exact: true }).click();
  await page.getByRole('button', { name: 'Nanti Saja' }).click();
  await page.getByText('· DITUTUP').waitFor();
  await page.getByText('Printer kasir belum diatur').waitFor();
  await page.getByRole('button', { name: 'Buka Printer dan Struk' }).click();
  await page.getByRole('heading', { name: 'Printer dan Struk', level: 1 }).waitFor();
});
