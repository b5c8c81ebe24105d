import type { Page } from 'playwright-core';
import { afterEach, beforeEach, inject, test } from 'vitest';
import { openApp, type OpenedApp } from './app';
import { OWNER_PIN, signInByPin, signOut, STAFF_PINS, startBusiness, tapPin } from './business';

let app: OpenedApp;
let page: Page;

beforeEach(async () => {
  app = await openApp(inject('appUrl'));
  page = app.page;
  page.setDefaultTimeout(15_000);
  await startBusiness(page);
});
afterEach(() => app.close());

test('the owner comes back after a restart with the PIN, and a wrong one stays out', async () => {
  page = await app.restart();
  await page.getByText('Masukkan PIN').waitFor();
  await tapPin(page, '111222');
  await page.getByText(/PIN salah/).waitFor();
  await tapPin(page, OWNER_PIN);
  await page.getByRole('heading', { name: 'Sorvena Cafe Pusat' }).waitFor();
});

test('a cashier gets in by PIN, and not where staff is managed; a manager gets in by e-mail', async () => {
  await signOut(page);
  await signInByPin(page, 'Kasir Demo', STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/admin/staff'));
  // Sent to selling, which begins with a shift.
  await page.waitForURL(/shift\/open/);

  await signOut(page);
  await page.getByLabel('Email').fill('manajer@sorvena.example');
  await page.getByLabel('Kata Sandi', { exact: true }).fill('rahasia-lain');
  await page.getByRole('button', { name: 'Masuk', exact: true }).click();
  await page.waitForURL(/beranda/);
});
