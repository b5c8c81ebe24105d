/*
 * Runs the life of a pre-order against a test database: it is taken with a deposit, served as a
 * bill, and called off with or without that bill. A fresh counter with an open drawer is set up
 * before each test, and the helpers serve and callOff supply the usual arguments so that a test
 * states just what differs. Many tests change rows with plain SQL to play the part of another
 * tablet, the server or a closed shift, then check the refusal and what is left in the tables.
 * Drawer sums start from an opening cash of 100,000 and a deposit of 10,000 unless a test gives
 * other amounts.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import { dpPreOrderStatusLabel, firstPickup } from '@/lib/floor/pre-order';
import type { CartLine } from '@/lib/order/cart-line';
import { recordCashMutation } from '@/services/cash/cash-movement.service';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { saveCustomer } from '@/services/customers/customer.service';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { addAccount, approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { preOrder, reservationOf } from '#test/reservations';
import { cartOf, openCounter, type Counter } from '#test/sale';
import { discountOf } from '#test/simulation/dishes';
import { refusalAfter, writtenBy } from '#test/written';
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
  // The sample data is cleared of reservations, so a test can expect an empty table after a
  // refusal and can update the table without naming an id.
  await run('DELETE FROM dining_reservations');
  await run('UPDATE outlets SET kasir_kelola_reservasi = 1');
  // An account without rights of its own. It can still take and call off pre-orders here because
  // the outlet's kasir_kelola_reservasi was switched on above; what needs a further right is
  // refused to it.
  await addAccount({ id: 'kasir', role: 'cashier', rights: [] });
});

const cash = () => readExpectedCash(counter.shiftId);
const serve = (reservationId: string) =>
  processDpPreOrder({ reservationId, userId: counter.seller, shiftId: counter.shiftId });
/**
 * By default the owner calls off and the deposit goes back to the guest, with no second person
 * approving. Tests override the person, the fate of the deposit or the reason.
 */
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

