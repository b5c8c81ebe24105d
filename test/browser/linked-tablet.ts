import type { Page, Route } from 'playwright-core';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import type { ServerDevice } from '#test/central-server/business';
import type { CentralServer } from '#test/central-server/server';
import { MASTER_TABLES } from '#test/central-server/sync/pull';
import type { Row } from '#test/central-server/sync/records';
import { menuReady, OWNER_PIN, tapPin } from './business';

/** The owner's, made while the tablet is connected. */
export const SERVER_PIN = '738291';

/** The stand-in answers where the app looks for the central server. */
export async function reachServer(page: Page, server: CentralServer): Promise<void> {
  await page.route(`${ALAMAT_SERVER_BAWAAN}/**`, async (route) => {
    const request = route.request();
    const { 'content-length': _, ...headers } = request.headers();
    const address = request.url().replace(ALAMAT_SERVER_BAWAAN, server.url);
    try {
      const answer = await fetch(address, { method: request.method(), headers, body: request.postData() });
      const body = await answer.text();
      await route.fulfill({ status: answer.status, headers: Object.fromEntries(answer.headers), body });
    } catch {
      // At a test's end the server goes first, while the tablet may still be asking it something.
      await route.abort().catch(() => undefined);
    }
  });
}

/**
 * The app is loaded anew and asks the stand-in over the browser's own connections, with all that a browser does
 * there by itself.
 */
export async function reachServerDirectly(page: Page, server: CentralServer): Promise<void> {
  const isCode = ({ pathname }: URL) => /\.(html|js)$/.test(pathname);
  const answer = async (route: Route) => {
    const response = await route.fetch();
    const body = (await response.text()).replaceAll(ALAMAT_SERVER_BAWAAN, server.url);
    await route.fulfill({ response, body });
  };
  // What is fetched ahead of time may end after the page.
  await page.route(isCode, (route) => answer(route).catch(() => undefined));
  // Which the browser asks of pages that aren't its server's own.
  await page.context().grantPermissions(['local-network-access']);
  // As at a start: the address tells when somebody has come in.
  const [start] = page.url().split('#');
  await page.goto(start!);
}

/** Connects a business that has worked by itself, with a code of its dashboard. The answer is about sold examples. */
export async function connectByCode(page: Page, server: CentralServer, answer?: string): Promise<void> {
  await reachServer(page, server);
  await enterCode(page, answer);
}

export async function enterCode(page: Page, answer?: string): Promise<void> {
  await typeCode(page, answer);
  await page.waitForURL(/beranda/);
}

/** Up to the first download. */
export async function typeCode(page: Page, answer?: string): Promise<void> {
  await page.evaluate(() => (location.hash = '/activate?hubungkan=1'));
  await page.getByLabel('Kode tablet dari dashboard').fill('k7q-2m9');
  await page.getByRole('button', { name: 'Hubungkan tablet' }).click();
  if (answer) await page.getByRole('button', { name: answer }).click();
  await page.getByText('Buat PIN owner, 6 angka').waitFor();
  await tapPin(page, SERVER_PIN);
  await page.getByText('Ketik PIN sekali lagi').waitFor();
  await tapPin(page, SERVER_PIN);
}

/** As after registration. The page is the one that reaches the database. */
export async function linkTablet(page: Page, settings: Record<string, string> = {}): Promise<void> {
  const all = { server_url: ALAMAT_SERVER_BAWAAN, device_token: 'token-perangkat', ...settings };
  await page.evaluate(
    (rows) =>
      appDatabase.runBatch(
        rows.map((row) => ({
          statement: `INSERT INTO app_settings (key, value) VALUES (?, ?)
            ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
          values: row,
        })),
      ),
    Object.entries(all),
  );
}

/** From here on the tablet syncs by itself. */
export async function linkTo(
  { url, business }: CentralServer,
  page: Page,
  device: ServerDevice = business.devices[0]!,
): Promise<void> {
  await linkTablet(page, {
    server_url: url,
    sync_server_ready: '1',
    mode: 'online',
    device_id: device.id,
    device_code: device.code,
    device_token: device.token,
  });
}

/** The owner comes in again on a tablet that has the server's hall and car wash. Its masters are shared already. */
export async function joinServer(page: Page, server: CentralServer): Promise<void> {
  await reachServer(page, server);
  const outlet_id = server.business.outlets![0]!.id;
  const tablet = { device_id: 'perangkat-1', device_code: 'K1', outlet_id };
  await linkTablet(page, { sync_server_ready: '1', mode: 'online', ...tablet });
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await menuReady(page);
}

/** The server knows what the tablet sells with, as if it had been connected long ago. */
export async function shareMasters(page: Page, { business }: CentralServer): Promise<void> {
  const { records } = business.sync;
  // The tablet's outlet takes the place of the one that the server began with.
  for (const { id } of records.rows('outlets')) records.remove('outlets', id);
  for (const table of ['outlets', ...MASTER_TABLES]) {
    const rows = await page.evaluate((name) => appDatabase.query<Row>(`SELECT * FROM ${name}`), table);
    for (const row of rows) records.store(table, row);
  }
  business.outlets = records.rows('outlets').map(({ id, name }) => ({ id: String(id), name: String(name) }));
}
