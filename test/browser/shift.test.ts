import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { BLIND_MS } from '@/components/use-steady-order';
import { openShift, signInByEmail, signInByPin, signOut, STAFF_PINS, tapPin } from './business';
import { openBusiness } from './for-test';
import { arriveAt, WITH_DATABASE } from './app';

const [CASHIER_PIN, MANAGER_PIN] = STAFF_PINS;

let page: Page;

beforeEach(async () => {
  ({ page } = await openBusiness(WITH_DATABASE));
});

test('a cashier takes over unpaid bills and the cash left, and a superior allows a second drawer', async () => {
  await page.evaluate(() =>
    appDatabase.execute(`
      INSERT INTO shifts (id, outlet_id, user_id, name, opened_at, status)
        SELECT 'pagi', outlets.id, users.id, 'Pagi', '2026-05-01T01:00:00.000Z', 'closed' FROM outlets, users
        WHERE role = 'owner';
      INSERT INTO orders (id, local_order_number, order_type, outlet_id, shift_id, customer_name, total, status, created_at)
        SELECT 'bill', 'T1-0007', 'takeaway', id, 'pagi', 'Ratna', 57800, 'open', '2026-05-01T05:00:00.000Z' FROM outlets;
      INSERT INTO laci_terbuka_pusat (id, outlet_id, user_id, device_id, device_name, opened_at)
        SELECT 'lain', outlets.id, users.id, 'd2', 'Tablet Teras', '2026-05-01T02:00:00.000Z' FROM outlets, users
        WHERE role = 'cashier';
      INSERT INTO app_settings (key, value)
        SELECT 'sisa_laci:' || id, '{"jumlah":150000,"nama":"Pagi","ditutup":"2026-05-01T05:00:00.000Z"}' FROM outlets;
    `),
  );
  await signOut(page);
  await signInByPin(page, 'Kasir Demo', CASHIER_PIN);
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByText('Laci shift Pagi di perangkat ini meninggalkan').waitFor();
  const cash = page.getByLabel('Modal Awal (uang di laci)');
  await expect.poll(() => cash.inputValue()).toBe('150.000');
  const open = page.getByRole('button', { name: 'Buka Shift', exact: true });
  await page.getByRole('button', { name: 'Centang daftar pesanan' }).waitFor();
  expect(await open.count()).toBe(0);
  await page.getByText('Saya sudah menerima daftar 1 pesanan').click();
  await open.click();
  await page.getByText('Shift Anda masih terbuka di Tablet Teras').waitFor();
  const ask = page.getByRole('button', { name: 'Minta persetujuan owner atau manajer' });
  await expect.poll(() => ask.evaluate(isInSight)).toBe(true);
  await ask.click();
  await tapPin(page, MANAGER_PIN);
  await page.locator('[data-menu]').first().waitFor();

  // Closed without a PIN, the pad leaves what was typed; with one, the same tap goes on.
  await page.evaluate(() => (location.hash = '/shift/cash'));
  const amount = page.getByLabel('Jumlah', { exact: true });
  await amount.fill('20000');
  // Begun in the wrong direction, it is turned round as it stands.
  await page.getByText('− Cash Out').click();
  await page.getByLabel('Untuk apa').selectOption('lain');
  await page.getByLabel('Keterangan').fill('Parkir');
  const pad = page.getByRole('dialog', { name: 'Persetujuan Kas Keluar' });
  await page.getByRole('button', { name: 'Catat' }).click();
  await pad.getByText('Rp 20.000').waitFor();
  await pad.getByRole('button', { name: 'Tutup' }).click();
  await page.getByRole('button', { name: 'Catat' }).click();
  await pad.waitFor();
  await tapPin(page, MANAGER_PIN);
  await page.getByText('Mutasi kas tercatat').waitFor();
  await page.getByText('+ Cash In').click();
  await expect.poll(() => amount.inputValue()).toBe('');

  // The drawer is the cashier's: whoever signs in next has none.
  await signOut(page);
  await signInByEmail(page, 'manajer@sorvena.example', 'rahasia-lain');
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByText('Shift belum dibuka').waitFor();
});

test('a tablet whose date an empty battery has set back amid a shift says so beside the menu', async () => {
  await openShift(page, '100000');
  await page.clock.setFixedTime('2019-01-01T02:00:00Z');
  await arriveAt(page, '/pos');
  const notice = page.getByText(/^Tanggal tablet ini 01\/01\/2019 09.00. Shift ini dibuka/);
  await notice.waitFor();
  await page.clock.setFixedTime(Date.now());
  await notice.waitFor({ state: 'detached' });
});

test('a drawer of a tablet that has no line is said to be elsewhere, and its recap tells what came after it was closed', async () => {
  await page.evaluate(() =>
    appDatabase.execute(`
      INSERT INTO shifts (id, outlet_id, user_id, opened_at, status)
        SELECT 'bazar', outlets.id, users.id, '2026-05-01T01:00:00.000Z', 'open' FROM outlets, users WHERE role = 'owner';
      INSERT INTO laci_terbuka_pusat (id, outlet_id, user_id, device_id, device_name, opened_at)
        SELECT id, outlet_id, user_id, 'd2', 'Tablet Bazar', opened_at FROM shifts;
    `),
  );
  await page.evaluate(() => (location.hash = '/shift/summary/bazar'));
  await page.getByText(/^Laci ini dibuka di Tablet Bazar\./).waitFor();
  await page.getByRole('button', { name: 'Tutup Paksa Shift' }).click();
  await page.getByLabel('Jumlah kas aktual').fill('0');
  await page.getByRole('button', { name: 'Konfirmasi Tutup' }).click();
  await page.getByText('Shift Belum Ditutup').waitFor({ state: 'detached' });
  await page.evaluate(() =>
    appDatabase.run(`
      INSERT INTO orders (id, local_order_number, order_type, outlet_id, shift_id, total, payment_method, status, created_at)
        SELECT 'nota', 'T1-0008', 'takeaway', id, 'bazar', 57800, 'cash', 'paid', '2026-05-03T05:00:00.000Z' FROM outlets`),
  );
  await page.getByText(/^Rp\s57\.800 tunai masuk ke laci ini sesudah ditutup/).waitFor();
});

