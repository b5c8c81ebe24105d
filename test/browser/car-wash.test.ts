import { expect, onTestFinished, test } from 'vitest';
import { openCarWash } from '#test/central-server/arena/car-wash';
import { startCentralServer } from '#test/central-server/server';
import { openShift } from './business';
import { openBusiness } from './for-test';
import { connectByCode } from './linked-tablet';

test('a car comes in once though the answer was lost, is washed, billed with the thumb and handed over', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  openCarWash(server.business);
  const { vehicles } = server.business.carWash;
  await openShift(page, '200000');
  await connectByCode(page, server);
  await page.getByRole('navigation').getByText('Car Wash').tap();

  await page.getByRole('button', { name: 'Kendaraan Masuk', exact: true }).tap();
  const sheet = page.getByRole('dialog');
  const plate = sheet.getByLabel('Plat nomor');
  const name = sheet.getByLabel('Nama (boleh kosong)');
  await plate.fill('b 1750-trc');
  await sheet.getByRole('checkbox', { name: /Cuci Mobil/ }).tap();
  await name.fill('Pak Hendra');
  void server.disturb('/api/v1/mobile/sync/cuci/masuk', 'answer lost');
  const save = sheet.getByRole('button', { name: /^Simpan · Rp\s45\.000/ });
  await save.tap();
  await sheet.getByText('Car Wash butuh internet. Periksa koneksi lalu coba lagi.').waitFor();
  await save.tap();
  await sheet.getByAltText('QR halaman status kendaraan').waitFor();
  expect(vehicles).toMatchObject([{ plat: 'B1750TRC', nomor: 1 }]);

  // A corrected plate belongs to somebody else.
  // It stands where "Simpan" was: a second tap on that would be ignored.
  await page.waitForTimeout(400);
  await sheet.getByRole('button', { name: 'Kendaraan berikutnya' }).tap();
  await plate.fill('B1750TRC');
  await plate.blur();
  await sheet.getByText('Pelanggan lama: Pak Hendra, terakhir Cuci Mobil.').waitFor();
  expect(await name.inputValue()).toBe('Pak Hendra');
  await plate.fill('B1750TRX');
  expect(await name.inputValue()).toBe('');
  await sheet.getByRole('button', { name: 'Batal' }).tap();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Ya, buang' }).tap();

  const column = (title: string) => page.getByRole('radio', { name: title });
  await page.getByRole('button', { name: 'Dedi' }).tap();
  await page.getByRole('button', { name: 'Mulai cuci' }).tap();
  await column('Dicuci 1').tap();
  await page.getByRole('button', { name: 'Selesai', exact: true }).tap();
  await column('Selesai 1').tap();
  await page.getByRole('button', { name: 'Tagih' }).tap();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).tap();
  await page.getByRole('button', { name: /Uang pas/ }).tap();
  await page.getByRole('button', { name: 'Transaksi baru' }).waitFor();

  await page.getByRole('navigation').getByText('Car Wash').tap();
  await column('Selesai 1').tap();
  await page.getByRole('button', { name: 'Sudah diambil' }).tap();
  await page.getByText('1 B 1750 TRC sudah diambil.').waitFor();
  expect(vehicles).toMatchObject([{ status: 'diambil', pencuci_id: 'pencuci-2' }]);
});
