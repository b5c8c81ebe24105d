import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { openBusiness } from './for-test';

test.each(['tablet', 'phone'] as const)(
  'an owner enters a material on a %s, buys it, counts it, and sees every movement',
  async (screen) => {
    const { page } = await openBusiness(WITH_DATABASE, { screen });
    const show = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
    const button = (name: string) => page.getByRole('button', { name, exact: true });

    await show('/admin/inventory');
    await button('Tambah Bahan Baku').click();
    // What is typed into the list isn't the form's: nobody is asked about it.
    await button('Kelola daftar').click();
    await page.getByLabel('Satuan baru').fill('karung');
    await button('Tutup').click();
    await button('Batal').click();
    await button('Tambah Bahan Baku').click();
    await page.getByLabel('Nama', { exact: true }).fill('Beras');
    await page.getByLabel('Satuan', { exact: true }).selectOption('kg');
    await page.getByLabel('Stok Minimum', { exact: true }).fill('2,5');
    await button('Tambah').click();
    await page.getByText('2,5 kg').waitFor();

    await show('/admin/inventory/purchase/new');
    await button('+ Baru').click();
    await page.getByLabel('Nama supplier').fill('Toko Makmur');
    await button('Tambah').click();
    await page.getByLabel('Bahan Baku 1').selectOption({ label: 'Beras (kg)' });
    await page.getByLabel('Qty').fill('12,5');
    // Looking something up elsewhere loses nothing.
    await show('/admin/inventory');
    await page.getByText('Beras').waitFor();
    await show('/admin/inventory/purchase/new');
    await button('Simpan Pembelian').click();
    await page.getByText('Harga beli setiap item harus lebih dari 0.').waitFor();
    await page.getByLabel('Harga per kg').fill('14000');
    await button('Simpan Pembelian').click();

    await page.getByRole('tab', { name: 'Stok', exact: true }).click();
    await page.getByText('12,5 kg').waitFor();
    await button('Stok Opname').click();
    await page.getByLabel('Hasil hitung Beras').fill('12,25');
    await button('Lanjut').click();
    await button('Ya, Posting').click();
    await page.getByText('Opname tercatat: 1 bahan disesuaikan, 0 cocok.').waitFor();

    await page.getByRole('tab', { name: 'Mutasi' }).click();
    const log = page.getByRole('list', { name: 'Mutasi stok' }).getByRole('listitem');
    await log.nth(1).waitFor();
    expect((await log.allInnerTexts()).map((text) => text.split('\n').at(-1))).toEqual([
      '-0,25 kg',
      '+12,5 kg',
    ]);
  },
);

test('who counts while others sell reads what has to be counted again', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.evaluate(async () => {
    const { insertRow, query, runBatch } = appDatabase;
    const [outlet] = await query<{ id: string }>('SELECT id FROM outlets');
    await runBatch(
      ['Beras', 'Gula', 'Teh'].flatMap((name) => [
        insertRow('inventory_materials', { id: name, name, unit: 'kg', is_active: 1 }),
        insertRow('outlet_stocks', { id: name, outlet_id: outlet!.id, material_id: name, quantity: 10 }),
      ]),
    );
  });
  await page.evaluate(() => (location.hash = '/admin/inventory'));
  await page.getByRole('tab', { name: 'Stok', exact: true }).click();
  await button('Stok Opname').click();
  for (const name of ['Beras', 'Gula', 'Teh']) await page.getByLabel(`Hasil hitung ${name}`).fill('9');
  await page.evaluate(() => appDatabase.run("UPDATE outlet_stocks SET quantity = 8 WHERE id = 'Teh'"));
  await button('Lanjut').click();
  await button('Ya, Posting').click();

  const counted = page.getByRole('list', { name: 'Hasil hitung' }).getByRole('listitem');
  await expect
    .poll(() => counted.first().innerText())
    .toMatch(/^Teh\s+Tercatat 8 kg, selisih \+1 kg, hitung lagi/);
  expect(await page.getByText(', hitung lagi').count()).toBe(1);
  // Whoever goes on without it is told once more.
  await button('Lanjut').click();
  await page.getByText('Belum dihitung lagi sejak stoknya berubah: Teh.').waitFor();
  await button('Kembali').click();
  await page.getByLabel('Hasil hitung Teh').fill('7');
  await button('Lanjut').click();
  await button('Ya, Posting').click();
  await page.getByText('Opname tercatat: 3 bahan disesuaikan, 0 cocok.').waitFor();
  const stocks = 'SELECT quantity FROM outlet_stocks ORDER BY id';
  expect(await page.evaluate((sql) => appDatabase.query(sql), stocks)).toEqual([
    { quantity: 9 },
    { quantity: 9 },
    { quantity: 7 },
  ]);
});

