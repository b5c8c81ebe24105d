import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { openCounter } from '#test/sale';
import { closeShift } from '@/services/shift/close-shift';
import { imageAfterNextChange, landBeforeNextChange, openFileDatabase } from '#test/database';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertQuietly } from '@/db/statements';
import { readOutletResetCounter, writeOutletResetCounter } from '@/services/central/reset-counter';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { pullFromServer } from './pull.service';
import { buildUpsert } from '@/sync/ground/upsert';

let server: CentralServer;

beforeEach(async () => {
  server = await openConnectedTablet();
  vi.spyOn(console, 'info').mockImplementation(() => undefined);
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const PULL = '/api/v1/mobile/sync/pull';
const KOPI = { id: 'kopi', name: 'Kopi', unit: 'gram' };
const soon = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

test('a bill that a cashier changes while the server sends its copy ends the same on both sides', async () => {
  const { records } = server.business.sync;
  records.store('orders', {
    id: 'nota',
    outlet_id: OUTLET_ID,
    status: 'open',
    order_type: 'takeaway',
    updated_at: soon(0),
  });
  await syncNow(true);
  records.change('orders', 'nota', { notes: 'Tanpa es', updated_at: soon(9) });
  landBeforeNextChange("UPDATE orders SET notes = 'Panas', is_dirty = 1 WHERE id = 'nota'");
  await pullFromServer(OUTLET_ID);
  for (let run = 0; run < 3; run += 1) await syncNow(true);
  const { notes } = records.find('orders', 'nota')!.data;
  expect(await query('SELECT notes, is_dirty FROM orders')).toEqual([{ notes, is_dirty: 0 }]);
});

test("another business's data is refused as a whole", async () => {
  await syncNow(true);
  const menu = await query('SELECT id, is_active FROM menu_items');
  await runBatch([settingUpsertStatement('outlet_pusat_id', 'outlet-lama')]);
  server.business.sync.records.store('inventory_materials', KOPI);
  expect(await pullFromServer(OUTLET_ID)).toMatchObject({ success: false, tahap: 'pusat' });
  expect(await query('SELECT id, is_active FROM menu_items')).toEqual(menu);
  expect(await query("SELECT 1 FROM inventory_materials WHERE id = 'kopi'")).toEqual([]);
});

test.each<[string, 'owner' | 'manager', object, object]>([
  ['an older PIN', 'manager', { pin_hash: 'lama', pin_versi: 1 }, { pin_hash: 'baru', pin_versi: 2 }],
  ['a newer PIN', 'manager', { pin_hash: 'pusat', pin_versi: 3 }, { pin_hash: 'pusat', pin_versi: 3 }],
  ['no PIN of the owner', 'owner', { pin_hash: null, pin_versi: 3 }, { pin_hash: 'baru', pin_versi: 2 }],
  ['no PIN of a manager', 'manager', { pin_hash: null, pin_versi: 3 }, { pin_hash: null, pin_versi: 3 }],
])('%s from the server leaves who can unlock the tablet', async (_, role, sent, kept) => {
  const sari = { id: 'sari', name: 'Sari', role, is_active: 1 };
  await runBatch([insertQuietly('users', { ...sari, pin_hash: 'baru', pin_versi: 2, is_dirty: 0 })]);
  server.business.sync.records.store('users', { ...sari, ...sent });
  await pullFromServer(OUTLET_ID);
  expect(await getFirst("SELECT pin_hash, pin_versi FROM users WHERE id = 'sari'")).toEqual(kept);
});

test('who wants everything once more gets it, also when an answer is just being written', async () => {
  await syncNow(true);
  server.business.sync.records.store('customers', { id: 'ani', outlet_id: OUTLET_ID, name: 'Bu Ani' });
  landBeforeNextChange("DELETE FROM app_settings WHERE key = 'pull_transaksi_since'");
  await pullFromServer(OUTLET_ID);
  await pullFromServer(OUTLET_ID);
  const asked = server.calls.filter(({ path }) => path === PULL).map(({ query: { size } }) => size);
  expect(asked).toEqual([1, 2, 1]);
});

test('an order that stays refused for weeks does not bring all of them again with each bill after it', async () => {
  const { records } = server.business.sync;
  const change = (id: string) =>
    records.store('orders', {
      id,
      outlet_id: OUTLET_ID,
      status: 'open',
      order_type: 'takeaway',
      notes: soon(0),
    });
  const pull = async () => {
    await pullFromServer(OUTLET_ID);
    return server.calls.findLast(({ path }) => path === PULL)!.query.get('since')!;
  };
  const keepDirty = (id: string, isDirty: number) =>
    runBatch([{ statement: 'UPDATE orders SET is_dirty = ? WHERE id = ?', values: [isDirty, id] }]);
  for (const id of ['ditolak', 'baru']) change(id);
  await pull();
  await keepDirty('ditolak', 1);
  change('ditolak');
  const refusedAt = await pull();
  await pull();

  await keepDirty('baru', 1);
  change('baru');
  const passedAt = await pull();
  expect((await pull()) > passedAt).toBe(true);
  await keepDirty('baru', 0);
  expect(await pull()).toBe(passedAt);
  await keepDirty('ditolak', 0);
  expect(await pull()).toBe(refusedAt);
  for (const id of ['ditolak', 'baru']) {
    const { notes } = records.find('orders', id)!.data;
    expect(await getFirst('SELECT notes FROM orders WHERE id = ?', [id])).toEqual({ notes });
  }
});

test('while a refused bill waits, the tablet still hears when it is wanted again, each time once', async () => {
  const { records, wantedAgain } = server.business.sync;
  const bill = { id: 'nota', outlet_id: OUTLET_ID, order_type: 'takeaway' };
  const refusals = async () => {
    await run('UPDATE orders SET is_dirty = 1, push_gagal = 3');
    await pullFromServer(OUTLET_ID);
    return (await getFirst<{ push_gagal: number }>("SELECT push_gagal FROM orders WHERE id = 'nota'"))!
      .push_gagal;
  };
  records.store('orders', { ...bill, status: 'open' });
  await pullFromServer(OUTLET_ID);
  records.change('orders', 'nota', { notes: 'Tanpa es' });
  for (let time = 0; time < 2; time += 1) {
    const request = { tabel: 'orders', baris_id: 'nota', device: 'perangkat-1' };
    wantedAgain.push({ ...request, at: records.now() });
    expect(await refusals()).toBe(0);
    expect(await refusals()).toBe(3);
  }
});

test('what the server says again, because the tablet goes back to an earlier place, is heard once', async () => {
  const { records, wantedAgain } = server.business.sync;
  for (const id of ['ditolak', 'diubah']) otherTabletSells(id);
  await pullFromServer(OUTLET_ID);
  const mark = (id: string, isDirty: number, refusals: number) =>
    run('UPDATE orders SET is_dirty = ?, push_gagal = ? WHERE id = ?', [isDirty, refusals, id]);
  const refusals = () => query("SELECT push_gagal FROM orders WHERE id = 'ditolak'");
  await mark('ditolak', 1, 3);
  await mark('diubah', 1, 0);
  const request = { tabel: 'orders', baris_id: 'ditolak', device: 'perangkat-1' };
  wantedAgain.push({ ...request, at: records.now() });
  records.change('orders', 'diubah', { notes: 'Dari pusat' });
  await pullFromServer(OUTLET_ID);
  expect(await refusals()).toEqual([{ push_gagal: 0 }]);
  await mark('ditolak', 1, 3);
  await mark('diubah', 0, 0);
  await pullFromServer(OUTLET_ID);
  expect(await query("SELECT notes FROM orders WHERE id = 'diubah'")).toEqual([{ notes: 'Dari pusat' }]);
  expect(await refusals()).toEqual([{ push_gagal: 3 }]);
});

test('stock that is counted while the server sends its figure stays as counted', async () => {
  const { records } = server.business.sync;
  const stock = { id: 's', outlet_id: OUTLET_ID, material_id: 'kopi' };
  records.store('inventory_materials', KOPI);
  records.store('outlet_stocks', { ...stock, quantity: 500 });
  await syncNow(true);
  records.store('outlet_stocks', { ...stock, quantity: 400 });
  landBeforeNextChange(`UPDATE outlet_stocks SET quantity = 450;
    INSERT INTO stock_mutations (id, outlet_id, material_id, type, quantity, is_dirty)
      VALUES ('hitung', '${OUTLET_ID}', 'kopi', 'adjustment', -50, 1)`);
  await pullFromServer(OUTLET_ID);
  expect(await getFirst('SELECT quantity FROM outlet_stocks')).toEqual({ quantity: 450 });
});

test.each([
  ['half of it', '{"menu_items": ['],
  ['a page of the wifi', '<html>Masuk</html>'],
])('an answer of which the tablet understands nothing fails: %s', async (_case, body) => {
  const real = globalThis.fetch;
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(body)));
  const outcome = await pullFromServer(OUTLET_ID);
  vi.stubGlobal('fetch', real);
  expect(outcome).toMatchObject({ success: false, tahap: 'jaringan' });
});

