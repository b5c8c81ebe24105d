/*
 * Plays the owner's dashboard against a tablet with people selling on it: a test changes the
 * server's records, answers or decisions, lets the tablet synchronise, and reads both sides to see
 * whose value stands. `server` and `counter` are filled anew before each test, and nearly all
 * interference goes through `server.business.sync`, where `records` holds the rows and `overrule`
 * replaces the answer to a pushed row. `sync` below drives the rounds and fails a test as soon as
 * a round doesn't succeed. Where a local change has to fall in the middle of incoming data, a test
 * calls `pullFromServer` directly, so that nothing is sent.
 */
import type { Tables } from '@/db/rows';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { signInByPin } from '@/services/accounts/sign-in';
import { createStaff } from '@/services/accounts/staff.service';
import { leftoverCashKey, readLastClose } from '@/services/cash/leftover-cash';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { reportDateRange } from '@/lib/report-period';
import { refundRows } from '@/reports/refunds';
import { localSalesReport } from '@/reports/sales';
import { deleteKitchen } from '@/services/menu/kitchens';
import { deletePaymentMethod } from '@/services/menu/master-data.service';
import { waitsForOwner } from '@/services/central/owner-decides';
import { createMenuItem, updateMenuItem } from '@/services/menu/menu.service';
import { deletePriceLevel } from '@/services/menu/price-level.service';
import { deleteItemVariant } from '@/services/menu/variants';
import { openShift } from '@/services/shift/open-shift';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { approvalBy, OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { decide } from '#test/central-server/sync/proposals';
import type { Row } from '#test/central-server/sync/records';
import { heldRefusals, settleByHand } from '#test/central-server/sync/reconciliation';
import { landBeforeNextChange } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { refund } from '#test/simulation/outside';
import { listRejectedProposals } from './pull/decisions';
import { pullFromServer } from './pull/pull.service';
import { listFailedPushOrders } from './push/refusals';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

/** What the owner changes on the dashboard while people sell here. */

let server: CentralServer;
/**
 * Carries the open shift, the seller and the owner that the sales are made with. It has a value
 * only once `beforeEach` has run, so it can't be used in the rows of a `test.each` table.
 */
let counter: Counter;

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
});
afterEach(async () => {
  // After the server closes, the poll waits until no synchronisation is under way, so that a late
  // round can't run on into the next test. The real clock comes back last, for the one test that
  // moves it.
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
  vi.useRealTimers();
});

test('an order of before there were receipt codes is called off here too', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  // Done before the first sync, so that the sale goes out without a code and the void coming back
  // can't rely on one to find its order.
  await run('UPDATE orders SET struk_kode = NULL');
  await sync();
  server.business.sync.records.change('orders', orderId, { status: 'void', void_reason: 'Salah' });
  await sync();
  // `is_dirty` at 0 matters as much as the status: a void taken over from the server is not a
  // change of this tablet that has to be sent back.
  expect(await query('SELECT status, is_dirty FROM orders')).toEqual([{ status: 'void', is_dirty: 0 }]);
});

test.each([
  ['says what stayed in it', { kas_ditinggal: 150_000 }, 150_000],
  ['says nothing of its money', {}, undefined],
])('a drawer of this tablet is closed on the dashboard, which %s', async (_, changes, expected) => {
  // Puts an earlier close with 500,000 on record. In the second case the server closes the drawer
  // without naming an amount, and the expected value is `undefined`: the old 500,000 must not pass
  // for what is in the drawer now.
  await run('INSERT INTO app_settings (key, value) VALUES (?, ?)', [
    leftoverCashKey(OUTLET_ID),
    JSON.stringify({ jumlah: 500_000, nama: 'Pagi', ditutup: '2026-12-28T10:00:00.000Z' }),
  ]);
  // Brings the open shift to the server, so that there is a drawer for the dashboard to close.
  await sync();
  const closed_at = new Date().toISOString();
  server.business.sync.records.change('shifts', counter.shiftId, { status: 'closed', closed_at, ...changes });
  await sync();
  const { wasClosed, left } = await readLastClose(OUTLET_ID);
  // `left?.jumlah` is undefined both when there is no record at all and when the record has no
  // amount, so the second case leaves open which of the two it is.
  expect([wasClosed, left?.jumlah]).toEqual([true, expected]);
});

