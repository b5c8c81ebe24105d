import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { execute, query } from '@/db/database';
import { saveOrder } from '@/services/order/pay/save-paid';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer, Reply } from '#test/central-server/server';
import { decide } from '#test/central-server/sync/proposals';
import type { Verdict } from '#test/central-server/sync/push';
import type { Row } from '#test/central-server/sync/records';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import type { PushRecord } from './units';
import { listFailedPushOrders, listFailedPushRows, refusalPace, requeueFailedRows } from './refusals';

const PUSH = '/api/v1/mobile/sync/push';
let server: CentralServer;
let counter: Counter;

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  await sell();
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const unsent = () => query('SELECT id FROM orders WHERE is_dirty = 1');

test.each<[string, Reply, boolean]>([
  ['a page for people', { body: '<html>Sedang pemeliharaan</html>' }, false],
  ['that it is too much', { status: 413, body: '<html>Request Entity Too Large</html>' }, false],
  ['nothing about the records', { body: {} }, true],
  ['something that is no result', { body: { results: [null, 'ok', { id: 'lain', status: 'ok' }] } }, true],
])('a server that answers %s gets the sale once more', async (_, answer, success) => {
  void server.disturb(PUSH, answer);
  expect(await syncNow(true)).toMatchObject({ success });
  expect(await unsent()).toHaveLength(1);
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([]);
  expect(server.business.sync.records.rows('orders')).toHaveLength(1);
});

test('a batch whose answer was lost comes again under the same key, and a changed one under another', async () => {
  const keys = () => server.calls.filter(({ path }) => path === PUSH).map(({ body }) => body.idempotency_key);
  for (let run = 0; run < 3; run += 1) {
    if (run === 2) await execute("UPDATE orders SET notes = 'Tanpa es'");
    void server.disturb(PUSH, 'answer lost');
    expect(await syncNow(true)).toMatchObject({ success: false });
  }
  const [first, second, third] = keys();
  expect(first).toMatch(/^[0-9a-f]{64}$/);
  expect(second).toBe(first);
  expect(third).not.toBe(first);
});

test('an answer that comes after a backup was restored says nothing about its data', async () => {
  server.business.sync.overrule = () => {
    void execute("UPDATE app_settings SET value = 'dipulihkan' WHERE key = 'epoch_versi'");
    return undefined;
  };
  expect(await syncNow(true)).toMatchObject({ error: expect.stringMatching(/^Data perangkat berubah/) });
  expect(await unsent()).toHaveLength(1);
});

test('a sale over which the server fails each time keeps none of the others here, and is listed', async () => {
  for (let sale = 0; sale < 20; sale += 1) await sell();
  const [bad] = await query<{ id: string }>('SELECT id FROM orders ORDER BY rowid LIMIT 1 OFFSET 7');
  server.business.sync.overrule = (_, { id }) => {
    if (id === bad!.id) throw new Error('Pembagian dengan nol');
    return undefined;
  };
  for (let run = 0; run < 2; run += 1) expect(await syncNow(true)).toMatchObject({ success: false });
  expect((await unsent()).length).toBeGreaterThan(10);
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([bad]);
  expect(await listFailedPushOrders(counter.outlet.id)).toMatchObject([
    { ...bad, alasan: expect.stringContaining('500') },
  ]);
  await sell();
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([bad]);
});

test.each([400, 413, 422])(
  'a sale for which the server refuses all that comes with it (%i) keeps none of the others here',
  async (status) => {
    for (let sale = 0; sale < 3; sale += 1) await sell();
    const [bad] = await query<{ id: string }>('SELECT id FROM orders ORDER BY rowid LIMIT 1 OFFSET 1');
    answerPushes((records) =>
      records.some(({ data }) => data.id === bad!.id) ? { status, body: { error: 'Isi salah.' } } : undefined,
    );
    for (let run = 0; run < 2; run += 1) expect(await syncNow(true)).toMatchObject({ success: false });
    expect(await syncNow(true)).toMatchObject({ success: true });
    expect(await unsent()).toEqual([bad]);
    expect(await listFailedPushOrders(counter.outlet.id)).toMatchObject([
      { ...bad, alasan: `Server menolak (${status}): Isi salah.` },
    ]);
    await sell();
    expect(await syncNow(true)).toMatchObject({ success: true });
    expect(await unsent()).toEqual([bad]);
  },
);

