import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { OUTLET_ID, TENANT_ID } from '#test/accounts';
import { accessToken } from '#test/central-server/tokens';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import '#test/local-storage';
import { preOrder } from '#test/reservations';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { getFirst, query, run, runBatch } from '@/db/database';
import { RESTORED_KEY } from '@/db/data-epoch';
import type { Tables } from '@/db/rows';
import { readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import { insertRow, updateRow } from '@/db/statements';
import { hashSecret } from '@/lib/people/secret';
import { ALAMAT_SERVER_BAWAAN, PESAN_ALAMAT_SERVER } from '@/lib/web/alamat-server';
import { PESAN_TABLET_TERIKAT_OUTLET } from '@/services/central/bound-outlet';
import { recordDeviceBusiness } from '@/services/central/device-business';
import { processDpPreOrder } from '@/services/floor/serve-pre-order';
import { deleteMenuItem } from '@/services/menu/menu.service';
import { saveOrder } from '@/services/order/pay/save-paid';
import { linkDeviceToServerOutlet } from './outlet-rekey';
import { daftarkanPerangkat, getStatusPerangkat } from './perangkat.service';
import {
  cleanSampleData,
  cleanSampleDataOnce,
  countRemainingSampleRows,
  planSampleDataCleanup,
  sampleCleanupMessage,
} from './sample-cleanup';
import { readJoiningQuestion, clearMenuOfSamples, countSoldSamples } from './sold-samples';

const REGISTER = '/api/v1/mobile/devices/register';
let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  server = await reachCentralServer();
});
afterEach(() => server.close());

const request = () => ({
  serverUrl: ALAMAT_SERVER_BAWAAN,
  authToken: accessToken(TENANT_ID, { sub: 'ibu' }),
  outletId: OUTLET_ID,
  namaPerangkat: '  Kasir Depan  ',
});
const link = (outletServerId = OUTLET_ID) =>
  linkDeviceToServerOutlet({ serverUrl: ALAMAT_SERVER_BAWAAN, outletServerId, namaOutlet: ' Pusat ' });
const idOf = async (table: keyof Tables, name: string) =>
  (await getFirst<{ id: string }>(`SELECT id FROM ${table} WHERE name = ?`, [name]))!.id;
const names = async (table: string) =>
  (await query<{ name: string }>(`SELECT name FROM ${table} ORDER BY name`)).map(({ name }) => name);

