import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { readSetting } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { newId } from '@/lib/uuid';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';
import { connectTablet } from '#test/accounts';
import { keepCart, payCart, shownBill, startSale } from '#test/cashier';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { preparePayment } from './cek-bayar.service';
import { askBeforeCharging } from './process-payment';

const CLAIM = '/api/v1/mobile/sync/stok/klaim';
const limit = vi.spyOn(AbortSignal, 'timeout');
const { navigator } = globalThis;
let server: CentralServer;
let counter: Counter;

beforeAll(async () => {
  server = await reachCentralServer();
  vi.stubGlobal('navigator', { onLine: true });
  // On a busy machine, the seconds that a cashier waits are over before the server has answered.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  limit.mockImplementation(() => new AbortController().signal);
});
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  server.calls.length = 0;
});
afterAll(() => {
  vi.useRealTimers();
  limit.mockRestore();
  vi.stubGlobal('navigator', navigator);
  return server.close();
});

test.each<[string, Trouble, object]>([
  ['yes', { body: { data: { peringatan: '  ' } } }, { keputusan: 'boleh' }],
  [
    'a warning',
    { body: { data: { peringatan: 'Susu menipis' } } },
    { keputusan: 'peringatan', pesan: 'Susu menipis' },
  ],
  ['no', { status: 409, body: { error: 'Susu habis' } }, { keputusan: 'tolak', pesan: 'Susu habis' }],
  ['no without a word', { status: 409 }, { keputusan: 'tolak', pesan: 'Stok tidak cukup di server.' }],
])('the server says %s', async (_, answer, decision) => {
  await linkTablet();
  void server.disturb(CLAIM, answer);
  const [plain] = await cartOf(2);
  const large = (await getFirst<{ id: string }>("SELECT id FROM item_variants WHERE name = 'Jumbo'"))!;
  const jumbo = { variant_id: large.id, base_unit_price: 32_000, unit_price: 32_000 };
  const sale = cashSale(counter, [plain!, { ...plain!, ...jumbo, line_id: newId(), quantity: 1 }]);
  const orderId = newId();
  expect(await preparePayment({ ...sale, orderId })).toEqual(decision);
  const { menu_item_id } = plain!;
  expect(server.calls[0]?.body).toEqual({
    order_id: orderId,
    items: [
      { menu_item_id, variant_id: null, quantity: 2 },
      { menu_item_id, variant_id: large.id, quantity: 1 },
    ],
  });
});

test('without the server the own stock decides, as the outlet wants it', async () => {
  await needsMilk(2, 3);
  await linkTablet();
  void server.disturb(CLAIM, { status: 500 });
  const short =
    'Stok di perangkat ini tidak cukup dan pusat tidak terjangkau: Susu perlu 4 liter, tersisa 3 liter';
  const warned = await preparePayment(await request(2));
  expect(warned).toMatchObject({ keputusan: 'peringatan' });
  expect(warned).toHaveProperty('pesan', expect.stringContaining(`${short}. Penjualan tetap disimpan.`));

  // Refusing what is short may be left to the server, which knows more.
  await run('UPDATE outlets SET tolak_stok_kurang = 1');
  void server.disturb(CLAIM, { status: 503 });
  expect(await preparePayment(await request(2))).toMatchObject({ keputusan: 'peringatan' });
  await run('UPDATE outlets SET stok_offline_ketat = 1');
  void server.disturb(CLAIM, { status: 503 });
  expect(await preparePayment(await request(2))).toMatchObject({ keputusan: 'tolak' });
  void server.disturb(CLAIM, { status: 503 });
  expect(await preparePayment(await request(1))).toEqual({ keputusan: 'boleh' });
});