test('rows that the server can’t store keep nothing else here, however many on end and whatever comes before them', async () => {
  const { habits, sync } = server.business;
  habits.refusesWholeBatches = true;
  for (let sale = 0; sale < 12; sale += 1) await sell();
  const bad = await unsent();
  await sell();
  await addCustomer();
  sync.overrule = (table, { id }) =>
    table === 'customers' || bad.some((order) => order.id === id)
      ? { status: 'rejected', error: 'Tidak bisa disimpan.' }
      : undefined;
  for (let run = 0; run < 2; run += 1) expect(await syncNow(true)).toMatchObject({ success: false });
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual(bad);
  expect(await listFailedPushRows()).toMatchObject([{ tabel: 'customers' }]);
  // Each minute it would be refused anew, with all that goes beside it.
  const pushes = () => server.calls.filter(({ path }) => path === PUSH);
  const before = pushes().length;
  await syncNow(true);
  expect(pushes()).toHaveLength(before);
  await execute(
    `UPDATE customers SET name = 'Bu Sri', updated_at = '${new Date(Date.now() + 1000).toISOString()}'`,
  );
  await syncNow(true);
  expect(pushes().at(-1)!.body.records).toMatchObject([{ table: 'customers', data: { name: 'Bu Sri' } }]);
});

test('a row that waits alone is given up where the server refuses it and nothing else', async () => {
  expect(await syncNow(true)).toMatchObject({ success: true });
  await addCustomer();
  let isRefused: (record: PushRecord) => boolean = () => true;
  answerPushes((records) =>
    records.some(isRefused) ? { status: 400, body: 'Permintaan salah' } : undefined,
  );
  for (let run = 0; run < 6; run += 1) expect(await syncNow(true)).toMatchObject({ success: false });
  expect(await listFailedPushRows()).toEqual([]);
  isRefused = ({ table }) => table === 'customers';
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await listFailedPushRows()).toMatchObject([{ tabel: 'customers' }]);
});

test.each([401, 403, 409, 429])('a refusal that speaks of the tablet (%i) parks no sale', async (status) => {
  await sell();
  let isRefusing = true;
  answerPushes(() => (isRefusing ? { status, body: { error: 'Tidak sekarang.' } } : undefined));
  for (let run = 0; run < 6; run += 1) expect(await syncNow(true)).toMatchObject({ success: false });
  isRefusing = false;
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([]);
});

test('a dish that was called off here stays so where the server has another copy of its bill', async () => {
  expect(await syncNow(true)).toMatchObject({ success: true });
  const { sync } = server.business;
  sync.overrule = (table, { id }) =>
    table === 'orders'
      ? { status: 'conflict', server_data: sync.records.find('orders', id)!.data }
      : undefined;
  await execute('UPDATE order_items SET cancelled = 1, is_dirty = 1; UPDATE orders SET is_dirty = 1');
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([]);
  expect(await query('SELECT DISTINCT cancelled FROM order_items')).toEqual([{ cancelled: 1 }]);
});

describe('a server that answers for a sale, not for each of its lines,', () => {
  const WHOLE = ['orders', 'order_items', 'order_item_modifiers', 'order_discounts'];
  const unsentRows = async () => {
    const counts = await query<{ jumlah: number }>(
      [...WHOLE, 'stock_mutations']
        .map((table) => `SELECT COUNT(*) AS jumlah FROM ${table} WHERE is_dirty = 1`)
        .join(' UNION ALL '),
    );
    return counts.map(({ jumlah }) => jumlah);
  };
  const answerFor = (verdictOf: (record: PushRecord) => Verdict | undefined) =>
    answerPushes((records) => ({
      body: {
        results: records.flatMap((record) => {
          const verdict = verdictOf(record);
          return verdict ? { id: record.data.id, table: record.table, ...verdict } : [];
        }),
      },
    }));

  beforeEach(async () => {
    await execute(`INSERT INTO order_item_modifiers (id, order_item_id, option_name, is_dirty)
        SELECT 'pilihan', id, 'Sedikit gula', 1 FROM order_items LIMIT 1;
      INSERT INTO order_discounts (id, order_id, type, value_type, value, amount, is_dirty)
        SELECT 'diskon', id, 'manual', 'nominal', 0, 0, 1 FROM orders;
      UPDATE order_items SET is_dirty = 1;
      INSERT INTO stock_mutations (id, type, quantity, is_dirty) VALUES ('gula', 'adjustment', 1, 1)`);
  });

  test.each<[string, Verdict]>([
    ['has it', { status: 'ok' }],
    [
      'has its own copy of it',
      { status: 'conflict', server_data: { server_order_number: 'P-1', notes: 'X' } },
    ],
  ])('%s whole, but not the stock that was moved', async (_, verdict) => {
    const lines = await query('SELECT notes FROM order_items');
    answerFor(({ table }) => (table === 'orders' ? verdict : undefined));
    await syncNow(true);
    expect(await unsentRows()).toEqual([0, 0, 0, 0, 1]);
    expect(await query('SELECT notes FROM order_items')).toEqual(lines);
  });

  test('has a pre-order with its dishes, too', async () => {
    await execute(`INSERT INTO dining_reservations
        (id, outlet_id, customer_name, reservation_date, arrival_time, jenis, is_dirty)
        VALUES ('pesanan', '${counter.outlet.id}', 'Sri', '2026-12-29', '12:00', 'pesanan', 1);
      INSERT INTO reservasi_barang (id, reservation_id, urutan, menu_item_id, item_name, unit_price, quantity, is_dirty)
        SELECT 'mie-' || value, 'pesanan', value, 'mie', 'Mie', 1, 1, 1 FROM json_each('[1, 2]')`);
    answerFor(({ table }) => (table === 'reservasi_barang' ? undefined : { status: 'ok' }));
    await syncNow(true);
    expect(await query('SELECT DISTINCT is_dirty FROM reservasi_barang')).toEqual([{ is_dirty: 0 }]);
  });

  test('still keeps it here for one that it refuses', async () => {
    answerFor(({ table }) => {
      if (table === 'order_discounts') return { status: 'rejected', error: 'Diskon tidak sah.' };
      return table === 'orders' ? { status: 'ok' } : undefined;
    });
    await syncNow(true);
    expect(await unsentRows()).toEqual([1, 1, 1, 1, 1]);
    expect(await query('SELECT push_alasan FROM orders')).toEqual([{ push_alasan: 'Diskon tidak sah.' }]);
  });
});