describe('registration', () => {
  test('gives the tablet its identity at once, and is known the next time', async () => {
    expect(await getStatusPerangkat()).toEqual({
      deviceCode: 'T1',
      deviceId: null,
      terdaftar: false,
      syncAktif: false,
    });
    server.business.resetCounters[OUTLET_ID] = 4;
    const first = await daftarkanPerangkat(request());
    expect(first).toEqual({ deviceCode: 'K2', sudahAda: false, outletId: OUTLET_ID });
    expect(server.calls[0]!.body).toMatchObject({ device_name: 'Kasir Depan', kind: 'kasir' });
    const keys = ['device_id', 'aturan_awal_terkirim', 'device_kind', `kosong_ke:${OUTLET_ID}`];
    const stored = await readSettings(keys);
    expect(keys.map((key) => stored[key])).toEqual(['perangkat-2', 'perangkat-2', 'kasir', '4']);
    expect(JSON.parse((await readSetting('usaha_perangkat'))!)).toEqual({ id: TENANT_ID, nama: '' });

    server.business.resetCounters[OUTLET_ID] = 9;
    expect(await daftarkanPerangkat(request())).toMatchObject({ deviceCode: 'K2', sudahAda: true });
    expect(await readSetting(`kosong_ke:${OUTLET_ID}`)).toBe('4');
  });

  test.each<[string, Trouble, string]>([
    ['refuses', { status: 403, body: { error: 'Batas perangkat tercapai.' } }, 'Batas perangkat tercapai.'],
    ['refuses without a word', { status: 500 }, 'Pendaftaran gagal (HTTP 500).'],
    ['sends no data', { body: {} }, 'Pendaftaran gagal (HTTP 200).'],
    ['sends half an identity', { body: { data: { device_id: 'x' } } }, 'Pendaftaran gagal (HTTP 200).'],
  ])('stores nothing when the server %s', async (_case, trouble, message) => {
    void server.disturb(REGISTER, trouble);
    await expect(daftarkanPerangkat(request())).rejects.toThrow(message);
    expect((await getStatusPerangkat()).terdaftar).toBe(false);
  });

  test('asks no other server, and not for another business', async () => {
    await expect(daftarkanPerangkat({ ...request(), serverUrl: 'https://lain.example' })).rejects.toThrow(
      PESAN_ALAMAT_SERVER,
    );
    await recordDeviceBusiness('0b1c7a52-6f0e-4d53-9a53-3c7b1f0f6a99', 'Kopi Lain');
    await expect(daftarkanPerangkat(request())).rejects.toThrow(/terikat ke usaha Kopi Lain/);
    expect(server.calls).toEqual([]);
  });

  test.each([
    ['a linked tablet', ''],
    // Its link stays with the tablet that made the backup.
    ['what a backup has brought', "DELETE FROM app_settings WHERE key = 'sync_server_ready'"],
  ])('never moves %s to another outlet, whoever names it', async (_case, change) => {
    await link();
    if (change) await run(change);
    const other = 'c3d1d3a0-0000-4000-8000-000000000002';
    server.business.outlets!.push({ id: other, name: 'Cabang' });
    await expect(daftarkanPerangkat({ ...request(), outletId: other })).rejects.toThrow(
      PESAN_TABLET_TERIKAT_OUTLET,
    );
    const identity = { device_id: 'x', device_code: 'K9', device_token: 'a', outlet_id: other };
    void server.disturb(REGISTER, { body: { data: identity } });
    await expect(daftarkanPerangkat(request())).rejects.toThrow(PESAN_TABLET_TERIKAT_OUTLET);
    await expect(link(other)).rejects.toThrow(PESAN_TABLET_TERIKAT_OUTLET);
    expect(await readSettings(['device_id', 'outlet_id'])).toEqual({ outlet_id: OUTLET_ID });
  });
});

