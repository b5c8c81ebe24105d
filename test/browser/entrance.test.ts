import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import type { OpenedApp } from './app';
import {
  OWNER_PIN,
  signInByEmail,
  signInByPin,
  signOut,
  STAFF_PINS,
  startBusiness,
  tapPin,
} from './business';
import { openBusiness, openForTest } from './for-test';

const LOCK_MS = 5 * 60_000;

let app: OpenedApp;
let page: Page;

const open = async (opened: Promise<OpenedApp>) => {
  app = await opened;
  page = app.page;
};

test.each(buildSettings.builtInAccounts)(
  'the $role renews the built-in credentials and comes back after a restart, a lock-out and a sign-out',
  async ({ role, name, email, password, pin }) => {
    await open(openForTest());
    const byEmail = role !== 'cashier';
    const enter = (secret: string, digits: string) =>
      byEmail ? signInByEmail(page, email, secret) : signInByPin(page, name, digits);
    if (role === 'owner') {
      await startBusiness(page);
    } else {
      await enter(password, pin);
      if (byEmail) {
        await page.getByLabel(/^Sandi baru/).fill('rahasia-baru');
        await page.getByLabel('Ulangi sandi baru').fill('rahasia-baru');
      }
      await page.getByLabel('PIN baru', { exact: true }).fill(OWNER_PIN);
      await page.getByLabel('Ulangi PIN baru').fill(OWNER_PIN);
      await page.getByRole('button', { name: 'Simpan' }).click();
    }
    await page.waitForURL(/beranda/);

    page = await app.restart();
    await page.clock.install();
    await page.getByText('Masukkan PIN').waitFor();
    for (let turn = 0; turn < 4; turn += 1) {
      await tapPin(page, '111222');
      await page.getByText(/PIN salah/).waitFor();
    }
    await tapPin(page, '111222');
    const locked = page.getByText('Terlalu banyak percobaan yang salah. Coba lagi dalam 5 menit.');
    await locked.waitFor();
    await tapPin(page, OWNER_PIN);
    await locked.waitFor();
    await page.clock.fastForward(LOCK_MS);
    await tapPin(page, OWNER_PIN);
    await page.getByRole('heading', { name: 'Sorvena Cafe Pusat' }).waitFor();

    await signOut(page);
    if (role === 'owner') {
      // It was given with the tablet: nobody has to remember it.
      await page.getByRole('button', { name: 'Owner: email dan sandi' }).click();
      expect(await page.getByLabel('Email').inputValue()).toBe(email);
    }
    await enter('rahasia-baru', OWNER_PIN);
    await page.waitForURL(/beranda/);
  },
);

test('who forgets the PIN gets a new one for the answer to the own question', async () => {
  await open(openBusiness());
  await signOut(page);
  await signInByPin(page, 'Kasir Demo', STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/settings/account'));
  await page.getByRole('tab', { name: 'Pemulihan' }).click();
  await page.getByLabel('Jawaban').fill('Si Belang');
  const secret = page.getByLabel(/^Password atau PIN Anda/);
  await secret.fill(STAFF_PINS[0]);
  expect(await secret.evaluate(howItHides)).toEqual(['text', 'off', 'disc']);
  await page.getByRole('button', { name: 'Simpan Pertanyaan' }).click();
  await page.getByText('Pertanyaan keamanan tersimpan.').waitFor();

  await signOut(page);
  await signInByPin(page, 'Kasir Demo', '111222');
  await page.getByRole('button', { name: 'Lupa PIN?' }).click();
  const answer = page.getByLabel('Jawaban');
  const newPin = page.getByLabel('PIN baru, 6 angka');
  expect(await newPin.evaluate(howItHides)).toEqual(['text', 'off', 'disc']);
  // Where the browser can't hide it otherwise, being kept is better than being read.
  await page.evaluate(() => (CSS.supports = () => false));
  await answer.fill('Si Putih');
  expect(await newPin.evaluate(howItHides)).toEqual(['password', 'off', 'disc']);
  for (const label of ['PIN baru, 6 angka', 'Ulangi PIN baru']) await page.getByLabel(label).fill('604817');
  await page.getByRole('button', { name: 'Simpan PIN baru' }).click();
  await page.getByText('Jawaban tidak cocok.').waitFor();
  await answer.fill(' si  belang');
  await page.getByRole('button', { name: 'Simpan PIN baru' }).click();
  await page.getByText('PIN baru tersimpan.').waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await tapPin(page, '604817');
  await page.waitForURL(/beranda/);
});

/** What is typed into a password field, the browser offers to keep, and types it for whoever comes next. */
function howItHides(field: HTMLElement): (string | null)[] {
  const { webkitTextSecurity } = getComputedStyle(field) as unknown as Record<string, string>;
  return [field.getAttribute('type'), field.getAttribute('autocomplete'), webkitTextSecurity ?? null];
}
