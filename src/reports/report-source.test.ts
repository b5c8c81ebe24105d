/*
 * Checks which source a report is taken from, with a test database as the tablet and a test server
 * as the central one. The two give different revenue, 1 here and 50,000 there, so the figures show
 * where an answer was reckoned. Most cases get a token with the PIN, disturb a request and then
 * read source, age and reason off the answer. The kept answers and the time of the last silence
 * live in the tested module, so the order of the fetches within a test decides its outcome.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { addAccount, connectTablet, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { run, runBatch } from '@/db/database';
import { insertQuietly, insertRow } from '@/db/statements';
import { wibDayPeriod } from '@/lib/report-period';
import { ALAMAT_SERVER_BAWAAN as SERVER } from '@/lib/web/alamat-server';
import {
  hapusTokenLaporan,
  mintaTokenLaporan,
  tokenLaporanSah,
} from '@/services/device/token-laporan.service';
import { parseSalesReport } from './central-answers';
import { fetchCentralExport } from './central-order-rows';
import {
  countUnsentInRange,
  exportSourceOf,
  fetchReport,
  PESAN_LAPORAN_BELUM_TERBARU,
  reportTokenVersion,
  type ReportAnswer,
  type LocalReason,
  type ReportRequest,
} from './report-source';
import type { SalesReport } from './sales';

const PIN = '270915';
const PATH = '/api/v1/reports/sales-detail';
/**
 * WIB is seven hours ahead of UTC, so this day begins at 17:00 UTC on 30 April and ends just
 * before 17:00 UTC on 1 May.
 */
const { from: dari, to: sampai } = wibDayPeriod('2026-05-01');
const HERE = parseSalesReport({ total_revenue: 1 });
/**
 * The outlet_id among the filters never reaches the server: askCentral spreads the filters first
 * and then sets outlet_id from outletId.
 */
const request: ReportRequest<SalesReport> = {
  jalur: 'sales-detail',
  outletId: OUTLET_ID,
  userId: 'ibu',
  peran: 'owner',
  dari,
  sampai,
  saringan: { kasir_id: 'budi', outlet_id: 'lain' },
  lokal: () => Promise.resolve(HERE),
  peta: parseSalesReport,
};
let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase();
  await connectTablet(SERVER);
  await addAccount({ id: 'ibu', role: 'owner', dikenal_pusat: 1, pin_versi: 1 });
  server = await reachCentralServer();
  server.business.accounts[0]!.pin = PIN;
  // A token left from an earlier test would let the first fetch reach the server instead of ending
  // in "butuh_pin".
  hapusTokenLaporan();
  // Paid at 23:59:59 WIB, in the last second of the day, so the sale still belongs to 1 May.
  server.business.sync.records.store('orders', {
    id: 'nota',
    outlet_id: OUTLET_ID,
    user_id: 'budi',
    status: 'paid',
    total: 50_000,
    payment_method: 'cash',
    created_at: '2026-05-01T16:59:59.000Z',
  });
});
afterEach(() => server.close());

test('the server’s report comes with a PIN, as this tablet shows it, and is kept for when the server fails', async () => {
  expect(await fetchReport(request)).toMatchObject({ data: HERE, sumber: 'lokal', alasanLokal: 'butuh_pin' });
  // A new token notifies the listener in the report source, which empties the kept answers and
  // counts the version up by one.
  const version = reportTokenVersion();
  await mintaTokenLaporan('ibu', PIN);
  expect(reportTokenVersion()).toBe(version + 1);

  const answer = await fetchReport(request);
  const central = { sumber: 'pusat', rentang: { dari, sampai }, data: { total_revenue: 50_000 } };
  expect(answer).toMatchObject({ ...central, belumTerbaru: false });
  expect(Object.fromEntries(server.calls.at(-1)!.query)).toEqual({
    kasir_id: 'budi',
    outlet_id: OUTLET_ID,
    date_from: '2026-05-01',
    date_to: '2026-05-01',
  });
  expect(server.calls.at(-1)!.headers['x-app-version-code']).toMatch(/^\d+$/);

  // A 500 ends as "gagal", which leaves the kept answer valid, whereas a 403 would have deleted
  // it.
  void server.disturb(PATH, { status: 500 });
  const earlier = await fetchReport(request);
  // The time is that of the first answer, since the kept one carries the moment it arrived and not
  // the moment it is shown again.
  expect(earlier).toMatchObject({ ...central, belumTerbaru: true, diperbarui: answer.diperbarui });
  expect(() => exportSourceOf(earlier)).toThrow(PESAN_LAPORAN_BELUM_TERBARU);
});