describe('linking', () => {
  test('takes every row of the tablet along, with its drawer and its open shift', async () => {
    const counter = await openCounter();
    await saveOrder(cashSale(counter, await cartOf(2)));
    const local = counter.outlet.id;
    await runBatch([settingUpsertStatement(`sisa_laci:${local}`, '5000')]);
    const before = await countByOutlet(local);
    expect(await link()).toEqual({ dari: local, ke: OUTLET_ID, berubah: true });

    expect(await countByOutlet(local)).toEqual({});
    expect(await countByOutlet(OUTLET_ID)).toEqual(before);
    expect(before).toMatchObject({ orders: 1, shifts: 1, dining_rooms: 2 });
    expect(await query('SELECT id, name, tax_rate FROM outlets')).toEqual([
      { id: OUTLET_ID, name: 'Pusat', tax_rate: 10 },
    ]);
    expect(await readSettings(['outlet_pusat_id', `sisa_laci:${OUTLET_ID}`, 'sync_server_ready'])).toEqual({
      outlet_pusat_id: OUTLET_ID,
      [`sisa_laci:${OUTLET_ID}`]: '5000',
      sync_server_ready: '1',
    });
    expect(await query('PRAGMA foreign_key_check')).toEqual([]);
    expect(await link()).toEqual({ dari: OUTLET_ID, ke: OUTLET_ID, berubah: false });
  });

  test('rows that the outlet has already give way, but two members without a number stay two', async () => {
    const local = (await readSetting('outlet_id'))!;
    const member = { name: 'Rina', joined_at: '2026-12-01' };
    await runBatch([
      insertRow('outlets', { id: OUTLET_ID, name: 'Pusat' }),
      insertRow('inventory_materials', { id: 'gula', name: 'Gula', unit: 'g' }),
      ...[local, OUTLET_ID].flatMap((outlet_id, index) => [
        insertRow('outlet_stocks', { id: `stok${index}`, outlet_id, material_id: 'gula', quantity: index }),
        insertRow('loyalty_programs', { id: `program${index}`, outlet_id, created_at: 'x', updated_at: 'x' }),
        insertRow('loyalty_members', { ...member, id: `tanpa-nik${index}`, outlet_id, phone: `081${index}` }),
        insertRow('loyalty_members', { ...member, id: `sama${index}`, outlet_id, phone: '0899' }),
      ]),
      insertRow('orders', {
        id: 'nota',
        local_order_number: 'T1-1',
        order_type: 'takeaway',
        outlet_id: local,
        loyalty_member_id: 'sama0',
      }),
      insertRow('loyalty_point_logs', {
        id: 'poin',
        member_id: 'sama0',
        order_id: 'nota',
        points_delta: 5,
        reason: 'earn',
        created_at: 'x',
      }),
    ]);
    await link();
    expect(await query('SELECT id, quantity FROM outlet_stocks')).toEqual([{ id: 'stok1', quantity: 1 }]);
    expect(await query('SELECT id FROM loyalty_programs')).toEqual([{ id: 'program1' }]);
    expect(await query('SELECT id FROM loyalty_members ORDER BY id')).toEqual([
      { id: 'sama1' },
      { id: 'tanpa-nik0' },
      { id: 'tanpa-nik1' },
    ]);
    expect(await query('SELECT loyalty_member_id AS id FROM orders')).toEqual([{ id: 'sama1' }]);
    expect(await query('SELECT member_id AS id FROM loyalty_point_logs')).toEqual([{ id: 'sama1' }]);
  });
});