test('a payment that fails its checks asks nothing of the server', async () => {
  await linkTablet();
  const sale = await request(1);
  await expect(preparePayment({ ...sale, dpLayar: 5000 })).rejects.toThrow();
  await run(
    "INSERT OR REPLACE INTO app_settings (key, value) VALUES ('device_id', 'x'), ('device_kind', 'dapur')",
  );
  await expect(preparePayment(sale)).rejects.toThrow('terdaftar sebagai Dapur');
  expect(server.calls).toHaveLength(0);
});

test.each([
  ['at once', false],
  ['as a bill that was kept first', true],
])(
  'stock is claimed under one id from the first question on, for a sale that is paid %s',
  async (_, isKept) => {
    keepFilesInMemory();
    const seller = await startSale([2], { customerName: 'Ratna' });
    await linkTablet();
    const ask = () => askBeforeCharging(shownBill(seller), { method: 'qris' });
    void server.disturb(CLAIM, { status: 409, body: { error: 'Susu habis' } });
    await expect(ask()).rejects.toThrow('Susu habis');
    expect(await query('SELECT id FROM orders')).toEqual([]);
    if (isKept) {
      const { orderId } = await keepCart();
      useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId));
    }
    void server.disturb(CLAIM, { body: { data: { peringatan: 'Susu menipis' } } });
    const agreed = await ask();
    // Once the guest has paid, nobody asks again.
    void server.disturb(CLAIM, { status: 409 });
    const paid = await payCart(seller, { method: 'qris', proof: new Blob(['foto']), ...agreed });
    expect(paid.warning).toBe('Susu menipis');
    const claims = server.calls.filter(({ path }) => path === CLAIM);
    expect(claims.map(({ body }) => body.order_id)).toEqual([paid.orderId, paid.orderId]);
  },
);

test.each<[string, string, string]>([
  ['a drawer that was closed', "UPDATE shifts SET status = 'closed'", 'Shift sudah ditutup'],
  ['a way to pay that was switched off', 'UPDATE outlets SET payment_qris = 0', 'tidak aktif pada outlet'],
])('a code is shown for no sale that %s would refuse afterwards', async (_, change, refusal) => {
  const seller = await startSale([2], {});
  const ask = () => askBeforeCharging(shownBill(seller), { method: 'qris' });
  expect(await ask()).toMatchObject({ warning: null });
  await run(change);
  await expect(ask()).rejects.toThrow(refusal);
});

test('a bill is divided among guests only where the last of them can pay, too', async () => {
  const seller = await startSale([2], {});
  const ask = (shiftId: string | null) =>
    askBeforeCharging({ ...shownBill(seller), shiftId }, { method: 'split' });
  await expect(ask(null)).rejects.toThrow('Shift aktif tidak ditemukan');
  expect(await ask(seller.shiftId)).toMatchObject({ warning: null });
});

async function linkTablet(): Promise<void> {
  const outletId = await readSetting('outlet_id');
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await run("UPDATE app_settings SET value = ? WHERE key = 'outlet_id'", [outletId]);
  await run("INSERT OR REPLACE INTO app_settings (key, value) VALUES ('device_id', 'tablet')");
}

async function request(quantity: number) {
  return { ...cashSale(counter, await cartOf(quantity)), orderId: newId() };
}

/** The menu's first item takes this much milk, of which the outlet has so much. */
async function needsMilk(each: number, stock: number): Promise<void> {
  const item = await getFirst<{ id: string }>(
    'SELECT id FROM menu_items WHERE is_active = 1 AND is_bundle = 0 ORDER BY sort_order, name, id LIMIT 1',
  );
  await run("UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled'");
  await run('DELETE FROM item_recipes WHERE item_id = ?', [item!.id]);
  const milk = newId();
  await runBatch([
    insertRow('inventory_materials', { id: milk, name: 'Susu', unit: 'liter' }),
    insertRow('outlet_stocks', {
      id: newId(),
      material_id: milk,
      outlet_id: counter.outlet.id,
      quantity: stock,
    }),
    insertRow('item_recipes', { id: newId(), item_id: item!.id, material_id: milk, quantity: each }),
  ]);
}
