import type { Locator, Page } from 'playwright-core';

export const OWNER_PIN = '285917';
export const STAFF_PINS = ['739164', '518274'] as const;

/** First use: the built-in owner gets a password and PIN of their own. */
export async function startBusiness(page: Page): Promise<void> {
  await page.getByText('Isi otomatis').click();
  await page.getByRole('button', { name: 'Masuk', exact: true }).click();
  await page.getByLabel(/^Sandi baru/).fill('rahasia-baru');
  await page.getByLabel('Ulangi sandi baru').fill('rahasia-baru');
  await page.getByLabel('PIN baru', { exact: true }).fill(OWNER_PIN);
  await page.getByLabel('Ulangi PIN baru').fill(OWNER_PIN);
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Akun berikut di tablet').waitFor();
  for (const pin of STAFF_PINS) {
    await page.getByRole('button', { name: 'Beri PIN baru' }).first().click();
    await page.getByLabel('PIN baru', { exact: true }).waitFor();
    const password = page.getByLabel(/^Sandi baru/);
    if (await password.count()) {
      await password.fill('rahasia-lain');
      await page.getByLabel('Ulangi sandi baru').fill('rahasia-lain');
    }
    await page.getByLabel('PIN baru', { exact: true }).fill(pin);
    await page.getByLabel('Ulangi PIN baru').fill(pin);
    await page.getByRole('button', { name: 'Simpan PIN baru' }).click();
    await page.getByLabel('Ulangi PIN baru').waitFor({ state: 'detached' });
  }
  await page.waitForURL(/beranda/);
}

export async function openShift(page: Page, cash: string): Promise<void> {
  await page.evaluate(() => (location.hash = '/shift/open'));
  await page.getByLabel('Modal Awal (uang di laci)').fill(cash);
  await page.getByRole('button', { name: 'Buka Shift', exact: true }).click();
  await menuReady(page);
}

/** `sambal-0` to `sambal-79`, at the end of the menu: it is then much longer than the screen. */
export function addManyDishes(page: Page): Promise<unknown> {
  return page.evaluate(() =>
    appDatabase.run(`INSERT INTO menu_items (id, name, base_price, is_active, is_available, sort_order)
      SELECT 'sambal-' || key, 'Sambal ' || key, 2000, 1, 1, 1000 + key
      FROM json_each('[' || SUBSTR(REPLACE(HEX(ZEROBLOB(80)), '00', ',1'), 2) || ']')`),
  );
}

/** Until the menu knows which items have options, it asks for them at every touch. */
export async function menuReady(page: Page): Promise<void> {
  await page.locator('[data-menu]', { hasText: 'Opsi' }).first().waitFor();
}

/** Puts the menu's first item into the cart, with the first of every option that it demands. */
export async function addFirstItem(page: Page): Promise<void> {
  await page.locator('[data-menu]').first().click();
  const options = page.locator('[data-uji="opsi-menu"]');
  const confirm = options.getByRole('button', { name: /Tambah ke Cart/ });
  await confirm.waitFor();
  await options.getByText('Catatan (opsional)').waitFor();
  for (const group of await options.locator('section').filter({ hasText: 'Wajib pilih' }).all()) {
    await group.getByRole('radio').first().click();
  }
  await confirm.click();
}

/** The first sale after a start, up to the payment. */
export async function beginFirstSale(page: Page): Promise<void> {
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
}

/** The buyer's name in the cart, whose fields are folded away until they are wanted. */
export async function buyerName(page: Page): Promise<Locator> {
  const row = page.getByRole('button', { name: /^Pembeli · Catatan/ });
  if ((await row.getAttribute('aria-expanded')) === 'false') await row.click();
  return page.getByLabel('Nama pembeli').filter({ visible: true });
}

/** The cart has fields of the same names, so those of the sheet are looked for in it. */
export async function payLater(page: Page, buyer: { name: string; phone?: string }): Promise<void> {
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  const sheet = page.getByRole('dialog', { name: 'Bayar Nanti' });
  if (buyer.phone) {
    await sheet.getByLabel('Nomor HP, boleh kosong').fill(buyer.phone);
    await sheet.getByText(/Nomor baru|Pelanggan lama/).waitFor();
  }
  const name = sheet.getByLabel('Nama pembeli');
  if (await name.isEditable()) await name.fill(buyer.name);
  await sheet.getByRole('button', { name: 'Simpan, Bayar Nanti' }).click();
}

/** A guest has paid without cash, and shows it: until only the tap is left that stores the payment. */
export async function photographPayment(page: Page): Promise<Locator> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: /Ambil Foto Bukti/ }).click();
  const buffer = await page.screenshot();
  await (await chooser).setFiles({ name: 'bukti.png', mimeType: 'image/png', buffer });
  const store = page.getByRole('button', { name: 'LUNAS — Simpan Order' });
  await store.waitFor();
  return store;
}

/** The change is on the screen, and the address has forgotten the order: whoever leaves before that is led back. */
export async function untilPaid(page: Page): Promise<void> {
  await page.locator('[data-uji="lunas"]').waitFor();
  await page.waitForURL(/#\/pos$/);
}

export async function signOut(page: Page): Promise<void> {
  await page.evaluate(() => (location.hash = '/semua-menu'));
  await page
    .getByRole('button', { name: /Keluar/ })
    .first()
    .click();
  const sure = page.getByRole('alertdialog').getByRole('button').last();
  const entrance = page.getByText('Cara masuk lain');
  await sure.or(entrance).waitFor();
  if (await sure.isVisible()) await sure.click();
  await entrance.waitFor();
}

export async function signInByPin(page: Page, name: string, pin: string): Promise<void> {
  const otherWays = page.getByText('Cara masuk lain');
  await otherWays.waitFor();
  // The names come first once anybody has a PIN.
  if (await page.getByLabel('Kata Sandi', { exact: true }).isVisible()) {
    await otherWays.click();
    await page.getByRole('button', { name: 'Masuk dengan PIN' }).click();
  }
  await page.locator('button', { hasText: name }).click();
  await tapPin(page, pin);
}

export async function signInByEmail(page: Page, email: string, password: string): Promise<void> {
  await page.getByText('Cara masuk lain').waitFor();
  const secret = page.getByLabel('Kata Sandi', { exact: true });
  if (!(await secret.isVisible())) await page.getByRole('button', { name: 'Owner: email dan sandi' }).click();
  await page.getByLabel('Email').fill(email);
  await secret.fill(password);
  await page.getByRole('button', { name: 'Masuk', exact: true }).click();
}

/** As fast as people type it who know it. */
export async function tapPin(page: Page, pin: string): Promise<void> {
  for (const key of pin) {
    await page.getByRole('button', { name: key, exact: true }).last().click({ force: true });
  }
}
