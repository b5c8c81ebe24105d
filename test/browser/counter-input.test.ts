import type { CDPSession, Locator, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { SCREENS, WITH_DATABASE } from './app';
import { buyerName, menuReady, openShift, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';
import { linkTablet } from './linked-tablet';

test('a scanner finds its products wherever the last touch was, also while options are asked', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '100000');
  await page.evaluate(async () => {
    await appDatabase.run('UPDATE outlets SET fitur_barcode = 1');
    for (const [code, name] of [
      ['8991001', 'Es Jeruk'],
      ['8991002', 'Kentang Goreng'],
      ['8991003', 'Kopi Susu'],
      ['KP-1', 'Pisang Goreng'],
      ['KP-2', 'Roti Bakar'],
      ['KP-2', 'Pancake Madu'],
    ] as const) {
      await appDatabase.run('UPDATE menu_items SET sku = ? WHERE name = ?', [code, name]);
    }
  });
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.getByPlaceholder('Cari atau pindai kode...').waitFor();
  await menuReady(page);
  const keyboard = await page.context().newCDPSession(page);
  const scan = (code: string, by?: Scanner) => scanWith(keyboard, code, by);
  const bill = async () =>
    (await page.locator('[data-baris] > button').allInnerTexts()).map((text) =>
      text
        .split(/\s*\n\s*/)
        .slice(0, 2)
        .join(' '),
    );

  await page.getByPlaceholder('Cari atau pindai kode...').fill('pisang');
  await page.locator('[data-menu]', { hasText: 'Pisang Goreng' }).click();
  await scan('404');
  await scan('8991001');
  await scan('8991002');
  await page.getByText('404 belum masuk keranjang.').waitFor();
  await page.getByRole('button', { name: 'Tambah jumlah' }).click();
  await scan('8991001');
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '2× Es Jeruk', '2× Kentang Goreng']);
  // Emptied to be typed anew, a quantity isn't what the scanner types there.
  await page.getByRole('textbox', { name: 'jumlah' }).fill('');
  await scan('404');
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '2× Es Jeruk', '2× Kentang Goreng']);
  // What is scanned of the same article stays.
  await scan('8991001');
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '3× Es Jeruk', '2× Kentang Goreng']);
  await scan('404');
  await page.waitForTimeout(500);
  expect(await bill()).toEqual(['1× Pisang Goreng', '3× Es Jeruk', '2× Kentang Goreng']);
  // Nor is it lost where the quantity had been typed.
  await page.getByRole('textbox', { name: 'jumlah' }).fill('1');
  await scan('8991001');
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '2× Es Jeruk', '2× Kentang Goreng']);
  await scan('404');
  await page.waitForTimeout(500);
  expect(await bill()).toEqual(['1× Pisang Goreng', '2× Es Jeruk', '2× Kentang Goreng']);

  const buyer = await buyerName(page);
  await buyer.fill('Budi');
  await scan('8991001');
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '3× Es Jeruk', '2× Kentang Goreng']);
  expect(await buyer.inputValue()).toBe('Budi');

  await scan('8991003');
  const options = page.locator('[data-uji="opsi-menu"]');
  await options.waitFor();
  await scan('8991001');
  await page.getByText('8991001 belum masuk keranjang.').waitFor();
  expect(await options.isVisible()).toBe(true);
  await page.keyboard.press('Escape');

  await page.setViewportSize(SCREENS.phone);
  const cart = page.getByRole('tab', { name: /^Keranjang/ });
  await cart.click();
  await scan('8991002');
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '3× Es Jeruk', '3× Kentang Goreng']);
  // Whoever follows the bill goes on seeing it, also where a letter was touched.
  await page.keyboard.press('k');
  await page.waitForTimeout(250);
  expect(await cart.getAttribute('aria-selected')).toBe('true');
  await scan('8991009', { pace: 80 });
  // A slow one's keys look like those of a hand. Two articles share the first code.
  await scan('kp-2', { pace: 80 });
  const missing = page.getByText('8991009, kp-2 belum masuk keranjang.');
  await missing.waitFor();
  await scan('kp-1', { pace: 80 });
  await expect.poll(bill).toEqual(['2× Pisang Goreng', '3× Es Jeruk', '3× Kentang Goreng']);
  await page.getByRole('button', { name: 'Kurangi jumlah' }).click();
  await scan('8991001', { end: 'Tab' });
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '4× Es Jeruk', '3× Kentang Goreng']);
  await scan('8991002', { end: null });
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '4× Es Jeruk', '4× Kentang Goreng']);
  // Whoever has tapped on since reads it all the same.
  expect(await missing.count()).toBe(1);
  await page.setViewportSize(SCREENS.tablet);

  await page.evaluate(() => (location.hash = '/admin/menu'));
  await page.getByRole('button', { name: 'Tambah Produk' }).click();
  const product = page.getByLabel('Nama Produk *');
  await product.fill('Kue Lumpur');
  await scan('8991003');
  await scan('8991004');
  expect(await product.inputValue()).toBe('Kue Lumpur');
  expect(await page.getByLabel('Kode barang atau barcode').inputValue()).toBe('8991004');
  await page.evaluate(() => (location.hash = '/pos'));
  await menuReady(page);

  await page.getByLabel('Mode order').selectOption('takeaway');
  // A wireless scanner sends some keys late.
  await scan('8991001', { lateFrom: 4 });
  await expect.poll(bill).toEqual(['1× Pisang Goreng', '5× Es Jeruk', '4× Kentang Goreng']);

  // Whoever is quicker than the tablet scans for the next guest, whose turn comes once the bill is kept.
  const payLater = page.getByRole('button', { name: 'Bayar Nanti' });
  await tapAndScan(payLater, '8991002');
  await expect.poll(bill).toEqual(['1× Kentang Goreng']);
  const asked = page.getByRole('dialog', { name: 'Bayar Nanti' });
  await tapAndScan(payLater, '8991001');
  await asked.waitFor();
  await page.keyboard.press('Escape');
  await page.getByText('8991001 belum masuk keranjang.').waitFor();
  expect(await bill()).toEqual(['1× Kentang Goreng']);
  await tapAndScan(payLater, '8991001');
  await asked.getByLabel('Nama pembeli').fill('Sari');
  await asked.getByRole('button', { name: 'Simpan, Bayar Nanti' }).click();
  await expect.poll(bill).toEqual(['1× Es Jeruk']);

  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.setViewportSize(SCREENS.phone);
  await page.getByRole('button', { name: /^Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).waitFor();
  await scan('8991001');
  await menuReady(page);
  await page.setViewportSize(SCREENS.tablet);
  await expect.poll(bill).toEqual(['1× Es Jeruk']);

  await page.evaluate(() => appDatabase.run('UPDATE outlets SET fitur_barcode = 0'));
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await menuReady(page);
  await expect.poll(bill).toEqual(['1× Es Jeruk']);
  await page.locator('[data-menu]', { hasText: 'Pisang Goreng' }).click();
  await scan('8991002');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await expect.poll(bill).toEqual(['2× Es Jeruk', '1× Pisang Goreng']);
});

