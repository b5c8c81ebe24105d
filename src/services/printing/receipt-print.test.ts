import { beforeEach, expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { PaymentPart } from '@/lib/money/split-payment';
import { savePrinterConfig } from '@/printing/printer-configs';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { readCode } from '#test/printer/read-code';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { standInForSync } from '#test/sync-engine';
import { cetakTandaTerimaDp } from './deposit-receipt';
import { kodeAnggotaNota, loadReceiptData } from './receipt-data';
import {
  cetakStrukNota,
  cetakTagihanNota,
  printReceiptManual,
  printShiftSummaryManual,
} from './receipt-print.service';
import { buildReceiptWhatsAppMessage, loadReceiptShareInfo } from './receipt-share';
import { cetakSlipQrTagihan } from './slip-qr-tagihan.service';
import { printKOTAuto } from './station-tickets';

const SERVER = import.meta.env.VITE_SERVER_ORIGIN as string;
let counter: Counter;
let printer: FakePrinter;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  await savePrinterConfig({ type: 'kasir', device_id: 'kasir' });
});

test('a copy is logged when it came out, a first receipt never', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(2)));
  expect(await cetakStrukNota(orderId)).toEqual({ status: 'tercetak' });
  printer.isOff = true;
  expect(await printReceiptManual(orderId, counter.seller)).toMatchObject({
    status: 'gagal',
    pesan: expect.stringMatching(/^Gagal menghubungkan printer/),
  });
  expect(await logged('order_reprint')).toBe(0);
  printer.isOff = false;
  await printReceiptManual(orderId, counter.seller);
  expect(await logged('order_reprint')).toBe(1);
  const [first, copy] = printer.takeTexts();
  expect(copy).toBe(first);
  expect(first).toContain('Bayar: Tunai');
});

test('the receipts of all tablets tell what was given back for each dish', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(2, 3, 1)));
  const lines = await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid');
  for (const [refundId, dishes] of [lines, lines.slice(0, 2)].entries()) {
    await refundOrderItems({
      orderId,
      refundId: `${refundId}`,
      userId: counter.owner,
      approvedBy: approvalBy(counter.owner),
      activeShiftId: counter.shiftId,
      reason: 'Salah buat',
      items: dishes.map(({ id }) => ({ order_item_id: id, quantity: 1 })),
    });
  }
  const given = await query<{ amount: number }>(
    'SELECT SUM(amount) AS amount FROM refund_items GROUP BY order_item_id ORDER BY MIN(rowid)',
  );
  // A returned dish travels without its money.
  await run('UPDATE refund_items SET amount = 0');
  expect((await loadReceiptData(orderId))!.order.retur).toMatchObject(given);

  // Another tablet took the money for the same bill, too, and gave that back.
  await run('UPDATE refunds SET is_dirty = 0');
  await run('INSERT INTO nota_pusat (order_id, isi) VALUES (?, ?)', [orderId, '{}']);
  expect((await loadReceiptData(orderId))!.order.retur).toEqual([]);
});

test('guests who share a bill get a receipt each, without anything between', async () => {
  const sale = cashSale(counter, await cartOf(2));
  const half = sale.totals.total / 2;
  const part = (urutan: number, kembalian: number): PaymentPart => ({
    id: `${urutan}`,
    urutan,
    metode: 'cash',
    jumlah: half,
    diterima: half + kembalian,
    kembalian,
    bagian_ke: urutan,
    bagian_dari: 2,
    payment_method_id: null,
    bukti: null,
  });
  const payment = {
    method: 'split',
    cashTendered: 2 * half + 7000,
    changeAmount: 7000,
    proofImage: null,
  } as const;
  const bagian = [part(1, 5000), part(2, 2000)];
  const { orderId } = await saveOrder({ ...sale, payment: { ...payment, bagian } });
  // The first has had theirs before the second has paid.
  expect(await loadReceiptShareInfo(orderId)).toMatchObject({ kembalian: 7000, kembalianTerakhir: 2000 });
  const between = cetakStrukNota((await saveOrder(cashSale(counter, await cartOf(1)))).orderId);
  await Promise.all([between, cetakStrukNota(orderId)]);
  const shares = printer.takeTexts().map((text) => /Bagian \d dari 2/.exec(text)?.[0]);
  expect(shares.filter(Boolean)).toEqual(['Bagian 1 dari 2', 'Bagian 2 dari 2']);
  expect(Math.abs(shares.indexOf('Bagian 1 dari 2') - shares.indexOf('Bagian 2 dari 2'))).toBe(1);
});