test('while the server fails over everything, nothing counts as refused', async () => {
  server.business.sync.overrule = () => {
    throw new Error('Basis data penuh');
  };
  for (let run = 0; run < 6; run += 1) expect(await syncNow(true)).toMatchObject({ success: false });
  expect(await query('SELECT push_gagal FROM orders')).toEqual([{ push_gagal: 0 }]);
  server.business.sync.overrule = undefined;
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await unsent()).toEqual([]);
});

test('a refusal without a reason counts like any other, and holds up nothing else', async () => {
  const silent = { status: 'rejected', error: null } as unknown as Verdict;
  server.business.sync.overrule = (table) => (table === 'orders' ? silent : undefined);
  for (let run = 0; run < 3; run += 1) expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await query('SELECT push_gagal, push_alasan FROM orders')).toEqual([
    { push_gagal: 3, push_alasan: '' },
  ]);
  expect(await query('SELECT id FROM shifts WHERE is_dirty = 1')).toEqual([]);
});

test('of many refusals within a minute, one counts', async () => {
  refusalPace.ms = 50_000;
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  const refusal = { status: 'rejected', error: 'Sedang sibuk.' } as const;
  server.business.sync.overrule = (table) => (/orders|customers/.test(table) ? refusal : undefined);
  await addCustomer();
  const counts = () => query('SELECT push_gagal AS nota, gagal AS pelanggan FROM orders JOIN tolakan_baris');
  for (let run = 0; run < 4; run += 1) await syncNow(true);
  expect(await counts()).toEqual([{ nota: 1, pelanggan: 1 }]);
  vi.setSystemTime(Date.now() + 60_000);
  await syncNow(true);
  expect(await counts()).toEqual([{ nota: 2, pelanggan: 2 }]);
});

test("a server's copy that can't be stored here is listed, and holds up nothing else", async () => {
  await addCustomer();
  const copy: Verdict & { server_data: Row } = { status: 'conflict', server_data: { name: null } };
  server.business.sync.overrule = (table) => (table === 'customers' ? copy : undefined);
  for (let run = 0; run < 3; run += 1) expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await query('SELECT tabel, baris_id, gagal FROM tolakan_baris')).toEqual([
    { tabel: 'customers', baris_id: 'sri', gagal: 3 },
  ]);
  copy.server_data.name = 'Sri';
  await requeueFailedRows();
  await syncNow(true);
  expect(await query('SELECT name, is_dirty FROM customers')).toEqual([{ name: 'Sri', is_dirty: 0 }]);
  expect(await query('SELECT * FROM tolakan_baris')).toEqual([]);
});

test('a drawer that was counted and closed stays so, and is listed, when the server thinks it open', async () => {
  await execute("UPDATE shifts SET status = 'closed', closing_cash_actual = 500000, is_dirty = 1");
  const copy = { status: 'conflict', server_data: { status: 'open', closing_cash_actual: null } } as const;
  server.business.sync.overrule = (table) => (table === 'shifts' ? copy : undefined);
  for (let run = 0; run < 3; run += 1) await syncNow(true);
  expect(await query('SELECT status, closing_cash_actual FROM shifts')).toEqual([
    { status: 'closed', closing_cash_actual: 500_000 },
  ]);
  expect(await listFailedPushRows()).toMatchObject([{ tabel: 'shifts' }]);
});