// The second column is what happens at the server besides the change of status: a refund of its
// own, or nothing.
test.each([
  ['beside its refund', refund],
  ['alone', () => undefined],
])('a sale that the server calls refunded, %s, stays in the reports', async (_, refundAtServer) => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  const { records } = server.business.sync;
  const sale = records.find('orders', orderId)!.data;
  refundAtServer(server.business, sale);
  records.change('orders', orderId, { status: 'refunded' });
  await sync();
  const period = { outletId: OUTLET_ID, ...reportDateRange('7d') };
  // The sale keeps its full total and still counts as one transaction; the money given back shows
  // only as a row among the refunds. Dropping the sale from the report would take the amount off
  // twice.
  expect(await localSalesReport(period)).toMatchObject({ total_revenue: sale.total, total_transactions: 1 });
  // One row in both cases, so where the server sends no refund along, the status alone must lead
  // to one here, and where it does, no second may be added.
  expect(await refundRows(period)).toHaveLength(1);
  // A refund that follows from the server's own word must not wait to be sent, or the server would
  // be told of it as something new.
  expect(await query('SELECT id FROM refunds WHERE is_dirty = 1')).toEqual([]);
});

test('of two tablets that took money for one bill, one tells so where the server takes either for right', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  const { records } = server.business.sync;
  // Says yes to every order that is pushed, so the complaint expected below can't come from a
  // refusal; it has to come from the difference between the two copies.
  server.business.sync.overrule = (table) => (table === 'orders' ? { status: 'ok' } : undefined);
  // Each round stamps the server's order with a new time, so that the other tablet's code counts
  // as news again. The complaint is looked for only after four such rounds.
  for (let time = 1; time <= 4; time += 1) {
    records.change('orders', orderId, { struk_kode: 'tablet-lain', updated_at: records.now() });
    await sync();
  }
  expect(await listFailedPushOrders(OUTLET_ID)).toMatchObject([
    { id: orderId, alasan: 'Di pusat, nota ini tidak tercatat dibayar seperti di tablet ini.' },
  ]);
});

test('a sale that has come back in two halves isn’t given back a third time when the server calls it refunded', async () => {
  // Two lines of one piece each. The loop below gives them back one by one under separate refund
  // ids, so the sale is fully refunded by two partial refunds and not by one whole one.
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1, 1)));
  const lines = await query<{ id: string }>('SELECT id FROM order_items');
  const undoing = { orderId, userId: counter.owner, reason: 'Salah', approvedBy: approvalBy(counter.owner) };
  for (const { id } of lines) {
    const items = [{ order_item_id: id, quantity: 1 }];
    await refundOrderItems({ ...undoing, refundId: `retur-${id}`, activeShiftId: counter.shiftId, items });
  }
  await sync();
  // The sum is noted before the server speaks up. Comparing sums catches an extra refund as well
  // as a changed amount, without tying the test to prices.
  const back = await query('SELECT SUM(amount) AS amount FROM refunds');
  server.business.sync.records.change('orders', orderId, { status: 'refunded' });
  await sync();
  expect(await query('SELECT SUM(amount) AS amount FROM refunds')).toEqual(back);
  // The order stays 'paid' although the server says 'refunded': the refund rows already account
  // for all the money, and there is nothing to send.
  expect(await query('SELECT status, is_dirty FROM orders')).toEqual([{ status: 'paid', is_dirty: 0 }]);
});

