import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import type { CartLine } from '@/lib/order/cart-line';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { addAccount } from '#test/accounts';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { preOrder, reservationOf } from '#test/reservations';
import { cartOf, openCounter, type Counter } from '#test/sale';
import { cancelDpPreOrder, PESAN_NOTA_PESANAN_BUTUH_HAK_BATAL } from './cancel-pre-order';
import type { DepositDecisionInput } from './deposit-decision';
import { loadDpPreOrder } from './dp-pre-order';
import { PESAN_DP_TUNAI_BUTUH_SHIFT, type DpPreOrderInput } from './pre-orders';
import {
  PESAN_BARANG_PESANAN_BELUM_ADA,
  PESAN_HITUNGAN_PESANAN_BERUBAH,
  processDpPreOrder,
} from './serve-pre-order';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  await run('DELETE FROM dining_reservations');
  await run('UPDATE outlets SET kasir_kelola_reservasi = 1');
  await addAccount({ id: 'kasir', role: 'cashier', rights: [] });
});

const cash = () => readExpectedCash(counter.shiftId);
const serve = (reservationId: string) =>
  processDpPreOrder({ reservationId, userId: counter.seller, shiftId: counter.shiftId });
const callOff = (reservationId: string, changes: Partial<DepositDecisionInput> = {}) =>
  cancelDpPreOrder({
    reservationId,
    userId: counter.owner,
    approvedBy: null,
    nasib: 'dikembalikan',
    alasan: 'salah tanggal',
    ...changes,
  });
const orderOf = (id: string) => getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]);

test('what was ordered is handed over at the prices of that day, less the deposit', async () => {
  const id = await preOrder(counter);
  expect(await cash()).toBe(110_000);
  const { total, sisa, items } = await loadDpPreOrder(id);
  expect([sisa, items.length]).toEqual([total - 10_000, 2]);
  // Everything has changed since; the price level and a size are gone.
  await run('UPDATE outlets SET tax_rate = 25, service_charge_rate = 9');
  await run('UPDATE menu_items SET base_price = base_price * 2, is_active = 0');
  await run("UPDATE dining_reservations SET price_level_id = 'hilang'");
  await run("UPDATE reservasi_barang SET variant_id = 'hilang', variant_name = 'Besar'");
  const [first, second] = await Promise.allSettled([serve(id), serve(id)]);
  expect([first.status, second]).toMatchObject([
    'fulfilled',
    { reason: { message: 'Pesanan ini sudah diproses menjadi nota.' } },
  ]);
  expect(
    await query('SELECT total, deposit_amount, harga_terkunci, status, reservation_id FROM orders'),
  ).toEqual([{ total, deposit_amount: 10_000, harga_terkunci: 1, status: 'open', reservation_id: id }]);
  expect(await loadDpPreOrder(id)).toMatchObject({ status: 'seated', order_status: 'open' });
});

describe('no pre-order is taken', () => {
  const line = (changes: Partial<CartLine>) => async () => ({
    items: (await cartOf(1)).map((item) => ({ ...item, ...changes })),
  });
  test.each<
    [string, string | null, Partial<DpPreOrderInput> | (() => Promise<Partial<DpPreOrderInput>>), string]
  >([
    ['for yesterday', null, { tanggalAmbil: '2026-01-01' }, 'sebelum hari ini'],
    ['for no hour', null, { jamAmbil: '24:00' }, 'Isi jam ambil.'],
    ['for nobody', null, { customerName: ' ' }, 'Isi nama'],
    ['of nothing', null, { items: [] }, 'paling sedikit satu barang'],
    ['at another price level', null, { priceLevelId: 'mitra' }, 'level harga bawaan'],
    ['for more than it costs', null, { dp: 10_000_000 }, 'melebihi total'],
    ['for half a rupiah', null, { dp: 0.5 }, 'rupiah bulat'],
    ['in cash without a drawer', "UPDATE shifts SET status = 'closed'", {}, PESAN_DP_TUNAI_BUTUH_SHIFT],
    ['of a gift', null, line({ added_by_promo: 'promo' }), 'hadiah promo'],
    ['of half a piece', null, line({ quantity: 0.5 }), 'Jumlah tiap barang'],
    ['at an old price', null, line({ unit_price: 1 }), 'tidak sesuai data master'],
  ])('%s', async (_, change, input, refusal) => {
    if (change) await run(change);
    const changes = typeof input === 'function' ? await input() : input;
    await expect(preOrder(counter, changes)).rejects.toThrow(refusal);
    expect(await query('SELECT 1 FROM dining_reservations')).toEqual([]);
  });
});

