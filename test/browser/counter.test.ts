import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import {
  addFirstItem,
  openShift,
  OWNER_PIN,
  payLater,
  signInByPin,
  signOut,
  STAFF_PINS,
  tapPin,
} from './business';
import { openBusiness } from './for-test';

let page: Page;

beforeEach(async () => {
  ({ page } = await openBusiness());
});

test('a table keeps its bill, changes it, pays one dish of it alone and the rest in two ways', async () => {
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('dine_in');
  await pickTable(/Kosong/);
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Tambah jumlah' }).click();
  await page.getByRole('button', { name: 'Tambah jumlah' }).click();
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText(/tersimpan/).waitFor();

  await resumeTable();
  await page.locator('[data-baris] > button').click();
  await page.getByRole('button', { name: 'Kurangi jumlah' }).click();
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  // The kitchen may have made it already.
  await page.getByLabel('Alasan pembatalan').fill('Salah pesan');
  await page.getByRole('button', { name: 'Batalkan Barang' }).click();
  await page.getByText(/diperbarui/).waitFor();

  await resumeTable();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  // Nobody pays for what isn't made yet.
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  const both = await rupiah(total());
  await choose('Bayar per menu…');
  await page
    .getByRole('group', { name: /Nasi/ })
    .getByRole('button', { name: /^Tambah/ })
    .click();
  await page.getByRole('button', { name: 'Bayar yang dicentang' }).click();
  await page.getByRole('heading', { name: 'Bayar sebagian' }).waitFor({ state: 'detached' });
  const one = await rupiah(total());
  expect(one).toBeLessThan(both);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await nextGuest();

  await resumeTable();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  const rest = await rupiah(total());
  await choose('Bayar campuran…');
  const mixed = page.locator('[data-uji="bayar-campuran"]');
  await mixed.getByLabel('Berapa yang dibayar dengan cara ini?').fill('10000');
  for (const last of [false, true]) {
    await mixed.getByRole('button', { name: 'Tunai' }).click();
    await mixed.getByRole('button', { name: last ? 'Terima tunai dan lunas' : 'Terima tunai' }).click();
    if (last) break;
    await tryToLeave();
    await mixed.getByRole('button', { name: 'QRIS' }).click();
    const proof = page.getByRole('dialog', { name: 'Konfirmasi Pembayaran' });
    await proof.waitFor();
    await tryToLeave();
    await proof.getByRole('button', { name: 'Batal' }).click();
  }
  const paid = page.locator('[data-uji="lunas"]');
  await paid.getByText('· Campuran').waitFor();
  expect(await rupiah(paid.getByText('Total', { exact: true }).locator('..'))).toBe(rest);
});

/** With money of the guests in hand: by loading anew, by the bar, which lies beside the sheet, and by the back button. */
async function tryToLeave(): Promise<void> {
  const asked = page.waitForEvent('dialog');
  await page.evaluate(() => setTimeout(() => location.reload()));
  expect((await asked).type()).toBe('beforeunload');
  await (await asked).dismiss();
  const home = (await page.getByText('Beranda', { exact: true }).last().boundingBox())!;
  for (const leave of [() => page.mouse.click(home.x + 5, home.y + 5), () => page.goBack()]) {
    await leave();
    await page.getByText(/Rp\s10\.000 yang sudah diterima/).waitFor();
    await page.getByRole('button', { name: 'Lanjut bayar' }).click();
  }
}

test('a cashier gives a large discount only with a superior, and the bill is smaller by it', async () => {
  await signOut(page);
  await signInByPin(page, 'Kasir Demo', STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  const before = await rupiah(page.getByLabel('Keranjang', { exact: true }).locator('footer'));
  await page.getByRole('button', { name: 'Diskon', exact: true }).click();
  await page.getByLabel('Nilai diskon (%)').fill('50');
  await page.getByRole('button', { name: 'Terapkan' }).click();
  await tapPin(page, OWNER_PIN);
  await page.getByText('Manual -50%').waitFor();
  const after = await rupiah(page.getByLabel('Keranjang', { exact: true }).locator('footer'));
  expect(after).toBeLessThan(before * 0.52);
  // The discount follows the dishes, and has outgrown what was allowed.
  await page.getByRole('button', { name: 'Tambah jumlah' }).click();
  const pinPad = page.getByRole('dialog', { name: 'Persetujuan Manager' });
  // No superior is near: whoever leaves the question unanswered can still sell.
  await payLater(page, { name: 'Ratna' });
  await pinPad.waitFor();
  await page.goBack();
  const unkept = page.getByText('Pesanan belum disimpan. Diskon item memerlukan persetujuan manager.');
  await unkept.waitFor();
  await page.getByRole('button', { name: 'Kasir', exact: true }).click();
  // The next try has an end of its own. The home screen, which may still be there, speaks of bills "yang dibayar nanti".
  await page.getByRole('button', { name: /^Bayar Nanti/ }).click();
  await pinPad.waitFor();
  await unkept.waitFor({ state: 'detached' });
  await pinPad.getByRole('button', { name: 'Tutup' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await pinPad.getByText('Diskon item memerlukan persetujuan manager.').waitFor();
  await tapPin(page, OWNER_PIN);
  await nextGuest();
});

async function pickTable(state: RegExp): Promise<void> {
  await page
    .getByRole('button', { name: /^(Pilih )?Meja/ })
    .first()
    .click();
  await page.getByRole('button', { name: state }).first().click();
}

async function resumeTable(): Promise<void> {
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  await page.getByRole('button', { name: /Terisi/ }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Lanjutkan Pesanan' }).click();
}

async function choose(option: string): Promise<void> {
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText(option).click();
}

function total(): Locator {
  return page.getByText('TOTAL', { exact: true }).first().locator('..');
}

async function nextGuest(): Promise<void> {
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
}

async function rupiah(at: Locator): Promise<number> {
  return Number(/Rp\s*([\d.]+)/.exec(await at.innerText())?.[1]?.replaceAll('.', '') ?? Number.NaN);
}
