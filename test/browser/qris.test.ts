import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import type { Locator, Page } from 'playwright-core';
import { toBuffer } from 'qrcode';
import { beforeEach, expect, test } from 'vitest';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { WITH_DATABASE } from './app';
import { addFirstItem, openShift } from './business';
import { openBusiness } from './for-test';

/** What a bank would print for a merchant that doesn't exist. */
const PRINTED =
  '00020101021126420016ID.CO.CONTOH.WWW011893600999000000001751440014ID.CO.QRIS.WWW0215ID10203040506070303UMI5204581253033605802ID5913KEDAI SERAMBI6007BANDUNG6105401116304E27F';

let page: Page;

beforeEach(async () => {
  const reader = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm');
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(await readFile(reader)).buffer } });
  ({ page } = await openBusiness(WITH_DATABASE));
  await openShift(page, '100000');
});

test('a phone reads the bill out of the code on the screen', async () => {
  await page.evaluate(() => (location.hash = '/admin/outlet-settings'));
  await page.getByRole('checkbox', { name: 'QRIS' }).check();
  await page.getByRole('checkbox', { name: 'Transfer Bank' }).uncheck();
  await choosePicture('Pilih gambar', await page.screenshot());
  await page.getByText(/QR di gambar tidak terbaca/).waitFor();
  await choosePicture('Ganti gambar', await toBuffer(PRINTED, { width: 900 }));
  await page.getByText('QRIS terbaca: KEDAI SERAMBI, BANDUNG').waitFor();
  await saveOutlet();

  await openPayment();
  expect(await scan(page.getByAltText('QRIS outlet'))).toBe(PRINTED);
  await page.getByRole('button', { name: 'Batal' }).click();

  await page.evaluate(() => (location.hash = '/admin/outlet-settings'));
  await page.getByRole('radio', { name: 'Nominal otomatis' }).click();
  await saveOutlet();

  const total = await openPayment();
  const scanned = await scan(page.getByAltText(/^QRIS Rp/));
  expect(scanned).toContain(`530336054${String(total.length).padStart(2, '0')}${total}5802ID`);
  expect(scanned.slice(-4)).toBe(checksum(scanned.slice(0, -4)));

  // Whoever has scanned the code before pays the old sum.
  await page.evaluate(() => globalThis.appDatabase.run('UPDATE outlets SET service_charge_rate = 20'));
  await page.getByText(/^Total berubah dari Rp/).waitFor();

  await choosePicture(/Ambil Foto Bukti/, await page.screenshot());
  await page.getByRole('button', { name: 'LUNAS — Simpan Order' }).click();
  await page.locator('[data-uji="lunas"]').waitFor();

  // Whoever has paid in a delivery partner's app is asked for nothing more.
  await page.evaluate(async () => {
    const { run } = appDatabase;
    await run("UPDATE outlets SET payment_transfer = 1, transfer_account_number = '1234567890'");
    await run(`INSERT INTO payment_methods (id, outlet_id, name, settlement_type)
      SELECT 'antar', id, 'Antar Cepat', 'transfer' FROM outlets`);
    await run(`INSERT INTO delivery_partners (id, outlet_id, name, payment_method_id)
      SELECT 'antar', id, 'Antar Cepat', 'antar' FROM outlets`);
  });
  await page.getByLabel('Mode order').selectOption('delivery');
  await page.getByLabel('Mitra antar').selectOption('Antar Cepat');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByText(/^Dibayar pelanggan lewat aplikasi Antar Cepat/).waitFor();
  expect(await page.getByText(/Rekening Tujuan|Info rekening/).count()).toBe(0);
});

test('where stock is short, no guest is shown a code or asked for a share', async () => {
  await page.evaluate(async () => {
    const { run } = globalThis.appDatabase;
    await run('UPDATE outlets SET payment_qris = 1, tolak_stok_kurang = 1, stok_offline_ketat = 1');
    await run("INSERT OR REPLACE INTO app_settings (key, value) VALUES ('feature_recipe_enabled', '1')");
    await run("INSERT INTO inventory_materials (id, name, unit) VALUES ('susu', 'Susu', 'liter')");
    await run(`INSERT INTO item_recipes (id, item_id, material_id, quantity)
      SELECT 'susu-' || id, id, 'susu', 1 FROM menu_items WHERE is_bundle = 0`);
  });
  const refused = page.getByText(/Susu perlu 1 liter, tersisa 0 liter/).filter({ visible: true });
  await startPayment();
  await refused.first().waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByRole('menuitem', { name: /Bagi rata/ }).click();
  await page.getByRole('button', { name: /^Lanjut bayar 2 orang/ }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await refused.first().waitFor();
});

/** Puts something into the cart and opens its payment by QRIS. Gives the digits of what is due. */
async function openPayment(): Promise<string> {
  await startPayment();
  const due = await page.getByRole('dialog').getByText('TOTAL', { exact: true }).locator('..').innerText();
  return due.replaceAll(/\D/g, '');
}

async function startPayment(): Promise<void> {
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('radio', { name: 'QRIS' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
}

async function saveOutlet(): Promise<void> {
  await page.getByRole('button', { name: 'Simpan Pengaturan' }).click();
  await page.getByRole('button', { name: 'Ya, simpan' }).click();
  await page.getByText('Pengaturan tersimpan').waitFor();
}

async function choosePicture(button: string | RegExp, picture: Buffer): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: button }).click();
  await (await chooser).setFiles({ name: 'gambar.png', mimeType: 'image/png', buffer: picture });
}

/** Reads the code as it stands on the screen, with another library than the one that drew it. */
async function scan(picture: Locator): Promise<string> {
  const [code] = await readBarcodes(new Uint8Array(await picture.screenshot()));
  return code?.text ?? '';
}

/** CRC-16/CCITT-FALSE, byte by byte. */
function checksum(text: string): string {
  let crc = 0xffff;
  for (const byte of Buffer.from(text, 'latin1')) {
    crc = ((crc >> 8) | (crc << 8)) & 0xffff;
    crc ^= byte;
    crc ^= (crc & 0xff) >> 4;
    crc ^= (crc << 12) & 0xffff;
    crc ^= (crc & 0xff) << 5;
  }
  return crc.toString(16).toUpperCase().padStart(4, '0');
}