test('tiers that change places keep their members', async () => {
  const { records } = server.business.sync;
  // The member rows sent by the server name no tier; it has to follow from the points. With 0
  // points 'ani' falls under 'perak', and with 100 'budi' reaches 'emas'.
  const tier = (id: string, tier_order: number) => {
    const times = { created_at: '', updated_at: '' };
    const min_points = id === 'emas' ? 100 : 0;
    records.store('loyalty_tiers', { id, outlet_id: OUTLET_ID, name: id, tier_order, min_points, ...times });
  };
  tier('perak', 1);
  tier('emas', 2);
  member('ani', '0811111111');
  member('budi', '0822222222', 100);
  await sync();
  await run(`INSERT INTO loyalty_point_logs (id, member_id, points_delta, reason, created_at) VALUES
    ('a', 'ani', 1, 'purchase', ''), ('b', 'budi', 2, 'purchase', '')`);
  // As long as a visit is still to be sent, the member's tier stays as it is here.
  server.business.sync.overrule = () => ({ status: 'rejected' });
  await saveOrder(cashSale(counter, await cartOf(1), { loyaltyMemberId: 'ani' }));
  // 'perak' moves to place 2 while 'emas' still holds that place on the tablet, and the two
  // members swap phone numbers in the same round. Taken row by row, each new value meets a row
  // that still has it. Making room by deleting that row would cost members their tier or their
  // point logs.
  tier('perak', 2);
  tier('emas', 3);
  member('ani', '0822222222');
  member('budi', '0811111111', 100);
  await sync();
  await sync();
  // The inner joins drop a member whose tier or log is gone, so two full rows prove that the links
  // held. 'perak2' is the tier's id with its new place behind it.
  expect(
    await query(`SELECT t.id || t.tier_order AS tier, m.id, m.phone, l.id AS log FROM loyalty_members AS m
      JOIN loyalty_tiers AS t ON t.id = m.tier_id JOIN loyalty_point_logs AS l ON l.member_id = m.id ORDER BY m.id`),
  ).toEqual([
    { tier: 'perak2', id: 'ani', phone: '0822222222', log: 'a' },
    { tier: 'emas3', id: 'budi', phone: '0811111111', log: 'b' },
  ]);
});

test('a bill comes in though its member, registered here, is another one at the server', async () => {
  const { records } = server.business.sync;
  const ani = await createLoyaltyMember(OUTLET_ID, { name: 'Ani', phone: '0811111111' }, counter.owner);
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1), { loyaltyMemberId: ani.id }));
  await sync();
  // The server now knows this phone number under the id 'pusat' only. The tablet's own row has to
  // make way while a sale here still points to it.
  records.remove('loyalty_members', ani.id);
  member('pusat', '0811111111');
  records.change('orders', orderId, { notes: 'Dari dasbor' });
  await sync();
  // The note shows that the order itself came in and wasn't held back because of the member it
  // refers to.
  expect(await query('SELECT notes FROM orders')).toEqual([{ notes: 'Dari dasbor' }]);
  expect(await query('SELECT id FROM loyalty_members')).toEqual([{ id: 'pusat' }]);
});

test('a bill that a cashier gives to another member while the first one is renamed keeps the other', async () => {
  const { records } = server.business.sync;
  const ani = await createLoyaltyMember(OUTLET_ID, { name: 'Ani', phone: '0811111111' }, counter.owner);
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1), { loyaltyMemberId: ani.id }));
  member('budi', '0822222222');
  await sync(2);
  records.remove('loyalty_members', ani.id);
  member('pusat', '0811111111');
  // Set up directly before the pull, so that the cashier's change falls between the reading and
  // the writing. The order names 'ani' when the pull begins and 'budi' by the time it writes;
  // moving all of ani's bills to 'pusat' on the strength of the earlier reading would undo the
  // cashier's choice.
  landBeforeNextChange("UPDATE orders SET loyalty_member_id = 'budi', is_dirty = 1");
  await pullFromServer(OUTLET_ID);
  expect(await query('SELECT id, loyalty_member_id FROM orders')).toEqual([
    { id: orderId, loyalty_member_id: 'budi' },
  ]);
});

test('a table that is taken off the plan while guests sit there goes once they have paid', async () => {
  const { records } = server.business.sync;
  records.store('dining_rooms', { id: 'teras', outlet_id: OUTLET_ID, name: 'Teras', is_active: 1 });
  records.store('dining_tables', { id: 'a1', room_id: 'teras', table_number: 'A1', is_active: 1 });
  await sync();
  // Takes the payment out of the cash sale, which leaves a bill that can be kept open at table
  // 'a1'.
  const { payment: _, ...bill } = cashSale(counter, await cartOf(1), { orderType: 'dine_in', tableId: 'a1' });
  await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  await sync();
  // The room goes along with its table. Both must stay in use while the bill is open, since a
  // table in a room that isn't shown can't be reached either.
  records.change('dining_rooms', 'teras', { is_active: 0 });
  records.change('dining_tables', 'a1', { is_active: 0 });
  await sync();
  const places = `SELECT is_active FROM dining_rooms WHERE id = 'teras'
    UNION ALL SELECT is_active FROM dining_tables WHERE id = 'a1'`;
  expect(await query(places)).toEqual([{ is_active: 1 }, { is_active: 1 }]);
  // Pays the bill straight in the database and marks it dirty, so that the next sync also tells
  // the server that the table is free.
  await run("UPDATE orders SET status = 'paid', is_dirty = 1");
  await sync();
  // Moves the clock on by six minutes before the last sync. The places are checked only after
  // that, so the test doesn't promise that they go in the same round as the payment.
  vi.setSystemTime(Date.now() + 6 * 60_000);
  await sync();
  expect(await query(places)).toEqual([{ is_active: 0 }, { is_active: 0 }]);
});

