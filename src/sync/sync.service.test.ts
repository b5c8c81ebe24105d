import { QueryClient } from '@tanstack/react-query';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { cartOf, cashSale, openCounter, userOf } from '#test/sale';
import { getFirst, query, runBatch } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { onTablesWritten } from '@/db/written-tables';
import { onSyncFinished } from '@/lib/sync-request';
import { runImport } from '@/services/import/import.service';
import { saveBundleComponents } from '@/services/menu/bundles';
import { modifierLinkStatements } from '@/services/menu/modifiers';
import { readUser } from '@/services/accounts/session';
import { saveOrder } from '@/services/order/pay/save-paid';
import { createStockTransfer, PESAN_TRANSFER_SATU_OUTLET } from '@/services/stock/transfer.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { SENDING_STEP } from './push/push.service';
import type { PushRecord } from './push/units';
import { forgetUnfinishedRun, unfinishedRunQuery } from './sync-status';
import {
  PESAN_MODE_OFFLINE,
  picuSinkronSegera,
  sinkronSedangBerjalan,
  sinkronSegeraDanTunggu,
  syncNow,
} from './sync.service';

const PULL = '/api/v1/mobile/sync/pull';
const PUSH = '/api/v1/mobile/sync/push';
let server: CentralServer;

beforeEach(async () => {
  server = await openConnectedTablet();
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const paths = () => server.calls.map(({ path }) => path).filter((path) => path === PULL || path === PUSH);

test('a sale reaches the server with everything that belongs to it, and is clean then', async () => {
  await sell();
  expect(await syncNow(true)).toMatchObject({ success: true });
  const { records, pendingMoney } = server.business.sync;
  expect([...pendingMoney.values()]).toMatchObject([{ count: 0 }]);
  const stored = await query('SELECT id, total, is_dirty, push_gagal FROM orders');
  expect(stored).toMatchObject([{ is_dirty: 0, push_gagal: 0 }]);
  expect(records.find('orders', stored[0]!.id)?.data).toMatchObject({
    status: 'paid',
    total: stored[0]!.total,
  });
  expect(records.rows('order_items')).toHaveLength(2);
  expect(await readSetting('last_sync_at')).not.toBeNull();
});

test('whoever was switched off on the dashboard is out, also while the server takes nothing', async () => {
  const id = await userOf('cashier');
  useAuthStore.setState({ currentUser: await readUser(id) });
  await sell();
  server.business.sync.records.store('users', { id, name: 'Sari', role: 'cashier', is_active: 0 });
  void server.disturb(PUSH, { status: 500 });
  expect(await syncNow(true)).toMatchObject({ success: false });
  expect(useAuthStore.getState().currentUser).toBeNull();
});

test('what an interrupted payment has taken from a balance is asked for after the run', async () => {
  const charge = { userId: await userOf('owner'), memberId: 'anggota', foundBy: 'A-7', balance: 0 };
  await runBatch([settingUpsertStatement('saldo_dipotong:nota', JSON.stringify(charge))]);
  await syncNow(true);
  await expect.poll(() => readSetting('saldo_dipotong:nota')).toBeNull();
});

test('a transfer of stock is taken by the server with all its goods, or waits with them', async () => {
  await runBatch([
    insertRow('outlets', { id: 'cabang', name: 'Cabang' }),
    insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg' }),
    insertRow('outlet_stocks', { id: 's', outlet_id: OUTLET_ID, material_id: 'beras', quantity: 5 }),
  ]);
  const transfer = {
    fromOutletId: OUTLET_ID,
    toOutletId: 'cabang',
    transferDate: '2026-03-01',
    items: [{ materialId: 'beras', quantity: 2 }],
    userId: await userOf('owner'),
  };
  await expect(createStockTransfer(transfer)).rejects.toThrow(PESAN_TRANSFER_SATU_OUTLET);
  // Made before the tablet was connected.
  await runBatch([settingUpsertStatement('sync_server_ready', '0')]);
  await createStockTransfer(transfer);
  await runBatch([settingUpsertStatement('sync_server_ready', '1')]);
  const { sync } = server.business;
  sync.overrule = (table) =>
    table === 'stock_transfer_items' ? { status: 'rejected', error: 'Bahan belum dikenal.' } : undefined;
  await syncNow(true);
  const waiting = 'SELECT is_dirty FROM stock_transfers';
  expect(await query(waiting)).toEqual([{ is_dirty: 1 }]);
  sync.overrule = undefined;
  await syncNow(true);
  expect(await query(waiting)).toEqual([{ is_dirty: 0 }]);
  expect(sync.records.rows('stock_transfer_items')).toMatchObject([{ quantity: 2 }]);
  expect(sync.records.rows('stock_mutations')).toHaveLength(2);
});

test('options and bundle contents that are taken away here reach the server, though it still sends them', async () => {
  const { records, proposals } = server.business.sync;
  const item = (id: string, more = {}) =>
    records.store('menu_items', { id, name: id, base_price: 1, is_active: 1, is_bundle: 0, ...more });
  item('kopi');
  item('roti');
  item('sarapan', { is_bundle: 1, jenis_item: 'paket' });
  for (const id of ['gula', 'es']) {
    records.store('modifiers', { id, name: id, is_active: 1 });
    records.store('item_modifiers', { item_id: 'kopi', modifier_id: id });
  }
  for (const id of ['kopi', 'roti']) {
    const part = {
      id: `isi-${id}`,
      parent_item_id: 'sarapan',
      child_item_id: id,
      quantity: 1,
      sort_order: 0,
    };
    records.store('menu_item_components', part);
  }
  await syncNow(true);
  await runBatch(modifierLinkStatements('kopi', ['es'], ['gula', 'es']));
  await saveBundleComponents('sarapan', [{ child_item_id: 'roti', quantity: 2 }], await userOf('owner'));
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(proposals.get('menu_items:kopi')?.row.modifier_ids).toEqual(['es']);
  expect(proposals.get('menu_items:sarapan')?.row.bundle_items).toEqual([
    { child_item_id: 'roti', quantity: 2, sort_order: 0 },
  ]);
});

test('what an import has stored at the server is on the tablet after the next run', async () => {
  const file = new File(['Nama Menu,Harga Jual\nKopi Pusat,"Rp 18.000"\nTeh Pusat,9000'], 'menu.csv');
  const request = { kind: 'menu', file, userId: 'u' } as const;
  expect(await runImport({ ...request, save: false })).toMatchObject({ mode: 'pusat', result: { siap: 2 } });
  expect((await runImport({ ...request, save: true })).result.tersimpan).toBe(2);
  const imported = "SELECT name, base_price FROM menu_items WHERE name LIKE '% Pusat' ORDER BY name";
  expect(await query(imported)).toEqual([]);
  expect(await sinkronSegeraDanTunggu()).toBe(true);
  expect(await query(imported)).toEqual([
    { name: 'Kopi Pusat', base_price: 18_000 },
    { name: 'Teh Pusat', base_price: 9000 },
  ]);
  await expect(runImport({ ...request, save: true })).rejects.toThrow('Ada baris yang belum benar.');
});

describe('a run that can not be', () => {
  test.each([
    [
      'on a tablet without a server',
      deleteSettingStatement('sync_server_ready'),
      { dilewati: 'belum-terdaftar' },
    ],
    ['while people work offline', settingUpsertStatement('mode', 'offline'), { error: PESAN_MODE_OFFLINE }],
    [
      'without a device token',
      deleteSettingStatement('device_token'),
      { error: 'Konfigurasi server tidak lengkap' },
    ],
    [
      'at a strange address',
      settingUpsertStatement('server_url', 'https://lain.example'),
      { error: /^Alamat server/ },
    ],
  ])('%s', async (_case, change, outcome) => {
    await runBatch([change]);
    const result = await syncNow(true);
    for (const [key, value] of Object.entries(outcome)) {
      expect(String(result[key as keyof typeof result])).toMatch(value);
    }
    expect(server.calls).toEqual([]);
  });
});

test('of many requests during a run, one more run follows; a forced one is told so', async () => {
  let ends = 0;
  const stop = onSyncFinished(() => (ends += 1));
  const first = syncNow(true);
  expect(await syncNow(true)).toEqual({ success: true, dilewati: 'sedang-berjalan' });
  for (let asked = 0; asked < 3; asked += 1) picuSinkronSegera();
  await first;
  await vi.waitUntil(() => ends === 2, { timeout: 60_000 });
  expect(await syncNow()).toEqual({ success: true, dilewati: 'baru-saja' });
  stop();
});

test('screens hear that a run goes before it has fetched anything', async () => {
  const told: string[] = [];
  onTestFinished(onTablesWritten((tables) => told.push(...tables)));
  const isAsked = server.disturb(PULL, { status: 503 }).then(() => [...told]);
  const isDone = syncNow(true);
  expect(await isAsked).toContain('app_settings');
  await isDone;
});

test('a run that the app’s end has cut off is told of until somebody has read it', async () => {
  await runBatch([
    settingUpsertStatement('sync_mulai_pada', '2026-12-01T08:00:00Z'),
    settingUpsertStatement('sync_tahap_terakhir', 'sending|Mengirim nota|2026-12-01T08:01:00Z'),
  ]);
  const read = () => new QueryClient().fetchQuery(unfinishedRunQuery);
  const told = { label: 'Mengirim nota', at: '2026-12-01T08:01:00Z' };
  expect(await read()).toEqual(told);
  for (let run = 0; run < 2; run += 1) await syncNow(true);
  expect(await read()).toEqual(told);
  await forgetUnfinishedRun();
  expect(await read()).toBeNull();
});

test('who waits is answered by a run that began after the question', async () => {
  const first = syncNow(true);
  const waiting = sinkronSegeraDanTunggu();
  expect(await first).toMatchObject({ success: true });
  expect(await waiting).toBe(true);
  expect(paths()).toEqual([PULL, PULL]);
  void server.disturb(PULL, 'silent');
  expect(await sinkronSegeraDanTunggu(30)).toBe(false);
});

test('a run with nothing to send or fetch costs one request', async () => {
  await sell();
  // What was sent comes back once, and with it the cursor.
  for (let run = 0; run < 2; run += 1) await syncNow(true);
  server.calls.length = 0;
  const { hydrateFromDb } = useAppStore.getState();
  await hydrateFromDb();
  const { outlet } = useAppStore.getState();
  await syncNow(true);
  // A till also looks for payments and deposits from guests' phones and for raffles, which no run waits for.
  const asked = server.calls
    .map(({ path }) => path)
    .filter((path) => !/\/(pembayaran-tamu|reservasi-online|arena)$/.test(path));
  expect(asked).toEqual([PULL]);
  // Every screen that hangs on it would be drawn anew.
  await hydrateFromDb();
  expect(useAppStore.getState().outlet).toBe(outlet);
});

test('a long sending that breaks off goes on where it was, and tells how far it is', async () => {
  const counter = await openCounter();
  for (let sale = 0; sale < 40; sale += 1) await saveOrder(cashSale(counter, await cartOf(1, 1)));
  const sentOrders = () =>
    server.calls.flatMap(({ path, body }) =>
      path === PUSH
        ? (body.records as PushRecord[]).filter(({ table }) => table === 'orders').map(({ data }) => data.id)
        : [],
    );
  const told: string[] = [];
  const outcome = await syncNow(true, (step, label) => {
    if (step !== SENDING_STEP) return;
    told.push(label);
    void server.disturb(PUSH, 'answer lost');
  });
  expect(outcome).toMatchObject({ success: false });
  expect(told).toEqual(['Mengirim nota: 16 dari 40']);
  const done = sentOrders().slice(0, 16);
  expect(await query('SELECT id FROM orders WHERE is_dirty = 0 ORDER BY rowid')).toEqual(
    done.map((id) => ({ id })),
  );

  server.calls.length = 0;
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(sentOrders()).toHaveLength(24);
  expect(sentOrders()).not.toContain(done[0]);
  expect(server.business.sync.records.rows('orders')).toHaveLength(40);
  expect(server.business.sync.orderCount).toBe(40);
});

describe('when the pull fails', () => {
  test('as another business answers, nothing leaves until the own outlet is back', async () => {
    await syncNow(true);
    await sell();
    await runBatch([
      insertRow('dining_rooms', { id: 'teras', outlet_id: OUTLET_ID, name: 'Teras', is_active: 1 }),
      deleteSettingStatement('aturan_awal_terkirim'),
    ]);
    server.calls.length = 0;
    const stranger = { status: 200, body: { outlet: { id: 'warung-lain' }, server_time: 'x' } };
    for (const trouble of [stranger, { status: 500 }]) {
      void server.disturb(PULL, trouble);
      expect(await syncNow(true)).toMatchObject({ success: false });
    }
    expect(server.calls.filter(({ method }) => method !== 'GET')).toEqual([]);
    expect(await syncNow(true)).toMatchObject({ success: true });
    expect(await getFirst('SELECT is_dirty FROM orders')).toEqual({ is_dirty: 0 });
  });

  test('without an answer, nothing is sent', async () => {
    await sell();
    void server.disturb(PULL, 'cut off');
    expect(await syncNow(true)).toMatchObject({ success: false });
    expect(paths()).toEqual([PULL]);
  });

  test('at the server, what was sold here is sent all the same', async () => {
    await syncNow(true);
    await sell();
    void server.disturb(PULL, { status: 500, body: { error: 'Server  sibuk.' } });
    expect(await syncNow(true)).toEqual({
      success: false,
      error: 'Server menolak (500): Server sibuk. Transaksi perangkat ini tetap terkirim ke pusat.',
    });
    expect(await getFirst('SELECT is_dirty FROM orders')).toEqual({ is_dirty: 0 });
  });
});

async function sell(): Promise<void> {
  await saveOrder(cashSale(await openCounter(), await cartOf(1, 2)));
}
