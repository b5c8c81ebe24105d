import { expect, test, vi } from 'vitest';
import { query } from '@/db/database';
import { bluetooth, setBluetooth } from '@/platform/bluetooth';
import { listForgottenPrinters } from '@/printing/forgotten-printers';
import { savePrinterConfig } from '@/printing/printer-configs';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { recallPrinter, usePrinterTrial } from './recall-printer';

/**
 * Receipts, and what kitchen and bar have to make, come out of two printers that a browser has forgotten. The person
 * shows it again those of `picks`, one after the other.
 */
async function openCounterOf(kitchensName: string, picks: ('counter' | 'kitchen')[]) {
  await openTestDatabase();
  const printers = { counter: new FakePrinter(), kitchen: new FakePrinter() };
  const known: Record<string, FakePrinter> = {};
  plugInPrinters(known);
  const le = {
    ...bluetooth.le,
    isKnown: async (id: string) => id in known,
    chooseAgain: async ({ id }: { id: string }) => {
      const picked = picks.shift();
      if (!picked) return null;
      known[id] = known[picked] = printers[picked];
      return picked;
    },
    forget: (id: string) => void Reflect.deleteProperty(known, id),
  };
  setBluetooth({ ...bluetooth, inBrowser: true, le });
  await savePrinterConfig({ type: 'kasir', device_id: 'a', device_name: 'RPP02N' });
  for (const type of ['dapur', 'bar'] as const) {
    await savePrinterConfig({ type, device_id: 'b', device_name: kitchensName });
  }
  return printers;
}

const answer = async (isRight: boolean) => {
  const trial = await vi.waitUntil(() => usePrinterTrial.getState().trial, { timeout: 60_000 });
  usePrinterTrial.setState({ trial: null });
  trial.answer(isRight);
};

test('which of two printers of one model was chosen is seen on paper, and chosen again until it is the right one', async () => {
  const { counter, kitchen } = await openCounterOf('RPP02N', ['counter', 'kitchen']);
  expect(await listForgottenPrinters()).toMatchObject([
    { device_id: 'a', roles: ['kasir'] },
    { device_id: 'b', roles: ['dapur', 'bar'] },
  ]);
  const recalled = recallPrinter(['bar']);
  await answer(false);
  await answer(true);
  expect(await recalled).toBe(true);
  for (const printer of [counter, kitchen]) {
    expect(printer.takeTexts()).toEqual([expect.stringContaining('Printer OK!')]);
  }
  // By its new id, a browser that lists its devices finds it without anybody's help.
  expect(await query('SELECT type, device_id AS id FROM printer_configs ORDER BY type')).toEqual([
    { type: 'bar', id: 'kitchen' },
    { type: 'dapur', id: 'kitchen' },
    { type: 'kasir', id: 'a' },
  ]);
  expect(await listForgottenPrinters()).toMatchObject([{ device_id: 'a' }]);
});

test('a printer whose name tells it from the others needs no paper; one that was chosen for another stays forgotten', async () => {
  const { counter } = await openCounterOf('POS-80', ['counter']);
  expect(await recallPrinter()).toBe(true);
  expect(counter.received).toEqual([]);

  const { kitchen } = await openCounterOf('RPP02N', ['kitchen']);
  kitchen.isOff = true;
  await expect(recallPrinter(['kasir'])).rejects.toThrow('Gagal menghubungkan printer');
  expect(await listForgottenPrinters(['kasir'])).toMatchObject([{ device_id: 'a' }]);
  expect(await recallPrinter(['kasir'])).toBe(false);
});
