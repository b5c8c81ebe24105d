/*
 * Walks one owner through a single continuous session: seed stock, add a branch, transfer goods,
 * switch outlets, then link the device. Each stage relies on what the earlier ones left in the
 * database and the page, so the order matters.
 */
import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { openBusiness } from './for-test';
import { linkTablet } from './linked-tablet';

test('an owner opens a branch, sends it goods, and goes on working there', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  // Changing only the hash does not reload the document, so state held in memory survives between
  // screens.
  const show = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.evaluate(async () => {
    const { getFirst, insertRow, runBatch } = globalThis.appDatabase;
    const outlet = await getFirst<{ id: string }>('SELECT id FROM outlets');
    await runBatch([
      insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg', cost: 14_000 }),
      insertRow('outlet_stocks', { id: 'b', outlet_id: outlet!.id, material_id: 'beras', quantity: 20 }),
    ]);
  });

  await show('/admin/outlets');
  await button('Tambah Outlet').click();
  await page.getByLabel('Nama outlet').fill('Cabang Depok');
  await button('Tambah').click();
  await page.getByText('Tanpa alamat · 0 bahan berstok').waitFor();

  await page.getByRole('tab', { name: 'Transfer Stok' }).click();
  await page.getByLabel('Dari outlet').selectOption({ index: 1 });
  await page.getByLabel('Ke outlet').selectOption({ label: 'Cabang Depok' });
  await page.getByLabel('Bahan Baku 1').selectOption({ label: 'Beras (kg)' });
  // The comma is the decimal mark. 20,5 is just above the seeded 20 kg and must be refused; the
  // 2,5 tried next fits.
  await page.getByLabel('Qty').fill('20,5');
  await button('Simpan Transfer').click();
  await page.getByText('hanya 20 kg, tidak cukup untuk transfer 20,5.').waitFor();
  await page.getByLabel('Qty').fill('2,5');
  await button('Simpan Transfer').click();
  await page.getByText('Transfer tersimpan.').waitFor();
  // The emptied field shows that the saved quantity is not left ready to be sent twice.
  expect(await page.getByLabel('Qty').inputValue()).toBe('');

  await page.getByRole('tab', { name: 'Riwayat' }).click();
  await page.getByRole('list', { name: 'Transfer' }).getByRole('button').click();
  await page.getByRole('dialog').getByText('2,5 kg').waitFor();
  await button('Tutup').click();

  await show('/admin/inventory/purchase/new');
  const invoice = page.getByLabel('No. Nota');
  // Typed but never saved, so the last visit to this form can tell whether the draft followed the
  // owner to the other outlet.
  await invoice.fill('N-7');
  await show('/admin/outlets');
  await page.getByRole('tab', { name: 'Kelola Outlet' }).click();
  await button('Pakai outlet ini').click();
  // Narrowed to the branch's own row, since the label on another outlet would not prove the
  // switch.
  await page.getByRole('listitem').filter({ hasText: 'Cabang Depok' }).getByText('Sedang dipakai').waitFor();
  await show('/admin/inventory');
  await page.getByRole('tab', { name: 'Stok', exact: true }).click();
  // The branch had no stocked materials before, so its stock is exactly the 2,5 kg transferred.
  await page.getByText('2,5 kg').waitFor();
  // What was being bought for the other outlet stays there.
  await show('/admin/inventory/purchase/new');
  // Polled because the form may still be redrawing after the hash change; the locator finds the
  // field anew on each try.
  await expect.poll(() => invoice.inputValue()).toBe('');

  // A tablet that is connected knows its own outlet alone, and nothing is broken by that.
  await linkTablet(page, { sync_server_ready: '1' });
  // Gives the one saved transfer a source that the device has no outlet for, so the report has to
  // fall back to a general name.
  await page.evaluate(() => appDatabase.run("UPDATE stock_transfers SET from_outlet_id = 'pusat'"));
  await show('/admin/reports?tab=transfer');
  await page.getByText('Rute: Outlet lain → Cabang Depok').waitFor();
  // count() does not wait, so the route text must appear first; otherwise zero could just mean
  // that the report was not drawn yet.
  expect(await page.getByText(/data rusak/).count()).toBe(0);
});