test('a keyboard opens the shift, gives a discount and is told the change, and what is typed outlives a look elsewhere', async () => {
  const { page } = await openBusiness();
  await page.evaluate(() => (location.hash = '/shift/open'));
  const opening = page.getByLabel('Modal Awal (uang di laci)');
  await opening.fill('100000');
  await page.getByRole('button', { name: 'Nanti saja, kembali ke beranda' }).click();
  await opening.waitFor({ state: 'detached' });
  await page.evaluate(() => (location.hash = '/shift/open'));
  await expect.poll(() => opening.inputValue()).toBe('100.000');
  await opening.focus();
  await scanWith(await page.context().newCDPSession(page), '8991002');
  expect(await opening.inputValue()).toBe('100.000');
  // Without the comma it would be a hundred times as much.
  await opening.fill('100');
  await opening.pressSequentially(',00');
  const refusal = page.getByText('Rupiah tidak memakai sen.');
  await refusal.waitFor();
  expect(await opening.inputValue()).toBe('100');
  await opening.pressSequentially('0');
  await refusal.waitFor({ state: 'detached' });
  expect(await opening.inputValue()).toBe('100.000');
  const opens = page.getByRole('button', { name: 'Buka Shift', exact: true });
  await expect.poll(() => opens.isEnabled()).toBe(true);
  // Sooner, it would end a scanned code.
  await page.waitForTimeout(250);
  await opening.press('Enter');
  await menuReady(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Kentang Goreng' }).click();
  await page.getByRole('button', { name: 'Diskon', exact: true }).click();
  await page.getByLabel('Nilai diskon (%)').fill('10');
  await page.keyboard.press('Enter');
  await page.getByText('Manual -10%').waitFor();
  // 150 boxes for an office take no 149 taps, and the 0 on the way takes nothing off.
  const quantity = page.getByRole('textbox', { name: 'jumlah' });
  for (const typed of ['0', '150']) await quantity.fill(typed);
  await page.getByText('2.250.000').first().waitFor();
  await quantity.fill('1');

  await page.getByRole('button', { name: 'Kosongkan keranjang' }).click();
  const question = page.getByRole('alertdialog');
  await question.waitFor();
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  const tip = page.getByLabel('Tip pelayan');
  await tip.fill('5000');
  await page.getByRole('button', { name: 'Kembali ke kasir' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await expect.poll(() => tip.inputValue()).toBe('5.000');
  await page.getByLabel('Diterima tunai').fill('1000');
  await page.keyboard.press('Enter');
  await page.getByLabel('Diterima tunai').fill('100000');
  await page.getByRole('status').getByText('Kembalian').waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('Kembalian').waitFor();
});

test('turning the tablet closes nothing, and a tap on the way to payment is never lost', async () => {
  const { page } = await openBusiness('', { screen: 'upright' });
  await openShift(page, '100000');
  await page.getByRole('button', { name: 'Pilih Meja' }).tap();
  const tables = page.getByRole('dialog', { name: 'Pilih Meja' });
  await tables.waitFor();
  for (const size of [SCREENS.phone, { width: 844, height: 390 }, SCREENS.upright]) {
    await page.setViewportSize(size);
    // The screen has then found its new layout.
    await page.evaluate(
      () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 100))),
    );
    expect(await tables.isVisible()).toBe(true);
  }
  await tables.getByRole('button', { name: 'Tutup' }).tap();
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Kentang Goreng' }).tap();
  // Also while it says what was added.
  const way = page.getByRole('button', { name: /lihat keranjang/ });
  await way.getByText('ditambahkan').waitFor();
  const { x, y, width, height } = (await way.boundingBox())!;
  await page.touchscreen.tap(x + width / 2, y + height / 2);
  await page.getByRole('button', { name: 'Diskon', exact: true }).tap();
  await page.getByLabel('Nilai diskon (%)').fill('7');
  for (const size of [SCREENS.tablet, SCREENS.upright]) {
    await page.setViewportSize(size);
    expect(await page.getByLabel('Nilai diskon (%)').inputValue()).toBe('7');
  }
  await page.getByRole('button', { name: 'Terapkan' }).tap();
  await page.getByText('Manual -7%').waitFor();
});

