import { expect, test } from 'vitest';
import { execute, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { savePrinterConfig } from '@/printing/printer-configs';
import { gabungBillSebagian, gabungBillSemua } from '@/services/bills/merge-bills';
import { findOutsideOrdersToPrint } from '@/services/kitchen/outside-orders';
import { listUnprintedKitchenOrders } from '@/services/kitchen/owed-prints';
import { KOT_SWITCH_TABLET_KEY } from '@/services/kitchen/printer-role';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { printOutsideOrders, tellKitchenOf, useKitchenPrintStore } from './kitchen-print.store';

/** It also prints for the kitchen what other tablets have ordered. */
async function openPrintingTablet() {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  await runBatch([
    settingUpsertStatement('device_id', 'ini'),
    settingUpsertStatement(KOT_SWITCH_TABLET_KEY, '1'),
  ]);
  const dapur = new FakePrinter();
  plugInPrinters({ dapur });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  return { counter, dapur };
}

test('the card of an order stays whoever holds its bill, and goes once its sale is undone', async () => {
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
  await run("UPDATE orders SET owner_device_id = 'lain' WHERE id = ?", [orderId]);
  await muatTertunda(counter.outlet.id);
  expect(useKitchenPrintStore.getState().gagal).toMatchObject([{ orderId }]);
  await run("UPDATE orders SET status = 'voided' WHERE id = ?", [orderId]);
  await muatTertunda(counter.outlet.id);
  expect(useKitchenPrintStore.getState().gagal).toEqual([]);
});

test('a waiter’s order is owed once it is here, and the kitchen hears to which table its guests have moved', async () => {
  const { counter, dapur } = await openPrintingTablet();
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  const tables = await query<{ id: string; nomor: string }>(
    'SELECT id, table_number AS nomor FROM dining_tables ORDER BY id LIMIT 2',
  );
  const pull = async (tableId: string) => {
    const changes = "order_type = 'dine_in', status = 'open', owner_device_id = 'hp', synced_at = '2026'";
    await run(`UPDATE orders SET ${changes}, local_order_number = 'H1-1', table_id = ?`, [tableId]);
    return findOutsideOrdersToPrint(counter.outlet.id, '2026');
  };
  const due = await pull(tables[0]!.id);
  // The app may end before the printer is there.
  expect(await listUnprintedKitchenOrders(counter.outlet.id)).toMatchObject([{ orderId }]);
  await printOutsideOrders(due);
  expect(dapur.takeTexts()).toEqual([expect.stringContaining(`Meja ${tables[0]!.nomor}\n`)]);
  await printOutsideOrders(await pull(tables[1]!.id));
  const move = `PINDAH MEJA[^]*Meja ${tables[0]!.nomor} -> Meja ${tables[1]!.nomor}\n`;
  expect(dapur.takeTexts()).toEqual([expect.stringMatching(move)]);
});

test('what a pull has brought is printed after the next one, if nobody could look at it', async () => {
  const { counter } = await openPrintingTablet();
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await run("UPDATE orders SET owner_device_id = 'hp', local_order_number = 'H1-1', synced_at = '2026-01'");
  const look = (pullStart: string) => findOutsideOrdersToPrint(counter.outlet.id, pullStart);
  await execute("CREATE TRIGGER penuh BEFORE INSERT ON kot_nota BEGIN SELECT RAISE(ABORT, 'penuh'); END");
  await expect(look('2026-01')).rejects.toThrow('penuh');
  await execute('DROP TRIGGER penuh');
  expect(await look('2026-02')).toEqual([orderId]);
  expect(await look('2026-03')).toEqual([]);
});

test('dishes and guests who go to another bill are told of once, wherever somebody has joined them', async () => {
  const { counter, dapur } = await openPrintingTablet();
  const [first, second] = await query<{ id: string; nomor: string }>(
    'SELECT id, table_number AS nomor FROM dining_tables ORDER BY id LIMIT 2',
  );
  const saveBill = async (customerName: string, tableId?: string) => {
    const place = tableId ? ({ orderType: 'dine_in', tableId } as const) : {};
    const { payment: _, ...bill } = cashSale(counter, await cartOf(2), { customerName, ...place });
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await tellKitchenOf(orderId);
    return orderId;
  };
  const budi = await saveBill('Budi', first!.id);
  const ani = await saveBill('Ani', second!.id);
  const citra = await saveBill('Citra');
  const tellNews = async () => {
    await run("UPDATE orders SET synced_at = '2026'");
    dapur.takeTexts();
    await printOutsideOrders(await findOutsideOrdersToPrint(counter.outlet.id, '2026'));
    return dapur.takeTexts();
  };

  const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [budi]);
  const part = await gabungBillSebagian(ani, budi, [{ id: line!.id, jumlah: 1 }], counter.owner);
  await useKitchenPrintStore.getState().kirim(part.id);
  expect(await tellNews()).toEqual([]);

  // As another tablet does it, which has no printer: Citra's food was to be packed.
  await gabungBillSemua(ani, [citra], counter.owner);
  const joined = new RegExp(`GABUNG MEJA[^]* digabung ke Meja ${second!.nomor}\\n`);
  expect([await tellNews(), await tellNews()]).toEqual([[expect.stringMatching(joined)], []]);
});
