import { beforeEach, expect, test, vi } from 'vitest';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { emptyOutlet } from '#test/central-server/sync/empty';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { query, run } from '@/db/database';
import { recallClockLead } from '@/lib/server-clock';
import { formatWibClock } from '@/lib/time';
import { savePrinterConfig } from '@/printing/printer-configs';
import { listQuarantineGroups, sendQuarantineGroup } from '@/services/device/quarantine-decisions';
import { saveOrder } from '@/services/order/pay/save-paid';
import { syncNow } from '@/sync/sync.service';
import { syncArena } from './coupon-exchange';
import { enqueueArenaCoupons, listOrderCoupons, reprintArenaCoupons } from './coupons';

const PATH = '/api/v1/mobile/sync/arena';
const EACH_PIECE = { syarat_penonton: 'bebas', aturan_penonton: 'barang', urutan_terakhir: 0 };

let server: CentralServer;
let counter: Counter;
let printer: FakePrinter;

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  await run("INSERT OR REPLACE INTO app_settings (key, value) VALUES ('device_code', 'K1')");
  printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  await savePrinterConfig({ type: 'kasir', device_id: 'kasir' });
  const { raffles } = server.business;
  raffles.isActive = true;
  raffles.draws = [{ id: 'mei', nama: 'Piala Mei', ...EACH_PIECE }];
});

async function sell(pieces: number): Promise<string> {
  return (await saveOrder(cashSale(counter, await cartOf(pieces)))).orderId;
}

const statuses = async () =>
  (await query<{ status: string }>('SELECT status FROM arena_kupon_lokal ORDER BY urutan')).map(
    ({ status }) => status,
  );

async function sendFromQuarantine(): Promise<void> {
  const [group] = await listQuarantineGroups();
  await sendQuarantineGroup(group!.kelompok, counter.owner);
  await syncNow(true);
  await syncArena();
  await syncArena();
}

/** What happens while the server's next answer there is on its way. */
function beforeAnswer(path: string, happens: () => Promise<unknown>): void {
  const real = globalThis.fetch;
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    const answer = await real(url, request);
    if (!url.endsWith(path)) return answer;
    vi.stubGlobal('fetch', real);
    await happens();
    return answer;
  });
}

test('a coupon has the hour of its receipt, whatever the server’s clock says', async () => {
  await syncArena();
  recallClockLead(JSON.stringify({ ms: 3_600_000, seenAt: 0 }));
  const order = await sell(1);
  await enqueueArenaCoupons(order);
  recallClockLead(null);
  const [{ created_at: sold }] = (await query<{ created_at: string }>('SELECT created_at FROM orders')) as [
    { created_at: string },
  ];
  expect(printer.takeTexts().join()).toContain(` ${formatWibClock(sold)}`);
});

test('every number is given once, whichever draw it is for, and printed after the receipt', async () => {
  await syncArena();
  const order = await sell(2);
  let receiptOut = () => {};
  const issue = enqueueArenaCoupons(order, new Promise<void>((resolve) => (receiptOut = resolve)));
  await expect.poll(() => listOrderCoupons(order)).toEqual(['K1-0001', 'K1-0002']);
  expect(printer.takeTexts()).toEqual([]);
  receiptOut();
  await issue;
  const coupons = printer.takeTexts();
  expect(coupons).toHaveLength(2);
  expect(coupons[1]).toMatch(/Piala Mei[^]*Kupon 2 dari 2[^]*K1-0002[^]*potong di sini[^]*K1-0002/);

  server.business.raffles.draws.push({ id: 'juni', nama: 'Piala Juni', ...EACH_PIECE });
  await syncArena();
  await enqueueArenaCoupons(order);
  const next = await Promise.all([sell(1), sell(1)]);
  await Promise.all(next.map((id) => enqueueArenaCoupons(id)));
  const numbers = (await Promise.all(next.map(listOrderCoupons))).flat();
  expect(numbers.toSorted()).toEqual(['K1-0003', 'K1-0004', 'K1-0005', 'K1-0006']);
  expect(printer.takeTexts().join()).not.toContain('CETAK ULANG');
});