test('whenever the app dies during a pull, the next one ends with the same data', async () => {
  await syncNow(true);
  const parts = [
    { id: 'tunai', urutan: 1, metode: 'cash', jumlah: 10_000 },
    { id: 'qris', urutan: 2, metode: 'qris', jumlah: 5000 },
  ];
  otherTabletSells('nota', { total: 15_000, payment_method: 'split', pembayaran: parts });
  server.business.sync.records.store('cash_mutations', {
    id: 'kas',
    shift_id: 'belum-ada',
    type: 'in',
    amount: 1,
  });
  const images: Uint8Array[] = [];
  const whatIsThere = async () => ({
    orders: await query('SELECT id, total, is_dirty FROM orders'),
    parts: await query('SELECT id, jumlah FROM order_payments'),
    waiting: await query('SELECT unit FROM tarikan_tertunda'),
  });
  let isPulling = true;
  void (async () => {
    while (isPulling) images.push(await imageAfterNextChange());
  })();
  await pullFromServer(OUTLET_ID);
  isPulling = false;
  const whole = await whatIsThere();
  expect(whole).toMatchObject({ orders: [{ id: 'nota' }], parts: [{}, {}], waiting: [{}] });
  const moments = [...images];
  expect(moments.length).toBeGreaterThan(1);
  for (const image of moments) {
    await openFileDatabase(image);
    await pullFromServer(OUTLET_ID);
    expect(await whatIsThere()).toEqual(whole);
  }
});