test('beside a drawer that is still open here, no cash is proposed, and some must be typed', async () => {
  await page.evaluate(() =>
    appDatabase.execute(`
      INSERT INTO shifts (id, outlet_id, user_id, name, opened_at, status)
        SELECT 'lupa', outlets.id, users.id, 'Pagi', '2026-05-01T01:00:00.000Z', 'open' FROM outlets, users
        WHERE role = 'cashier';
      INSERT INTO orders (id, local_order_number, order_type, outlet_id, shift_id, total, status, created_at)
        SELECT 'bill-' || value, 'T1-' || value, 'takeaway', outlets.id, 'lupa', 9000, 'open', '2026-05-01T05:00:00.000Z'
        FROM outlets, json_each('[1, 2, 3, 4, 5, 6, 7, 8]');
      INSERT INTO app_settings (key, value)
        SELECT 'sisa_laci:' || id, '{"jumlah":300000,"nama":"Malam","ditutup":"2026-04-30T15:00:00.000Z"}' FROM outlets;
    `),
  );
  await page.evaluate(() => (location.hash = '/shift/open'));
  await page.getByText('8 pesanan belum dibayar').waitFor();
  const warning = page.getByText('Laci Kasir Demo masih terbuka di tablet ini sejak 01/05/2026 08.00');
  await expect.poll(() => warning.evaluate(isInSight)).toBe(true);
  const cash = page.getByLabel('Modal Awal (uang di laci)');
  await page.getByRole('button', { name: 'Isi modal awal' }).click();
  expect(await cash.inputValue()).toBe('');
  expect(await cash.evaluate((field) => field === document.activeElement)).toBe(true);
  await cash.press('Enter');
  await cash.fill('0');
  await page.getByRole('button', { name: 'Buka Shift', exact: true }).waitFor();
  expect(await page.evaluate(() => appDatabase.query('SELECT id FROM shifts'))).toEqual([{ id: 'lupa' }]);

  // Once it is closed, what was left in it is known.
  await page.getByRole('button', { name: 'Tutup laci Kasir Demo' }).click();
  await page.getByRole('button', { name: 'Tutup Paksa Shift' }).waitFor();
  await page.evaluate(() => appDatabase.run("UPDATE shifts SET status = 'closed'"));
  await page.evaluate(() => (location.hash = '/shift/open'));
  await expect.poll(() => cash.inputValue()).toBe('300.000');

  // Who forces it closed says only what was counted, not whether that stayed there.
  await page.evaluate(() => appDatabase.run("UPDATE shifts SET status = 'open'"));
  await page.getByRole('button', { name: 'Tutup laci Kasir Demo' }).click();
  await page.getByRole('button', { name: 'Tutup Paksa Shift' }).click();
  await page.getByLabel('Jumlah kas aktual').fill('316200');
  await page.getByRole('button', { name: 'Konfirmasi Tutup' }).click();
  await page.getByText('Shift Belum Ditutup').waitFor({ state: 'detached' });
  await page.evaluate(() => (location.hash = '/shift/open'));
  await page.getByRole('checkbox', { name: /Saya sudah menerima daftar/ }).click();
  await page.getByRole('button', { name: 'Isi modal awal' }).waitFor();
  expect(await cash.inputValue()).toBe('');
});

test('where the checkout closes under its cashier’s hands, by a drawer closed elsewhere or by another account, the guests’ money is known', async () => {
  const notice = page.getByRole('alertdialog', { name: 'Pembayaran yang belum tersimpan' });
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('radio', { name: 'QRIS' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByText('Konfirmasi Pembayaran').waitFor();
  await page.evaluate(() => appDatabase.run("UPDATE shifts SET status = 'closed'"));
  await notice.getByText('Mungkin dibayar').waitFor();
  await notice.getByRole('button', { name: 'Mengerti' }).click();

  await page.getByRole('button', { name: 'Buka Shift Sekarang' }).click();
  await openShift(page, '100000');
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Bagi rata…').click();
  await page.getByRole('button', { name: 'Lanjut bayar 2 orang' }).click();
  const sheet = page.locator('[data-uji="bayar-campuran"]');
  await sheet.getByRole('button', { name: 'Tunai' }).click();
  await sheet.getByRole('button', { name: 'Terima tunai' }).click();
  await sheet.getByText('Sudah dibayar').waitFor();
  await page.clock.setSystemTime(Date.now() + 60 * 60_000);
  const leave = page.getByRole('button', { name: 'Logout & ganti akun' });
  await leave.waitFor();
  // A finger that comes as soon as the lock does is ignored.
  await page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), BLIND_MS);
  await leave.click();
  await signInByPin(page, 'Kasir Demo', CASHIER_PIN);
  await notice.getByText('Sudah diterima').waitFor();
  expect(await notice.getByText('Es Jeruk').count()).toBe(1);
});

/** Not below the fold, nor under the buttons at the foot. */
function isInSight(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}
