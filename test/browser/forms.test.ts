import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { addManyDishes, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';

const DAY_MS = 86_400_000;
const goTo = (page: Page, path: string) => page.evaluate((hash) => (location.hash = hash), path);

test('a date that doesn’t exist is refused beside the button, and saved once it does', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await goTo(page, '/admin/expenses');
  await page.getByRole('button', { name: 'Catat Biaya' }).click();
  const form = page.getByRole('dialog');
  await form.getByLabel('Keterangan').fill('Gas');
  await form.getByLabel('Nominal').fill('25000');
  const day = form.getByLabel('Tanggal biaya');
  const today = await day.inputValue();
  await day.fill('31/11/2026');
  await form.getByRole('button', { name: 'Simpan Biaya' }).click();
  const refusal = form.locator('footer').getByRole('alert');
  await refusal.waitFor();
  expect(await refusal.innerText()).toContain('Tanggal biaya: Tanggal ini tidak ada.');
  await page.keyboard.press('Escape');
  await page
    .getByRole('alertdialog', { name: 'Buang isian ini?' })
    .getByRole('button', { name: 'Batal' })
    .click();
  await day.fill(today);
  await form.getByRole('button', { name: 'Simpan Biaya' }).click();
  await form.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => appDatabase.query('SELECT description FROM expenses'))).toEqual([
    { description: 'Gas' },
  ]);
  // Cash of a colleague's drawer is the colleague's to enter, which is said before anything is typed.
  await page.evaluate(() =>
    appDatabase.run(`INSERT INTO shifts (id, outlet_id, user_id, opened_at, opening_cash, status)
      SELECT 'laci', outlets.id, users.id, '2026', 0, 'open' FROM users, outlets WHERE role = 'cashier'`),
  );
  await page.getByRole('button', { name: 'Catat Biaya' }).click();
  await form.getByText(/Minta Kasir Demo mencatatnya di Mutasi Kas/).waitFor();
  await form.getByLabel('Keterangan').fill('Gas');
  await form.getByLabel('Nominal').fill('25000');
  const save = form.getByRole('button', { name: 'Simpan Biaya' });
  expect(await save.isDisabled()).toBe(true);
  await form.getByText('Transfer bank').click();
  expect(await save.isEnabled()).toBe(true);
});

test('what is entered on a list that was left open overnight stands in it', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(() =>
    appDatabase.run("UPDATE app_settings SET value = '0' WHERE key = 'auto_lock_minutes'"),
  );
  await page.clock.install();
  await goTo(page, '/admin/expenses');
  await page.getByText('Belum ada biaya tercatat').waitFor();
  await page.clock.fastForward(DAY_MS);
  await page.getByRole('button', { name: 'Catat Biaya' }).click();
  const form = page.getByRole('dialog');
  await form.getByLabel('Keterangan').fill('Es batu');
  await form.getByLabel('Nominal').fill('15000');
  await form.getByRole('button', { name: 'Simpan Biaya' }).click();
  await page.getByRole('list', { name: 'Biaya' }).getByText('Es batu').waitFor();
});

test('what somebody was typing is there the next day, with its date and stock as they are then', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(async () => {
    const [outlet] = await appDatabase.query<{ id: string }>('SELECT id FROM outlets LIMIT 1');
    await appDatabase.runBatch([
      appDatabase.insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg' }),
      appDatabase.insertRow('outlet_stocks', {
        id: 'stok',
        outlet_id: outlet!.id,
        material_id: 'beras',
        quantity: 10,
      }),
      // Nobody touches the tablet for a day, and it stays open.
      { statement: "UPDATE app_settings SET value = '0' WHERE key = 'auto_lock_minutes'" },
    ]);
  });
  await goTo(page, '/admin/inventory/purchase/new');
  const invoice = page.getByLabel('No. Nota');
  await invoice.fill('N-7');
  const today = await page.getByLabel('Tanggal Pembelian').inputValue();
  await goTo(page, '/admin/inventory');
  await page.getByRole('tab', { name: 'Stok', exact: true }).click();
  await page.getByRole('button', { name: 'Stok Opname' }).click();
  const count = page.getByLabel('Hasil hitung Beras');
  await count.fill('9');
  await goTo(page, '/beranda');
  await page.evaluate(() => appDatabase.run('UPDATE outlet_stocks SET quantity = 8'));
  // The system may end the app meanwhile.
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.getByRole('navigation').waitFor();
  await page.clock.setFixedTime(Date.now() + DAY_MS);

  await goTo(page, '/admin/inventory/purchase/new');
  await expect.poll(() => invoice.inputValue()).toBe('N-7');
  expect(await page.getByLabel('Tanggal Pembelian').inputValue()).not.toBe(today);
  await goTo(page, '/admin/inventory');
  await page.getByRole('tab', { name: 'Stok', exact: true }).click();
  await page.getByRole('button', { name: 'Stok Opname' }).click();
  await page.getByText('Melanjutkan hitungan').waitFor();
  expect(await count.inputValue()).toBe('9');
  await page.getByRole('button', { name: 'Lanjut' }).click();
  await page.getByRole('button', { name: 'Ya, Posting' }).click();
  await page.getByText('Stok beberapa bahan berubah').waitFor();
  await page.getByText('Tercatat 8 kg').waitFor();
});

