import { inject, onTestFinished, test } from 'vitest';
import { openApp } from './app';
import { addFirstItem, openShift, OWNER_PIN, photographPayment, tapPin } from './business';
import { openBusiness } from './for-test';

test('the last Chrome for old versions of Windows sells like any other', async () => {
  const { page } = await openBusiness();
  await page.addInitScript(() => {
    for (const name of ['toReversed', 'toSorted', 'toSpliced', 'with']) {
      Reflect.deleteProperty(Array.prototype, name);
    }
    Reflect.deleteProperty(URL, 'canParse');
  });
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).waitFor();
});

test('Safari before version 26, whose pages cannot write files, stores a payment with its photo', async () => {
  const { page } = await openBusiness();
  await page.addInitScript(() => Reflect.deleteProperty(FileSystemFileHandle.prototype, 'createWritable'));
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('radio', { name: 'Transfer' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await (await photographPayment(page)).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).waitFor();
});

test('a browser that cannot keep the data says so before there is any', async () => {
  const { page, close } = await openApp('about:blank');
  onTestFinished(() => close());
  await page.addInitScript(() => Reflect.deleteProperty(StorageManager.prototype, 'getDirectory'));
  await page.goto(inject('appUrl'));
  await page.getByText('Pakai Chrome atau Edge versi terbaru.').waitFor();
});
