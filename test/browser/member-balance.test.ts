import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { WITH_DATABASE } from './app';
import { addFirstItem, buyerName, openShift, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';
import { enterCode, reachServerDirectly } from './linked-tablet';

test('a member pays a saved bill from the balance at the central server', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await reachServerDirectly(page, server);
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await (await buyerName(page)).fill('Ratna');
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText('Pesanan atas nama Ratna tersimpan').waitFor();
  await bringNotices(page);
  await enterCode(page, 'Pertahankan yang sudah terjual');

  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  const bill = page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' });
  await bill.click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();

  // A part is paid already when the cashier taps the notice of a new order.
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Bayar campuran…').click();
  const mixed = page.locator('[data-uji="bayar-campuran"]');
  await mixed.getByLabel('Berapa yang dibayar dengan cara ini?').fill('10000');
  await mixed.getByRole('button', { name: 'Tunai' }).click();
  await mixed.getByRole('button', { name: 'Terima tunai' }).click();
  await mixed.getByText('Sudah dibayar').waitFor();
  await page.evaluate(() => appDatabase.tapNotice());
  const question = page.getByRole('alertdialog');
  await question.getByText(/Rp\s10\.000 yang sudah diterima/).waitFor();
  await question.getByRole('button', { name: 'Ya, batalkan' }).click();
  await bill.click();
  await page.getByRole('radio', { name: 'Saldo Member' }).click();
  // Another tablet holds the bill: that is settled before anybody takes money.
  const readBill = () =>
    page.evaluate(async () => {
      const [row] = await appDatabase.query<{ id: string; unsent: number }>(
        'SELECT id, is_dirty + (SELECT SUM(is_dirty) FROM order_items) AS unsent FROM orders',
      );
      return row!;
    });
  await expect.poll(async () => (await readBill()).unsent).toBe(0);
  const { id } = await readBill();
  // What was asked as the checkout opened has been answered.
  await page.waitForTimeout(4000);
  server.business.sync.records.change('orders', id, { owner_device_id: 'lain' });
  await page.evaluate(() => appDatabase.run("UPDATE orders SET owner_device_id = 'lain'"));
  const refused = { status: 409, body: { error: 'Bill ini sedang dibayar di tablet lain.' } };
  void server.disturb(`/api/v1/mobile/sync/orders/${id}/ambil-alih`, refused);
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByText('Bill ini sedang dibayar di tablet lain.').waitFor();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByLabel('Nomor HP atau kode member').fill('A-7');
  await page.keyboard.press('Enter');
  await page.getByText('Bu Ratna').waitFor();
  const pin = page.getByLabel('PIN member atau kode pribadi, diketik member sendiri');
  const pay = page.getByRole('button', { name: /^Bayar Rp/ });
  await pin.fill('1111');
  await pay.click();
  await page.getByText('PIN salah.').waitFor();

  // The browser asks again by itself when a connection that it has used before closes without an answer, and the server
  // charges twice.
  const charge = '/api/v1/mobile/sync/arena/member/potong';
  const charged = () => server.calls.filter(({ path }) => path === charge).length;
  const [member] = server.business.members;
  for (const [balance, what] of [
    [500_000, 'enough for both'],
    [50_000, 'refused the second time'],
  ] as const) {
    member!.saldo = balance;
    const before = charged();
    await useEachConnection(page, server.url);
    void server.disturb(charge, 'answer lost');
    await pin.fill('2468');
    await pay.click();
    await expect.poll(() => charged() - before, { message: what }).toBe(2);
    await page.getByText('Saldonya sudah dikembalikan, jadi bayar sekali lagi.').waitFor();
    expect(member!.saldo, what).toBe(balance);
  }
  member!.saldo = 500_000;
  await pin.fill('2468');
  await pay.click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const [order] = await page.evaluate(() =>
    appDatabase.query<{ status: string; payment_method: string; total: number }>(
      'SELECT status, payment_method, total FROM orders',
    ),
  );
  expect(order).toMatchObject({ status: 'paid', payment_method: 'saldo' });
  expect(server.business.members[0]!.saldo).toBe(500_000 - order!.total);
});

/** Of those that the browser opens to one server: it has six at most. */
async function useEachConnection(page: Page, url: string): Promise<void> {
  await page.evaluate((to) => Promise.all(Array.from({ length: 30 }, () => fetch(to))).then(() => {}), url);
}

/** As the native app does. */
async function bringNotices(page: Page): Promise<void> {
  await page.evaluate(() => {
    const done = () => Promise.resolve();
    const granted = () => Promise.resolve('granted' as const);
    appDatabase.setPushMessages({
      tersedia: true,
      createChannel: done,
      deleteChannel: done,
      checkPermission: granted,
      requestPermission: granted,
      register: done,
      listen({ onOpened }) {
        appDatabase.tapNotice = () => onOpened({ data: { jenis: 'pesanan' } });
        return done();
      },
    });
  });
}
