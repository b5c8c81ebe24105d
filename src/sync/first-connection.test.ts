import { nowIso } from '@/lib/time';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { decide } from '#test/central-server/sync/proposals';
import { refuseUnknownDishes } from '#test/central-server/sync/unknown-dishes';
import { openTestDatabase } from '#test/database';
import '#test/local-storage';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import type { CartLine } from '@/lib/order/cart-line';
import { insertQuietly } from '@/db/statements';
import { DEFAULT_LOYALTY_TIERS } from '@/lib/people/loyalty-form';
import { signInByPin } from '@/services/accounts/sign-in';
import { createStaff } from '@/services/accounts/staff.service';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { saveLoyaltyTiers } from '@/services/customers/loyalty.service';
import { registerTablet, signInToDashboard } from '@/services/device/connect-by-password';
import { connectWithPairingCode } from '@/services/device/connect-tablet';
import { sampleCleanupMessage, type SampleCleanupReport } from '@/services/device/sample-cleanup';
import { readJoiningQuestion } from '@/services/device/sold-samples';
import { createMenuCategory } from '@/services/menu/categories';
import { createMenuItem, updateMenuItem } from '@/services/menu/menu.service';
import { createPriceLevel, setPriceLevelItemPrice } from '@/services/menu/price-level.service';
import { createItemVariant } from '@/services/menu/variants';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { updateOutletSettings } from '@/services/settings/outlet-settings.service';
import { listFailedPushRows, requeueFailedRows } from './push/refusals';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

const SARI = { name: 'Sari', email: 'sari@warung.id', password: 'rahasia123', pin: '518274' };
let server: CentralServer;
let counter: Counter;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  server = await reachCentralServer();
  counter = await openCounter();
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

test('all that a café has made before it is connected reaches the server, and stays here meanwhile', async () => {
  const sari = await setUpBusiness();
  const before = await whatIsThere();
  expect(await connectWithPairingCode('K7Q2M9', 'Kasir', () => undefined)).toMatchObject({ ok: true });
  await runBatch([settingUpsertStatement('mode', 'online')]);

  const { business } = server;
  const { records, proposals } = business.sync;
  records.change('outlets', OUTLET_ID, { tax_rate: 10 });
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(records.rows('dining_rooms').map(({ name }) => name)).toEqual(['Ruang AC', 'Teras']);
  expect(records.rows('dining_tables').map((table) => table.table_number)).toContain('A1');
  expect(records.rows('orders').map(({ status }) => status)).toEqual(['paid', 'open']);
  expect(records.rows('shifts')).toMatchObject([{ status: 'open' }]);
  expect(records.rows('outlets')).toMatchObject([{ tax_rate: 11 }]);
  const proposed = [...proposals.values()].map(({ row }) => row.name);
  expect(proposed).toEqual(expect.arrayContaining(['Gorengan', 'Risoles', 'Isi 5', 'Ojol', 'Sari']));
  expect(await whatIsThere()).toEqual(before);

  // The owner takes a day for it, and meanwhile the tablet goes on fetching the server's menu.
  records.store('menu_categories', { id: 'pusat', name: 'Dari Pusat', is_active: 1 });
  await syncNow(true);
  expect(await whatIsThere()).toMatchObject(before);

  for (const key of proposals.keys()) decide(business, key, true);
  await syncNow(true);
  await syncNow(true);
  expect(await whatIsThere()).toMatchObject(before);
  expect(proposals.size).toBe(0);
  expect(await query('SELECT * FROM tolakan_baris')).toEqual([]);
  expect(await signInByPin(sari, SARI.pin)).toMatchObject({ ok: true });
});

test('a table that the server refuses is listed, and goes again when somebody asks for it', async () => {
  await setUpBusiness();
  await connectWithPairingCode('K7Q2M9', 'Kasir', () => undefined);
  await runBatch([settingUpsertStatement('mode', 'online')]);
  const { records } = server.business.sync;
  records.change('outlets', OUTLET_ID, { tax_rate: 10 });
  records.store('dining_tables', { id: 'pusat', room_id: 'teras', table_number: 'A1' });
  await syncNow(true);
  expect(await listFailedPushRows()).toMatchObject([{ baris_id: 'a1', alasan: 'Meja A1 sudah ada.' }]);
  records.remove('dining_tables', 'pusat');
  expect(await requeueFailedRows()).toBe(1);
  await syncNow(true);
  expect(records.find('dining_tables', 'a1')).toBeDefined();
  expect(await listFailedPushRows()).toEqual([]);
});