test('a bill that comes from another tablet after its table was taken off the plan can be found and paid', async () => {
  const { records } = server.business.sync;
  records.store('dining_rooms', { id: 'teras', outlet_id: OUTLET_ID, name: 'Teras', is_active: 0 });
  records.store('dining_tables', { id: 'a1', room_id: 'teras', table_number: 'A1', is_active: 0 });
  // At this point no bill needs the table. It is the arrival of the open order that has to put
  // both the table and its room back in use.
  await sync();
  const order = { id: 'nota', outlet_id: OUTLET_ID, status: 'open', order_type: 'dine_in', table_id: 'a1' };
  records.store('orders', order);
  await sync();
  const places = `SELECT is_active FROM dining_rooms WHERE id = 'teras'
    UNION ALL SELECT is_active FROM dining_tables WHERE id = 'a1'`;
  expect(await query(places)).toEqual([{ is_active: 1 }, { is_active: 1 }]);
});

test('an order that the server asks for, only to refuse it again, is listed again', async () => {
  const { sync: state } = server.business;
  state.overrule = (table) => (table === 'orders' ? { status: 'rejected', error: 'Tidak bisa.' } : undefined);
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync(3);
  // The server gets a copy of the order by another way than this tablet's pushes, which are still
  // refused.
  state.records.store('orders', { id: orderId, status: 'paid', total: 1 });
  await sync(2);
  // The test has a single tablet, so the first key is its own id. The request has to carry it to
  // be meant for this device.
  const device = [...state.seen.keys()][0]!;
  state.wantedAgain.push({ tabel: 'orders', baris_id: orderId, device, at: state.records.now() });
  await sync(6);
  // Each push of the order is refused, yet the count is 3 after six rounds: the request leads to
  // new attempts, but not to endless ones.
  expect(await query('SELECT push_gagal FROM orders')).toEqual([{ push_gagal: 3 }]);
});

test('a new voucher takes over the code of one that is gone', async () => {
  const { records } = server.business.sync;
  const voucher = (id: string) => records.store('vouchers', { id, code: 'HEMAT', is_active: 1 });
  voucher('lama');
  await sync();
  // A usage still points to 'lama', so the old voucher may have to stay as a row. That is why the
  // check below looks at active vouchers only.
  await run("INSERT INTO voucher_usages (id, voucher_id, order_id) VALUES ('x', 'lama', 'y')");
  records.remove('vouchers', 'lama');
  voucher('baru');
  await sync();
  expect(await query("SELECT id FROM vouchers WHERE code = 'HEMAT' AND is_active = 1")).toEqual([
    { id: 'baru' },
  ]);
});

test('a birthday that was claimed on two tablets counts once', async () => {
  const { records } = server.business.sync;
  member('ani', '0811111111');
  await sync();
  await run(`INSERT INTO loyalty_birthday_claims (id, member_id, claim_year, claimed_at)
    VALUES ('sini', 'ani', 2026, '')`);
  // Same member and same year as 'sini', but another id, so the server's row can't simply be added
  // beside the local one.
  const claim = { id: 'sana', member_id: 'ani', claim_year: 2026, claimed_at: '' };
  records.store('loyalty_birthday_claims', claim);
  await sync();
  // `sync` only sees that the round succeeded. These two checks ask in addition that the clash
  // left no row waiting and no note of a rejected one.
  expect(await query('SELECT * FROM tarikan_tertunda')).toEqual([]);
  expect(await query("SELECT value FROM app_settings WHERE key = 'tarikan_ditolak'")).toEqual([]);
});

