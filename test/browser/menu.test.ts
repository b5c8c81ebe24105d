import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { openShift } from './business';
import { openBusiness } from './for-test';
import { linkTablet } from './linked-tablet';

/** As an office program writes it, with what it adds on its own. */
const MENU_FILE = [
  'sep=;',
  'DAFTAR MENU;;;',
  'Nama Menu;Kategori;Harga Jual;HPP',
  ...Array.from({ length: 39 }, (_, row) => `Sajian ${row + 1};Masakan;Rp ${row + 10}.000,00;5.000`),
].join('\r\n');

test.each(['tablet', 'phone'] as const)(
  'an owner fills the menu on a %s and sells the first dish, which takes its recipe from the stock',
  async (screen) => {
    const { page } = await openBusiness(WITH_DATABASE, { screen });
    await page.evaluate(startStock);
    const show = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
    const closePanel = async () => {
      if (screen === 'phone') await page.getByRole('button', { name: 'Tutup' }).click();
    };

    await show('/admin/menu');
    await page.getByRole('button', { name: 'Impor Excel' }).click();
    await pick(page, 'Pilih berkas', 'menu.csv', MENU_FILE);
    await page.getByRole('button', { name: 'Periksa berkas' }).click();
    await page.getByRole('button', { name: 'Impor 39 menu' }).click();
    await page.getByText('39 menu berhasil ditambahkan.').waitFor();
    await page.getByRole('button', { name: 'Selesai' }).click();

    await page.getByRole('tab', { name: 'Modifier' }).click();
    await page.getByRole('button', { name: 'Tambah Grup Modifier' }).click();
    await page.getByLabel('Nama grup').fill('Gula');
    await page.getByText('Wajib dipilih').click();
    await page.getByRole('button', { name: 'Simpan' }).click();
    await addPriced(page, 'Nama opsi', 'Aren', '3000');
    await closePanel();

    await page.getByRole('tab', { name: 'Produk' }).click();
    await page.getByRole('button', { name: 'Tambah Produk' }).click();
    await page.getByLabel('Nama Produk *').fill('Kopi Senja');
    await page.getByLabel('Kategori').last().selectOption({ label: '+ Kategori baru' });
    await page.getByLabel('Nama kategori baru').fill('Kopi Kami');
    await page.keyboard.press('Enter');
    await page.getByText('Kategori Kopi Kami dibuat dan dipilih.').waitFor();
    await page.getByLabel('HPP (Harga Pokok)').fill('9000');
    await page.getByLabel('Margin %').fill('100');
    await pick(page, 'Tambah foto', 'kopi.png', DOT);
    await page.getByAltText('Foto 1').waitFor();
    await page.getByRole('checkbox', { name: /Gula/ }).click();
    await page.getByRole('button', { name: 'Simpan Produk' }).click();
    await page.getByText('Kopi Senja tersimpan.').waitFor();
    // Menus are typed in by category.
    await page.getByRole('button', { name: 'Tambah Produk' }).click();
    await page.getByLabel('Nama Produk *').fill('Kopi Pagi');
    await page.getByLabel('Harga Jual *').fill('15000');
    await page.getByRole('button', { name: 'Simpan Produk' }).click();
    await page.getByText('Kopi Pagi tersimpan.').waitFor();
    await page.getByLabel('Cari produk').fill('kopi pagi');
    await page.getByText(/^Rp.*· Kopi Kami/).waitFor();

    await page.getByLabel('Cari produk').fill('senja');
    await page.getByRole('button', { name: 'Edit Kopi Senja' }).click();
    await page.getByLabel('Bahan baku').selectOption({ label: 'Biji Kopi (kg)' });
    await page.getByLabel('Jumlah').fill('0,02');
    await page.getByRole('button', { name: '+ Tambah Bahan' }).click();
    await page.getByText('0,02 kg').waitFor();
    // The product's own save takes along what was typed and not added.
    await page.getByLabel('Bahan baku').selectOption({ label: 'Biji Kopi (kg)' });
    await page.getByRole('button', { name: 'Simpan Produk' }).click();
    await page.getByText('Jumlah harus lebih dari 0.').waitFor();
    await page.getByLabel('Jumlah').fill('0,018');
    await page.getByRole('button', { name: 'Simpan Produk' }).click();
    await page.getByText('Kopi Senja tersimpan.').waitFor();
    await page.getByRole('tab', { name: 'Varian' }).click();
    await page.getByLabel('Cari produk').fill('senja');
    await page.getByRole('button', { name: /Kopi Senja/ }).click();
    await addPriced(page, 'Nama varian', 'Besar', '22000');
    await closePanel();
    // Who raises the product's price learns that this one stays.
    await page.getByRole('tab', { name: 'Produk' }).click();
    await page.getByLabel('Cari produk').fill('senja');
    await page.getByRole('button', { name: 'Edit Kopi Senja' }).click();
    await page.getByText('Harga varian tetap: Besar Rp 22.000.').waitFor();
    await page.getByRole('button', { name: 'Batal' }).click();

    await openShift(page, '100000');
    await page.getByPlaceholder(/Cari/).first().fill('senja');
    await page.locator('[data-menu]', { hasText: 'Kopi Senja' }).click();
    const options = page.locator('[data-uji="opsi-menu"]');
    await options.getByText('Besar').click();
    await options.getByText('Aren').click();
    await options.getByRole('button', { name: /Tambah ke Cart/ }).click();
    if (screen === 'phone') await page.getByRole('tab', { name: /Keranjang/ }).click();
    // On a phone the menu has the same choice until the cart has taken its place.
    await page.getByLabel('Mode order').filter({ visible: true }).selectOption('takeaway');
    await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
    await page.getByRole('button', { name: /Uang pas/ }).click();
    await page.locator('[data-uji="lunas"]').waitFor();
    // The stock follows once the payment is shown.
    await expect
      .poll(() => page.evaluate(readSale))
      .toEqual({
        name: 'Kopi Senja (Besar)',
        unit_price: 25_000,
        stock: 9.982,
      });
  },
);