test.each([
  ['goes there once more', {}],
  ['stays as another tablet has changed it since', { notes: 'Kursi bayi' }],
])('a bill that reaches the server before its table %s', async (_, changes) => {
  await setUpBusiness();
  await connectWithPairingCode('K7Q2M9', 'Kasir', () => undefined);
  await runBatch([settingUpsertStatement('mode', 'online')]);
  void server.disturb('/api/v1/mobile/sync/meja-tablet', { status: 500 });
  await syncNow(true);
  const { records } = server.business.sync;
  const bill = records.rows('orders').find(({ status }) => status === 'open')!;
  expect(records.find('dining_tables', bill.table_id)).toBeUndefined();
  if ('notes' in changes) {
    records.store('orders', { ...bill, ...changes, updated_at: nowIso() });
    void server.disturb('/api/v1/mobile/sync/pull', { status: 500 });
  }
  await syncNow(true);
  const [table, order] = [records.find('dining_tables', bill.table_id)!, records.find('orders', bill.id)!];
  expect(order.changedAt > table.changedAt).toBe(!('notes' in changes));
  expect(order.data).toMatchObject(changes);
});

describe.each([
  ['by code', joinByCode],
  ['by password', joinByPassword],
] as const)('a café that has sold examples and joins %s', (_way, join) => {
  test.each([
    ['keeps those that were sold', true, 3],
    ['has none of them on the counter any more', false, 0],
  ])('%s, and not one sale is lost', async (_answer, keepsSold, staying) => {
    const sold = ['Paket Hemat A', 'Kopi Susu', 'Es Jeruk'];
    const [bundle, coffee, juice] = await Promise.all(sold.map(lineOf));
    const iced = {
      variant_id: await idOf('item_variants', 'Iced'),
      base_unit_price: 20_000,
      unit_price: 20_000,
    };
    await saveOrder(cashSale(counter, [bundle!, { ...coffee!, ...iced }]));
    await saveOrder(cashSale(counter, [juice!]));
    await setUpBusiness();
    const sales = await query<{ id: string; total: number }>('SELECT id, total FROM orders ORDER BY id');
    const question = await readJoiningQuestion();
    expect(question).toMatchObject({ soldExamples: 3, leftBehind: [] });

    const message = sampleCleanupMessage((await join(keepsSold))!);
    expect(message).toMatch(/^\d+ baris data contoh dihapus/);
    expect(message).not.toContain('tidak bisa dikirim');
    await runBatch([settingUpsertStatement('mode', 'online')]);
    const { business } = server;
    business.sync.overrule = refuseUnknownDishes(business);
    for (let run = 0; run < 3; run += 1) await syncNow(true);

    const atServer = business.sync.records.rows('orders').map(({ id, total }) => ({ id, total }));
    expect(atServer.toSorted((one, other) => (String(one.id) < String(other.id) ? -1 : 1))).toEqual(sales);
    expect(await query('SELECT 1 FROM orders WHERE is_dirty = 1')).toEqual([]);
    const names = JSON.stringify(sold);
    const onCounter = () =>
      query('SELECT 1 FROM menu_items WHERE is_active = 1 AND name IN (SELECT value FROM json_each(?))', [
        names,
      ]);
    expect(await onCounter()).toHaveLength(staying);

    for (const key of business.sync.proposals.keys()) decide(business, key, true);
    for (let run = 0; run < 2; run += 1) await syncNow(true);
    expect(await onCounter()).toHaveLength(staying);
    expect(await query('SELECT id, total FROM orders ORDER BY id')).toEqual(sales);
  });
});

async function idOf(table: 'menu_items' | 'item_variants', name: string): Promise<string> {
  return (await getFirst<{ id: string }>(`SELECT id FROM ${table} WHERE name = ?`, [name]))!.id;
}

async function lineOf(name: string): Promise<CartLine> {
  const [line] = await cartOf(1);
  const id = await idOf('menu_items', name);
  const { price } = (await getFirst<{ price: number }>(
    'SELECT base_price AS price FROM menu_items WHERE id = ?',
    [id],
  ))!;
  return { ...line!, menu_item_id: id, name, base_unit_price: price, unit_price: price };
}