test('a birthday discount is free again once the void of its sale arrives, and what it goes to then stays', async () => {
  const { records } = server.business.sync;
  const ani = await createLoyaltyMember(OUTLET_ID, { name: 'Ani', phone: '0811111111' }, counter.owner);
  const celebrate = async () => {
    const loyalty = { pointsBase: 10_000, isBirthdayClaim: true };
    return saveOrder(cashSale(counter, await cartOf(1), { loyaltyMemberId: ani.id, loyalty }));
  };
  const first = await celebrate();
  await sync();
  // Kept for the end of the test, where it goes back to the server as the older version of the
  // claim.
  const [claim] = records.rows('loyalty_birthday_claims');
  await expect(celebrate()).rejects.toThrow('Diskon ulang tahun member ini sudah dipakai');
  // Until this arrives, the first sale holds the discount, and a second birthday sale in the same
  // year is turned down at the till.
  records.change('orders', first.orderId, { status: 'voided' });
  await sync();
  const { orderId } = await celebrate();
  await sync();
  // The claim keeps its id and changes only its order. A second claim beside it would have the
  // member count twice for one year.
  expect(records.rows('loyalty_birthday_claims')).toMatchObject([{ id: claim!.id, order_id: orderId }]);
  // A server that keeps the first one tells it again.
  records.store('loyalty_birthday_claims', claim!);
  await sync();
  // The older claim names the voided sale. Taking it over would cut the discount loose from the
  // sale that really used it.
  expect(await query('SELECT order_id FROM loyalty_birthday_claims')).toEqual([{ order_id: orderId }]);
});

test('a dish that was corrected after the refusal waits for a new decision', async () => {
  const { sync: state } = server.business;
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  const dish = { name: 'Es Teler', category_id: null, base_price: 15_000 };
  const id = await createMenuItem(dish, counter.owner);
  await sync();
  // As long as this dispute lasts, the server tells everything again.
  state.overrule = (table) => (table === 'orders' ? { status: 'rejected', error: 'Tidak bisa.' } : undefined);
  // Makes the order dirty again, so that it is pushed, refused and stays in dispute through both
  // rounds below.
  await run('UPDATE orders SET is_dirty = 1');
  state.records.change('orders', orderId, { notes: 'Dari dasbor' });
  // The order of these two steps is the point: the owner refuses the dish at 15,000, and it
  // becomes 12,000 here before the tablet has heard. The refusal is then about a price that no
  // longer stands, so it may neither undo the 12,000 nor be listed.
  decide(server.business, `menu_items:${id}`, false, 'Kemahalan');
  await updateMenuItem(id, { base_price: 12_000 }, counter.owner);
  await sync(2);
  expect(await query('SELECT base_price FROM menu_items WHERE id = ?', [id])).toEqual([
    { base_price: 12_000 },
  ]);
  expect(await listRejectedProposals()).toEqual([]);
});

test.each(['new', 'corrected'])(
  'a %s dish is refused before the tablet knows that it has arrived: it goes all the same',
  async (state) => {
    const dish = { name: 'Es Teler', category_id: null, base_price: 15_000 };
    const id = await createMenuItem(dish, counter.owner);
    // In the 'corrected' case the dish has already been offered at 15,000, and it is the answer to
    // the new price that gets lost. In the 'new' case it is the answer to the dish itself.
    if (state === 'corrected') {
      await sync();
      await updateMenuItem(id, { base_price: 12_000 }, counter.owner);
    }
    // The push arrives but its answer doesn't, so the server has a proposal that the tablet still
    // takes for unsent. `syncNow` is called directly, because the helper `sync` would insist on
    // success.
    void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
    expect(await syncNow(true)).toMatchObject({ success: false });
    decide(server.business, `menu_items:${id}`, false, 'Kemahalan');
    await sync(2);
    // Sending the dish again must not bring it back to life. It goes in both cases, also where
    // only its price was changed last, because the owner has never accepted the dish.
    expect(await query('SELECT id FROM menu_items WHERE id = ?', [id])).toEqual([]);
    expect(await listRejectedProposals()).toMatchObject([{ barisId: id, catatan: 'Kemahalan' }]);
  },
);

test('an account that the owner refuses opens the counter no longer, and leaves its e-mail to the one of the dashboard', async () => {
  const budi = { name: 'Budi', email: 'budi@warung.id', password: 'rahasia123', pin: '518274' };
  const id = await createStaff({ ...budi, role: 'cashier' }, counter.owner);
  await sync(2);
  // The new colleague can work before the owner has decided; only the refusal ends that.
  expect(await signInByPin(id, budi.pin)).toMatchObject({ ok: true });
  const own = { id: 'budi', name: 'Budi', email: budi.email, role: 'cashier', is_active: 1 };
  // The dashboard's account with the same e-mail comes in together with the refusal, so in one
  // round the refused account has to give up the address and the other has to get it.
  server.business.sync.records.store('users', own);
  decide(server.business, `users:${id}`, false, 'Sudah keluar');
  await sync();
  expect(await signInByPin(id, budi.pin)).toMatchObject({ ok: false });
  expect(await query('SELECT id FROM users WHERE email = ?', [budi.email])).toEqual([{ id: 'budi' }]);
});