test('a pre-order is written whole: when it is taken, when it is handed over, when it is called off', async () => {
  const { outlet, shiftId } = counter;
  // Calling off a pre-order that already has a bill also cancels that bill, which takes this
  // right; the last step of this test depends on it.
  await run("UPDATE user_permissions SET can_cancel_order = 1 WHERE user_id = 'kasir'");
  await addAccount({ id: 'manajer', role: 'manager' });
  const customerId = await saveCustomer({
    id: null,
    outletId: outlet.id,
    name: 'Pak Budi',
    userId: 'kasir',
  });
  // The spaces around the notes and the phone number are there on purpose: the rows expected below
  // hold the trimmed text.
  const items = (await cartOf(1, 2)).map((line) => ({ ...line, notes: ' pedas ' }));
  const input = { userId: 'kasir', items, customerId, customerPhone: ' 0812 ', notes: ' Kotak ' };
  let id = '';
  const taken = await writtenBy(async () => (id = await preOrder(counter, input)));
  // The written rows are compared with readable names in place of ids, and with 'now' and 'today'
  // in place of times. customer_id therefore shows the saved customer, Pak Budi, while
  // customer_name keeps what the form said, Budi.
  const buyer = { customer_id: 'Pak Budi', customer_name: 'Budi', customer_phone: '0812', notes: 'Kotak' };
  const tariff = {
    price_level_id: 'Standard',
    tax_type_snapshot: 'pb1',
    tax_rate_snapshot: 10,
    service_charge_rate_snapshot: 5,
    price_mode_snapshot: 'exclude',
    rounding_mode_snapshot: 'nearest',
    rounding_to_snapshot: 100,
  };
  const cash = { shift_id: 'Pagi', amount: 10_000, created_by: 'kasir' };
  const [nasi, mie] = [
    { menu_item_id: 'Nasi Goreng Spesial', unit_price: 25_000, quantity: 1 },
    { menu_item_id: 'Mie Goreng Ayam', unit_price: 22_000, quantity: 2 },
  ];
  const dish = { notes: 'pedas', is_taxable: 1, is_service_charged: 1 };
  const ordered = { ...dish, reservation_id: 'dining_reservations', modifiers: [] };
  // The sums follow from the two dishes: 25,000 + 2 × 22,000 = 69,000; 5% service is 3,450; 10%
  // tax on 72,450 is 7,245. That makes 79,695, which rounds to the nearest 100 as 79,700, so the
  // rounding is 5. There is no orders entry, because a bill is made only at the handover.
  expect(taken).toEqual({
    audit_log: [expect.objectContaining({ action: 'pesanan_dp_catat' })],
    cash_mutations: [{ ...cash, type: 'cash_in', description: 'DP: Budi', jenis: 'dp' }],
    dining_reservations: [
      {
        ...buyer,
        ...tariff,
        outlet_id: 'Sorvena Cafe Pusat',
        jenis: 'pesanan',
        sumber: 'kasir',
        status: 'confirmed',
        party_size: 1,
        reservation_date: 'today',
        arrival_time: '10:00',
        grace_period_minutes: 15,
        deposit_amount: 10_000,
        deposit_method: 'cash',
        deposit_paid_at: 'now',
        subtotal_dipesan: 69_000,
        service_dipesan: 3450,
        pajak_dipesan: 7245,
        pembulatan_dipesan: 5,
        total_dipesan: 79_700,
        created_by: 'kasir',
      },
    ],
    reservasi_barang: [
      { ...ordered, ...nasi, item_name: 'Nasi Goreng Spesial' },
      { ...ordered, ...mie, item_name: 'Mie Goreng Ayam', urutan: 1 },
    ],
  });

  const served = await writtenBy(() => processDpPreOrder({ reservationId: id, userId: 'kasir', shiftId }));
  const line = { ...dish, order_id: 'orders', status: 'pending', is_dirty: 0 };
  // Serving copies the tariff and the sums from the reservation to the bill and links the two in
  // both directions. No cash mutation appears: the deposit went into the drawer when it was taken,
  // and the bill merely carries its amount.
  expect(served).toEqual({
    audit_log: [expect.objectContaining({ action: 'create_open' })],
    dining_reservations: [{ id: 'dining_reservations', status: 'seated', order_id: 'orders' }],
    order_items: [
      { ...line, ...nasi, name: 'Nasi Goreng Spesial', subtotal: 25_000 },
      { ...line, ...mie, name: 'Mie Goreng Ayam', subtotal: 44_000 },
    ],
    orders: [
      {
        ...buyer,
        ...tariff,
        local_order_number: 'T1-today-0001',
        status: 'open',
        outlet_id: 'Sorvena Cafe Pusat',
        shift_id: 'Pagi',
        user_id: 'kasir',
        order_type: 'takeaway',
        reservation_id: 'dining_reservations',
        deposit_amount: 10_000,
        harga_terkunci: 1,
        subtotal: 69_000,
        service_charge_amount: 3450,
        tax_amount: 7245,
        rounding_amount: 5,
        total: 79_700,
      },
    ],
  });

  const by = { userId: 'kasir', approvedBy: approvalBy('manajer') };
  // Picks three tables out of what was written, so this step says nothing about the others. One
  // call cancels the bill, pays the deposit back out of the drawer and closes the reservation.
  const { orders, cash_mutations, dining_reservations } = await writtenBy(() => callOff(id, by));
  const reason = 'salah tanggal';
  expect({ orders, cash_mutations, dining_reservations }).toEqual({
    orders: [
      { id: 'orders', status: 'cancelled', void_reason: reason, voided_by: 'kasir', voided_at: 'now' },
    ],
    cash_mutations: [
      { ...cash, type: 'cash_out', description: 'Pengembalian DP: Budi', jenis: 'dp_kembali' },
    ],
    dining_reservations: [
      {
        id: 'dining_reservations',
        status: 'cancelled',
        dp_nasib: 'dikembalikan',
        dp_selesai_pada: 'now',
        dp_selesai_oleh: 'kasir',
        dp_disetujui_oleh: 'manajer',
        dp_alasan: reason,
      },
    ],
  });
});