async function joinByCode(keepsSold: boolean) {
  const told = vi.fn();
  await connectWithPairingCode('K7Q2M9', 'Kasir', told, { keepsSold });
  return told.mock.lastCall![1] as SampleCleanupReport;
}

async function joinByPassword(keepsSold: boolean) {
  const session = { userId: () => null, alihkanSesi: async () => undefined };
  const signIn = await signInToDashboard('ibu@warung.id', ' sandi dasbor ', session);
  const wanted = {
    outletId: OUTLET_ID,
    tabletName: 'Kasir',
    consent: { keepsSold, signedInId: counter.owner },
  };
  return (await registerTablet(signIn, wanted)).cleanup;
}

/** A floor, a menu, prices, people, rules and bills of its own, beside what every tablet begins with. */
async function setUpBusiness(): Promise<string> {
  const { outlet, owner } = counter;
  const mark = { is_active: 1, is_dirty: 0 };
  await runBatch([
    insertQuietly('dining_rooms', {
      id: 'teras',
      name: 'Teras',
      outlet_id: outlet.id,
      sort_order: 2,
      ...mark,
    }),
    insertQuietly('dining_tables', { id: 'a1', room_id: 'teras', table_number: 'A1', capacity: 4, ...mark }),
  ]);
  await run("UPDATE dining_rooms SET name = 'Ruang AC' WHERE name = 'Indoor'");
  const { id: category_id } = await createMenuCategory('Gorengan', owner);
  const risoles = await createMenuItem({ name: 'Risoles', category_id, base_price: 5000 }, owner);
  await createItemVariant(risoles, 'Isi 5', 22_000, owner);
  const level = await createPriceLevel({ name: 'Ojol', outlet_id: outlet.id }, owner);
  const [line] = await cartOf(1);
  await updateMenuItem(line!.menu_item_id, { base_price: 31_000 }, owner);
  await setPriceLevelItemPrice(level, line!.menu_item_id, 35_000);
  const sari = await createStaff({ ...SARI, role: 'cashier' }, owner);
  await saveLoyaltyTiers(outlet.id, DEFAULT_LOYALTY_TIERS, owner);
  await createLoyaltyMember(outlet.id, { name: 'Ani', phone: '0811111111' }, owner);
  await saveOrder(cashSale(counter, await cartOf(2)));
  const { payment: _, ...bill } = cashSale(counter, await cartOf(1), { orderType: 'dine_in', tableId: 'a1' });
  await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  await updateOutletSettings(outlet.id, { tax_rate: 11 });
  return sari;
}

/** What the people at the counter work with, without the examples that nobody has touched. */
async function whatIsThere() {
  const names = async (sql: string) => (await query<{ n: string }>(sql)).map(({ n }) => n);
  return {
    floor: await names(
      `SELECT r.name || ' ' || t.table_number || ' ' || t.status AS n FROM dining_tables AS t
       JOIN dining_rooms AS r ON r.id = t.room_id WHERE t.is_active = 1 AND r.name <> 'Outdoor' ORDER BY 1`,
    ),
    dishes: await names(
      `SELECT name || ' ' || base_price AS n FROM menu_items
       WHERE is_active = 1 AND (name = 'Risoles' OR base_price = 31000) ORDER BY 1`,
    ),
    variants: await names("SELECT name AS n FROM item_variants WHERE name = 'Isi 5' AND is_active = 1"),
    prices: await names(
      `SELECT l.name || ' ' || p.price AS n FROM price_level_prices AS p JOIN price_levels AS l ON l.id = p.level_id
       WHERE l.name = 'Ojol' AND l.is_active = 1`,
    ),
    people: await names("SELECT name AS n FROM users WHERE name = 'Sari' AND is_active = 1"),
    members: await names(
      "SELECT m.name || ' ' || t.name AS n FROM loyalty_members AS m JOIN loyalty_tiers AS t ON t.id = m.tier_id",
    ),
    shifts: await names("SELECT name AS n FROM shifts WHERE status = 'open'"),
    bills: await names("SELECT status || ' ' || total AS n FROM orders ORDER BY 1"),
    tax: await getFirst('SELECT tax_rate FROM outlets'),
  };
}