test('what was sold at a new colleague’s drawer goes by itself once the owner lets them in', async () => {
  const { sync: state } = server.business;
  const siti = { name: 'Siti', email: '', password: 'rahasia123', pin: '518274' };
  const id = await createStaff({ ...siti, role: 'cashier' }, counter.owner);
  // The log of her hiring is only about her.
  const namesHer = ({ target_id: _about, ...row }: Row) => row.id !== id && Object.values(row).includes(id);
  state.overrule = (_table, row, children = []) => {
    // The rows sent along with a parent count too, so an order is refused if only one of its parts
    // names her. Once the server has her account, nothing is refused on this ground any more.
    const isRefused =
      [row, ...children.map(({ data }) => data)].some(namesHer) && !state.records.find('users', id);
    return isRefused ? { status: 'rejected', error: 'Akun tidak dikenal.' } : undefined;
  };
  const drawer = { outletId: OUTLET_ID, name: 'Sore', openingCash: 50_000, notes: '', terimaWarisan: false };
  const shiftId = await openShift({ ...drawer, userId: id, approvedBy: null });
  await saveOrder(cashSale({ ...counter, shiftId, seller: id }, await cartOf(1)));
  // A UNION takes its column name from the first SELECT, so the refusal count of an order appears
  // under `tabel` as well: `{ tabel: 3 }` below is an unsent order that was refused three times.
  const unsent = () =>
    query('SELECT tabel FROM tolakan_baris UNION ALL SELECT push_gagal FROM orders WHERE is_dirty = 1');
  await sync(5);
  expect(await unsent()).toEqual(expect.arrayContaining([{ tabel: 'shifts' }, { tabel: 3 }]));
  decide(server.business, `users:${id}`, true);
  // Nobody asks for another attempt here. The shift and the order had been refused before, and the
  // approval alone must set them going again.
  await sync(2);
  expect(await unsent()).toEqual([]);
  expect(state.records.rows('shifts').map(({ user_id }) => user_id)).toContain(id);
  expect(state.records.rows('orders')).toMatchObject([{ user_id: id, status: 'paid' }]);
});

test('a password that was replaced on the dashboard opens this tablet no longer', async () => {
  const [stored] = await query<Tables['users']>("SELECT * FROM users WHERE role = 'manager'");
  // The row for the server leaves out the tablet's hash and gets `sidik_sandi` in its place, whose
  // change is what tells of a new password.
  const { password_hash: _ofTablet, ...user } = stored!;
  const { records } = server.business.sync;
  const account = () => query('SELECT password_hash, name FROM users WHERE id = ?', [user.id]);
  records.store('users', { ...user, sidik_sandi: 'lama' });
  await sync();
  // Gives the tablet a password after the first sync, with `is_dirty` at 0 so that it isn't sent
  // as a change made here.
  await run("UPDATE users SET password_hash = 'lama', is_dirty = 0 WHERE id = ?", [user.id]);
  // A change that leaves `sidik_sandi` alone must keep the password; otherwise each new name would
  // lock somebody out. Only the next change, from 'lama' to 'baru', may empty it.
  records.change('users', user.id, { name: 'Tono' });
  await sync();
  expect(await account()).toEqual([{ password_hash: 'lama', name: 'Tono' }]);
  records.change('users', user.id, { sidik_sandi: 'baru' });
  await sync();
  expect(await account()).toEqual([{ password_hash: null, name: 'Tono' }]);
});

test('an e-mail that is corrected here while the accounts come in stays', async () => {
  const { records } = server.business.sync;
  const budi = { id: 'budi', name: 'Budi', role: 'cashier', is_active: 1 };
  records.store('users', { ...budi, email: 'lama@warung.id' });
  await sync();
  records.change('users', 'budi', { email: 'pusat@warung.id' });
  // The account is clean when the pull begins and dirty when it writes, so a look at `is_dirty`
  // beforehand isn't enough: the write itself has to spare the row.
  landBeforeNextChange("UPDATE users SET email = 'sini@warung.id', is_dirty = 1 WHERE id = 'budi'");
  await pullFromServer(OUTLET_ID);
  expect(await query("SELECT email FROM users WHERE id = 'budi'")).toEqual([{ email: 'sini@warung.id' }]);
});