// The lost request sets silentSince. From then on a fetch with a callback returns what is here and
// hands over the server's answer later, until the server replies again.
test('nobody waits for a server that was silent just now: its answer comes after what is here', async () => {
  await mintaTokenLaporan('ibu', PIN);
  void server.disturb(PATH, 'lost');
  // The silence is only discovered by this fetch, so it still waits for the server and must not
  // use its callback.
  await fetchReport(request, () => expect.unreachable());
  // Collects both answers of one fetch: the returned one in "now", the one given to the callback
  // in "later". Without a call of the callback the promise would stay open and the test would run
  // into its time limit.
  const askTwice = async () => {
    let now: ReportAnswer<SalesReport> | undefined;
    const later = await new Promise<ReportAnswer<SalesReport>>((resolve, reject) => {
      fetchReport(request, resolve).then((answer) => (now = answer), reject);
    });
    return [now, later];
  };
  expect(await askTwice()).toMatchObject([
    { data: HERE, alasanLokal: 'pusat_gagal' },
    { data: { total_revenue: 50_000 }, belumTerbaru: false },
  ]);
  // This time a good answer has been kept, so the fetch during the silence returns 50,000 marked
  // as not new, instead of the tablet's own figure.
  void server.disturb(PATH, 'lost');
  await fetchReport(request);
  expect(await askTwice()).toMatchObject([
    { data: { total_revenue: 50_000 }, belumTerbaru: true },
    { data: { total_revenue: 50_000 }, belumTerbaru: false },
  ]);
  // The reply before this has reset silentSince, so the fetch waits again and gives a single, new
  // answer.
  expect(await fetchReport(request, () => expect.unreachable())).toMatchObject({ belumTerbaru: false });
});

const REFUSED: Trouble = { status: 403 };
// Each row holds a name, changes to the request, the troubles in the order they strike, and the
// expected reason. Without troubles the role or the token already decides. "neraca" has a cache
// key of its own, so the sales answer fetched before can't stand in for it. An unknown shape is
// reported as "pusat_gagal" even with a good answer kept, and in the last row the 403 has deleted
// that answer before the 500 comes.
test.each<[string, Partial<ReportRequest<SalesReport>>, Trouble[], LocalReason]>([
  ['a cashier', { peran: 'cashier' }, [], 'kasir'],
  ['nobody', { peran: '', userId: '' }, [], 'kasir'],
  ['a superior whose PIN another one has typed', { userId: 'lain' }, [], 'butuh_pin'],
  ['a token that the server has forgotten', {}, [{ status: 401 }], 'butuh_pin'],
  ['a refusal', {}, [REFUSED], 'ditolak_pusat'],
  ['a failure without an earlier answer', { jalur: 'neraca' }, [{ status: 500 }], 'pusat_gagal'],
  ['an answer that breaks off', { jalur: 'neraca' }, ['cut off'], 'pusat_gagal'],
  ['a shape that nobody knows', {}, [{ body: { data: [] } }], 'pusat_gagal'],
  ['a failure after a refusal', {}, [REFUSED, { status: 500 }], 'pusat_gagal'],
])('%s gets the report of this tablet', async (_, changes, troubles, reason) => {
  await mintaTokenLaporan('ibu', PIN);
  const asked = { ...request, ...changes };
  // An earlier answer is at hand, which only a failure of the server brings back.
  await fetchReport(request);
  // Rows with troubles start at null because their fetches happen in the loop, one after each
  // trouble; the last one counts.
  let answer = troubles.length > 0 ? null : await fetchReport(asked);
  for (const trouble of troubles) {
    void server.disturb(`/api/v1/reports/${asked.jalur}`, trouble);
    answer = await fetchReport(asked);
  }
  expect(answer).toMatchObject({ data: HERE, sumber: 'lokal', belumTerbaru: false, alasanLokal: reason });
  // Only the 401 costs the token. The row with user "lain" also ends in "butuh_pin", but leaves
  // the token of "ibu" in place.
  expect(tokenLaporanSah('ibu') === null).toBe(troubles.length > 0 && reason === 'butuh_pin');
});