test('sales of a dish that the owner has yet to let in go by themselves once the server brings it', async () => {
  const { sync } = server.business;
  await execute(`INSERT INTO menu_items (id, name, base_price, is_active, is_dirty) VALUES ('baru', 'Es Teler', 9000, 1, 1);
    UPDATE order_items SET menu_item_id = 'baru'`);
  let mayBeSold = false;
  sync.overrule = (table) =>
    table === 'orders' && !mayBeSold ? { status: 'rejected', error: 'Menu belum disetujui.' } : undefined;
  for (let run = 0; run < 4; run += 1) await syncNow(true);
  expect(await listFailedPushOrders(counter.outlet.id)).toHaveLength(1);

  decide(server.business, 'menu_items:baru', true);
  await syncNow(true);
  // Once for each approval: it may be refused for another reason.
  expect(await query('SELECT push_gagal FROM orders')).toEqual([{ push_gagal: 1 }]);
  await execute('UPDATE orders SET push_gagal = 3');
  mayBeSold = true;
  await syncNow(true);
  expect(await unsent()).toHaveLength(1);

  await execute("UPDATE menu_items SET base_price = 9500, is_dirty = 1 WHERE id = 'baru'");
  await syncNow(true);
  decide(server.business, 'menu_items:baru', true);
  await syncNow(true);
  expect(await unsent()).toEqual([]);
});

test('a sale whose number another one has at the server gets the next one and goes again', async () => {
  const { records } = server.business.sync;
  const [sale] = await query<{ id: string; local_order_number: string }>('SELECT * FROM orders');
  const { local_order_number } = sale!;
  records.store('orders', { id: 'lain', local_order_number, order_type: 'takeaway', status: 'paid' });
  await syncNow(true);
  await syncNow(true);
  const sent = records.find('orders', sale!.id)?.data.local_order_number;
  expect(sent).toBe(local_order_number.replace(/1$/, '2'));
  expect(await query('SELECT is_dirty, local_order_number FROM orders WHERE id = ?', [sale!.id])).toEqual([
    { is_dirty: 0, local_order_number: sent },
  ]);
});

test('what the server refuses is offered once in a run, however much there is', async () => {
  await execute(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 110)
    INSERT INTO orders (id, local_order_number, outlet_id, order_type, status, is_dirty)
    SELECT 'nota-' || i, 'X1-20260101-' || i, (SELECT outlet_id FROM orders LIMIT 1), 'takeaway', 'open', 1 FROM n`);
  server.business.sync.overrule = (table) =>
    table === 'orders' ? { status: 'rejected', error: 'Tidak bisa.' } : undefined;
  await syncNow(true);
  expect(await query('SELECT DISTINCT push_gagal FROM orders')).toEqual([{ push_gagal: 1 }]);
});

test('what hangs on an order waits until the order has gone', async () => {
  await execute(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 120)
    INSERT INTO orders (id, local_order_number, outlet_id, order_type, status, is_dirty)
    SELECT 'nota-' || i, 'X1-20260101-' || i, (SELECT outlet_id FROM orders LIMIT 1), 'takeaway', 'open', 1 FROM n;
    INSERT INTO receivables (id, outlet_id, order_id, customer_name, amount, is_dirty)
    SELECT 'bon', outlet_id, id, 'Bu Sri', 5000, 1 FROM orders WHERE id = 'nota-120'`);
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(server.business.sync.records.rows('receivables')).toHaveLength(1);
  expect(await query('SELECT * FROM tolakan_baris')).toEqual([]);
});

/** Some pushes get the test's own answer; the others reach the server. */
function answerPushes(answerTo: (records: readonly PushRecord[]) => Reply | undefined): void {
  const ask = fetch;
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    if (!url.endsWith(PUSH)) return ask(url, request);
    const { records } = (await new Response(request?.body).json()) as { records: PushRecord[] };
    const own = answerTo(records);
    return own ? Response.json(own.body, { status: own.status }) : ask(url, request);
  });
}

async function sell(): Promise<void> {
  await saveOrder(cashSale(counter, await cartOf(1)));
}

function addCustomer(): Promise<void> {
  return execute(`INSERT INTO customers (id, outlet_id, name, is_dirty)
    SELECT 'sri', id, 'Bu Sri', 1 FROM outlets LIMIT 1`);
}