test('a log that is longer than its list says so, and so does its file', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(async () => {
    const { insertRow, runBatch } = appDatabase;
    await runBatch([
      insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg', is_active: 1 }),
      {
        statement: `INSERT INTO stock_mutations (id, outlet_id, material_id, type, quantity, created_at)
          SELECT 'm-' || key, outlets.id, 'beras', 'adjustment', 1, '2026-01-01T05:00:00.000Z'
          FROM json_each('[' || SUBSTR(REPLACE(HEX(ZEROBLOB(201)), '00', ',1'), 2) || ']'), outlets`,
      },
    ]);
  });
  await page.evaluate(() => (location.hash = '/admin/inventory'));
  await page.getByRole('tab', { name: 'Mutasi' }).click();
  await page.getByText('Menampilkan 200 mutasi terbaru.').waitFor();
  await page.getByRole('button', { name: 'Export CSV' }).click();
  await page.getByText('Isinya hanya 200 baris terbaru.').waitFor();
});

test('a kitchen makes one material out of others and takes it back', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'upright' });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.evaluate(() => {
    const { insertRow, runBatch } = appDatabase;
    const material = { is_active: 1, cost: 45 };
    return runBatch([
      insertRow('inventory_materials', { id: 'cabai', name: 'Cabai', unit: 'gram', ...material }),
      insertRow('inventory_materials', { id: 'sambal', name: 'Sambal', unit: 'porsi', ...material }),
      insertRow('satuan_konversi', { id: 'k', material_id: 'cabai', nama: 'kg', faktor: 1000, is_active: 1 }),
    ]);
  });
  await page.evaluate(() => (location.hash = '/admin/production'));
  await button('Batch Baru').click();
  await page.getByLabel('Bahan Baku 1').selectOption({ label: 'Cabai (gram)' });
  await page.getByLabel('Qty').fill('2,5');
  await page.getByLabel('Satuan').selectOption('kg');
  await page.getByLabel('Bahan hasil').selectOption({ label: 'Sambal (porsi)' });
  await page.getByLabel('Jumlah hasil').fill('50');
  await button('Simpan Batch').click();
  const batch = page.getByRole('list', { name: 'Batch produksi' }).getByRole('button');
  await expect.poll(() => batch.innerText()).toContain('2.250/porsi');

  await batch.click();
  await button('Batalkan batch').click();
  await page.getByLabel('Alasan pembatalan (wajib)').fill('salah timbang');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Batalkan batch' }).click();
  await page.getByText('Alasan: salah timbang').waitFor();
  const stocks = 'SELECT DISTINCT quantity FROM outlet_stocks';
  expect(await page.evaluate((sql) => appDatabase.query(sql), stocks)).toEqual([{ quantity: 0 }]);

  await page.evaluate(() => (location.hash = '/admin/inventory'));
  await page.getByRole('tab', { name: 'Mutasi' }).click();
  const moved = page.getByRole('list', { name: 'Mutasi stok' });
  await moved
    .getByText(/salah timbang/)
    .first()
    .waitFor();
  // The ids of batches tell people nothing.
  expect(await moved.innerText()).not.toMatch(/[0-9a-f]{8}-/);
});
