import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { payAsGuest } from '#test/central-server/guest-payments';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import { WITH_DATABASE } from './app';
import { addFirstItem, buyerName, openShift, OWNER_PIN, photographPayment, tapPin } from './business';
import { openBusiness } from './for-test';
import { linkTablet, reachServer, shareMasters } from './linked-tablet';

test('guests who have paid from their phones come up on the screen: a tap settles the bill, or leads to what is left', async () => {
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await keepBill(page, 'Ratna');
  await keepBill(page, 'Sari');
  const [ratnas, saris] = await page.evaluate(async () => {
    await appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0');
    return appDatabase.query<{ id: string; total: number; outlet_id: string }>(
      'SELECT id, total, outlet_id FROM orders ORDER BY customer_name',
    );
  });

  const { id, total, outlet_id } = ratnas!;
  const whole = payAsGuest(server.business, { nota: [id], nominal: total, nama: 'Ratna' });
  const part = payAsGuest(server.business, { nota: [saris!.id], nominal: 9000, nama: 'Sari' });
  const card = await hearOfGuests(page, server, outlet_id);
  await card.getByRole('heading', { name: /^Ratna sudah bayar QRIS/ }).waitFor();
  await card.getByRole('button', { name: 'Terima' }).click();
  await page.getByText(/^Bill T-182 lunas QRIS/).waitFor();
  expect(whole).toMatchObject({ hasil: 'diterima', order_id: id });

  await card.getByRole('heading', { name: /^Sari sudah bayar QRIS/ }).waitFor();
  // The change of the next sale comes first.
  const strip = page.getByRole('button', { name: '1 pembayaran tamu menunggu kasir' });
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /^Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  await strip.waitFor();
  expect(await card.count()).toBe(0);
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await strip.click();
  await card.getByRole('button', { name: 'Buka bill' }).click();
  await strip.click();
  await card.waitFor();
  // Opened again, it still makes way for the ways of paying.
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  await strip.waitFor();
  expect(await card.count()).toBe(0);
  const left = (saris!.total - 9000).toLocaleString('id-ID');
  await page.getByText(`sudah bayar QRIS Rp 9.000, sisanya Rp ${left}.`).waitFor();
  await page.getByRole('button', { name: /^Uang pas/ }).click();
  const question = page.getByRole('alertdialog', { name: 'Tagih semuanya?' });
  await question.getByRole('button', { name: `Bayar campuran, sisa Rp ${left}` }).click();
  const sheet = page.locator('[data-uji="bayar-campuran"]');
  await sheet.getByRole('button', { name: 'Tunai' }).click();
  expect(await sheet.getByLabel('Uang diterima').inputValue()).toBe(left);
  await sheet.getByRole('button', { name: 'Kembali' }).click();
  await sheet.getByRole('button', { name: 'Batal' }).click();
  await page.getByRole('button', { name: 'Bayar campuran' }).click();
  expect(await sheet.getByLabel('Berapa yang dibayar dengan cara ini?').inputValue()).toBe('9.000');
  // Whoever turns back gives nothing back: it was never taken here.
  await photographQris(page, sheet);
  await page.getByRole('button', { name: 'Batal' }).click();
  // Unless the guest has paid here after all, also where the system has thrown the app away since.
  await photographQris(page, sheet);
  await page.getByRole('button', { name: 'Tampilkan QRIS' }).click();
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.getByRole('button', { name: 'Batal' }).click();
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await (await photographQris(page, sheet)).click();
  await sheet.getByRole('button', { name: 'Batal' }).click();
  // Nor is it one of two equal shares.
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Bagi rata…').click();
  await page.getByRole('button', { name: 'Lanjut bayar 2 orang' }).click();
  await page.getByRole('button', { name: `Bayar campuran, sisa Rp ${left}` }).click();
  expect(await sheet.getByLabel('Berapa yang dibayar dengan cara ini?').inputValue()).toBe('9.000');
  await (await photographQris(page, sheet)).click();
  await sheet.getByRole('button', { name: 'Tunai' }).click();
  await sheet.getByRole('button', { name: 'Terima tunai dan lunas' }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  await expect
    .poll(() => part, { timeout: 60_000 })
    .toMatchObject({ hasil: 'diterima', order_id: saris!.id });
});

test('of two payments for a bill that was paid by QRIS, the card of one gives it back, and only the other’s has paid the bill', async () => {
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await keepBill(page, 'Ratna');
  const { id, total, outlet_id } = await page.evaluate(async () => {
    await appDatabase.run("UPDATE orders SET status = 'paid', payment_method = 'qris', is_dirty = 0");
    return (
      await appDatabase.query<{ id: string; total: number; outlet_id: string }>(
        'SELECT id, total, outlet_id FROM orders',
      )
    )[0]!;
  });
  for (const nama of ['Ratna', 'Budi']) {
    payAsGuest(server.business, { id: nama, nota: [id], nominal: total + 1000, nama });
  }
  const card = await hearOfGuests(page, server, outlet_id);
  const hasPaid = card.getByRole('button', { name: 'Sudah lunas QRIS, tandai diterima' });
  await card.getByText(`Rp ${(total + 1000).toLocaleString('id-ID')} kembali ke tamu.`).waitFor();
  expect(await hasPaid.count()).toBe(0);
  await card.getByRole('button', { name: 'Selesai manual' }).click();
  await card.getByLabel('Catatan').fill('Kembali tunai');
  await card.getByRole('button', { name: 'Simpan catatan' }).click();
  await card.getByText('Rp 1.000 kembali ke tamu.').waitFor();
  await hasPaid.click();
  await card.waitFor({ state: 'detached' });
});

/** Until only the tap is left that takes the part for paid. */
async function photographQris(page: Page, sheet: Locator): Promise<Locator> {
  await sheet.getByRole('button', { name: 'QRIS' }).click();
  return photographPayment(page);
}

/** Connects the tablet to the server, whose guests have paid: their payments come up on a card. */
async function hearOfGuests(page: Page, server: CentralServer, outlet_id: string): Promise<Locator> {
  await shareMasters(page, server);
  await reachServer(page, server);
  const tablet = { device_id: 'perangkat-1', device_code: 'K1', outlet_id };
  await linkTablet(page, { sync_server_ready: '1', mode: 'online', ...tablet });
  await page.reload();
  await tapPin(page, OWNER_PIN);
  return page.getByRole('alert', { name: 'Pembayaran tamu' });
}

async function keepBill(page: Page, name: string): Promise<void> {
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await (await buyerName(page)).fill(name);
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText(`Pesanan atas nama ${name} tersimpan`).waitFor();
}