test('what the owner has settled is sent no more, and what has changed since only once', async () => {
  const { sync: state } = server.business;
  const sent: Record<string, number[]> = {};
  state.overrule = (table, row) => {
    if (table !== 'orders' && table !== 'expenses') return undefined;
    // Notes the version of each refused attempt by row id. The length of a list is the number of
    // times the row was sent, and its last entry is the version that the owner decides on.
    (sent[String(row.id)] ??= []).push(Number(row.versi_lokal));
    return { status: 'rejected', error: 'Tidak bisa.' };
  };
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  const { orderId: changed } = await saveOrder(cashSale(counter, await cartOf(1)));
  const { outlet, owner } = counter;
  // Expenses go through the same steps as the orders, so that the rule is tried on a second table.
  for (const id of ['es', 'gas']) {
    await runBatch([
      insertRow('expenses', {
        id,
        outlet_id: outlet.id,
        description: id,
        amount: 1000,
        expense_date: '2026-03-01',
        created_by: owner,
      }),
    ]);
  }
  await sync(3);
  const device = [...state.seen.keys()][0]!;
  const settle = (tabel: string, id: string) => {
    // A decision holds for one version only, the last one sent. That is how the tablet can tell a
    // settled row from one that has changed since.
    const notice = { tabel, baris_id: id, device, versi_diputuskan: sent[id]!.at(-1)! };
    state.settledByOwner.push({ ...notice, at: state.records.now() });
  };
  settle('orders', orderId);
  settle('orders', changed);
  settle('expenses', 'es');
  settle('expenses', 'gas');
  // These edits come after the decision and make the rows newer than the version decided on. The
  // two other rows stay as they were settled.
  await run('UPDATE orders SET notes = 1 WHERE id = ?', [changed]);
  await run("UPDATE expenses SET notes = 1 WHERE id = 'gas'");
  // A line of the settled order is still marked as unsent. It has to be cleared together with its
  // order, or it would keep the order going out.
  await run('UPDATE order_items SET is_dirty = 1 WHERE order_id = ?', [orderId]);
  await sync(5);
  // The settled rows stay at the 3 attempts from before the decision. The changed ones get 3 more,
  // 3 + 3 = 6, and stop there although five rounds were run.
  expect([sent[orderId], sent.es, sent[changed], sent.gas].map((versions) => versions!.length)).toEqual([
    3, 3, 6, 6,
  ]);
  // Only a decision that was really applied is logged; the two changed rows are missing because
  // theirs was out of date.
  expect(await query("SELECT target_id FROM audit_log WHERE action = 'tertahan_diputuskan_owner'")).toEqual([
    { target_id: orderId },
    { target_id: 'es' },
  ]);
  expect(await query('SELECT DISTINCT is_dirty FROM order_items')).toEqual([{ is_dirty: 0 }]);
});

test('the server’s copy that comes with the owner’s decision takes the place of the refused one', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  const { business } = server;
  // A different code at the server is enough to have the tablet's next push of this order refused,
  // so no `overrule` is needed.
  business.sync.records.change('orders', orderId, { struk_kode: 'lain', notes: 'Dibayar di kasir web' });
  await run('UPDATE orders SET is_dirty = 1');
  await sync(2);
  const [refusal] = heldRefusals(business);
  expect(settleByHand(business, refusal!)).toBe(false);
  await sync();
  // The server's note is in place, nothing is left to send and the count of refusals is back at 0,
  // so the order no longer shows as stuck.
  expect(await query('SELECT notes, is_dirty, push_gagal FROM orders')).toEqual([
    { notes: 'Dibayar di kasir web', is_dirty: 0, push_gagal: 0 },
  ]);
});

