import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import { type OpenedApp, WITH_DATABASE } from './app';
import { OWNER_PIN, signOut, STAFF_PINS, tapPin } from './business';
import { openForTest } from './for-test';
import { linkTablet, reachServer } from './linked-tablet';

let server: CentralServer;
let app: OpenedApp;
let page: Page;
beforeEach(async () => {
  server = await startCentralServer();
  app = await openForTest(WITH_DATABASE, { screen: 'phone' });
  page = app.page;
  await reachServer(page, server);
});
afterEach(() => server.close());

test('on a linked tablet the owner of the business takes the built-in account over, and renews a forgotten PIN', async () => {
  await page.getByText('Isi otomatis').waitFor();
  await linkTablet(page, { sync_server_ready: '1', mode: 'online' });
  server.business.outlets = await page.evaluate(async () => {
    await appDatabase.run(`INSERT INTO users (id, name, email, role, is_active, dikenal_pusat)
      VALUES ('ibu', 'Ibu Sari', 'ibu@warung.id', 'owner', 1, 1)`);
    return appDatabase.query<{ id: string; name: string }>('SELECT id, name FROM outlets');
  });
  await page.getByText('Isi otomatis').click();
  await page.getByRole('button', { name: 'Masuk', exact: true }).click();

  await page.getByLabel('Email owner').fill('ibu@warung.id');
  const prove = async (password: string) => {
    await page.getByLabel('Sandi akun pusat').fill(password);
    await page.getByRole('button', { name: 'Verifikasi owner' }).click();
  };
  await prove('salah');
  await page.getByText('Email atau sandi salah.').waitFor();
  await prove(' sandi dasbor ');
  await page.getByText('kini memakai akun dasbor ibu@warung.id').waitFor();

  await page.getByLabel('PIN baru', { exact: true }).fill(OWNER_PIN);
  await page.getByLabel('Ulangi PIN baru').fill(OWNER_PIN);
  await page.getByLabel('Sandi dashboard Anda').fill(' sandi dasbor ');
  await page.getByRole('button', { name: 'Simpan PIN' }).click();
  // The built-in manager has gone with the built-in owner; the cashier is left to the new one.
  await page.getByRole('button', { name: 'Nonaktifkan' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Nonaktifkan' }).click();
  await page.waitForURL(/beranda/);
  expect(server.business.accounts[0]).toMatchObject({ pin: OWNER_PIN, pinVersion: 1 });
  expect(server.business.revokedTokens).toEqual(['segar-ibu']);

  page = await app.restart();
  await page.getByText('Ibu Sari', { exact: true }).waitFor();
  await reachServer(page, server);
  await tapPin(page, OWNER_PIN);
  await page.getByRole('heading', { name: 'Sorvena Cafe Pusat' }).waitFor();

  const rina = { id: 'rina', name: 'Rina', email: 'rina@warung.id', role: 'cashier' as const };
  server.business.accounts.push({ ...rina, password: '', pin: '000111', pinVersion: 1 });
  await page.evaluate(
    (row) =>
      appDatabase.runBatch([
        appDatabase.insertRow('users', { ...row, pin_hash: 'terlupa', pin_versi: 1, dikenal_pusat: 1 }),
      ]),
    rina,
  );
  await signOut(page);
  await comeIn('Rina', '111222');
  await page.getByRole('button', { name: 'Lupa PIN?' }).click();
  await page.getByText('Minta owner atau manajer mengatur ulang PIN Anda').waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await page.getByRole('button', { name: '← Ganti Kasir' }).click();
  await comeIn('Ibu Sari', OWNER_PIN);
  await page.waitForURL(/beranda/);
  await page.evaluate(() => (location.hash = '/admin/staff'));
  await page.getByRole('button', { name: /^Rina/ }).click();
  await page.getByRole('button', { name: 'Reset PIN' }).click();
  await page.getByLabel('PIN Anda').fill(OWNER_PIN);
  await page.getByLabel('PIN baru').fill(STAFF_PINS[0]);
  await page.getByLabel('Konfirmasi PIN').fill(STAFF_PINS[0]);
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('PIN berhasil diperbarui!').waitFor();
  await signOut(page);
  await comeIn('Rina', STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
});

/** The entrance of a linked tablet opens with its people. */
async function comeIn(name: string, pin: string): Promise<void> {
  await page.locator('button', { hasText: name }).click();
  await tapPin(page, pin);
}
