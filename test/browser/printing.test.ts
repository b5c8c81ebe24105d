import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { textsOf } from '#test/printer/paper';
import { WITH_DATABASE } from './app';
import { addFirstItem, menuReady, openShift, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';
import { simulatePrinter } from './simulated-printer';

test('a browser prints by Bluetooth: a test page, then a sale by itself, and the drawer opens', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { hasBluetooth: true });
  const printer = await simulatePrinter(page, 'RPP02N');
  const printed = (text: string) =>
    vi.waitFor(() => expect(textsOf(printer.paper()).at(-1)).toContain(text), { timeout: 60_000 });
  await page.evaluate(() => (location.hash = '/settings/printers'));
  await page.getByRole('button', { name: 'Scan Printer' }).first().click();
  await page.getByText('Cari printer Bluetooth').click();
  await page.getByRole('button', { name: 'Test', exact: true }).click();
  await printed('Printer OK!');
  await page.getByRole('switch', { name: 'Printer struk tersambung' }).click();

  await page.evaluate(() => (location.hash = '/settings/receipt-branding'));
  await chooseLogo(page, Buffer.from('bukan gambar'));
  await page.getByText('Gagal upload logo: Gambar tidak bisa dibaca.').waitFor();
  await chooseLogo(page, await drawSquare(page, { width: 10, height: 100 }));
  await page.getByText('Gagal upload logo: Logo terlalu tinggi untuk kertas struk.').waitFor();
  await chooseLogo(page, await drawSquare(page, { width: 200, height: 50 }));
  await page.getByText('Logo berhasil diupload').waitFor();

  await openShift(page, '100000');
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByLabel('Diterima tunai').fill('100000');
  const visited: string[] = [];
  page.on('framenavigated', (frame) => visited.push(new URL(frame.url()).hash));
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByText('Struk tercetak').waitFor();
  await printed('Bayar: Tunai');
  await vi.waitFor(() => expect(printer.paper().pulses).toBe(1), { timeout: 60_000 });
  const logo = printer
    .paper()
    .documents.at(-1)!
    .parts.find((part) => part.kind === 'picture')!;
  expect([logo.width, logo.height, logo.isBlack(0, 0), logo.isBlack(192, 48)]).toEqual([
    384,
    96,
    false,
    true,
  ]);

  // The browser doesn't tell what a write carries: the printer confirms each of them.
  expect(printer.writes.filter(({ size, type }) => size > 512 || type !== 'write-with-response')).toEqual([]);

  // The kitchen has the same printer, and the bar another of its model. The browser forgets both with each page, which
  // anybody can mend.
  await page.evaluate(() =>
    appDatabase.run(`INSERT INTO printer_configs (type, device_id, device_name, created_at)
      SELECT type, IIF(type = 'bar', 'lain', device_id), device_name, STRFTIME('%Y-%m-%dT%H:%M:%fZ')
      FROM (SELECT 'dapur' AS type UNION ALL SELECT 'bar'), (SELECT device_id, device_name FROM printer_configs)`),
  );
  await page.reload();
  await printer.switchOn();
  await tapPin(page, OWNER_PIN);
  await menuReady(page);
  const before = printer.paper().documents.length;
  const forgotten = page.getByRole('button', {
    name: 'Browser melupakan printer RPP02N (struk, dapur)',
  });
  await forgotten.waitFor();
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByLabel('Diterima tunai').fill('100000');
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByText('Struk gagal dicetak').waitFor();
  await page.getByText('belum sampai ke dapur').waitFor();
  await forgotten.click();
  await page.getByRole('alertdialog', { name: 'Kertas tes keluar di printer struk dan dapur?' }).waitFor();
  await page.getByRole('button', { name: 'Ya, benar' }).click();
  await forgotten.waitFor({ state: 'detached' });
  await page.getByText('belum sampai ke dapur').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Cetak struk' }).click();
  await page.getByText('Struk tercetak').waitFor();
  const papers = textsOf(printer.paper()).slice(before);
  expect(papers).toHaveLength(3);
  expect(papers[0]).toContain('Printer OK!');
  expect(papers[2]).toContain('Bayar: Tunai');

  // From the browser's history, the same receipt is a copy.
  const paid = visited.find((hash) => hash.includes('lunas='))!;
  await page.evaluate((hash) => (location.hash = hash), paid);
  await page.locator('[data-uji="lunas"]').getByRole('button', { name: 'Cetak lagi' }).waitFor();
});

async function chooseLogo(page: Page, buffer: Buffer): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: /Logo/ }).click();
  // Nobody has chosen a file before the screen has answered.
  await page.getByText('Mengunggah...').waitFor();
  await (await chooser).setFiles({ name: 'logo.png', mimeType: 'image/png', buffer });
}

/** A black square in the middle of nothing. */
async function drawSquare(page: Page, size: { width: number; height: number }): Promise<Buffer> {
  const address = await page.evaluate(({ width, height }) => {
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    canvas.getContext('2d')!.fillRect(width / 2 - 10, height / 2 - 10, 20, 20);
    return canvas.toDataURL();
  }, size);
  return Buffer.from(address.split(',')[1]!, 'base64');
}
