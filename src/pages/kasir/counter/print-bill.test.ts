import { beforeEach, expect, test } from 'vitest';
import { run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { savePrinterConfig } from '@/printing/printer-configs';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { useCartStore } from '@/stores/cart.store';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { standInForSync } from '#test/sync-engine';
import { printBillInCart } from './print-bill';

beforeEach(() => openTestDatabase({ sample: true }));

test('the cart shows what guests read on their bill, also what another tablet has just ordered for them', async () => {
  const counter = await openCounter();
  const printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  await savePrinterConfig({ type: 'kasir', device_id: 'kasir' });
  const { orderId } = await saveOrderOpen({
    ...cashSale(counter, await cartOf(1)),
    deliveryPartnerId: null,
  });
  const cart = useCartStore.getState;
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  await runBatch([
    settingUpsertStatement('sync_server_ready', '1'),
    settingUpsertStatement('mode', 'online'),
  ]);
  standInForSync({
    sinkronSegeraDanTunggu: async () => {
      await run("UPDATE order_items SET quantity = 3, subtotal = 3 * unit_price, status = 'served'");
      return true;
    },
  });
  expect(await printBillInCart(orderId)).toEqual({ status: 'tercetak' });
  expect(printer.takeTexts()[0]).toMatch(/^3x /m);
  expect(cart().items).toMatchObject([{ quantity: 3 }]);
});
