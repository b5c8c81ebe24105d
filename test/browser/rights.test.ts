import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import {
  menuReady,
  openShift,
  OWNER_PIN,
  signInByEmail,
  signInByPin,
  signOut,
  STAFF_PINS,
  tapPin,
} from './business';
import { openBusiness } from './for-test';

test('a waiter takes no bill to a payment but gets its tip, and a manager closes a forgotten drawer with the owner’s consent', async () => {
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
      INSERT INTO orders (id, local_order_number, order_type, outlet_id, shift_id, waiter_id, customer_name, total, status, created_at)
        SELECT 'bill', 'T1-0007', 'takeaway', outlets.id, 'pagi', users.id, 'Ratna', 57800, 'open', '2026-05-01T05:00:00.000Z'
        FROM outlets, users WHERE role = 'waiter';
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
  await page.getByRole('button', { name: 'Kirim ke Dapur' }).click();
  await bill.waitFor();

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

  // Whoever takes the money, the guest's tip is the waiter's.
  await page.evaluate(() => (location.hash = '/shift/open'));
  await page.getByText('Saya sudah menerima daftar 1 pesanan').click();
  await openShift(page, '50000');
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await bill.getByRole('button', { name: 'Bayar' }).click();
  await page.getByLabel('Tip pelayan').fill('5000');
  const tipped = page.getByLabel('Untuk pelayan').locator('option:checked');
  await expect.poll(() => tipped.innerText()).toBe('Kasir Demo');
});
