import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { addFirstItem, openShift } from './business';
import { openBusiness } from './for-test';
import { reachServer } from './linked-tablet';

test('an owner connects the tablet, sends a refused bill again, and makes the tablet ready for others', async () => {
  const { page } = await openBusiness();
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { sync: central } = server.business;
  await reachServer(page, server);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  // The minute's own run may go at that moment: whoever presses meanwhile is told so, and presses again.
  const sync = async () => {
    // One that begins beneath the finger takes the button away, and nothing opens.
    const button = page.getByRole('button', { name: 'Sync Sekarang', exact: true });
    const opened = page.getByRole('dialog', { name: 'Sinkronisasi Data' });
    await expect
      .poll(async () => {
        if (!(await opened.isVisible())) await button.click({ timeout: 5000 }).catch(() => undefined);
        return opened.isVisible();
      })
      .toBe(true);
    // What was said of it stands on the page, too.
    await page
      .getByText(/^Sinkronisasi (selesai!|belum dijalankan)/)
      .last()
      .waitFor();
    const isDone = await page.getByText('Sinkronisasi selesai!').isVisible();
    await press('Tutup');
    if (!isDone) await sync();
  };
  await page.evaluate(() => (location.hash = '/settings/connection'));
  await press('Daftarkan Perangkat');
  await press('Saya Setuju, Lanjutkan');
  await page.getByLabel('Email owner / manajer').fill('ibu@warung.id');
  await page.getByLabel('Sandi', { exact: true }).fill(' sandi dasbor ');
  await press('Hubungkan ke Server');
  await page.getByText('Terhubung ke: Warung Ibu').waitFor();
  await press('Daftarkan Perangkat');
  await press('Hilangkan semua contoh');
  await page.getByText(/Kode perangkat ini: K2\. \d+ baris data contoh dihapus/).waitFor();

  central.overrule = (table) =>
    table === 'orders'
      ? { status: 'rejected', kode: 'uang_ganda', error: 'kasirnya belum dikenal' }
      : undefined;
  await sync();
  await page.getByText('1 nota berhenti dikirim ke pusat').waitFor();
  await page.getByText('· Kasirnya belum dikenal').waitFor();

  central.overrule = undefined;
  await press('Coba Kirim Lagi');
  await page.getByText('1 nota diantre ulang. Ketuk Sync Sekarang.').waitFor();
  await sync();
  await page.getByText('Semua terkirim').waitFor();
  expect(central.records.rows('orders')).toMatchObject([{ status: 'paid' }]);

  await press('Reset Penuh Tablet');
  await page.getByLabel(/RESET/).fill('RESET');
  await press('Reset Penuh');
  await page.getByText('Tablet sudah direset.').waitFor();
  // Back finds no screen of the former owner any more.
  await page.locator('main').waitFor({ state: 'detached' });
  await page.goBack();
  await press('Buka Ulang Aplikasi');
  await page.getByText('Isi otomatis').waitFor();
});