test.each<[string, Row, (id: string, userId: string) => Promise<void>]>([
  ['item_variants', { item_id: 'kopi', price: 12_000 }, deleteItemVariant],
  ['kitchens', {}, deleteKitchen],
  ['payment_methods', { settlement_type: 'qris' }, deletePaymentMethod],
  ['price_levels', {}, deletePriceLevel],
])(
  'what is deleted of %s here is not offered again once the owner has agreed',
  async (table, columns, remove) => {
    const { records } = server.business.sync;
    // Needed for the variants, which belong to 'kopi'; the other tables don't use it.
    records.store('menu_items', { id: 'kopi', name: 'Kopi', base_price: 10_000, is_active: 1, is_bundle: 0 });
    for (const id of ['satu', 'dua']) records.store(table, { id, name: id, is_active: 1, ...columns });
    await sync();
    await remove('satu', counter.owner);
    await sync();
    for (const key of server.business.sync.proposals.keys()) decide(server.business, key, true);
    // Has the server tell of this table once more after the approval, an occasion on which 'satu'
    // could come back with its neighbour.
    records.change(table, 'dua', { name: 'Dua' });
    await sync();
    const offered = `SELECT id FROM ${table} WHERE is_active = 1 AND id IN ('satu', 'dua')`;
    expect(await query(offered)).toEqual([{ id: 'dua' }]);
  },
);

test('a price that the owner refuses is told with the reason', async () => {
  const { records } = server.business.sync;
  records.store('menu_items', { id: 'kopi', name: 'Kopi', base_price: 10_000, is_active: 1, is_bundle: 0 });
  await sync();
  await updateMenuItem('kopi', { base_price: 12_000 }, counter.owner);
  await sync(2);
  decide(server.business, 'menu_items:kopi', false, 'Kemahalan');
  await sync();
  expect(await listRejectedProposals()).toMatchObject([{ barisId: 'kopi', catatan: 'Kemahalan' }]);
  // Unlike a refused new dish, this one stays: the server knew it before, so only the price
  // returns to 10,000.
  expect(await query("SELECT base_price FROM menu_items WHERE id = 'kopi'")).toEqual([
    { base_price: 10_000 },
  ]);
});

test('a new price is said to wait for the owner where the server brings the old one back, and only there', async () => {
  const { records } = server.business.sync;
  records.store('menu_items', { id: 'kopi', name: 'Kopi', base_price: 10_000, is_active: 1, is_bundle: 0 });
  // 'teh' is made here and the owner hasn't accepted it yet, while 'kopi' comes from the server.
  // That difference decides which of them gets its old price back.
  await createMenuItem({ name: 'Teh', category_id: null, base_price: 5000 }, counter.owner, { id: 'teh' });
  await sync(2);
  const dishes = ['kopi', 'teh'];
  const waiting = () => Promise.all(dishes.map((id) => waitsForOwner('menu_items', id)));
  for (const id of dishes) await updateMenuItem(id, { base_price: 7000 }, counter.owner);
  // The server has an older 'kopi' to send back, so its new price has to wait. It has no accepted
  // 'teh', so nothing can replace the price set here.
  expect(await waiting()).toEqual([true, false]);
  await sync(2);
  expect(
    await query("SELECT id, base_price FROM menu_items WHERE id IN ('kopi', 'teh') ORDER BY id"),
  ).toEqual([
    { id: 'kopi', base_price: 10_000 },
    { id: 'teh', base_price: 7000 },
  ]);
  // From now on the server has its own 'teh' as well, and a later price for it would wait just
  // like the one for 'kopi'.
  decide(server.business, 'menu_items:teh', true);
  await sync();
  expect(await waiting()).toEqual([true, true]);
  // Without this setting neither dish is said to wait, whatever the server holds.
  await run("DELETE FROM app_settings WHERE key = 'sync_server_ready'");
  expect(await waiting()).toEqual([false, false]);
});

/**
 * Stores a member at the server, not on the tablet; a sync has to bring it in. The phone number
 * also serves as `nik`, so members who swap phones swap both, and `poin_awal` sets the points that
 * their tier follows from.
 */
function member(id: string, phone: string, poin_awal = 0): void {
  const row = { id, outlet_id: OUTLET_ID, name: id, phone, nik: phone, poin_awal, joined_at: '' };
  server.business.sync.records.store('loyalty_members', row);
}

/**
 * Runs the rounds one after another. A row that the server refuses doesn't make a round fail,
 * which is why tests full of refusals can use this too. Inside the loop `run` is the counter and
 * hides the database function of that name.
 */
async function sync(times = 1): Promise<void> {
  for (let run = 0; run < times; run += 1) expect(await syncNow(true)).toMatchObject({ success: true });
}