test('what was ordered is handed over at the prices of that day, less the deposit', async () => {
  const id = await preOrder(counter);
  // The opening 100,000 plus the deposit of 10,000.
  expect(await cash()).toBe(110_000);
  const { total, sisa, items } = await loadDpPreOrder(id);
  expect([sisa, items.length]).toEqual([total - 10_000, 2]);
  // Everything has changed since; the price level and a size are gone.
  await run('UPDATE outlets SET tax_rate = 25, service_charge_rate = 9');
  // Doubled prices and inactive dishes would change or block an ordinary sale; the pre-order has
  // to be billed from its own stored rows.
  await run('UPDATE menu_items SET base_price = base_price * 2, is_active = 0');
  await run("UPDATE dining_reservations SET price_level_id = 'hilang'");
  await run("UPDATE reservasi_barang SET variant_id = 'hilang', variant_name = 'Besar'");
  // Both calls start before either has finished, as with a double tap. One makes the bill and the
  // other is refused, so the query below finds a single order.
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
  // Returns a function instead of the cart itself: the table is built while tests are collected,
  // but cartOf needs the database that beforeEach opens later.
  const line = (changes: Partial<CartLine>) => async () => ({
    items: (await cartOf(1)).map((item) => ({ ...item, ...changes })),
  });
  // Columns: what is tried, SQL to run first or null, the changed input or a function that makes
  // it, and a part of the refusal. A gift alone is refused like an empty cart, because gifts are
  // dropped before the lines are counted.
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
    ['of a gift alone', null, line({ added_by_promo: 'promo' }), 'paling sedikit satu barang'],
    [
      'with a discount that somebody gave',
      null,
      line({ discount: discountOf(1000) }),
      'tidak bisa membawa diskon',
    ],
    ['of half a piece', null, line({ quantity: 0.5 }), 'Jumlah tiap barang'],
    ['at an old price', null, line({ unit_price: 1 }), 'tidak sesuai data master'],
  ])('%s', async (_, change, input, refusal) => {
    if (change) await run(change);
    const changes = typeof input === 'function' ? await input() : input;
    await expect(preOrder(counter, changes)).rejects.toThrow(refusal);
    // A refusal has to come before anything is written, so no reservation may remain.
    expect(await query('SELECT 1 FROM dining_reservations')).toEqual([]);
  });
});

// The discount from a promotion is taken off and the gift line is dropped, without a refusal. One
// item is left and the subtotal is its full unit price. The same discount from a person is refused
// in the table above.
test("today's promotions aren't promised for another day", async () => {
  const [dish, gift] = await cartOf(1, 1);
  const happyHour = { ...discountOf(1000), source: 'promo' } as const;
  const items = [
    { ...dish!, discount: happyHour },
    { ...gift!, added_by_promo: 'promo' },
  ];
  const id = await preOrder(counter, { items });
  const { items: kept, subtotal } = await loadDpPreOrder(id);
  expect(kept).toHaveLength(1);
  expect(subtotal).toBe(dish!.unit_price);
});

// The rows fit an hour's notice rounded up to a full hour: 09:10 gives 10:10 and so 11:00, while
// 19:00 gives exactly 20:00. At 03:00 the answer waits until 10:00, and at 22:30 it moves to 10:00
// the next day.
test.each([
  ['09:10', '2026-05-01', '11:00'],
  ['03:00', '2026-05-01', '10:00'],
  ['19:00', '2026-05-01', '20:00'],
  ['22:30', '2026-05-02', '10:00'],
])('what is ordered at %s can be fetched on %s at %s', (time, tanggalAmbil, jamAmbil) => {
  // The written offset of +07:00 fixes the moment, whatever time zone the machine running the test
  // is in.
  expect(firstPickup(Date.parse(`2026-05-01T${time}+07:00`))).toEqual({ tanggalAmbil, jamAmbil });
});

// The select in dp-pre-order.ts turns 'completed' and 'refunded' into 'paid', and 'void' into
// 'voided', before the label is chosen. A voided bill leaves the deposit still to be decided.
test.each([
  ['completed', 'Sudah diambil'],
  ['refunded', 'Sudah diambil'],
  ['void', 'Nota di-void, DP belum diputuskan'],
])('a bill that the server calls %s is over', async (status, label) => {
  const id = await preOrder(counter);
  await serve(id);
  await run('UPDATE orders SET status = ?', [status]);
  expect(dpPreOrderStatusLabel(await loadDpPreOrder(id))).toBe(label);
});

