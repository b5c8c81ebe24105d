import { expect, test } from 'vitest';
import { formatDay, wibDate } from '@/lib/time';
import { SCREENS, WITH_DATABASE } from './app';
import { addFirstItem, buyerName, openShift } from './business';
import { openBusiness } from './for-test';

test('guests who are seated after they were served have their deposit on the bill that they already have', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  const table = page.getByRole('button', { name: /^Meja 91/ });
  await table.tap();
  await page.getByRole('dialog').getByRole('button', { name: 'Pesanan tamu lain di meja ini' }).tap();
  const warning = page.getByRole('alertdialog').getByRole('button', { name: 'OK' });
  const menu = page.locator('[data-menu]').first();
  await warning.or(menu).first().waitFor();
  if (await warning.isVisible()) await warning.tap();
  await addFirstItem(page);
  await page.getByRole('tab', { name: /Keranjang/ }).tap();
  await (await buyerName(page)).fill('Hendra');
  await page.getByRole('button', { name: 'Bayar Nanti' }).tap();
  await table.waitFor();

  // Beside the list, whoever is expected is open already. The tablet is turned over the question.
  await page.setViewportSize(SCREENS.tablet);
  await page.evaluate(() => (location.hash = '/kasir/reservations'));
  await page.getByRole('button', { name: 'Seat', exact: true }).tap();
  const question = page.getByRole('alertdialog', { name: /Apakah nota ini milik Hendra \(DP.Rp.5\.003\)\?/ });
  await question.waitFor();
  await page.setViewportSize(SCREENS.upright);
  // The guests' panel now covers the list.
  await expect.poll(() => page.locator('.bg-tirai').count()).toBe(2);
  await question.getByRole('button', { name: 'Ya, nota mereka' }).tap();
  await question.waitFor({ state: 'detached' });

  await page.evaluate(() => (location.hash = '/kasir/tables'));
  await table.tap();
  await page.getByRole('dialog').getByRole('button', { name: 'Bayar', exact: true }).tap();
  await page.getByText('DP diterima').waitFor();
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  await table.tap();
  await page.getByRole('dialog').getByRole('button', { name: 'Bagi rata' }).tap();
  await page.getByRole('button', { name: 'Sudah dibuat' }).tap();
  await page.getByText('Bill dengan DP tidak bisa dibagi.').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  const guests = await page.evaluate(() =>
    appDatabase.getFirst(
      'SELECT status, order_id IN (SELECT id FROM orders) AS hasBill FROM dining_reservations',
    ),
  );
  expect(guests).toEqual({ status: 'seated', hasBill: 1 });
});

test('expected guests stay open until they sit, and their table can then be booked for another day only', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  await page.evaluate(() => (location.hash = '/kasir/reservations'));
  const seat = page.getByRole('button', { name: 'Seat', exact: true });
  const guests = page.getByRole('button', { name: /Hendra/ });
  await seat.waitFor();
  await guests.click();
  await page.setViewportSize(SCREENS.phone);
  await guests.click();
  await seat.click();
  await page.getByRole('button', { name: /Hendra.*Tamu Duduk/ }).waitFor();
  // Whoever was tapped by mistake may still come.
  await page.getByRole('button', { name: 'Seat di meja lain' }).waitFor();

  await page.getByRole('button', { name: 'Reservasi Baru' }).click();
  const table = page.getByLabel('Meja (opsional)');
  const day = page.getByLabel('Tanggal *');
  const [today, tomorrow, later] = [0, 1, 7].map((days) =>
    formatDay(wibDate(new Date(Date.now() + days * 86_400_000))),
  );
  // In the evening, midnight is still to come.
  await day.fill(today!);
  const hour = page.getByLabel('Jam Kedatangan *');
  await hour.fill('00.00');
  await page.getByText('Jam 00.00 hari ini sudah lewat.').waitFor();
  await page.getByRole('button', { name: 'Besok' }).click();
  expect(await day.inputValue()).toBe(tomorrow);
  await hour.fill('19.00');
  await day.fill(later!);
  await table.selectOption({ label: 'Teras · 91 (2 kursi)' });
  await day.fill(today!);
  await expect.poll(() => table.inputValue()).toBe('');
  expect(await table.locator('option', { hasText: '91' }).count()).toBe(0);

  // Whoever books it for others, too, does so knowingly.
  const book = async (name: string) => {
    await day.fill(later!);
    await hour.fill('19.00');
    await table.selectOption('m91');
    await page.getByLabel('Nama Tamu *').fill(name);
    await page.getByRole('button', { name: 'Simpan' }).click();
  };
  await book('Budi');
  await day.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Reservasi Baru' }).click();
  await book('Sari');
  const question = page.getByRole('alertdialog', { name: 'Meja 91 sudah dipesan' });
  await question.getByText(/^Budi, /).waitFor();
  expect(await page.getByText('Menyimpan...').count()).toBe(0);
  await question.getByRole('button', { name: 'Ganti meja' }).click();
  await page.getByText('Pilih meja atau jam lain.').waitFor();
  await page.getByRole('button', { name: 'Simpan' }).click();
  await question.getByRole('button', { name: 'Tetap simpan' }).click();
  await day.waitFor({ state: 'detached' });
});

