import { expect, test } from 'vitest';
import { run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { savePrinterConfig } from '@/printing/printer-configs';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { useKitchenPrintStore } from './kitchen-print.store';

test.each([
  ['its sale is undone', "status = 'voided'", []],
  [
    'another tablet has taken it over, which has to be said',
    "owner_device_id = 'lain'",
    [{ kabar: true, judul: expect.stringContaining('diambil alih sebelum tercetak') }],
  ],
])('the card of an order goes once %s', async (_, changes, left) => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  await runBatch([settingUpsertStatement('device_id', 'ini')]);
  const dapur = new FakePrinter();
  dapur.isOff = true;
  plugInPrinters({ dapur });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  useKitchenPrintStore.setState({ gagal: [], mencetak: {} });
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  const { kirim, muatTertunda } = useKitchenPrintStore.getState();
  await kirim(orderId);
  await muatTertunda(counter.outlet.id);
  expect(useKitchenPrintStore.getState().gagal).toMatchObject([{ orderId }]);
  await run(`UPDATE orders SET ${changes} WHERE id = ?`, [orderId]);
  await muatTertunda(counter.outlet.id);
  expect(useKitchenPrintStore.getState().gagal).toMatchObject(left);
  useKitchenPrintStore.setState({ gagal: [] });
});
