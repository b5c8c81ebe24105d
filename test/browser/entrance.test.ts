import type { Page } from 'playwright-core';
import { afterEach, beforeEach, inject, test } from 'vitest';
import { openApp, type OpenedApp } from './app';
import { OWNER_PIN, STAFF_PINS, startBusiness } from './business';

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
  await tap('111222');
  await page.getByText(/PIN salah/).waitFor();
  await tap(OWNER_PIN);
  await page.getByRole('heading', { name: 'Sorvena Cafe Pusat' }).waitFor();
});

test('a cashier gets in by PIN, and not where staff is managed; a manager gets in by e-mail', async () => {
  await signOut();
  await page.getByText('Cara masuk lain').click();
  await page.getByRole('button', { name: 'Masuk dengan PIN' }).click();
  await page.locator('button', { hasText: 'Kasir Demo' }).click();
  await tap(STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/admin/staff'));
  // Sent to selling, which begins with a shift.
  await page.waitForURL(/shift\/open/);

  await signOut();
  await page.getByLabel('Email').fill('manajer@sorvena.example');
  await page.getByLabel('Kata Sandi', { exact: true }).fill('rahasia-lain');
  await page.getByRole('button', { name: 'Masuk', exact: true }).click();
  await page.waitForURL(/beranda/);
});

async function signOut(): Promise<void> {
  await page.evaluate(() => (location.hash = '/semua-menu'));
  await page
    .getByRole('button', { name: /Keluar/ })
    .first()
    .click();
  const sure = page.getByRole('alertdialog').getByRole('button').last();
  await sure.click({ timeout: 1500 }).catch(() => {});
  await page.getByText('Cara masuk lain').waitFor();
}

async function tap(pin: string): Promise<void> {
  for (const key of pin) await page.getByRole('button', { name: key, exact: true }).last().click();
}