describe('the clean-up of the sample business', () => {
  test('leaves nothing of an untouched one, and runs once', async () => {
    const report = await cleanSampleDataOnce();
    expect(report).toMatchObject({ dinonaktifkan: {}, notaTerdampak: 0 });
    const tables = ['menu_items', 'menu_categories', 'modifiers', 'promotions', 'dining_tables'];
    for (const table of [...tables, 'dining_reservations']) {
      expect(await query(`SELECT 1 FROM ${table}`), table).toEqual([]);
    }
    expect(await countRemainingSampleRows()).toEqual({ total: 0, perTabel: {} });
    expect(await cleanSampleDataOnce()).toBeNull();
  });

  test('keeps sold dishes for the history, switched off, and counts the orders that can’t be sent', async () => {
    await saveOrder(cashSale(await openCounter(), await cartOf(2)));
    const [sold] = await query<{ menu_item_id: string }>('SELECT menu_item_id FROM order_items');
    const report = await cleanSampleData();
    expect(await query('SELECT id, is_active, is_dirty FROM menu_items')).toEqual([
      { id: sold!.menu_item_id, is_active: 0, is_dirty: 0 },
    ]);
    expect(report.dinonaktifkan).toMatchObject({ menu_items: 1, menu_categories: 1 });
    expect(sampleCleanupMessage(report)).toMatch(
      /^\d+ baris data contoh dihapus, \d+ baris dinonaktifkan karena masih dipakai riwayat\. 1 nota lama memakai menu contoh dan tidak bisa dikirim ke pusat\.$/,
    );
  });

  test.each([true, false])(
    'on a tablet that sells them: keeping those that were sold is %s',
    async (keepsSold) => {
      await saveOrder(cashSale(await openCounter(), await cartOf(2)));
      expect(await countSoldSamples()).toBe(1);
      await clearMenuOfSamples({ keepsSold });
      const [sold] = await query<{ menu_item_id: string }>('SELECT menu_item_id FROM order_items');
      expect(await query('SELECT id, is_active FROM menu_items')).toEqual([
        { id: sold!.menu_item_id, is_active: keepsSold ? 1 : 0 },
      ]);
      expect((await countRemainingSampleRows()).total).toBe(0);
    },
  );

  test('keeps what a guest has paid a deposit for, so that they get it', async () => {
    const counter = await openCounter();
    const { owner: userId, shiftId } = counter;
    const reservationId = await preOrder(counter, { items: await cartOf(1) });
    await cleanSampleData();
    await processDpPreOrder({ reservationId, userId, shiftId });
    expect(await query('SELECT menu_item_id FROM order_items')).toEqual(
      await query('SELECT id AS menu_item_id FROM menu_items WHERE is_active = 0'),
    );
  });

  test('leaves the ordinary price level beside one that the business made', async () => {
    await runBatch([insertRow('price_levels', { id: 'grosir', name: 'Grosir', is_active: 1 })]);
    await cleanSampleData();
    expect(await query('SELECT is_default, is_active, is_dirty FROM price_levels ORDER BY rowid')).toEqual([
      { is_default: 1, is_active: 1, is_dirty: 1 },
      { is_default: 0, is_active: 1, is_dirty: 1 },
    ]);
  });

  test('leaves to the business what it made, changed or builds upon, and tells the server of it', async () => {
    const [noodles, breakfast, snacks] = [
      await idOf('menu_items', 'Mie Goreng Ayam'),
      await idOf('menu_items', 'Paket Sarapan'),
      await idOf('menu_categories', 'Snack'),
    ];
    await runBatch([
      updateRow('menu_items', noodles, { base_price: 24_000 }),
      updateRow('menu_items', breakfast, { base_price: 30_000 }),
      insertRow('menu_items', { id: 'risoles', name: 'Risoles', base_price: 5000, category_id: snacks }),
    ]);
    await cleanSampleData();
    expect(await names('menu_items')).toEqual([
      'Kopi Susu',
      'Mie Goreng Ayam',
      'Paket Sarapan',
      'Risoles',
      'Roti Bakar',
    ]);
    expect(await names('menu_categories')).toEqual(['Makanan', 'Minuman', 'Paket', 'Snack']);
    expect(await names('modifiers')).toEqual(['Level Pedas', 'Tingkat Manis', 'Topping Tambahan']);
    expect(await names('item_variants')).toEqual(['Hot', 'Iced']);
    expect(await query('SELECT 1 FROM menu_item_components')).toHaveLength(2);
    for (const table of ['menu_items', 'menu_categories', 'modifiers', 'modifier_options', 'item_variants']) {
      expect(await query(`SELECT 1 FROM ${table} WHERE is_dirty = 0 OR is_active = 0`), table).toEqual([]);
    }
    expect((await countRemainingSampleRows()).total).toBe(0);
  });

  test('takes deleted dishes along, but for those that were sold', async () => {
    const counter = await openCounter();
    await saveOrder(cashSale(counter, await cartOf(1)));
    const [sold] = await query<{ name: string }>('SELECT name FROM order_items');
    for (const { id } of await query<{ id: string }>('SELECT id FROM menu_items')) {
      await deleteMenuItem(id, counter.owner);
    }
    await cleanSampleData();
    expect(await names('menu_items')).toEqual([sold!.name]);
    expect(await query('SELECT 1 FROM menu_categories')).toHaveLength(1);
  });

  test.each<[string, string]>([
    ['was renamed', "UPDATE dining_rooms SET name = 'Teras' WHERE name = 'Indoor'"],
    [
      'got another table',
      "INSERT INTO dining_tables (id, room_id, table_number) SELECT 'T9', id, 'T9' FROM dining_rooms WHERE name = 'Indoor'",
    ],
    [
      'has guests',
      `INSERT INTO orders (id, local_order_number, order_type, table_id)
       SELECT 'nota', 'T1-1', 'dine_in', id FROM dining_tables WHERE table_number = 'T1'`,
    ],
  ])('leaves a room alone that %s', async (_case, change) => {
    await run(change);
    await cleanSampleData();
    expect(await query('SELECT 1 FROM dining_rooms WHERE is_active = 1')).toHaveLength(1);
    const tables = await query<{ n: string }>(
      'SELECT table_number AS n FROM dining_tables WHERE is_active = 1',
    );
    expect(tables.map(({ n }) => n)).toEqual(expect.arrayContaining(['T1', 'T2', 'T3']));
  });

  test('switches off only built-in accounts that a real one replaces, and none with an open drawer', async () => {
    const active = async () =>
      (await query<{ role: string }>('SELECT role FROM users WHERE is_active = 1 ORDER BY role')).map(
        ({ role }) => role,
      );
    await cleanSampleData();
    expect(await active()).toEqual(['cashier', 'manager', 'owner']);

    const [password_hash, pin_hash] = [await hashSecret('sandi sendiri'), await hashSecret('270915')];
    await run("UPDATE users SET password_hash = ?, pin_hash = ? WHERE role = 'owner'", [
      password_hash,
      pin_hash,
    ]);
    await runBatch([
      insertRow('users', { id: 'sari', name: 'Sari', role: 'manager', password_hash, is_active: 1 }),
      insertRow('users', { id: 'budi', name: 'Budi', role: 'cashier', pin_hash, is_active: 1 }),
    ]);
    const cashier = (await getFirst<{ id: string }>(
      "SELECT id FROM users WHERE role = 'cashier' AND id <> 'budi'",
    ))!;
    await run("INSERT INTO shifts (id, user_id, opened_at, status) VALUES ('s', ?, '2026-12-01', 'open')", [
      cashier.id,
    ]);
    expect((await planSampleDataCleanup()).laporan.dinonaktifkan).toEqual({ users: 1 });
    await cleanSampleData();
    expect(await active()).toEqual(['cashier', 'cashier', 'manager', 'owner']);
    await run("UPDATE shifts SET status = 'closed'");
    await cleanSampleData();
    expect(await active()).toEqual(['cashier', 'manager', 'owner']);
  });
});