test('what was ordered with a deposit is paid as it was ordered: a dish that is sold out is given back afterwards', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Pesanan DP, diambil nanti' }).click();
  await page.getByLabel('Nama pelanggan *').fill('Ani');
  await page.getByLabel('DP diterima').fill('5000');
  await page.getByRole('button', { name: 'Simpan Pesanan' }).click();
  await page.getByRole('button', { name: 'Buka Reservasi' }).click();
  await page.getByRole('button', { name: /Ani/ }).click();
  await page.getByRole('button', { name: 'Proses, pelanggan mengambil' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByText(/kembalikan uang menu yang habis lewat Retur Sebagian/).waitFor();
  expect(await page.getByRole('button', { name: 'Tolak' }).count()).toBe(0);

  await page.evaluate(() => (location.hash = '/kasir/kds'));
  await page.getByRole('button', { name: /^Tolak/ }).click();
  await page.getByRole('alertdialog', { name: /tidak bisa ditolak$/ }).waitFor();
});

test('what guests at the table have paid beforehand stays in sight while the name of whoever orders is typed', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  const seat = (change: string) =>
    page.evaluate((set) => appDatabase.run(`UPDATE dining_reservations SET ${set}`), change);
  await seat('table_id = NULL');
  await page.getByRole('button', { name: 'Pilih Meja' }).click();
  await page.getByRole('dialog').getByRole('button', { name: /^91/ }).click();
  await addFirstItem(page);
  await seat("table_id = 'm91', status = 'seated'");
  const paid = (await page.getByText('DP diterima').elementHandle())!;
  await (await buyerName(page)).pressSequentially('Bu', { delay: 300 });
  await page.waitForTimeout(300);
  expect(await paid.evaluate((line) => line.isConnected)).toBe(true);
});

test('whoever goes back from dishes that aren’t marked as made, or from the question itself, has said nothing about the deposit of the guests there', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 1'));
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  const table = page.getByRole('button', { name: /^Meja 91/ });
  await table.click();
  await page.getByRole('dialog').getByRole('button', { name: 'Pesanan tamu lain di meja ini' }).click();
  const warning = page.getByRole('alertdialog').getByRole('button', { name: 'OK' });
  await warning.or(page.locator('[data-menu]').first()).first().waitFor();
  if (await warning.isVisible()) await warning.click();
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await table.waitFor();
  // Another tablet has seated them.
  await page.evaluate(() => appDatabase.run("UPDATE dining_reservations SET status = 'seated'"));

  const question = page.getByRole('alertdialog', { name: /Apakah nota ini milik Hendra/ });
  const unmade = page.getByRole('alertdialog', { name: 'Masih ada menu yang belum dibuat' });
  const pay = async (way: string) => {
    await table.click();
    await page.getByRole('dialog').getByRole('button', { name: way, exact: true }).click();
    await unmade.waitFor();
    // By then, who sits there has been looked up.
    await page.waitForTimeout(500);
  };
  await pay('Bayar');
  await page.keyboard.press('Escape');
  await unmade.waitFor({ state: 'detached' });
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  // The sheet in which friends share the bill doesn't lie above the question either.
  await pay('Bagi rata');
  await unmade.getByRole('button', { name: 'Sudah dibuat' }).click();
  await question.waitFor();
  await page.keyboard.press('Escape');
  // A quick tap may come before the question, and would pay it without their deposit.
  const payExactly = page.locator('button', { hasText: 'Uang pas' });
  expect(await payExactly.isDisabled()).toBe(true);
  await question.getByRole('button', { name: 'Ya, nota mereka' }).click();
  await page.getByText('DP diterima').waitFor();
  await expect.poll(() => payExactly.isEnabled()).toBe(true);
});

/** Runs in the browser: a room with one table, booked for now. */
async function bookTable(): Promise<void> {
  const { getFirst, insertRow, run, runBatch } = appDatabase;
  const { outlet_id } = (await getFirst<{ outlet_id: string }>(
    'SELECT outlet_id FROM dining_rooms LIMIT 1',
  ))!;
  const wib = new Date(Date.now() + 7 * 3_600_000).toISOString();
  await run('UPDATE dining_rooms SET is_active = 0');
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
  await run('DELETE FROM dining_reservations');
  await runBatch([
    insertRow('dining_rooms', { id: 'teras', outlet_id, name: 'Teras', is_active: 1 }),
    insertRow('dining_tables', {
      id: 'm91',
      room_id: 'teras',
      table_number: '91',
      capacity: 2,
      pos_x: 60,
      pos_y: 60,
      is_active: 1,
    }),
    insertRow('dining_reservations', {
      id: 'pesan',
      outlet_id,
      table_id: 'm91',
      customer_name: 'Hendra',
      reservation_date: wib.slice(0, 10),
      arrival_time: wib.slice(11, 16),
      deposit_amount: 5003,
      status: 'confirmed',
    }),
  ]);
}