test('coupons that a dead printer has kept come out as copies', async () => {
  await syncArena();
  printer.isOff = true;
  const order = await sell(1);
  await enqueueArenaCoupons(order);
  expect(await reprintArenaCoupons(order)).toBe(false);
  printer.isOff = false;
  await enqueueArenaCoupons(order);
  expect(printer.takeTexts()).toEqual([]);
  expect(await reprintArenaCoupons(order)).toBe(true);
  expect(printer.takeTexts()[0]!.match(/CETAK ULANG/g)).toHaveLength(2);
  expect(await reprintArenaCoupons(await sell(1))).toBe(false);
});

test('a coupon goes to the server after its sale, once, also when the answer was lost', async () => {
  const { raffles } = server.business;
  await syncArena();
  await enqueueArenaCoupons(await sell(1));
  await syncArena();
  expect(await statuses()).toEqual(['baru']);
  const lost = server.disturb(`${PATH}/kupon`, 'answer lost');
  await syncNow(true);
  await lost;
  expect(await statuses()).toEqual(['baru']);
  // The one that the run has begun, then another.
  await syncArena();
  await syncArena();
  expect(await statuses()).toEqual(['terkirim']);
  expect([...raffles.coupons.keys()]).toEqual(['K1-0001']);
});

test('the coupon of a sale in quarantine waits until that is sent', async () => {
  await syncNow(true);
  await syncArena();
  await enqueueArenaCoupons(await sell(1));
  emptyOutlet(server.business, server.business.outlets![0]!.id);
  await syncNow(true);
  await syncArena();
  expect(await statuses()).toEqual(['baru']);
  await sendFromQuarantine();
  expect(await statuses()).toEqual(['terkirim']);
});

test.each(['before', 'after'])(
  'a coupon that is refused for a sale that the server has just lost, %s this tablet loses it, comes back with it',
  async (when) => {
    await syncNow(true);
    await syncArena();
    const sale = await sell(1);
    await syncNow(true);
    await syncArena();
    emptyOutlet(server.business, server.business.outlets![0]!.id);
    await enqueueArenaCoupons(sale);
    const loseSale = async () => {
      await run('UPDATE orders SET is_dirty = 1');
      await syncNow(true);
    };
    if (when === 'after') beforeAnswer(`${PATH}/kupon`, loseSale);
    await syncArena();
    expect(await statuses()).toEqual([when === 'after' ? 'baru' : 'ditolak']);
    if (when === 'before') await loseSale();
    await sendFromQuarantine();
    expect(await statuses()).toEqual(['terkirim']);
  },
);

test('a tablet that has lost its coupons gives out none until the server has told the last number', async () => {
  server.business.raffles.draws[0]!.urutan_terakhir = 9;
  const [early, later] = [await sell(1), await sell(1)];
  await enqueueArenaCoupons(early);
  await syncArena();
  await enqueueArenaCoupons(later);
  expect([await listOrderCoupons(early), await listOrderCoupons(later)]).toEqual([[], ['K1-0010']]);
});

test("a player's receipt comes out once, however often its report fails", async () => {
  const { raffles } = server.business;
  const bukti = {
    usaha: 'Warung',
    turnamen: 'Piala Mei',
    tanggal: '2026-05-02',
    peserta: 'Hendra',
    nomor_peserta: 7,
    nomor_kupon: 'P-7',
  };
  raffles.receipts = [{ id: 'bukti-1', bukti: { ...bukti, hp: '081234567890' } }];
  void server.disturb(`${PATH}/cetak/bukti-1/selesai`, { status: 502 });
  await syncArena();
  expect(printer.takeTexts()[0]).toMatch(/Sabtu, 2 Mei 2026[^]*No peserta : 007[^]*0812\*\*\*\*890/);
  await syncArena();
  expect([printer.takeTexts(), raffles.receipts]).toEqual([[], []]);

  raffles.receipts = [{ id: 'bukti-1', bukti: { ...bukti, dicetak: 1 } }];
  await syncArena();
  expect(printer.takeTexts()[0]!.match(/SALINAN KE-2/g)).toHaveLength(2);
});
