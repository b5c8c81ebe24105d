import { expect, onTestFinished, test, vi } from 'vitest';
import { run, runBatch } from '@/db/database';
import { savePrinterConfig } from '@/printing/printer-configs';
import { noticeStatement } from '@/services/kitchen/kept-notices';
import { saveOrder } from '@/services/order/pay/save-paid';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { followKitchenNews } from './kitchen-news';

test('what the kitchen is owed from before a restart is found at once, what comes later each minute, and nobody looks after the sign-out', async () => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  plugInPrinters({ dapur: new FakePrinter() });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  const sell = async () => (await saveOrder(cashSale(counter, await cartOf(1)))).orderId;
  const shown = () => useKitchenPrintStore.getState().gagal.map(({ orderId }) => orderId);
  await runBatch([noticeStatement({ orderId: 'kabar', judul: 'Uang silang', pesan: 'Periksa.' })]);
  const first = await sell();

  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const stop = followKitchenNews(counter.outlet.id);
  onTestFinished(stop);
  await expect.poll(shown).toEqual(expect.arrayContaining(['kabar', first]));

  const second = await sell();
  useKitchenPrintStore.getState().kabarUmum(`luar:${first}`, 'Pesanan baru masuk', 'Meja 1', true);
  vi.advanceTimersByTime(5000);
  // It is paid already.
  await expect.poll(shown).not.toContain(`luar:${first}`);
  expect(shown()).not.toContain(second);
  vi.advanceTimersByTime(55_000);
  await expect.poll(shown).toContain(second);

  stop();
  await run("UPDATE orders SET status = 'voided'");
  vi.advanceTimersByTime(60_000);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(shown()).toContain(second);
});