test('a tablet that works offline by choice asks nobody', async () => {
  // With a valid token at hand, the missing connection is the only reason left; askerFor looks at
  // it before the token.
  await mintaTokenLaporan('ibu', PIN);
  await run("UPDATE app_settings SET value = 'offline' WHERE key = 'mode'");
  expect(await fetchReport(request)).toMatchObject({ alasanLokal: 'tidak_tersambung' });
});

test('a file gets the report and its bills together, by the numbers on the receipts', async () => {
  const asked = { outletId: OUTLET_ID, userId: 'ibu', dari, sampai, kasirId: null, bentuk: 'excel' } as const;
  // Without a token the answer is a local one, and for that the central export has nothing to
  // give.
  expect(await fetchCentralExport('penjualan', await fetchReport(request), asked)).toBeUndefined();
  await mintaTokenLaporan('ibu', PIN);
  // Fetched before two more sales are stored, so it shows 50,000 while the file below has 150,000:
  // the export asks the server anew.
  const shown = await fetchReport({ ...request, saringan: {} });
  const { records } = server.business.sync;
  const sale = { outlet_id: OUTLET_ID, status: 'paid', total: 50_000, created_at: dari };
  records.store('orders', { ...sale, id: 'lain', server_order_number: 'P-2' });
  records.store('orders', { ...sale, id: 'sini', server_order_number: 'P-3' });
  records.store('order_items', { id: 'kopi', order_id: 'sini', name: 'Kopi', quantity: 1, subtotal: 50_000 });
  // The tablet knows the bill "sini" under its own number A-7, which takes the place of the
  // server's P-3 in the file. "lain" isn't stored here and keeps P-2.
  await runBatch([
    insertQuietly('outlets', { id: OUTLET_ID, name: 'Pusat' }),
    insertRow('orders', {
      ...sale,
      status: 'paid',
      id: 'sini',
      local_order_number: 'A-7',
      order_type: 'takeaway',
    }),
  ]);
  const file = await fetchCentralExport('penjualan', shown, asked);
  expect(file!.penjualan!.total_revenue).toBe(150_000);
  expect(file!.rincian.nota.map(({ id, nomor, total }) => [id, nomor, total])).toEqual([
    ['lain', 'P-2', 50_000],
    ['sini', 'A-7', 50_000],
    ['nota', expect.anything(), 50_000],
  ]);
  expect(file!.rincian.barang).toMatchObject([{ nomor: 'A-7', nama: 'Kopi' }]);
  expect(server.calls.at(-1)!.query.get('batas')).toBe('3000');
  // The shown report still comes from the server, but its rows need a valid token at the moment of
  // the export.
  hapusTokenLaporan();
  await expect(fetchCentralExport('penjualan', shown, asked)).rejects.toThrow('butuh koneksi dan PIN');
});

// Two of five rows count: "dalam", as the end of the period is included, and "listrik". "terbuka"
// isn't closed yet, "besok" falls on midnight WIB of 2 May, and "air" bears the date of the next
// day. None sets is_dirty, so the result also rests on new rows starting as unsent.
test('what the server’s report lacks is what this tablet hasn’t sent of its days', async () => {
  const order = (id: string, status: 'paid' | 'open', created_at: string) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      outlet_id: OUTLET_ID,
      order_type: 'takeaway',
      status,
      created_at,
    });
  const expense = (id: string, expense_date: string) =>
    insertRow('expenses', { id, outlet_id: OUTLET_ID, description: id, amount: 1, expense_date });
  await runBatch([
    insertQuietly('outlets', { id: OUTLET_ID, name: 'Pusat' }),
    order('dalam', 'paid', sampai),
    order('terbuka', 'open', sampai),
    order('besok', 'paid', '2026-05-01T17:00:00.000Z'),
    expense('listrik', '2026-05-01'),
    expense('air', '2026-05-02'),
  ]);
  expect(await countUnsentInRange(OUTLET_ID, { dari, sampai })).toBe(2);
});