// In the last row order_id names a bill that isn't in this database. The join finds nothing, yet
// the state keeps the stored id, so the pre-order counts as processed and no second bill is made.
// The rows before it remove the items or make the stored sums impossible to reproduce.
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

/**
 * The bill points to the reservation, but the reservation's own order_id stays empty. Such a bill
 * can be found only through orders.reservation_id.
 */
const BILLED_ELSEWHERE = `INSERT INTO orders (id, local_order_number, reservation_id, order_type, status)
  SELECT 'lain', 'X-1', id, 'takeaway', 'open' FROM dining_reservations`;

// Columns: what happened, the SQL that brings it about while the action is under way, the action,
// and a part of the refusal. With an opening cash of -1 the drawer should hold 9,999, one rupiah
// too little to give back 10,000.
test.each<[string, string, (id: string) => Promise<unknown>, string]>([
  ['called off elsewhere', "UPDATE dining_reservations SET status = 'cancelled'", serve, 'sedang diubah'],
  ['served elsewhere', BILLED_ELSEWHERE, serve, 'sedang diubah'],
  [
    'called off elsewhere',
    "UPDATE dining_reservations SET status = 'cancelled', dp_nasib = 'hangus'",
    callOff,
    'sudah dibatalkan',
  ],
  ['served elsewhere', BILLED_ELSEWHERE, callOff, 'sedang diubah'],
  ['whose drawer closed', "UPDATE shifts SET status = 'closed'", callOff, 'butuh shift yang sedang terbuka'],
  ['whose drawer emptied', 'UPDATE shifts SET opening_cash = -1', callOff, 'Pengembalian DP melebihi uang'],
])('a pre-order %s meanwhile stays so', async (_, arrives, change, told) => {
  const id = await preOrder(counter);
  expect(await refusalAfter(arrives, () => change(id))).toContain(told);
});

// The same message as for a drawer that was closed beforehand, though here the shift closes while
// the pre-order is being taken.
test('a deposit that comes while the drawer is closed is not taken', async () => {
  const closed = "UPDATE shifts SET status = 'closed'";
  expect(await refusalAfter(closed, () => preOrder(counter))).toBe(PESAN_DP_TUNAI_BUTUH_SHIFT);
});

test('a pre-order takes its bill along, and its deposit leaves the drawer once', async () => {
  const id = await preOrder(counter);
  const { orderId } = await serve(id);
  // Without the right to cancel, the whole action is refused. The owner's call right after it
  // succeeds, which shows that the refusal left the pre-order open.
  await expect(callOff(id, { userId: 'kasir' })).rejects.toThrow(PESAN_NOTA_PESANAN_BUTUH_HAK_BATAL);
  await callOff(id);
  // 100,000 + 10,000 - 10,000: the deposit went in once and came out once, even though a bill was
  // cancelled along the way.
  expect(await cash()).toBe(100_000);
  expect((await orderOf(orderId))?.status).toBe('cancelled');
  expect(await reservationOf(id)).toMatchObject({
    status: 'cancelled',
    dp_nasib: 'dikembalikan',
    is_dirty: 1,
  });
  await expect(callOff(id)).rejects.toThrow('Pesanan ini sudah dibatalkan.');
});

test('a deposit that was typed too high before the drawer was closed can be put right as the refusal says', async () => {
  const id = await preOrder(counter, { dp: 50_000 });
  // Only 5,000 came; the evening's count has told of the rest.
  await run("UPDATE shifts SET status = 'closed'");
  const next = await openCounter(20_000);
  await addAccount({ id: 'manajer', role: 'manager' });
  // The new drawer holds 20,000, too little to give back 50,000. The advice depends on who asks:
  // the manager is sent to the holder of the drawer, while the owner is told to record the Cash In
  // and then take the pre-order again.
  await expect(callOff(id, { userId: 'manajer' })).rejects.toThrow(/laci\. .*pemegang laci mencatat Cash In/);
  await expect(callOff(id)).rejects.toThrow(/laci\. .*Cash In lewat Mutasi Kas.*catat ulang/);

  // The difference between the 50,000 that was typed and the 5,000 that came.
  const correction = { amount: 45_000, description: 'DP salah ketik', userId: counter.seller } as const;
  await recordCashMutation({ ...correction, shiftId: next.shiftId, type: 'cash_in' });
  await callOff(id);
  await preOrder(next, { dp: 5000 });
  // 20,000 + 45,000 - 50,000 + 5,000 = 20,000. The deposit of 5,000 was counted with the earlier
  // shift, so the new drawer ends where it started.
  expect(await readExpectedCash(next.shiftId)).toBe(20_000);
});

