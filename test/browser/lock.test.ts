import { beforeEach, expect, test } from 'vitest';
import type { OpenedApp } from './app';
import { addFirstItem, openShift, OWNER_PIN } from './business';
import { openBusiness } from './for-test';

let app: OpenedApp;
beforeEach(async () => {
  app = await openBusiness();
});

test('a tablet that locks itself over an open sheet lets no key through, and gives the sheet back', async () => {
  const { page } = app;
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('radio', { name: 'QRIS' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  const sheet = page.getByText('Konfirmasi Pembayaran');
  await sheet.waitFor();

  await page.clock.setFixedTime(Date.now() + 60 * 60_000);
  const lock = page.getByRole('dialog', { name: 'Terkunci' });
  await lock.waitFor();
  for (const key of ['Escape', 'Tab', 'Escape']) await page.keyboard.press(key);
  expect(await lock.locator(':focus').count()).toBe(1);
  await page.emulateMedia({ media: 'print' });
  expect([await sheet.isVisible(), await page.locator('main').isVisible()]).toEqual([false, false]);
  await page.emulateMedia({ media: null });

  // Whoever scans goods by now has no wrong PIN.
  await page.evaluate(async () => {
    for (const key of '8991002000011') {
      window.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }));
      await Promise.resolve();
    }
  });
  await page.waitForTimeout(1000);
  await lock.getByLabel('0 dari 6 angka').waitFor();

  await page.keyboard.type('9');
  await page.keyboard.press('Backspace');
  await page.keyboard.type(OWNER_PIN);
  await lock.waitFor({ state: 'detached' });
  expect(await sheet.isVisible()).toBe(true);
});