test('a bill asks only for what the kitchen has made', async () => {
  const sale = cashSale(counter, await cartOf(3, 1), { customerName: 'Budi' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  expect(await cetakTagihanNota(orderId, counter.seller)).toEqual({
    status: 'gagal',
    pesan: 'Belum ada menu yang sudah dibuat untuk ditagih.',
  });
  const dish = sale.items[0]!;
  await run('UPDATE order_items SET jumlah_dibuat = 2 WHERE order_id = ? AND name = ?', [orderId, dish.name]);
  await cetakTagihanNota(orderId, counter.seller);
  const [text] = printer.takeTexts();
  const amount = `Rp ${String(dish.unit_price * 2).replace(/(\d{3})$/, '.$1')}`;
  expect(text).toContain('BELUM LUNAS');
  expect(text!.split('\n').filter((line) => /^\dx /.test(line))).toEqual([
    expect.stringMatching(new RegExp(`^2x ${dish.name} +${amount}$`)),
  ]);
  expect(await logged('bill_print')).toBe(1);
});

test('a bill is printed as other tablets have just left it', async () => {
  const sale = cashSale(counter, await cartOf(1));
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  await runBatch([
    settingUpsertStatement('sync_server_ready', '1'),
    settingUpsertStatement('mode', 'online'),
  ]);
  standInForSync({
    sinkronSegeraDanTunggu: async () => {
      await run("UPDATE order_items SET quantity = 2, subtotal = 2 * unit_price, status = 'served'");
      return true;
    },
  });
  expect(await cetakTagihanNota(orderId, counter.seller)).toEqual({ status: 'tercetak' });
  expect(printer.takeTexts()[0]).toMatch(/^2x /m);
});

test('a variant explains its price, also where a guest has ordered by phone', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await run("UPDATE order_items SET name = 'Es Teh', variant_name = 'Besar'");
  await cetakStrukNota(orderId);
  expect(printer.takeTexts()[0]).toContain('1x Es Teh (Besar)');
});

test('without a printer nothing fails', async () => {
  await run('DELETE FROM printer_configs');
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  expect(await cetakStrukNota(orderId)).toEqual({ status: 'tanpa-printer' });
  expect(await cetakStrukNota('tidak ada')).toEqual({ status: 'gagal', pesan: 'Nota tidak ditemukan.' });
  await expect(printShiftSummaryManual(counter.shiftId)).rejects.toThrow(
    'Printer kasir belum dikonfigurasi.',
  );
});

test('a shift recap names the money of the drawer', async () => {
  const { totals } = cashSale(counter, await cartOf(1));
  await saveOrder(cashSale(counter, await cartOf(1)));
  await printShiftSummaryManual(counter.shiftId);
  const [text] = printer.takeTexts();
  expect(text).toMatch(/MASIH TERBUKA[\s\S]*KAS LACI\nModal Awal +Rp 100\.000\n\+ Penjualan Tunai/);
  const expected = `Rp ${String(100_000 + totals.total).replace(/(\d{3})$/, '.$1')}`;
  expect(text).toMatch(new RegExp(`Expected Cash +${expected}\n`));
});

test('the change leaves out a deposit that was paid before', async () => {
  const sale = cashSale(counter, await cartOf(2));
  const { orderId } = await saveOrder(sale);
  const money = [69_300, 30_000, 100_000, orderId];
  await run('UPDATE orders SET total = ?, deposit_amount = ?, cash_tendered = ? WHERE id = ?', money);
  const info = (await loadReceiptShareInfo(orderId))!;
  expect(info).toMatchObject({ kembalian: 60_700, totalDibayar: 69_300, url: null });
  expect(await buildReceiptWhatsAppMessage(info)).toContain('```\n\n');
  await runBatch([
    settingUpsertStatement('sync_server_ready', '1'),
    settingUpsertStatement('server_url', SERVER),
  ]);
  const online = (await loadReceiptShareInfo(orderId))!;
  expect(online.url).toMatch(new RegExp(`^${SERVER}/s/[a-z0-9]{12}$`));
  expect(await buildReceiptWhatsAppMessage(online)).not.toContain('```');
});

test('a personal code stands on the receipt only of its owner', async () => {
  const outlet_id = counter.outlet.id;
  const member = { id: 'm', outlet_id, name: 'Ani', phone: '081299990000', joined_at: '2026-01-01' };
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await runBatch([insertRow('loyalty_members', { ...member, pelanggan_kode: 'K7' })]);
  await run('UPDATE orders SET loyalty_member_id = ?', [member.id]);
  expect(await kodeAnggotaNota(orderId, '+62 812-9999-0000')).toBe('K7');
  expect(await kodeAnggotaNota(orderId, null)).toBe('K7');
  expect(await kodeAnggotaNota(orderId, '081200000001')).toBeNull();
});

test('a deposit on dishes says what is left to pay when they are fetched', async () => {
  const reservation = {
    id: 'a1b2c3d4-e5f6',
    outlet_id: counter.outlet.id,
    customer_name: 'Budi',
    jenis: 'pesanan' as const,
    reservation_date: '2026-12-24',
    arrival_time: '17:00',
    total_dipesan: 150_000,
    deposit_amount: 50_000,
    deposit_method: 'cash' as const,
    created_by: counter.seller,
  } as const;
  await runBatch([
    insertRow('dining_reservations', reservation),
    insertRow('reservasi_barang', {
      id: 'b',
      reservation_id: reservation.id,
      menu_item_id: 'x',
      item_name: 'Kue',
      variant_name: 'Besar',
      unit_price: 75_000,
      quantity: 2,
      modifiers: '[{"option_name":"Lilin"}]',
    }),
  ]);
  expect(await cetakTandaTerimaDp(reservation.id, counter.seller)).toEqual({ status: 'tercetak' });
  const [text] = printer.takeTexts();
  for (const line of ['No: A1B2C3D4', 'Diambil: 24/12/2026 17:00', 'Kue (Besar)', '  + Lilin']) {
    expect(text!.split('\n')).toContain(line);
  }
  expect(text).toMatch(/SISA SAAT DIAMBIL +Rp 100\.000/);
  expect(await cetakTandaTerimaDp('lain', null)).toEqual({
    status: 'gagal',
    pesan: 'Data DP tidak ditemukan.',
  });
});

test('guests join their bill by the code on the slip', async () => {
  const sale = cashSale(counter, await cartOf(1), { customerName: 'Meja 3 · Hendra' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  expect(await cetakSlipQrTagihan(orderId, null)).toMatchObject({
    pesan: expect.stringMatching(/^QR belum siap/),
  });
  await runBatch([settingUpsertStatement('server_url', SERVER)]);
  const bill = ['t', '182', 'rahasia', '/gabung/t', orderId];
  await run(
    'UPDATE orders SET tagihan_tamu_id = ?, tagihan_kode = ?, tagihan_rahasia = ?, tagihan_jalur = ? WHERE id = ?',
    bill,
  );
  expect(await cetakSlipQrTagihan(orderId, counter.seller)).toEqual({ status: 'tercetak' });
  const [slip] = printer.paper.documents;
  const code = slip!.parts.find((part) => part.kind === 'picture')!;
  expect(await readCode(code)).toBe(`${SERVER}/gabung/t#gabung=182-rahasia`);
  expect(slip!.parts).toContainEqual(expect.objectContaining({ text: 'T-182', wide: 2, tall: 2 }));
});

test('a whole order for its stations leaves out what is cancelled or made elsewhere', async () => {
  await savePrinterConfig({ type: 'bar', device_id: 'kasir' });
  const order = { id: 'x', local_order_number: 'T1-7', created_at: null, table_id: null };
  const drink = { id: 'a', name: 'Kopi', quantity: 2, unit_price: 1, subtotal: 2, category_id: 'minuman' };
  const items = [drink, { ...drink, name: 'Teh', cancelled: 1 }, { ...drink, name: 'Mi', category_id: null }];
  await printKOTAuto({ ...order, order_type: 'takeaway' }, items, { minuman: 'bar' }, null);
  expect(printer.takeTexts()).toEqual([expect.stringMatching(/BAR\n[\s\S]*-\n2x KOPI\n=/)]);
});

async function logged(action: string): Promise<number> {
  return (await query('SELECT id FROM audit_log WHERE action = ?', [action])).length;
}
