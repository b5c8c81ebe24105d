import { afterEach, expect, test, vi } from 'vitest';
import { connectTablet, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import { openTestDatabase } from '#test/database';
import { query, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { applyPullAnswer } from './apply';
import { PullCursor } from './cursor';
import { contentFingerprint, HELD_ROWS_KEY, readPullHoldStatus, selectStillRejectedUnits } from './held-rows';
import { reportPullRejections } from './held-rows-report';
import type { PulledRow } from '@/sync/ground/statement';

afterEach(() => vi.useRealTimers());

test('what came while its order could not be stored comes in once the order has', async () => {
  await openTestDatabase();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-23T03:00:00Z') });
  const order = { id: 'nota', outlet_id: OUTLET_ID, order_type: 'dine_in', status: 'paid', total: 50_000 };
  const refund = (id: string, amount: number) => ({
    id,
    order_id: 'nota',
    outlet_id: OUTLET_ID,
    jenis: 'sebagian',
    method: 'cash',
    amount,
    refund_at: '2026-12-23T02:00:00Z',
    created_at: '2026-12-23T02:00:00Z',
  });
  const stored = async () => [
    ...(await query('SELECT id FROM orders')),
    ...(await query('SELECT id FROM refunds ORDER BY id')),
  ];

  await pull({ orders: [{ ...order, order_type: null }], refunds: [refund('a', 5000)] });
  await pull({ refunds: [refund('b', 7000)] });
  expect(await stored()).toEqual([]);

  vi.setSystemTime(new Date('2026-12-23T04:00:00Z'));
  await pull({ orders: [order] });
  expect(await stored()).toEqual([{ id: 'nota' }, { id: 'a' }, { id: 'b' }]);
  expect(await query('SELECT unit FROM tarikan_tertunda')).toEqual([]);
});

test('whatever this database refuses, and however much, the rest comes in', async () => {
  await openTestDatabase();
  const orders = Array.from({ length: 300 }, (_, at) => ({
    id: `nota-${at}`,
    outlet_id: OUTLET_ID,
    order_type: at % 2 ? null : 'takeaway',
    status: 'paid',
  }));
  const items = orders.map(({ id }) => ({
    id: `isi-${id}`,
    order_id: id,
    name: 'Teh',
    quantity: 1,
    unit_price: 1,
    subtotal: 1,
  }));
  await pull({ orders, order_items: items });
  const counts = () =>
    query('SELECT (SELECT COUNT(*) FROM orders) AS nota, (SELECT COUNT(*) FROM order_items) AS isi');
  expect(await counts()).toEqual([{ nota: 150, isi: 150 }]);
  expect((await readPullHoldStatus())?.ditolak.length).toBe(150);
  await pull({ customers: [{ id: 'sri', outlet_id: OUTLET_ID, name: 'Bu Sri' }] });
  expect(await query('SELECT id FROM customers')).toEqual([{ id: 'sri' }]);
});

test('a photo that the owner has replaced on the dashboard gives way to the new one', async () => {
  await openTestDatabase();
  const photo = (id: string) => ({ id, item_id: 'kopi', image_url: `/${id}.jpg`, is_primary: 1 });
  const menu_items = [{ id: 'kopi', name: 'Kopi', base_price: 1 }];
  for (const id of ['lama', 'baru']) await pull({ menu_items, gambar_menu: [photo(id)] });
  expect(await query('SELECT id FROM menu_images')).toEqual([{ id: 'baru' }]);
});

test('drawers that were closed elsewhere and ornaments that are gone go here too', async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('outlets', { id: OUTLET_ID, name: 'Pusat' }),
    insertRow('dining_rooms', { id: 'aula', name: 'Aula', outlet_id: OUTLET_ID }),
  ]);
  const drawers = ['depan', 'belakang'].map((id) => ({ id, outlet_id: OUTLET_ID, opened_at: '2026' }));
  const ornaments = ['pintu', 'tangga'].map((id) => ({ id, outlet_id: OUTLET_ID, room_id: 'aula' }));
  const there = async () => [
    await query('SELECT id FROM laci_terbuka_pusat'),
    await query('SELECT id FROM denah_ornamen'),
  ];
  await pull({ laci_terbuka: drawers, denah_ornamen: ornaments });
  await pull({ laci_terbuka: drawers.slice(1), denah_ornamen: ornaments.slice(1) });
  await pull({});
  expect(await there()).toEqual([[{ id: 'belakang' }], [{ id: 'tangga' }]]);
});

const MINUTE_MS = 60_000;

test('a refused row is tried again when it has changed, or after a pause that no clock can stretch', () => {
  const now = Date.parse('2026-12-23T03:00:00Z');
  const isLeftOut = (tabel: string, minutesAgo: number, hasChanged: boolean) => {
    const unit = `${tabel}:x`;
    const terakhir = new Date(now - minutesAgo * MINUTE_MS).toISOString();
    const sidik = contentFingerprint(JSON.stringify({ id: 'x' }));
    const row = { unit, tabel, baris: 'x', sidik, pesan: '', pertama: terakhir, terakhir };
    const isi = { id: 'x', ...(hasChanged && { total: 1 }) };
    const sent = [{ statement: '', unit, tabel, baris: 'x', isi }];
    return selectStillRejectedUnits(sent, [row], now, false, new Set(['orders'])).has(unit);
  };
  const cases: [string, minutesAgo: number, hasChanged: boolean, leftOut: boolean][] = [
    ['orders', 10, false, true],
    ['orders', 10, true, false],
    ['orders', 30, false, false],
    ['menu_items', 3, true, true],
    ['menu_items', 6, true, false],
    ['menu_items', -600, false, false],
  ];
  expect(cases.map(([table, minutes, changed]) => isLeftOut(table, minutes, changed))).toEqual(
    cases.map(([, , , leftOut]) => leftOut),
  );
});

test('the server hears of refused rows once, of changes after five minutes, and after a failure later', async () => {
  await openTestDatabase();
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  const server = await reachCentralServer();
  const hold = (pesan: string) =>
    runBatch([
      settingUpsertStatement(HELD_ROWS_KEY, JSON.stringify([{ unit: 'users:x', tabel: 'users', pesan }])),
    ]);
  const start = Date.now();
  const report = (minutes: number) => reportPullRejections(start + minutes * MINUTE_MS);
  await hold('UNIQUE');
  expect([await report(0), await report(6)]).toEqual(['terkirim', 'sama']);
  await hold('CHECK');
  expect([await report(4), await report(6)]).toEqual(['ditunda', 'terkirim']);
  await hold('');
  void server.disturb('/api/v1/mobile/sync/tarikan-ditolak', { status: 500 });
  const later = [await report(12), await report(26), await report(28), await report(28 + 6 * 60)];
  expect(later).toEqual(['gagal', 'ditunda', 'terkirim', 'terkirim']);
  await server.close();
});

async function pull(tables: Record<string, PulledRow[]>): Promise<void> {
  const outlet = { id: OUTLET_ID, name: 'Pusat' };
  const answer = { ...tables, outlet, server_time: new Date().toISOString() };
  await applyPullAnswer(OUTLET_ID, answer, await PullCursor.read());
}
