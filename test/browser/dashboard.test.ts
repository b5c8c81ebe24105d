import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { WITH_DATABASE } from './app';
import { OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';
import { linkTablet, reachServer, shareMasters } from './linked-tablet';

const TICKET = '/api/v1/mobile/sync/dasbor/tiket';

test('the PIN that unlocks the tablet opens the dashboard too, in a window that waits for its ticket', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { accounts } = server.business;
  await reachServer(page, server);
  const owner = await page.evaluate(async () => {
    await appDatabase.run("UPDATE users SET dikenal_pusat = 1 WHERE role = 'owner'");
    return (await appDatabase.query<{ id: string }>("SELECT id FROM users WHERE role = 'owner'"))[0]!.id;
  });
  accounts[0]!.id = owner;
  await shareMasters(page, server);
  await linkTablet(page, { sync_server_ready: '1', mode: 'online' });
  await page.context().route(`${ALAMAT_SERVER_BAWAAN}/login`, (route) => route.fulfill({ body: 'Dasbor' }));

  // The server has no PIN of this owner yet: it is made here.
  await page.evaluate(() => (location.hash = '/kelola-usaha'));
  await page.reload();
  await tapPin(page, OWNER_PIN);
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Buat PIN owner');
  for (const label of ['PIN baru 6 angka', 'Ulangi PIN baru']) await page.getByLabel(label).fill(OWNER_PIN);
  await page.getByLabel('Sandi dashboard').fill('salah');
  await press('Simpan PIN');
  await page.getByText('Sandi dashboard salah.').waitFor();
  await page.getByLabel('Sandi dashboard').fill(accounts[0]!.password);
  await inWindow(page, () => press('Simpan PIN'));
  const changes = await page.evaluate(() =>
    appDatabase.query("SELECT 1 FROM audit_log WHERE action = 'pin_change'"),
  );
  expect(changes).toHaveLength(1);

  await page.reload();
  await page.getByRole('dialog', { name: 'Terkunci' }).waitFor();
  await inWindow(page, () => tapPin(page, OWNER_PIN));

  void server.disturb(TICKET, { status: 500 });
  const opened = page.waitForEvent('popup');
  await press('Buka dashboard lagi');
  const useless = await opened;
  await page.getByText('Dashboard belum bisa dibuka.').waitFor();
  await expect.poll(() => useless.isClosed()).toBe(true);

  await page.evaluate(() => (globalThis.open = () => null));
  await press('Coba lagi');
  await page.getByText('Browser menahan jendela dashboard.').waitFor();
});

/** The ticket comes only once the window stands: later, a browser would let the app open none. */
async function inWindow(page: Page, act: () => Promise<void>): Promise<void> {
  const opened = page.waitForEvent('popup');
  await page.route(`**${TICKET}`, async (route) => {
    await opened;
    await route.fallback();
  });
  await act();
  const dashboard = await opened;
  await dashboard.getByText('Dasbor', { exact: true }).waitFor();
  expect(await dashboard.evaluate(() => [location.pathname, opener])).toEqual(['/login', null]);
  await dashboard.close();
  await page.unroute(`**${TICKET}`);
}