test('while a sale waits for the central server nothing changes it, and the cashier is told the end wherever they are', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '100000');
  await linkTablet(page, { sync_server_ready: '1', device_id: 'tablet-1', mode: 'online' });
  const asked: Route[] = [];
  await page.route('**/stok/klaim', (route) => void asked.push(route));
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).dblclick();
  await expect.poll(() => asked.length).toBe(1);
  // What is over at once isn't told at all.
  await expect.poll(() => page.getByRole('button', { name: 'Kembali ke kasir' }).isDisabled()).toBe(true);

  await page.getByRole('button', { name: 'Kasir', exact: true }).click();
  const product = (await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).boundingBox())!;
  await page.mouse.click(product.x + 40, product.y + 40);
  const later = (await page.getByText('Menyimpan…', { exact: true }).boundingBox())!;
  await page.mouse.click(later.x + 10, later.y + 10);
  await asked[0]!.fulfill({ status: 409, json: { error: 'Susu habis di pusat.' } });
  const unpaid = page.getByText('Belum dibayar. Susu habis di pusat.');
  await unpaid.waitFor();
  expect(await page.locator('[data-baris]').innerText()).toContain('1×');
  const stored = await page.evaluate(() => appDatabase.query('SELECT id FROM orders'));
  expect(stored).toEqual([]);

  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  const exact = page.getByRole('button', { name: /Uang pas/ });
  await exact.waitFor();
  // Whoever taps on at once reads it all the same.
  expect(await unpaid.count()).toBe(1);
  await exact.click();
  await unpaid.waitFor({ state: 'detached' });
  await expect.poll(() => asked.length).toBe(2);
  await page.getByRole('button', { name: 'Kasir', exact: true }).click();
  await asked[1]!.fulfill({ json: { data: {} } });
  await page.locator('[data-uji="lunas"]').waitFor();
});

test('a dish that is tapped in the moment in which the bill is kept isn’t counted, since it would go with it', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  const dish = page.locator('[data-menu]', { hasText: 'Es Jeruk' });
  await dish.click();
  const line = page.locator('[data-baris]');
  await line.getByText('1×').waitFor();
  const counted = await dish.evaluate(async (card: HTMLElement) => {
    [...document.querySelectorAll('button')].find((one) => one.textContent === 'Bayar Nanti')!.click();
    card.click();
    await new Promise(requestAnimationFrame);
    return document.querySelector('[data-baris]')!.textContent;
  });
  expect(counted).toContain('1×');
  await page.getByRole('dialog').getByRole('button', { name: 'Batal' }).click();
  await dish.click();
  await line.getByText('2×').waitFor();
});

/** The code comes before anything of what the tap begins is done. */
async function tapAndScan(button: Locator, code: string): Promise<void> {
  await button.evaluate((_, keys) => {
    const scan = () => {
      for (const key of keys)
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    };
    document.addEventListener('click', scan, { once: true });
  }, code.split('').concat('Enter'));
  await button.click();
}

interface Scanner {
  /** So many ms from one key to the next. */
  pace?: number;
  /** A wireless one sends this key late. */
  lateFrom?: number;
  end?: 'Enter' | 'Tab' | null;
}

/** The times given make it equally quick, however late the machine plays it. */
async function scanWith(
  keyboard: CDPSession,
  code: string,
  { pace = 10, lateFrom = Infinity, end = 'Enter' }: Scanner = {},
): Promise<void> {
  const start = Date.now() / 1000;
  const keys: { key: string; text?: string }[] = code.split('').map((text) => ({ key: text, text }));
  if (end) keys.push({ key: end, text: end === 'Enter' ? '\r' : undefined });
  const sent = keys.flatMap((key, place) => {
    const timestamp = start + (place * pace + (place < lateFrom ? 0 : 60)) / 1000;
    return [
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key, timestamp }),
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', key: key.key, timestamp }),
    ];
  });
  await Promise.all(sent);
}
