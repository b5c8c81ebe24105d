import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import type { PaymentPart } from '@/lib/money/split-payment';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { savePrinterConfig } from '@/printing/printer-configs';
import { clockIn } from '@/services/accounts/absensi.service';
import { gabungKeBillArena } from '@/services/bills/arena-bills';
import { recordCashMutation } from '@/services/cash/cash-movement.service';
import { setDrawerConnected } from '@/services/cash/cash-drawer.service';
import { saveCustomer } from '@/services/customers/customer.service';
import { setPriceLevelItemPrice } from '@/services/menu/price-level.service';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { refundOrder } from '@/services/order/undo/refund-order';
import { saveOrder, type SaveOrderInput } from '@/services/order/pay/save-paid';
import { setReservationStatus } from '@/services/floor/reservations';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { reservationOf, reserveTable } from '#test/reservations';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { standInForSync } from '#test/sync-engine';
import { followCommits } from './after-commit';

const BY_QRIS = { method: 'qris', cashTendered: null, changeAmount: null, proofImage: 'foto' } as const;

let counter: Counter;
let printer: FakePrinter;
const sync = vi.fn();

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  await savePrinterConfig({ type: 'kasir', device_id: 'kasir' });
  await setDrawerConnected(true, counter.owner);
  await runBatch([settingUpsertStatement('struk_cetak_otomatis', '0')]);
  sync.mockClear();
  standInForSync({ picuSinkronSegera: sync });
  onTestFinished(followCommits());
});

const sell = async (changes: Partial<SaveOrderInput> = {}) =>
  (await saveOrder(cashSale(counter, await cartOf(1), changes))).orderId;
const refund = (orderId: string) => {
  const { owner: userId, shiftId: activeShiftId } = counter;
  return refundOrder({ orderId, userId, approvedBy: approvalBy(userId), reason: 'Basi', activeShiftId });
};
const openings = async () => {
  const rows = await query<{ detail: string }>("SELECT detail FROM audit_log WHERE action = 'laci_dibuka'");
  return rows.map(({ detail }) => JSON.parse(detail) as unknown);
};

test('the drawer opens for cash that comes or goes, and says why; the server hears of everything', async () => {
  await sell({ payment: BY_QRIS });
  const orderId = await sell();
  const { total: jumlah, nota } = (await getFirst<{ total: number; nota: string }>(
    'SELECT total, local_order_number AS nota FROM orders WHERE id = ?',
    [orderId],
  ))!;
  const sale = { sebab: 'Bayar tunai', nota, keterangan: null, jumlah };
  await expect.poll(openings).toEqual([sale]);
  await refund(orderId);
  const refunded = { ...sale, sebab: 'Refund tunai', keterangan: 'Refund' };
  await expect.poll(openings).toEqual([sale, refunded]);
  const part = { payment_method_id: null, diterima: 0, kembalian: 0, bagian_ke: null, bagian_dari: null };
  const bagian: PaymentPart[] = [
    { ...part, id: 'a', urutan: 1, metode: 'qris', jumlah: 20_000, bukti: 'foto' },
    { ...part, id: 'b', urutan: 2, metode: 'cash', jumlah: jumlah - 20_000, diterima: 10_000, bukti: null },
  ];
  bagian[1]!.kembalian = 10_000 - bagian[1]!.jumlah;
  const { diterima: cashTendered, kembalian: changeAmount } = bagian[1]!;
  await sell({ payment: { method: 'split', bagian, cashTendered, changeAmount, proofImage: 'foto' } });
  const divided = { ...sale, nota: expect.any(String) };
  await expect.poll(openings).toEqual([sale, refunded, divided]);
  const { shiftId, owner: userId } = counter;
  await recordCashMutation({ shiftId, userId, type: 'cash_in', amount: 5000, kind: 'tambah' });
  const added = { sebab: 'Kas masuk', nota: null, keterangan: expect.any(String), jumlah: 5000 };
  await expect.poll(openings).toEqual([sale, refunded, divided, added]);
  expect(sync).toHaveBeenCalledTimes(5);
});

