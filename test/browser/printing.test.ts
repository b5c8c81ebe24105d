import { expect, test, vi } from 'vitest';
import { addFirstItem, openShift } from './business';
import { openBusiness } from './for-test';
import { simulatePrinter } from './simulated-printer';

test('a browser prints by Bluetooth: a test page, then a sale by itself, and the drawer opens', async () => {
  const { page } = await openBusiness('', { hasBluetooth: true });
  const printer = await simulatePrinter(page, 'RPP02N');
  const printed = (text: string) =>
    vi.waitFor(() => expect(printer.texts().at(-1)).toContain(text), { timeout: 60_000 });
  await page.evaluate(() => (location.hash = '/settings/printers'));
  await page.getByRole('button', { name: 'Scan Printer' }).first().click();
  await page.getByText('Cari printer Bluetooth').click();
  await page.getByRole('button', { name: 'Test', exact: true }).click();
  await printed('Printer OK!');
  await page.getByRole('switch', { name: 'Printer struk tersambung' }).click();

  await openShift(page, '100000');
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByLabel('Diterima tunai').fill('100000');
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await page.getByText('Struk tercetak').waitFor();
  await printed('Bayar: Tunai');
  await vi.waitFor(() => expect(printer.pulses()).toBe(1), { timeout: 60_000 });
  // The browser doesn't tell what a write carries: the printer confirms each of them.
  expect(printer.writes.filter(({ size, type }) => size > 512 || type !== 'write-with-response')).toEqual([]);
});