test('whoever connects is asked only about sold examples and bills of other outlets or a backup, and only once', async () => {
  expect(await readJoiningQuestion()).toBeNull();
  const counter = await openCounter();
  await runBatch([insertRow('outlets', { id: 'dago', name: 'Cabang Dago' })]);
  await saveOrder(cashSale(counter, await cartOf(1)));
  const soldHere = { examples: 15, soldExamples: 1, leftBehind: [], restoredBills: 0 };
  expect(await readJoiningQuestion()).toEqual(soldHere);
  await runBatch([settingUpsertStatement(RESTORED_KEY, '1')]);
  expect(await readJoiningQuestion()).toEqual({ ...soldHere, restoredBills: 1 });
  await run("UPDATE orders SET outlet_id = 'dago'");
  // An owner who has set a price of his own knows the dish.
  await run('UPDATE menu_items SET is_dirty = 1 WHERE id IN (SELECT menu_item_id FROM order_items)');
  expect(await readJoiningQuestion()).toMatchObject({
    soldExamples: 0,
    leftBehind: [{ outlet: 'Cabang Dago', bills: 1 }],
  });
  await link();
  expect(await readJoiningQuestion()).toBeNull();
});

/** How many rows of each table name the outlet. */
async function countByOutlet(outletId: string): Promise<Record<string, number>> {
  const counts: Record<string, number> = {};
  const tables = await query<{ name: string }>(
    `SELECT t.name FROM sqlite_schema AS t, pragma_table_info(t.name) AS c WHERE t.type = 'table' AND c.name = 'outlet_id'`,
  );
  for (const { name } of tables) {
    const n = (await query(`SELECT 1 FROM ${name} WHERE outlet_id = ?`, [outletId])).length;
    if (n > 0) counts[name] = n;
  }
  return counts;
}