test('a price typed for members is stored, also when the screen is left at once', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(() => (location.hash = '/admin/price-levels'));
  await page.getByRole('button', { name: 'Tambah Level' }).click();
  await page.getByLabel('Nama level').fill('Member');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByRole('button', { name: /^Member/ }).click();
  await page.getByLabel('Override Es Teh Manis').pressSequentially('7000');
  await page.getByText('Tersimpan ✓').waitFor();
  await page.getByText('-12.5%').waitFor();
  await page.getByLabel('Override Es Jeruk').fill('9000');
  await page.evaluate(() => (location.hash = '/beranda'));
  await expect
    .poll(() => page.evaluate(() => appDatabase.query('SELECT price FROM price_level_prices ORDER BY price')))
    .toEqual([{ price: 7000 }, { price: 9000 }]);

  // Once the central server has them, emptying a field is only a way to type another price.
  await page.evaluate(() => appDatabase.run("UPDATE price_level_prices SET synced_at = '2026-12-29'"));
  await page.goBack();
  const price = page.getByLabel('Override Es Teh Manis');
  await price.fill('');
  await price.blur();
  await page.getByText('hanya bisa dihapus di dashboard').waitFor();
  await expect.poll(() => price.inputValue()).toBe('7.000');
});

test('on a connected tablet, a new price waits for the owner, while a new dish is there at once', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  // The list waits unseen while one of its dishes is open.
  const rule = page
    .getByText('Yang diubah baru berlaku setelah disetujui owner di dashboard (Cek Data Tablet)')
    .filter({ visible: true });
  await page.evaluate(() => (location.hash = '/admin/menu'));
  await page.getByRole('button', { name: 'Edit Es Jeruk' }).waitFor();
  expect(await rule.count()).toBe(0);
  await page.evaluate(() =>
    appDatabase.run("UPDATE menu_items SET synced_at = '2026-01-01' WHERE name = 'Es Jeruk'"),
  );
  await linkTablet(page, { sync_server_ready: '1', mode: 'offline' });
  await rule.waitFor();

  await page.getByRole('button', { name: 'Edit Es Jeruk' }).click();
  await page.getByLabel('Harga Jual *').fill('11000');
  expect(await rule.count()).toBe(1);
  await page.getByRole('button', { name: 'Simpan Produk' }).click();
  await page.getByText('Perubahan Es Jeruk menunggu persetujuan owner di dashboard.').waitFor();
  await page.getByRole('button', { name: 'Tambah Produk' }).click();
  await page.getByLabel('Nama Produk *').fill('Kopi Senja');
  await page.getByLabel('Harga Jual *').fill('15000');
  await page.getByRole('button', { name: 'Simpan Produk' }).click();
  await page.getByText('Kopi Senja tersimpan.').waitFor();
});

const DOT = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

async function pick(page: Page, button: string, name: string, content: Buffer | string): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: button }).click();
  await (await chooser).setFiles({ name, mimeType: '', buffer: Buffer.from(content) });
}

async function addPriced(page: Page, label: string, name: string, price: string): Promise<void> {
  await page.getByLabel(label).fill(name);
  await page.getByLabel('Harga', { exact: true }).fill(price);
  await page.getByRole('button', { name: 'Tambah', exact: true }).click();
  await page.getByRole('button', { name: `Hapus ${name}` }).waitFor();
}

/** Runs in the browser: a kitchen that works by recipes, with ten kilos of coffee. */
async function startStock(): Promise<void> {
  const { getFirst, run } = appDatabase;
  const outlet = await getFirst<{ id: string }>('SELECT id FROM outlets');
  await run(
    "INSERT INTO inventory_materials (id, name, unit, is_active) VALUES ('biji', 'Biji Kopi', 'kg', 1)",
  );
  await run("INSERT INTO outlet_stocks (id, material_id, quantity, outlet_id) VALUES ('s', 'biji', 10, ?)", [
    outlet!.id,
  ]);
  await run("INSERT OR REPLACE INTO app_settings (key, value) VALUES ('feature_recipe_enabled', '1')");
}

/** Runs in the browser. */
async function readSale(): Promise<unknown> {
  return appDatabase.getFirst(
    "SELECT name, unit_price, (SELECT quantity FROM outlet_stocks WHERE material_id = 'biji') AS stock FROM order_items",
  );
}