test('an order whose payments are not here yet is sent with those that the server knows', async () => {
  const parts = [{ id: 'qris', urutan: 1, metode: 'qris', jumlah: 15_000 }];
  const paid = { total: 15_000, payment_method: 'split', struk_kode: 'struk', pembayaran: parts };
  otherTabletSells('nota', paid);
  await syncNow(true);
  // As when the app dies right after the order has come in.
  await runBatch([
    { statement: 'DELETE FROM order_payments' },
    { statement: "UPDATE orders SET notes = 'Meja depan', is_dirty = 1" },
  ]);
  await syncNow(true);
  expect(server.business.sync.records.rows('orders')).toMatchObject([
    { notes: 'Meja depan', pembayaran: parts },
  ]);
});

test('rows that can not come in are told of until they can', async () => {
  const variant = { id: 'besar', item_id: 'tidak-ada', name: 'Besar', price: 1 };
  server.business.sync.records.store('item_variants', variant);
  for (let run = 0; run < 2; run += 1) expect(await syncNow(true)).toMatchObject({ ditahan: 1 });
});

test('a row that the server sends without its id neither comes in nor takes others away', async () => {
  const { records } = server.business.sync;
  records.store('kitchens', { id: 'bar', name: 'Bar' });
  await syncNow(true);
  records.remove('kitchens', 'bar');
  records.store('kitchens', { name: 'Bar' });
  records.store('shifts', { outlet_id: OUTLET_ID, status: 'open', opened_at: soon(0) });
  await syncNow(true);
  expect(await query("SELECT id FROM kitchens WHERE name = 'Bar' AND is_active = 1")).toEqual([
    { id: 'bar' },
  ]);
  expect(await query('SELECT id FROM shifts')).toEqual([]);
});

