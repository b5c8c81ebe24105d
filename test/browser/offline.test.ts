import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, inject, onTestFinished, test } from 'vitest';
import { isOlderThan, openApp } from './app';
import { beginFirstSale, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';
import { serveFiles } from './serve';

test('without a network the app starts again and sells', async () => {
  const app = await openBusiness('', { keepsApp: true });
  await app.page.evaluate(() => navigator.serviceWorker.ready);
  const page = await app.restart({ offline: true });
  await page.getByText('Masukkan PIN').waitFor();
  await beginFirstSale(page);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).waitFor();
});

test('behind a host that isolates its pages the app starts from its own copy, time and again', async () => {
  const server = await serveFiles(inject('appFiles'), {
    'Cross-Origin-Opener-Policy': 'same-origin',
    'Cross-Origin-Embedder-Policy': 'require-corp',
  });
  onTestFinished(() => server.close());
  const app = await openApp(server.url, { keepsApp: true });
  onTestFinished(() => app.close());
  await app.page.getByText('Isi otomatis').waitFor();
  await app.page.evaluate(() => navigator.serviceWorker.ready);
  for (let start = 2; start <= 3; start += 1) {
    const page = await app.restart({ offline: true });
    await page.getByText('Isi otomatis').waitFor();
  }
});

test('a screen that could not be fetched opens at the next tap once the network is back, with the cart', async () => {
  const { page } = await openBusiness();
  let isDown = true;
  await page.route('**/CheckoutPage-*.js', (route) => (isDown ? route.abort() : route.continue()));
  await page.reload();
  await beginFirstSale(page);
  await page.getByText('Layar ini tidak bisa dibuka').waitFor();

  isDown = false;
  await page.evaluate(() => history.back());
  await page.waitForTimeout(1000);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  // Before version 156, Chromium never asks again for a file that it once couldn't fetch.
  if (isOlderThan(156, page)) {
    await page.getByRole('button', { name: 'Muat ulang' }).click();
    await tapPin(page, OWNER_PIN);
  }
  await page.getByRole('button', { name: /Uang pas/ }).waitFor();
});

test('what a poor line has kept from the app is there once the tablet was locked', async () => {
  const page = await openIncomplete();
  const started = page.waitForEvent('domcontentloaded');
  await page.getByRole('button', { name: 'Kunci' }).click();
  await started;
  await beginFirstSale(page);
  await page.getByRole('button', { name: /Uang pas/ }).waitFor();
});

test('what somebody fills in waits behind the lock, also where the app lacks a file', async () => {
  const page = await openIncomplete();
  const asked: string[] = [];
  page.on('dialog', (dialog) => {
    asked.push(dialog.type());
    void dialog.dismiss();
  });
  await page.evaluate(() => (location.hash = '/admin/outlet-settings'));
  const name = page.getByLabel('Nama Outlet');
  await name.fill('Warung Ratna');
  await page.clock.setFixedTime(Date.now() + 60 * 60_000);
  const lock = page.getByRole('dialog', { name: 'Terkunci' });
  await lock.waitFor();
  await page.keyboard.type(OWNER_PIN);
  await lock.waitFor({ state: 'detached' });
  expect([asked, await name.inputValue()]).toEqual([[], 'Warung Ratna']);
});

test('the counter opens only together with what prints for the kitchen', async () => {
  const folder = join(inject('appFiles'), 'assets');
  const names = await readdir(folder);
  const needed = new Set(names.filter((name) => name.startsWith('CashierPage-')));
  let code = '';
  // A set also goes through what is added meanwhile.
  for (const name of needed) {
    const text = await readFile(join(folder, name), 'utf8');
    code += text;
    for (const [, other] of text.matchAll(/(?:from|import)"\.\/([^"]+\.js)"/g)) needed.add(other!);
  }
  expect(code.includes('Printer dapur dan bar belum diatur di perangkat ini.')).toBe(true);
});

/** As on a tablet's first day, when the browser has no copy yet: the checkout was lost, and all came later. */
async function openIncomplete(): Promise<Page> {
  const { page } = await openBusiness('', { keepsApp: true });
  await page.evaluate(async () => {
    for (const copy of await navigator.serviceWorker.getRegistrations()) await copy.unregister();
  });
  await page.addInitScript(() => {
    const copies = navigator.serviceWorker;
    const register = copies.register.bind(copies);
    copies.register = async (...script) => {
      await new Promise((resolve) => addEventListener('line-is-back', resolve));
      return register(...script);
    };
  });
  await page.addInitScript(() =>
    addEventListener('vite:preloadError', () => (document.documentElement.dataset.lost = 'file')),
  );
  await page.route('**/CheckoutPage-*.js', (route) => route.abort());
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.locator('[data-lost]').waitFor({ state: 'attached' });
  await page.evaluate(() => dispatchEvent(new Event('line-is-back')));
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  return page;
}