test.each([
  ['DELETE FROM reservasi_barang', PESAN_BARANG_PESANAN_BELUM_ADA],
  ['UPDATE dining_reservations SET rounding_mode_snapshot = NULL', PESAN_HITUNGAN_PESANAN_BERUBAH],
  ['UPDATE dining_reservations SET total_dipesan = total_dipesan + 1', PESAN_HITUNGAN_PESANAN_BERUBAH],
  ["UPDATE dining_reservations SET order_id = 'di-tablet-lain'", 'sudah diproses'],
])('nothing is handed over after %s', async (change, refusal) => {
  const id = await preOrder(counter, { dp: 0 });
  await run(change);
  await expect(serve(id)).rejects.toThrow(refusal);
  expect(await query('SELECT 1 FROM orders')).toEqual([]);
});

test('a pre-order that another tablet has called off meanwhile becomes no bill', async () => {
  const id = await preOrder(counter);
  landBeforeNextChange("UPDATE dining_reservations SET status = 'cancelled', dp_nasib = 'dikembalikan'");
  await expect(serve(id)).rejects.toThrow();
  expect(await query('SELECT 1 FROM orders')).toEqual([]);
});

test('a pre-order takes its bill along, and its deposit leaves the drawer once', async () => {
  const id = await preOrder(counter);
  const { orderId } = await serve(id);
  await expect(callOff(id, { userId: 'kasir' })).rejects.toThrow(PESAN_NOTA_PESANAN_BUTUH_HAK_BATAL);
  await callOff(id);
  expect(await cash()).toBe(100_000);
  expect((await orderOf(orderId))?.status).toBe('cancelled');
  expect(await reservationOf(id)).toMatchObject({
    status: 'cancelled',
    dp_nasib: 'dikembalikan',
    is_dirty: 1,
  });
  await expect(callOff(id)).rejects.toThrow('Pesanan ini sudah dibatalkan.');
});

test('after its bill was called off alone, a pre-order is served again with its deposit', async () => {
  const id = await preOrder(counter);
  const { orderId } = await serve(id);
  const { owner: userId } = counter;
  await cancelOrder({ orderId, userId, reason: 'salah', approvedBy: null, dariPesanan: true });
  const again = await serve(id);
  expect((await orderOf(again.orderId))?.deposit_amount).toBe(10_000);
  await run("UPDATE orders SET status = 'paid' WHERE id = ?", [again.orderId]);
  await expect(callOff(id)).rejects.toThrow('sudah lunas');
});

test('drawer, kitchen and sync hear once of what happens to a pre-order', async () => {
  const told: CommittedChange[] = [];
  const stop = onCommitted((change) => told.push(change));
  const id = await preOrder(counter);
  const { orderId } = await serve(id);
  await callOff(id);
  await callOff(await preOrder(counter, { dp: 0 }), { nasib: null });
  stop();
  const { seller: userId, outlet, shiftId } = counter;
  const money = [{ method: 'cash', amount: 10_000 }];
  const cash = { kind: 'cash', userId, outletId: outlet.id, shiftId, money };
  const reservation = { kind: 'reservation', userId, reservationId: expect.any(String) };
  expect(told).toEqual([
    { ...cash, reason: 'dp_tunai', note: 'DP: Budi' },
    { kind: 'saved', orderId, userId },
    { kind: 'cancelled', orderId, userId },
    { ...cash, reason: 'dp_kembali', note: 'Pengembalian DP: Budi' },
    reservation,
    reservation,
  ]);
});

test('without a deposit nobody has to say why', async () => {
  const id = await preOrder(counter, { dp: 0 });
  await callOff(id, { userId: 'kasir', alasan: '', nasib: null });
  expect(await reservationOf(id)).toMatchObject({
    status: 'cancelled',
    dp_nasib: null,
    dp_selesai_pada: null,
  });
});