test('a form that was saved is never open with what stood in it before', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await goTo(page, '/admin/loyalty/settings');
  await page.getByLabel('Nama Program').fill('Sahabat');
  const save = page.getByRole('button', { name: 'Simpan Pengaturan' });
  const shown = page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        const look = () => {
          const field = document.querySelector<HTMLInputElement>('[data-field] input')!;
          const [button] = [...document.querySelectorAll('button')].filter((one) =>
            /Simpan Pengaturan|Menyimpan/.test(one.innerText),
          );
          const isSaved = document.body.innerText.includes('berhasil disimpan');
          if (!button!.disabled && (isSaved || field.value !== 'Sahabat')) resolve(field.value);
          else requestAnimationFrame(look);
        };
        look();
      }),
  );
  await save.click();
  expect(await shown).toBe('Sahabat');
});

test('new vouchers stay in sight when somebody taps twice, however slowly', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await goTo(page, '/admin/promo');
  await page.getByRole('tab', { name: 'Voucher' }).tap();
  await page.getByRole('button', { name: 'Generate Voucher' }).tap();
  const sheet = page.getByRole('dialog');
  const make = sheet.getByRole('button', { name: 'Generate' });
  const { x, y, width, height } = (await make.boundingBox())!;
  await make.tap();
  const codes = sheet.getByText('Berhasil generate 1 voucher');
  await codes.waitFor();
  for (const place of [0.02, 0.5]) {
    await page.waitForTimeout(400);
    await page.touchscreen.tap(x + width * place, y + height / 2);
  }
  await page.waitForTimeout(200);
  expect(await codes.isVisible()).toBe(true);
  await sheet.getByRole('button', { name: 'Selesai' }).tap();
  await sheet.waitFor({ state: 'detached' });
});

test('what takes from the whole bill offers no dishes to choose, and keeps those that were chosen', async () => {
  const { page } = await openBusiness();
  await goTo(page, '/admin/promo');
  await page.getByRole('button', { name: 'Tambah Promo' }).click();
  const type = page.getByLabel('Tipe', { exact: true });
  const filters = page.getByLabel(/^Filter/);
  await type.selectOption('Diskon Item');
  await filters.first().selectOption('Makanan');
  const offered: Record<string, number> = {};
  for (const name of ['Diskon Order', 'Voucher (kode)', 'Beli X Dapat Y']) {
    await type.selectOption(name);
    offered[name] = await filters.count();
  }
  expect(offered).toEqual({ 'Diskon Order': 0, 'Voucher (kode)': 0, 'Beli X Dapat Y': 2 });
  expect(await filters.first().locator('option:checked').innerText()).toBe('Makanan');

  // A Friday night's last hours are on Saturday.
  await type.selectOption('Promo Waktu (Happy Hour)');
  await page.getByLabel('Jam mulai').fill('2200');
  await page.getByLabel('Jam selesai').fill('0200');
  const nextDay = page.getByText(/^Pukul 00.00 sampai 02.00 termasuk hari berikutnya/);
  expect(await nextDay.count()).toBe(0);
  await page.getByRole('button', { name: 'Jum', exact: true }).click();
  await nextDay.waitFor();
});

test('what was looked up among many for a form isn’t lost without a question', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await addManyDishes(page);
  await goTo(page, '/admin/promo');
  await page.getByRole('button', { name: /^Beli 2 Kopi/ }).click();
  await page.getByLabel('Filter item (opsional)').click();
  const list = page.getByRole('dialog', { name: 'Filter item (opsional)' });
  await list.getByPlaceholder('Cari').fill('sambal 71');
  await list.getByText('Sambal 71').click();
  await list.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Batal' }).click();
  await page.getByRole('alertdialog', { name: 'Buang isian ini?' }).waitFor();
});

test('a bundle shows how much of a dish is stored, also of one that was taken off before', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await goTo(page, '/admin/menu');
  await page.getByLabel('Cari produk').fill('hemat');
  await page.getByRole('button', { name: 'Edit Paket Hemat A' }).click();
  const count = page.getByLabel('Jumlah Es Teh Manis');
  const stored = () =>
    page.evaluate(() =>
      appDatabase.query<{ quantity: number }>(
        `SELECT part.quantity FROM menu_item_components AS part
         JOIN menu_items AS bundle ON bundle.id = part.parent_item_id AND bundle.name = 'Paket Hemat A'
         JOIN menu_items AS dish ON dish.id = part.child_item_id AND dish.name = 'Es Teh Manis'`,
      ),
    );
  await count.fill('3');
  await expect.poll(stored).toEqual([{ quantity: 3 }]);
  await page.getByRole('button', { name: 'Hapus Es Teh Manis' }).click();
  await count.waitFor({ state: 'detached' });
  const dish = page.getByLabel('Tambah menu');
  await dish.selectOption({ label: await dish.getByRole('option', { name: /^Es Teh Manis/ }).innerText() });
  await page.getByRole('button', { name: 'Tambah', exact: true }).click();
  await count.waitFor();
  expect(await stored()).toEqual([{ quantity: 1 }]);
  expect(await count.inputValue()).toBe('1');
  // What can't be stored doesn't stay either.
  await count.fill('0');
  await count.blur();
  await expect.poll(() => count.inputValue()).toBe('1');
});

