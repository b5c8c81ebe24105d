import { expect, inject, onTestFinished, test } from 'vitest';
import { openApp } from './app';
import { beginFirstSale, OWNER_PIN, photographPayment, signInByPin, untilPaid } from './business';
import { openBusiness } from './for-test';
import { closeFiles, forbidPageToWrite } from './safari';

test('the last Chrome for old versions of Windows sells like any other', async () => {
  const { page } = await openBusiness();
  await page.addInitScript(() => {
    for (const name of ['toReversed', 'toSorted', 'toSpliced', 'with']) {
      Reflect.deleteProperty(Array.prototype, name);
    }
    Reflect.deleteProperty(URL, 'canParse');
    BeforeUnloadEvent.prototype.preventDefault = () => undefined;
  });
  await page.reload();
  await beginFirstSale(page);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await untilPaid(page);

  await page.evaluate(() => (location.hash = '/admin/outlet-settings'));
  await page.getByLabel('Nama Outlet').fill('Warung Ratna');
  const asked = page.waitForEvent('dialog');
  await page.evaluate(() => setTimeout(() => location.reload()));
  expect((await asked).type()).toBe('beforeunload');
  await (await asked).accept();
});

test('the tiles of the home screen show their drawings where browsers stretch nothing in a button', async () => {
  const { page } = await openBusiness();
  await page.evaluate(() => {
    const style = document.createElement('style');
    style.textContent = '@layer browser { button { align-items: flex-start } }';
    // Below all layers of the app.
    document.head.prepend(style);
  });
  const drawing = page.getByRole('main').getByRole('button', { name: /Kasir/ }).locator('img');
  expect((await drawing.boundingBox())!.width).toBeGreaterThan(50);
});

test('Safari before version 26, whose pages cannot write files, stores photos and backups, also after it has closed the files', async () => {
  const { page } = await openBusiness();
  await forbidPageToWrite(page);
  await page.reload();
  await beginFirstSale(page);
  await page.getByRole('radio', { name: 'Transfer' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await (await photographPayment(page)).click();
  await untilPaid(page);

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await page.evaluate(() => (location.hash = '/admin/backup'));
  await page.getByLabel(/^Sandi cadangan baru/).fill('rahasia-1');
  await page.getByLabel('Ulangi sandi cadangan baru').fill('rahasia-1');
  await press('Setel Sandi Cadangan');
  await page.getByText('Sandi cadangan disimpan.').waitFor();
  await closeFiles(page);
  await press('Buat Backup Sekarang');
  await page.getByText('✅ Tersimpan di').waitFor();

  await press('Restore');
  await press('Lanjutkan');
  await page.getByLabel(/HAPUS/).fill('HAPUS');
  await press('Lanjutkan');
  await page.getByLabel('PIN owner', { exact: true }).fill(OWNER_PIN);
  await closeFiles(page);
  await press('Restore Sekarang');
  await press('Cadangkan lalu pulihkan');
  await signInByPin(page, 'Owner Sorvena', OWNER_PIN);
  await page.waitForURL(/beranda/);

  await page.evaluate(() => (location.hash = '/settings/connection'));
  await press('Reset Penuh Tablet');
  await page.getByLabel(/RESET/).fill('RESET');
  await closeFiles(page);
  await press('Cadangkan lalu Reset');
  await press('Buka Ulang Aplikasi');
  await page.getByText('Isi otomatis').waitFor();
});

test('a browser that cannot keep the data says so before there is any', async () => {
  const { page, close } = await openApp('about:blank');
  onTestFinished(() => close());
  await page.addInitScript(() => Reflect.deleteProperty(StorageManager.prototype, 'getDirectory'));
  await page.goto(inject('appUrl'));
  await page.getByText('Pakai Chrome atau Edge versi terbaru.').waitFor();
});