test('of a list that comes whole, only what has changed is written', async () => {
  const { records } = server.business.sync;
  const member = (id: string) => ({ id, outlet_id: OUTLET_ID, name: id, phone: id, joined_at: '' });
  for (const id of ['ani', 'budi']) records.store('loyalty_members', member(id));
  await pullFromServer(OUTLET_ID);
  await run("UPDATE loyalty_members SET synced_at = 'dulu'");
  records.change('loyalty_members', 'ani', { name: 'Ani' });
  await pullFromServer(OUTLET_ID);
  expect(await query("SELECT name, synced_at = 'dulu' AS lama FROM loyalty_members ORDER BY id")).toEqual([
    { name: 'Ani', lama: 0 },
    { name: 'budi', lama: 1 },
  ]);
});

test('an outlet that is emptied twice while the tablet fetches its data is emptied twice here', async () => {
  const emptied = [1, 2];
  Object.defineProperty(server.business.resetCounters, OUTLET_ID, {
    get: () => (emptied.length > 1 ? emptied.shift() : emptied[0]),
  });
  await writeOutletResetCounter(OUTLET_ID, 0);
  expect(await pullFromServer(OUTLET_ID)).toMatchObject({ success: true });
  expect(await readOutletResetCounter(OUTLET_ID)).toBe(2);
});

test('a member comes in without a look at every order of the tablet', async () => {
  const member = { id: 'm', outlet_id: OUTLET_ID, phone: '0812', total_points: 1 };
  const { statement } = buildUpsert(await loadPulledColumns(), 'loyalty_members', member);
  const plan = await query(`EXPLAIN QUERY PLAN ${statement}`);
  expect(plan.map(({ detail }) => detail).filter((step) => String(step).startsWith('SCAN'))).toEqual([]);
});

test.each(['menu_items', 'item_variants', 'modifier_options'])(
  'what nobody has ordered goes from %s without a look at every order of the tablet',
  async (table) => {
    const plan = await query(`EXPLAIN QUERY PLAN DELETE FROM ${table} WHERE id = 'x'`);
    const steps = plan.map(({ detail }) => String(detail)).filter((step) => step.includes(' order_item'));
    expect(steps).toContainEqual(expect.stringMatching(/^SEARCH order_item/));
    expect(steps.filter((step) => step.startsWith('SCAN'))).toEqual([]);
  },
);

test('sales come in with their lines, though this database refuses the dish that was sold', async () => {
  const { records } = server.business.sync;
  await syncNow(true);
  records.store('menu_items', { id: 'tanpa-nama', base_price: 1 });
  for (let sale = 0; sale < 30; sale += 1) {
    otherTabletSells(`nota-${sale}`);
    const line = { id: `baris-${sale}`, order_id: `nota-${sale}`, menu_item_id: 'tanpa-nama', name: 'Kopi' };
    records.store('order_items', { ...line, quantity: 1, unit_price: 1000, subtotal: 1000 });
  }
  for (let run = 0; run < 2; run += 1) expect(await syncNow(true)).toMatchObject({ success: true });
  expect(await getFirst('SELECT COUNT(*) AS n FROM order_items WHERE name = ?', ['Kopi'])).toEqual({ n: 30 });
});

test('a drawer that was counted and closed here stays closed, whatever the server still says of it', async () => {
  const { records } = server.business.sync;
  const { shiftId, owner: userId } = await openCounter();
  await syncNow(true);
  await closeShift({ shiftId, userId, closingCashActual: 90_000 });
  await syncNow(true);
  const closed = await getFirst('SELECT status, closing_cash_actual FROM shifts');
  expect(closed).toEqual({ status: 'closed', closing_cash_actual: 90_000 });
  records.change('shifts', shiftId, { status: 'open', closing_cash_actual: null });
  await syncNow(true);
  expect(await getFirst('SELECT status, closing_cash_actual FROM shifts')).toEqual(closed);
});

function otherTabletSells(id: string, columns = {}): void {
  const order = { id, outlet_id: OUTLET_ID, status: 'paid', order_type: 'takeaway', total: 1000 };
  server.business.sync.records.store('orders', { ...order, ...columns });
}