test.each<[string, (counter: Counter) => Promise<unknown>]>([
  ['attendance', ({ outlet, owner }) => clockIn(outlet.id, owner)],
  [
    'a customer',
    ({ outlet: { id: outletId }, owner: userId }) =>
      saveCustomer({ id: null, outletId, name: 'Budi', userId }),
  ],
  [
    'the menu',
    async ({ levelId }) => setPriceLevelItemPrice(levelId!, (await cartOf(1))[0]!.menu_item_id, 9000),
  ],
])('the server hears at once of %s, but not of the log alone', async (_what, change) => {
  await logAction({ category: 'setting', action: 'lihat', userId: counter.owner });
  expect(sync).not.toHaveBeenCalled();
  await change(counter);
  expect(sync).toHaveBeenCalled();
});

test('a sale gives out its coupons, ends its reservation, and prints no receipt where none is wanted', async () => {
  const draw = { id: 'mei', nama: 'Piala Mei', syarat_penonton: 'bebas', aturan_penonton: 'transaksi' };
  const raffle = { aktif: true, usaha: 'Kafe', kode_perangkat: 'K1', undian: [draw] };
  await runBatch([settingUpsertStatement('arena_konfigurasi', JSON.stringify(raffle))]);
  const { id: tableId } = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
  const reservationId = await reserveTable(counter, { tableId, depositAmount: 0 });
  await setReservationStatus(reservationId, 'seated', counter.owner);
  await sell({ orderType: 'dine_in', tableId, reservationId });
  const coupons = () => query('SELECT undian_id, dicetak FROM arena_kupon_lokal');
  await expect.poll(coupons).toEqual([{ undian_id: 'mei', dicetak: 1 }]);
  await expect.poll(async () => (await reservationOf(reservationId)).status).toBe('completed');
  const [paper, ...more] = printer.takeTexts();
  expect(paper).toContain('Piala Mei');
  expect(more).toEqual([]);
});

test('a receipt comes by itself after a payment at the checkout, and not for who pays by phone', async () => {
  await runBatch([settingUpsertStatement('struk_cetak_otomatis', '1')]);
  const { payment: _, ...bill } = cashSale(counter, await cartOf(1));
  const pay = async (byGuest: boolean) => {
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    const { items, potonganDimuat } = await resumeOrderToCart(orderId);
    const { owner: userId, shiftId } = counter;
    const sale = {
      orderId,
      userId,
      shiftId,
      items,
      potonganDimuat,
      totals: bill.totals,
      orderDiscount: null,
    };
    await promoteOpenOrderToPaid({ ...sale, dpLayar: null, payment: BY_QRIS, byGuest });
    return (await getFirst<{ nota: string }>('SELECT local_order_number AS nota FROM orders WHERE id = ?', [
      orderId,
    ]))!.nota;
  };
  await pay(true);
  const atCheckout = await pay(false);
  const [receipt, ...more] = await vi.waitUntil(
    () => {
      const texts = printer.takeTexts();
      return texts.length > 0 && texts;
    },
    { timeout: 60_000 },
  );
  expect(receipt).toContain(atCheckout);
  expect(more).toEqual([]);
});

test('the kitchen hears that some of a table’s dishes are for a game now', async () => {
  plugInPrinters({ dapur: printer });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  const sale = cashSale(counter, await cartOf(2, 1), { customerName: 'Budi' });
  const { orderId: asalId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const papers = () => vi.waitUntil(() => printer.takeTexts()[0], { timeout: 60_000 });
  expect(await papers()).toContain('2x ');
  const [line] = await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid');
  const pilihan = [{ id: line!.id, jumlah: 1 }];
  const kartu = { orderIds: [asalId] } as OpenBillCard;
  await gabungKeBillArena('main', { kartu, cara: 'sebagian', asalId, pilihan }, counter.owner, 'Biliar 5');
  expect(await papers()).toMatch(/PINDAH PESANAN[^]* 1x [^]*ke Biliar 5\n/);
});