test('after its bill was called off alone, a pre-order is served again with its deposit', async () => {
  const id = await preOrder(counter);
  const { orderId } = await serve(id);
  const { owner: userId } = counter;
  // Cancels the bill alone and leaves the reservation open, unlike callOff, which closes both.
  await cancelOrder({ orderId, userId, reason: 'salah', approvedBy: null, dariPesanan: true });
  const again = await serve(id);
  // The deposit wasn't used up by the cancelled bill; the new one carries it in full. Once that
  // bill is paid, the pre-order can no longer be called off.
  expect((await orderOf(again.orderId))?.deposit_amount).toBe(10_000);
  await run("UPDATE orders SET status = 'paid' WHERE id = ?", [again.orderId]);
  await expect(callOff(id)).rejects.toThrow('sudah lunas');
});

test('two tablets that serve one pre-order write the same bill', async () => {
  const id = await preOrder(counter);
  // The same option twice on one item: its content can't tell the two rows apart, yet both need an
  // id that comes out the same on the other tablet.
  const option = { modifier_id: '', option_id: '', option_name: 'Pedas', price: 0 };
  await run('UPDATE reservasi_barang SET modifiers = ?', [JSON.stringify([option, option])]);
  // Puts the database back to how a tablet sees it that hasn't heard of the first serving. Options
  // go first, then items, then bills, because the first two are found through the open bills and
  // would be missed once those are gone.
  const serveElsewhere = async () => {
    const open = "SELECT id FROM orders WHERE status = 'open'";
    const items = `SELECT id FROM order_items WHERE order_id IN (${open})`;
    await run(`DELETE FROM order_item_modifiers WHERE order_item_id IN (${items})`);
    await run(`DELETE FROM order_items WHERE order_id IN (${open})`);
    await run(`DELETE FROM orders WHERE id IN (${open})`);
    await run("UPDATE dining_reservations SET status = 'confirmed', order_id = NULL");
    const { orderId } = await serve(id);
    const lines = 'SELECT id FROM order_items WHERE order_id = ?';
    const options = `SELECT id FROM order_item_modifiers WHERE order_item_id IN (${lines}) ORDER BY id`;
    return [orderId, await query(lines, [orderId]), await query(options, [orderId])];
  };
  const first = await serveElsewhere();
  expect(await serveElsewhere()).toEqual(first);
  await run("UPDATE orders SET status = 'cancelled'");
  // The clearing above removes open bills only, so the cancelled one stays. Serving again must
  // give a new id, or it would clash with that bill.
  expect((await serveElsewhere())[0]).not.toBe(first[0]);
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
  // A movement of cash is told as 'cash' with no separate 'reservation' change beside it; the two
  // plain reservation changes at the end come from the pre-order without a deposit, once taken and
  // once called off.
  expect(told).toEqual([
    { ...cash, reason: 'dp_tunai', note: 'DP: Budi' },
    { kind: 'saved', orderId, userId },
    { kind: 'cancelled', orderId, userId },
    { ...cash, reason: 'dp_kembali', note: 'Pengembalian DP: Budi' },
    reservation,
    reservation,
  ]);
});

// With no money to decide about, an empty reason and no fate are accepted, and dp_selesai_pada
// stays null since no deposit was settled.
test('without a deposit nobody has to say why', async () => {
  const id = await preOrder(counter, { dp: 0 });
  await callOff(id, { userId: 'kasir', alasan: '', nasib: null });
  expect(await reservationOf(id)).toMatchObject({
    status: 'cancelled',
    dp_nasib: null,
    dp_selesai_pada: null,
  });
});
