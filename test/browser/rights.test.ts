import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { menuReady, OWNER_PIN, signInByEmail, signInByPin, signOut, STAFF_PINS, tapPin } from './business';
import { openBusiness } from './for-test';

test('a waiter takes no bill to a payment, and a manager closes a forgotten drawer with the owner’s consent', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await page.evaluate(() =>
    appDatabase.execute(`
      UPDATE outlets SET tagih_hanya_dibuat = 0;
      UPDATE user_permissions SET can_settle_payment = 0, can_discount_item = 0
        WHERE user_id IN (SELECT id FROM users WHERE role = 'cashier');
      UPDATE users SET role = 'waiter' WHERE role = 'cashier';
      UPDATE user_permissions SET can_close_shift = 0
        WHERE user_id IN (SELECT id FROM users WHERE role = 'manager');
      INSERT INTO shifts (id, outlet_id, user_id, name, opened_at, opening_cash, status)
        SELECT 'pagi', outlets.id, users.id, 'Pagi', '2026-05-01T01:00:00.000Z', 50000, 'open' FROM outlets, users
        WHERE role = 'owner';
      INSERT INTO orders (id, local_order_number, order_type, outlet_id, shift_id, customer_name, total, status, created_at)
        SELECT 'bill', 'T1-0007', 'takeaway', id, 'pagi', 'Ratna', 57800, 'open', '2026-05-01T05:00:00.000Z' FROM outlets;
    `),
  );
  await signOut(page);
  await signInByPin(page, 'Kasir Demo', STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  const bill = page.getByRole('article', { name: 'Ratna' });
  await bill.getByRole('button', { name: 'Tambah pesanan', exact: true }).waitFor();
  expect(await bill.getByRole('button', { name: 'Bayar' }).count()).toBe(0);
  await bill.getByRole('button', { name: 'Pilihan lain untuk Ratna' }).click();
  const menu = page.getByRole('menu');
  await menu.getByText('Gabung ke bill lain…').waitFor();
  expect(await menu.getByText(/^Ba(gi|yar) /).count()).toBe(0);
  await page.keyboard.press('Escape');
  await bill.getByRole('button', { name: 'Tambah pesanan', exact: true }).click();
  await menuReady(page);
  // Drinks have a discount of their own every afternoon.
  await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
  await page.getByRole('button', { name: 'Diskon', exact: true }).click();
  await page.getByText(/^Akun ini tidak punya hak memberi diskon/).waitFor();

  await signOut(page);
  await signInByEmail(page, 'manajer@sorvena.example', 'rahasia-lain');
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/shift/summary/pagi'));
  await page.getByRole('button', { name: 'Tutup Paksa Shift' }).click();
  await page.getByLabel('Jumlah kas aktual').fill('50000');
  await page.getByRole('button', { name: 'Konfirmasi Tutup' }).click();
  await page.getByRole('dialog', { name: 'Persetujuan Tutup Shift' }).waitFor();
  await tapPin(page, OWNER_PIN);
  await page.getByText('Shift Belum Ditutup').waitFor({ state: 'detached' });
});
