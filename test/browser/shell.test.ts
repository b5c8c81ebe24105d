import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { APP_VERSION } from '@/lib/web/app-version';
import { arriveAt, WITH_DATABASE, type OpenedApp } from './app';
import { signInByPin, signOut, STAFF_PINS, tapPin } from './business';
import { openBusiness, openForTest } from './for-test';

let app: OpenedApp;
let page: Page;
const open = async (opened: Promise<OpenedApp>) => {
  app = await opened;
  page = app.page;
};

test('people land where they may be, and a screen that fails leaves the others usable', async () => {
  await open(openBusiness());
  await signOut(page);
  await expectLanding('/settings/tentang', '/settings/tentang');
  await expectLanding('/admin/staff', '/login');
  await expectLanding('/activate', '/login');
  await signInByPin(page, 'Kasir Demo', STAFF_PINS[0]);
  await page.waitForURL(/beranda/);
  for (const [path, place] of [
    ['/tidak-ada', '/beranda'],
    ['/admin/reservations', '/kasir/reservations'],
    // Refused twice, and selling begins with a shift.
    ['/admin/outlet-settings', '/shift/open'],
    ['/kelola-usaha', '/shift/open'],
  ] as const) {
    await expectLanding(path, place);
  }

  await page.route('**/AttendancePage*', (route) => route.abort());
  await page.reload();
  await tapPin(page, STAFF_PINS[0]);
  await page.getByText('Masukkan PIN').waitFor({ state: 'detached' });
  await visit('/admin/attendance');
  await page.getByText('Layar ini tidak bisa dibuka').waitFor();
  await page.getByRole('button', { name: 'Beranda' }).click();
  await page.getByRole('heading', { name: 'Sorvena Cafe Pusat' }).waitFor();
});

test('settings refuse what cannot be, and keep what was saved, like the chosen theme', async () => {
  await open(openBusiness(WITH_DATABASE));
  expect(await theme()).toBe('gelap');
  await visit('/semua-menu');
  await page.getByRole('radio', { name: 'Terang' }).click();

  await page.getByLabel('Cari menu').fill('kunci otomatis');
  await page.getByRole('button', { name: /Mode Operasional/ }).click();
  await page.getByRole('status').filter({ hasText: 'Mode Operasional' }).waitFor({ state: 'attached' });
  expect(await page.title()).toBe('Mode Operasional · Sorvena');
  const save = page.getByRole('button', { name: 'Simpan Pengaturan' });
  await page.getByLabel('Batas Diskon (%)').fill('250');
  await save.click();
  await page.locator('footer').getByText('Batas diskon harus berupa angka 0–100%.').waitFor();
  // Without its comma it would be ten times as much.
  await page.getByLabel('Batas Diskon (%)').fill('');
  await page.getByLabel('Batas Diskon (%)').pressSequentially('7,5');
  await save.click();
  await page.getByText('Pengaturan tersimpan ✓').waitFor();
  const stored = "SELECT value FROM app_settings WHERE key = 'discount_approval_threshold_pct'";
  expect(await page.evaluate((sql) => appDatabase.query(sql), stored)).toEqual([{ value: '7.5' }]);

  page = await app.restart();
  expect(await theme()).toBe('terang');
});

test('an update is told until it is put off, and a needed one at every start', async () => {
  await open(openForTest());
  const latest = {
    version_code: APP_VERSION.kode + 1,
    version_name: '2.0.0',
    download_url: 'https://unduhan.sorvena.example/sorvena.apk',
    wajib: false,
  };
  let asked = 0;
  await page.route(`${ALAMAT_SERVER_BAWAAN}/**`, (route) => {
    asked += 1;
    return route.fulfill({ json: latest });
  });
  await page.clock.install();
  const startAgain = async () => {
    asked = 0;
    await visit('/login');
    await page.reload();
    await page.getByText('Cara masuk lain').waitFor();
    await page.clock.fastForward('00:05');
  };
  const later = page.getByRole('button', { name: 'Nanti saja' });
  await startAgain();
  await later.click();

  await startAgain();
  // The login screen asks as well, and earlier.
  await expect.poll(() => asked).toBe(2);
  // Whoever asks after that has an answer after that.
  await visit('/settings/tentang');
  await page.getByText('Versi baru tersedia').waitFor();
  expect(await later.count()).toBe(0);

  latest.wajib = true;
  await startAgain();
  await page.getByText('Pembaruan Diperlukan').waitFor();
  expect(await later.count()).toBe(0);
});

const theme = () => page.locator('html').getAttribute('data-tema');

async function visit(path: string): Promise<void> {
  await page.evaluate((to) => (location.hash = to), path);
}

/** Who opens this path ends up at that place. */
async function expectLanding(path: string, place: string): Promise<void> {
  await arriveAt(page, path);
  expect(new URL(page.url()).hash.slice(1), path).toBe(place);
}
