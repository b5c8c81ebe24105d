import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { formatRupiah } from '@/lib/money/money';
import { WITH_DATABASE, arriveAt } from './app';
import { openShift, tapPin } from './business';
import { openBusiness } from './for-test';
import { connectByCode, SERVER_PIN } from './linked-tablet';

test('the owner reads the day on the dashboard while it goes on, and every report opens', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone', stretchesWaits: false });
  const broken: string[] = [];
  page.on('pageerror', (error) => broken.push(error.message));
  await openShift(page, '150000');
  await sell(page, 3);
  await leaveUnpaid(page);
  await arriveAt(page, '/admin/dashboard');
  const figures = page.locator('dl').first();
  await figures.getByText(await soldToday(page)).waitFor();
  await figures.getByText('Modal: Rp 150.000').waitFor();
  await page.getByRole('listitem').filter({ hasText: /3×$/ }).first().waitFor();

  // Sold at the counter while the owner looks on.
  await sell(page, 1);
  await figures.getByText(await soldToday(page)).waitFor();

  const alerts = page.getByRole('list', { name: 'Perlu perhatian' });
  const backup = alerts.getByRole('listitem').filter({ hasText: 'sandi cadangan' });
  await backup.getByRole('button', { name: 'Setel Sandi' }).click();
  await page.waitForURL(/admin\/backup/);
  await arriveAt(page, '/admin/dashboard');
  await backup.getByRole('button', { name: 'Tutup' }).click();
  await backup.waitFor({ state: 'detached' });
  await arriveAt(page, '/admin/dashboard');
  await alerts.getByText('1 pesanan dari shift sebelumnya belum dibayar, senilai Rp 45.000').waitFor();
  expect(await backup.count()).toBe(0);

  await page.getByRole('button', { name: 'Lihat semua' }).click();
  await page
    .getByText('Total Penjualan')
    .locator('..')
    .getByText(await soldToday(page))
    .waitFor();
  const opened = await openTabs(page, 'Laporan');
  await arriveAt(page, '/admin/reports-advanced');
  opened.push(...(await openTabs(page, 'Analisis')));
  expect(opened.length).toBeGreaterThan(12);
  expect(opened.filter(({ isFine }) => !isFine)).toEqual([]);
  expect(broken).toEqual([]);
});

test('an owner without a shift finds the way to what others have left open, and back', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { stretchesWaits: false });
  await leaveUnpaid(page);
  await leaveOpen(page);
  await arriveAt(page, '/admin/dashboard');
  const alerts = page.getByRole('list', { name: 'Perlu perhatian' });
  await alerts.getByRole('button', { name: /Tutup Shift/ }).click();
  await page.getByRole('button', { name: 'Tutup Paksa Shift' }).waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await alerts.getByRole('button', { name: /Lihat Pesanan/ }).click();
  await page.getByRole('dialog', { name: 'Dari shift sebelumnya' }).getByText('Bawa pulang').click();
  await page.waitForURL(/#\/pos$/);

  await arriveAt(page, '/admin/reports');
  await page.getByRole('radio', { name: '30 Hari' }).click();
  await page.getByRole('tab', { name: 'Shift' }).click();
  await page.getByRole('button', { name: /Masih terbuka/ }).click();
  await page.getByRole('button', { name: 'Tutup Paksa Shift' }).waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await page.getByRole('tab', { name: 'Shift', selected: true }).waitFor();
  await page.getByRole('tab', { name: 'Penjualan' }).click();
  await page.getByRole('radio', { name: '30 Hari', checked: true }).waitFor();
});

test('while the server is silent, each report begins with what is on the tablet, and ends with the server’s', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await connectByCode(page, server);
  await arriveAt(page, '/admin/reports');
  const askPin = page.getByRole('button', { name: 'Masukkan PIN' });
  const combined = page.getByText(/^Laporan gabungan semua perangkat/);
  await askPin.or(combined).waitFor();
  if (await askPin.isVisible()) {
    await askPin.click();
    await tapPin(page, SERVER_PIN);
  }
  await combined.waitFor();

  await page.route('**/api/v1/reports/tax-detail?*', (route) => route.abort());
  await page.getByRole('tab', { name: 'Pajak' }).click();
  const own = page.getByText(/^Pusat tidak terjangkau/);
  await own.waitFor();
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/api/v1/reports/service?*', async (route) => {
    await isAnswered;
    await route.fallback();
  });
  await page.getByRole('tab', { name: 'Service' }).click();
  await page.getByText('Total Service Charge').waitFor();
  await own.waitFor();
  answer();
  await combined.waitFor();
});

async function sell(page: Page, bills: number): Promise<void> {
  await page.evaluate(async (times) => {
    const { paySavedBills } = await appDatabase.savedBills();
    await paySavedBills(times);
  }, bills);
}

/** A bill of a drawer that is closed already. */
async function leaveUnpaid(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { query, runBatch, insertRow } = appDatabase;
    const [outlet] = await query<{ id: string }>('SELECT id FROM outlets');
    const bill = { id: 'sisa', outlet_id: outlet!.id, created_at: '2026-01-01T03:00:00.000Z' };
    await runBatch([
      insertRow('shifts', {
        id: 'kemarin',
        outlet_id: outlet!.id,
        opened_at: bill.created_at,
        status: 'closed',
      }),
      insertRow('orders', {
        ...bill,
        local_order_number: 'sisa',
        shift_id: 'kemarin',
        order_type: 'takeaway',
        status: 'open',
        total: 45_000,
      }),
    ]);
  });
}

/** Somebody else's drawer, since yesterday. */
async function leaveOpen(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { query, insertRow, runBatch } = appDatabase;
    const [outlet] = await query<{ id: string }>('SELECT id FROM outlets');
    const [cashier] = await query<{ id: string }>("SELECT id FROM users WHERE role = 'cashier'");
    const opened_at = new Date(Date.now() - 86_400_000).toISOString();
    await runBatch([
      insertRow('shifts', {
        id: 'laci-lain',
        outlet_id: outlet!.id,
        user_id: cashier!.id,
        opened_at,
        status: 'open',
      }),
    ]);
  });
}

/** Added up from the orders as they are stored. */
async function soldToday(page: Page): Promise<string> {
  const orders = await page.evaluate(() =>
    appDatabase.query<{ total: number }>("SELECT total FROM orders WHERE status = 'paid'"),
  );
  return formatRupiah(orders.reduce((sum, { total }) => sum + total, 0));
}

/** Each tab once, by the keyboard, until it shows what it has read or says that it can't. */
async function openTabs(page: Page, label: string): Promise<{ name: string; isFine: boolean }[]> {
  const tabs = page.getByRole('tablist', { name: label }).getByRole('tab');
  const opened = [];
  for (const name of await tabs.allInnerTexts()) {
    if (opened.length === 0) await tabs.first().focus();
    else await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    const end = await page.waitForFunction(
      ([bar, tab]) => {
        const chosen = document.querySelector(`[aria-label="${bar}"] [aria-selected=true]`);
        const text = document.querySelector('main, #root')!.textContent;
        const isLoading = document.querySelector('[aria-busy=true]') !== null || text.includes('Memuat...');
        if (chosen?.textContent !== tab || chosen !== document.activeElement || isLoading) return null;
        return text.includes('Coba lagi') ? 'gagal' : 'terbaca';
      },
      [label, name],
    );
    opened.push({ name, isFine: (await end.jsonValue()) === 'terbaca' });
  }
  return opened;
}