test('settings that nobody has saved are left after a question, by whichever way, and without one once they are', async () => {
  const { page } = await openBusiness();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const question = page.getByRole('alertdialog', { name: 'Buang perubahan?' });
  const open = async () => {
    await page.getByRole('button', { name: /^Pengaturan Outlet/ }).click();
    await page.waitForURL(/outlet-settings/);
  };
  const type = () => page.evaluate(() => (location.hash = '/beranda'));
  // No hand is as quick as this test.
  const willBeAsked = () =>
    page.waitForFunction(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })));
  await goTo(page, '/semua-menu');
  await open();
  const service = page.getByLabel('Service Charge (%)');
  await service.waitFor();
  await button('Beranda').click();
  await page.waitForURL(/beranda/);
  await page.goBack();
  await service.fill('7');
  await willBeAsked();
  for (const leave of [
    () => page.goForward(),
    type,
    () => button('Kembali').click(),
    () => page.goBack(),
    () => button('Kasir').click(),
  ]) {
    await leave();
    await question.getByRole('button', { name: 'Lanjut mengisi' }).click();
    await question.waitFor({ state: 'detached' });
    expect(await service.inputValue()).toBe('7');
  }
  await button('Simpan Pengaturan').click();
  await button('Ya, simpan').click();
  await page.getByText('Pengaturan tersimpan').waitFor();
  await page.goBack();
  await page.waitForURL(/semua-menu/);

  await open();
  expect(await service.inputValue()).toBe('7');
  await service.fill('9');
  await willBeAsked();
  await page.goBack();
  await question.getByRole('button', { name: 'Ya, buang' }).click();
  await page.waitForURL(/semua-menu/);
  await open();
  expect(await service.inputValue()).toBe('7');
});

test('a purchase leads back to the list that it was begun on and names its debt, and a refusal goes once something is entered', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(() =>
    appDatabase.runBatch([
      appDatabase.insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg' }),
      appDatabase.insertRow('suppliers', { id: 'toko', name: 'Toko Makmur' }),
    ]),
  );
  await goTo(page, '/semua-menu');
  await page.getByRole('button', { name: /pembelian dan opname/ }).dblclick();
  await page.getByRole('tab', { name: 'Pembelian' }).click();
  await page.getByRole('button', { name: 'Buat Pembelian' }).click();
  const save = page.getByRole('button', { name: 'Simpan Pembelian' });
  await save.click();
  const refusal = page.getByText('Pilih supplier terlebih dahulu.');
  await refusal.waitFor();
  await page.getByLabel('Supplier', { exact: true }).selectOption('Toko Makmur');
  await refusal.waitFor({ state: 'detached' });
  await page.getByLabel('Bahan Baku 1').selectOption('Beras (kg)');
  await page.getByLabel('Qty').fill('2');
  await page.getByLabel('Harga per kg').fill('14000');
  const day = await page.getByLabel('Tanggal Pembelian').inputValue();
  await save.click();
  await page.getByRole('list', { name: 'Pembelian' }).getByText('Toko Makmur').waitFor();
  // Whoever has paid at the door records that where the debt is.
  await page.getByText(/Rp.28\.000 tercatat sebagai hutang supplier/).waitFor();
  await page.getByRole('button', { name: 'Buka Piutang & Hutang' }).click();
  const debts = page.getByRole('list', { name: 'Hutang supplier' });
  await debts.getByText('Toko Makmur').waitFor();
  // Without an invoice, it is known by its day.
  await debts.getByText(`${day} · Tanpa nomor faktur`).waitFor();
});

test('what is added by two quick taps is there once', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await goTo(page, '/admin/tables');
  await page.getByLabel('Ruangan baru').fill('Teras');
  await page.getByRole('button', { name: 'Ruangan', exact: true }).dblclick();
  await page.getByRole('heading', { name: 'Teras' }).first().waitFor();
  await goTo(page, '/admin/attendance');
  await page.getByRole('button', { name: 'Absen Masuk' }).dblclick();
  await page.getByText('Absen masuk tercatat').waitFor();
  const count = (sql: string) => page.evaluate((query) => appDatabase.query(query), sql);
  expect(await count("SELECT name FROM dining_rooms WHERE name = 'Teras'")).toHaveLength(1);
  expect(await count('SELECT id FROM attendances')).toHaveLength(1);
});
