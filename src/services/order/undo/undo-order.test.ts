/*
 * Runs voids, refunds, partial refunds and called-off bills against a test database and checks
 * what they leave in orders, debts, drawer, stock postings, points and reservations. Before each
 * test a new database and an open counter are set up, and the shared counter, cashier and manager
 * are filled. A test then sells something, often bends the stored rows with plain SQL to reach a
 * state, undoes the sale and reads the tables again. The case tables are built before that setup
 * runs, so they hold functions or role names and not the ids of people or orders.
 */
import { findPossibleGuests } from '@/services/order/ground/possible-guests';
import { beforeEach, describe, expect, test } from 'vitest';
import { execute, getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { todayWib } from '@/lib/time';
import type { Approval } from '@/lib/people/approval';
import { hashSecret } from '@/lib/people/secret';
import { AKUN_BAWAAN } from '@/services/accounts/akun-bawaan';
import { getShiftSummary } from '@/services/cash/shift-summary.service';
import { openShift } from '@/services/shift/open-shift';
import { retryPendingPostings } from '@/services/stock/postings';
import { approvalBy } from '#test/accounts';
import { imageAfterNextChange, openFileDatabase, openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, userOf, type Counter } from '#test/sale';
import { writtenBy } from '#test/written';
import { cancelBill, cancelOrder, voidOrder } from './cancel-void';
import { pratinjauReturSebagian, refundOrderItems, type PartialRefundRequest } from './refund-items';
import { refundOrder, type FullRefundRequest } from './refund-order';
import { saveOrder, type SaveOrderInput } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';

const WITHOUT_CASH = { cashTendered: null, changeAmount: null, proofImage: 'foto' };
const ON_ACCOUNT: Partial<SaveOrderInput> = {
  payment: { ...WITHOUT_CASH, method: 'credit' },
  receivable: { customerId: null, customerName: 'Bu Sri', customerPhone: '', dueDate: null, notes: '' },
};
const BY_QRIS: Partial<SaveOrderInput> = { payment: { ...WITHOUT_CASH, method: 'qris' } };

let counter: Counter;
let cashier: string;
let manager: string;
// Many tests update or read a whole table without WHERE and count on finding just their own
// orders, debts and refunds, so a database shared between tests would break them.
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  [cashier, manager] = [await userOf('cashier'), await userOf('manager')];
  await run('UPDATE outlets SET payment_credit = 1');
});

// The expected rows hold labels where the tables hold ids and times: 'Kasir Demo' for the cashier,
// 'Pagi' for the shift, 'orders' for the order, 'now' for the moment of writing. That keeps them
// comparable from run to run.
describe('what is undone is written whole', () => {
  // A void and a full refund post as 'reversal', a partial refund as 'retur:' followed by its
  // refund id, so two partial refunds of one order get different kinds.
  const stock = (kind: string) => ({
    outlet_id: 'Sorvena Cafe Pusat',
    order_id: 'orders',
    kind,
    status: 'done',
  });
  const cashOut = (amount: number, what: string) => ({
    shift_id: 'Pagi',
    type: 'cash_out',
    amount,
    description: `${what} order #T1-today-0001`,
    created_by: 'Kasir Demo',
  });
  // The cashier acts and the manager approves, so a mix-up of the two would show. Without an
  // after, the spread of undefined adds no key; an after of 0 would be dropped as well.
  const noted = (action: string, detail: object, before: number, after?: number) => ({
    category: 'order',
    action,
    user_id: 'Kasir Demo',
    user_name: 'Kasir Demo',
    target_id: 'orders',
    target_type: 'order',
    detail: { orderNumber: 'T1-today-0001', reason: 'Tamu batal', ...detail },
    approved_by: 'Manajer Demo',
    shift_id: 'Pagi',
    amount_before: before,
    ...(after && { amount_after: after }),
  });
  const refund = {
    order_id: 'orders',
    outlet_id: 'Sorvena Cafe Pusat',
    shift_id: 'Pagi',
    refund_at: 'now',
    method: 'cash',
    reason: 'Tamu batal',
    approved_by: 'Manajer Demo',
    created_by: 'Kasir Demo',
    cash_mutation_id: 'cash_mutations',
  };
  // The dish bears 1,250 of the 3,600 for service, and the same share of the bill comes back:
  // 83,200 × 1,250 / 3,600 = 28,888.9, rounded to 28,889. The 83,200 is the bill without delivery
  // fee and tip, and 83,200 − 28,889 gives the 54,311 in the log.
  const returned = { item: 'Nasi Goreng Spesial', qty: 1, amount: 28_889 };

  // Of 72.000 with 3.600 for service, 7.560 tax, 9.000 for the way and a tip of 2.000.
  test.each<[string, (orderId: string) => Promise<unknown>, Record<string, unknown[]>]>([
    [
      'a void',
      (orderId) => voidOrder(byManager(orderId)),
      {
        audit_log: [noted('void', {}, 94_200)],
        inventory_postings: [stock('reversal')],
        orders: [
          {
            id: 'orders',
            status: 'voided',
            void_reason: 'Tamu batal',
            voided_by: 'Kasir Demo',
            voided_at: 'now',
          },
        ],
      },
    ],
    [
      'a full refund',
      (orderId) => refundOrder(byManager(orderId)),
      {
        audit_log: [noted('refund', { method: 'cash', shiftAsal: 'Pagi' }, 94_200)],
        cash_mutations: [cashOut(94_200, 'Refund')],
        inventory_postings: [stock('reversal')],
        orders: [{ id: 'orders', refunded_at: 'now' }],
        refunds: [
          {
            ...refund,
            amount: 92_200,
            tip_amount: 2000,
            tax_amount: 7560,
            service_charge_amount: 3600,
            delivery_fee: 9000,
            jenis: 'penuh',
          },
        ],
      },
    ],
    [
      'a partial refund',
      (orderId) => giveBack(orderId, 1, { ...byManager(orderId), refundId: 'retur' }),
      {
        audit_log: [
          noted(
            'refund_partial',
            { refundId: 'retur', method: 'cash', amount: 28_889, items: [returned] },
            83_200,
            54_311,
          ),
        ],
        cash_mutations: [cashOut(28_889, 'Retur sebagian')],
        inventory_postings: [stock('retur:retur')],
        refund_items: [
          {
            refund_id: 'retur',
            order_item_id: 'Nasi Goreng Spesial',
            quantity: 1,
            amount: 28_889,
            is_dirty: 0,
          },
        ],
        refunds: [
          { ...refund, amount: 28_889, tax_amount: 2625, service_charge_amount: 1250, jenis: 'sebagian' },
        ],
      },
    ],
  ])('%s', async (_, undo, written) => {
    const sale = cashSale(counter, await cartOf(2, 1));
    // The delivery fee must be in the total, while the tip stays beside it: 83,200 + 9,000 =
    // 92,200, and with 2,000 on top 94,200 is tendered. Hence the void logs 94,200, and the full
    // refund splits it into 92,200 and 2,000.
    const total = sale.totals.total + 9000;
    const { orderId } = await saveOrder({
      ...sale,
      orderType: 'delivery',
      delivery: { partnerId: null, fee: 9000 },
      totals: { ...sale.totals, total },
      tipAmount: 2000,
      payment: { ...sale.payment, cashTendered: total + 2000 },
    });
    // Compares the whole set of rows, so a table written to without being listed fails too. The
    // void thus has to do without a refund row and a drawer entry.
    expect(await writtenBy(() => undo(orderId))).toEqual(written);
  });

  // Declared after the table that uses it, which works because the arrows there call it when a
  // test runs, after this line.
  const byManager = (orderId: string) => ({
    ...undoing(orderId),
    userId: cashier,
    approvedBy: approvalBy(manager),
  });
});

test.each<[string, (orderId: string) => Promise<unknown>]>([
  ['void', (orderId) => voidOrder(undoing(orderId))],
  ['full refund', (orderId) => refundOrder(undoing(orderId))],
  ['partial refund', (orderId) => giveBack(orderId, 1)],
])('a sale that the server has refused for good is sent again after a %s', async (_, undo) => {
  const orderId = await sell({}, 2);
  await run('UPDATE orders SET push_gagal = 3');
  await undo(orderId);
  expect(await order(orderId)).toMatchObject({ is_dirty: 1, push_gagal: 0 });
});

describe('calling off a bill', () => {
  // Run after the bill was saved, this makes it one left over from an earlier shift. The text
  // doubles as a marker: the test compares with it to know whether a stamp is expected.
  const INHERITED = "UPDATE shifts SET status = 'closed'";
  test.each([
    ['a cashier may alone', '', 'cashier', null, null],
    [
      'without the right not even with approval',
      'UPDATE user_permissions SET can_cancel_order = 0',
      'cashier',
      'owner',
      'Persetujuan tidak sah',
    ],
    [
      'where the outlet wants a superior, alone is not enough',
      'UPDATE outlets SET batal_wajib_atasan = 1',
      'cashier',
      null,
      'memerlukan persetujuan manager',
    ],
    [
      'what an earlier shift left is not approved by a cashier',
      INHERITED,
      'cashier',
      'cashier',
      'Persetujuan tidak sah',
    ],
    ['what an earlier shift left is approved by name', INHERITED, 'cashier', 'manager', null],
    ['a manager needs nobody', INHERITED, 'manager', null, null],
  ])('%s', async (_, sql, user, approver, refusal) => {
    const { payment: _payment, ...sale } = cashSale(counter, await cartOf(1));
    const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
    if (sql) await execute(sql);
    const people: Record<string, string> = { cashier, manager, owner: counter.owner };
    const approvedBy = approver ? approvalBy(people[approver]!) : null;
    const cancelled = cancelOrder({ orderId, userId: people[user]!, reason: 'Tamu batal', approvedBy });
    if (refusal) return expect(cancelled).rejects.toThrow(refusal);
    await cancelled;
    // An inherited bill records who answered for it: the approver if there is one, else the user,
    // as with the manager who needs nobody. A bill of the running shift, called off by the cashier
    // alone, keeps null.
    const stamp = sql === INHERITED ? (approvedBy ?? people[user]) : null;
    return expect(await order(orderId)).toMatchObject({ status: 'cancelled', batal_disetujui_oleh: stamp });
  });

  test('leaves the dishes as they are, but for the reason: other tablets tell later ones by that', async () => {
    const { payment: _, ...sale } = cashSale(counter, await cartOf(1));
    const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
    await cancelOrder({ orderId, userId: cashier, reason: 'Tamu batal', approvedBy: null });
    expect(await query('SELECT cancelled, cancel_reason, status FROM order_items')).toEqual([
      { cancelled: 0, cancel_reason: 'Tamu batal', status: 'pending' },
    ]);
  });

  test('of several orders of a bill takes all of them, or none', async () => {
    const table = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!.id;
    const { payment: _, ...sale } = cashSale(counter, await cartOf(1), {
      orderType: 'dine_in',
      tableId: table,
    });
    const save = async () => (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
    const ids = [await save(), await save()];
    const cancel = (approvedBy: Approval | null) =>
      cancelBill(ids, { userId: cashier, reason: 'Tamu batal', approvedBy });
    const states = async () =>
      query(
        `SELECT orders.status, meja.status AS meja FROM orders JOIN dining_tables AS meja ON meja.id = table_id`,
      );
    // An earlier shift has left the second.
    await runBatch([
      insertRow('shifts', { id: 'pagi', opened_at: '2026', status: 'closed' }),
      updateRow('orders', ids[1]!, { shift_id: 'pagi' }),
    ]);
    // The first order alone could go without approval; the second cannot, as its shift is closed.
    // Both must still be open after the refusal, which fails if the first is cancelled before the
    // second is judged.
    await expect(cancel(null)).rejects.toThrow('memerlukan persetujuan');
    expect(await states()).toEqual(ids.map(() => ({ status: 'open', meja: 'occupied' })));
    await cancel(approvalBy(manager));
    expect(await states()).toEqual(ids.map(() => ({ status: 'cancelled', meja: 'available' })));
  });
});

describe('a void', () => {
  // Each statement spoils one condition after the sale. With opening_cash at -1 the drawer should
  // hold the sale's total less 1, one rupiah short of what the void pays out. The last one has no
  // WHERE, so the owner, who acts and approves in undoing, becomes a manager without the right.
  test.each([
    [
      'after a partial refund',
      "INSERT INTO refunds (id, order_id, outlet_id, refund_at, method, amount, created_at, jenis) SELECT 'r', id, outlet_id, '2026', 'cash', 1, '2026', 'sebagian' FROM orders",
      'sudah di-refund',
    ],
    ['of more cash than the drawer holds', 'UPDATE shifts SET opening_cash = -1', 'laci. Tambah dulu'],
    [
      'approved by who may not',
      "UPDATE user_permissions SET can_void_order = 0; UPDATE users SET role = 'manager'",
      'Void perlu persetujuan',
    ],
  ])('%s is refused', async (_, sql, refusal) => {
    const orderId = await sell();
    await execute(sql);
    await expect(voidOrder(undoing(orderId))).rejects.toThrow(refusal);
    expect((await order(orderId)).status).toBe('paid');
  });

  test('belongs to the drawer that took the money', async () => {
    const orderId = await sell();
    const { outlet } = counter;
    // The manager opens a shift of their own and then asks for the void. Their approval is one
    // that passes in the first void above, so what gets refused here is the shift.
    await openShift({ userId: manager, outletId: outlet.id, name: 'Siang', openingCash: 0 });
    const byManager = { ...undoing(orderId), userId: manager, approvedBy: approvalBy(manager) };
    await expect(voidOrder(byManager)).rejects.toThrow('Transaksi ini dari shift lain');
  });
});

test.each<[string, (request: ReturnType<typeof undoing>) => Promise<unknown>]>([
  ['void', voidOrder],
  ['full refund', refundOrder],
  ['partial refund', (request) => giveBack(request.orderId, 1, request)],
])('a %s is not approved with a PIN that every tablet has', async (_, undo) => {
  const request = undoing(await sell());
  const { pin } = AKUN_BAWAAN.find(({ role }) => role === 'owner')!;
  await run('UPDATE users SET pin_hash = ?', [await hashSecret(pin)]);
  await expect(undo(request)).rejects.toThrow('PIN ini masih PIN bawaan');
  await undo({ ...request, userId: cashier });
});

test.each<[string, (orderId: string) => Promise<unknown>]>([
  ['a void', (orderId) => voidOrder(undoing(orderId))],
  ['a full refund', (orderId) => refundOrder(undoing(orderId))],
  ['a partial refund', (orderId) => giveBack(orderId, 1)],
])('goods of %s are still to be put back when the app ends right after it', async (_, undo) => {
  const orderId = await sell();
  // Must be asked for before the undo, as it catches the database right after the next change.
  const ending = imageAfterNextChange();
  await undo(orderId);
  // Opening this image plays a restart just after the undo's first write. A posting found there
  // proves that the undo notes the stock still owed in that same change; noted in a later one, it
  // would be missing and ok would be 0.
  await openFileDatabase(await ending);
  expect(await retryPendingPostings(manager)).toEqual({ ok: 1, gagal: 0 });
});

describe('a debt', () => {
  test.each([
    ['void', voidOrder],
    ['full refund', refundOrder],
  ])('goes with a %s, unless a part of it was paid', async (_, undo) => {
    const orderId = await sell(ON_ACCOUNT);
    await run('UPDATE receivables SET paid_amount = 1000');
    await expect(undo(undoing(orderId))).rejects.toThrow('Bon ini sudah memiliki pembayaran.');
    await run('UPDATE receivables SET paid_amount = 0');
    await undo(undoing(orderId));
    expect(await query('SELECT 1 FROM receivables')).toEqual([]);
    expect(await query('SELECT 1 FROM cash_mutations')).toEqual([]);
  });

  test('shrinks by what comes back, and is settled with the last of it', async () => {
    const orderId = await sell(ON_ACCOUNT, 3);
    const { total } = await order(orderId);
    // No refund method is named, yet the rows end up with 'credit': what was sold on account is
    // taken off the debt.
    const refund = await giveBack(orderId, 1);
    const debt = () => getFirst('SELECT amount, status FROM receivables');
    expect(await debt()).toEqual({ amount: total! - refund.amount, status: 'open' });
    await giveBack(orderId, 2);
    expect(await debt()).toEqual({ amount: 0, status: 'settled' });
    expect(await query('SELECT DISTINCT method FROM refunds')).toEqual([{ method: 'credit' }]);
    await expect(giveBack(orderId, 1)).rejects.toThrow('yang bisa diretur tinggal 0.');
    expect(await pratinjauReturSebagian(orderId)).toMatchObject({
      can_refund: false,
      blocked_reason: 'Seluruh barang nota ini sudah diretur.',
    });
  });
});

test('what was paid beforehand of a sale on account comes back with its goods', async () => {
  // Deposit and debt are changed together, because they must add up to the total: of a total T,
  // 10,000 was paid and T − 10,000 is owed. Both carry a WHERE, as the test makes two such sales.
  const sellWithDeposit = async () => {
    const orderId = await sell(ON_ACCOUNT, 2);
    await run('UPDATE orders SET deposit_amount = 10000 WHERE id = ?', [orderId]);
    await run('UPDATE receivables SET amount = amount - 10000 WHERE order_id = ?', [orderId]);
    return orderId;
  };
  const returned = async () => (await getShiftSummary(counter.shiftId)).cash_out_total;
  await refundOrder(undoing(await sellWithDeposit()));
  expect(await returned()).toBe(10_000);

  const orderId = await sellWithDeposit();
  await giveBack(orderId, 1);
  const first = (await returned()) - 10_000;
  await giveBack(orderId, 1);
  // One of two pieces may bring back just a part of the deposit, and the last brings the rest. The
  // shift's sum already held 10,000 from the full refund, so 20,000 means 10,000 for both pieces
  // together.
  expect(first).toBeLessThan(10_000);
  expect(await returned()).toBe(20_000);
  expect(await getFirst('SELECT amount FROM receivables')).toEqual({ amount: 0 });
});

test('two refunds at once take no more out of the drawer than it holds', async () => {
  // Paid by QRIS, the sales add no cash to the drawer, so the opening cash set below, the total of
  // one sale, is all it holds.
  const orders = [await sell(BY_QRIS), await sell(BY_QRIS)];
  const { total } = await order(orders[0]!);
  await run('UPDATE shifts SET opening_cash = ?', [total]);
  const refunds = await Promise.allSettled(
    orders.map((orderId) => refundOrder({ ...undoing(orderId), refundMethod: 'cash' })),
  );
  // Sorted, because it does not matter which of them wins. If both could check the drawer before
  // either had written, both would pass and expected_cash would be minus one total instead of 0.
  expect(refunds.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
  expect(await getShiftSummary(counter.shiftId)).toMatchObject({ expected_cash: 0, refund_count: 1 });
});

test('a void frees the deposit of the reservation, for a bill of which people say that it is theirs', async () => {
  const table = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
  await runBatch([
    insertRow('dining_reservations', {
      id: 'ratna',
      outlet_id: counter.outlet.id,
      table_id: table.id,
      customer_name: 'Ratna',
      reservation_date: todayWib(),
      arrival_time: '18:00',
      deposit_amount: 5000,
      status: 'seated',
    }),
  ]);
  // dpLayar is the deposit the caller counts on, and a sale whose actual deposit differs is
  // refused: below, 5,000 without a reservation fails, while 0 passes.
  const atTable: Partial<SaveOrderInput> = {
    ...BY_QRIS,
    orderType: 'dine_in',
    tableId: table.id,
    dpLayar: 5000,
  };
  const orderId = await sell({ ...atTable, reservationId: 'ratna' });
  await run("UPDATE dining_reservations SET status = 'completed', order_id = ?", [orderId]);
  await expect(sell(atTable)).rejects.toThrow('DP nota ini berubah');
  await voidOrder(undoing(orderId));
  // Even after the void, a sale at the same table gets no deposit by itself, since it names no
  // reservation. The guest is merely offered as a possible one, and the deposit is applied once
  // 'ratna' is named.
  expect(await order(await sell({ ...atTable, dpLayar: 0 }))).toMatchObject({ deposit_amount: 0 });
  const outletId = counter.outlet.id;
  const place = {
    orderId: null,
    reservationId: null,
    orderType: 'dine_in',
    tableId: table.id,
    outletId,
  } as const;
  expect(await findPossibleGuests(place)).toEqual([
    { id: 'ratna', customer_name: 'Ratna', deposit_amount: 5000 },
  ]);
  expect(await order(await sell({ ...atTable, reservationId: 'ratna' }))).toMatchObject({
    reservation_id: 'ratna',
    deposit_amount: 5000,
  });
  expect(await findPossibleGuests(place)).toEqual([]);
});

describe('a full refund', () => {
  test('gives back the deposit too, out of the drawer of today', async () => {
    const orderId = await sell();
    // The deposit is part of the total and the tip comes on top, so the cash out is total + 2,000
    // and not total + 12,000.
    await run('UPDATE orders SET deposit_amount = 10000, tip_amount = 2000');
    // Closes the shift that undoing names, so the request is refused as it stands and goes through
    // once it names today's shift.
    await execute("UPDATE shifts SET status = 'closed'");
    const { outlet, owner } = counter;
    const today = await openShift({ userId: owner, outletId: outlet.id, name: 'Siang', openingCash: 50_000 });
    await expect(refundOrder(undoing(orderId))).rejects.toThrow('Shift sudah ditutup.');
    await refundOrder({ ...undoing(orderId), activeShiftId: today });
    const { total } = await order(orderId);
    expect(await getShiftSummary(today)).toMatchObject({
      cash_out_total: total! + 2000,
      expected_cash: 50_000 - total! - 2000,
      refund_count: 1,
    });
  });

  test('returns to the balance what came from it', async () => {
    const orderId = await sell();
    // dp_saldo equals the deposit, so all of it came from the member's balance. The refund row
    // keeps the full total, with 9,000 of it as saldo_amount, and the drawer gives the rest.
    await run('UPDATE orders SET deposit_amount = 9000, dp_saldo = 9000');
    await expect(giveBack(orderId, 1)).rejects.toThrow('hanya bisa diretur penuh');
    await refundOrder(undoing(orderId));
    const { total } = await order(orderId);
    expect(await getFirst('SELECT amount, saldo_amount FROM refunds')).toEqual({
      amount: total,
      saldo_amount: 9000,
    });
    expect(await getFirst('SELECT amount FROM cash_mutations')).toEqual({ amount: total! - 9000 });
  });

  // The last case holds the role name as text, because the table is built before beforeEach has
  // filled cashier; the test swaps in the id.
  test.each<[string, Partial<SaveOrderInput>, Partial<FullRefundRequest>, string]>([
    ['without an open drawer', BY_QRIS, { activeShiftId: null }, 'Buka shift dulu sebelum melakukan refund.'],
    ['of a part', {}, { refundAmount: 1000 }, 'Refund sebagian belum didukung.'],
    ['of a debt in cash', ON_ACCOUNT, { refundMethod: 'cash' }, 'Retur nota bon tidak mengeluarkan uang.'],
    ['approved by a cashier', {}, { approvedBy: approvalBy('cashier') }, 'Refund perlu persetujuan'],
  ])('%s is refused', async (_, sale, change, refusal) => {
    const orderId = await sell(sale);
    const request = { ...undoing(orderId), ...change };
    if (request.approvedBy === 'cashier') request.approvedBy = approvalBy(cashier);
    await expect(refundOrder(request)).rejects.toThrow(refusal);
    expect((await order(orderId)).refunded_at).toBeNull();
  });
});

describe('a partial refund', () => {
  test('also takes back what was given away, for which no money returns', async () => {
    const [line] = await cartOf(1);
    const value = line!.unit_price;
    const none = { promotion_id: null, voucher_id: null, approved_by: null };
    const discount = { source: 'manual' as const, value_type: 'percent' as const, label: '', ...none };
    const items = [{ ...line!, discount: { ...discount, value: 100, amount: value } }];
    const { orderId } = await saveOrder(cashSale(counter, items));
    // With no money to return, the full refund points to the partial one, which still records the
    // returned piece, at amount 0.
    await expect(refundOrder(undoing(orderId))).rejects.toThrow('lewat Retur Sebagian');
    expect(await giveBack(orderId, 1)).toMatchObject({ amount: 0 });
    expect(await query('SELECT quantity FROM refund_items')).toEqual([{ quantity: 1 }]);
  });

  // The second column is either a quantity or overrides for a valid request of one piece out of
  // two. ' a ' is refused though it has three characters, so the blanks around it do not count.
  test.each<[string, number | Partial<PartialRefundRequest>, string]>([
    ['of nothing', { items: [] }, 'Pilih paling sedikit satu barang'],
    ['of half a piece', 0.5, 'paling sedikit satu.'],
    ['of more than was bought', 3, 'yang bisa diretur tinggal 2.'],
    ['without a reason', { reason: ' a ' }, 'Isi alasan returnya.'],
    ['at another amount than shown', { expectedAmount: 1 }, 'berubah sejak layarnya dibuka'],
    ['as a debt, though it was paid', { refundMethod: 'credit' }, 'sudah dibayar'],
  ])('%s is refused', async (_, change, refusal) => {
    const orderId = await sell({}, 2);
    const refund = typeof change === 'number' ? giveBack(orderId, change) : giveBack(orderId, 1, change);
    await expect(refund).rejects.toThrow(refusal);
    expect(await query('SELECT 1 FROM refunds')).toEqual([]);
  });

  test('takes back nothing that was called off, nor money for it', async () => {
    const { orderId } = await saveOrder(cashSale(counter, await cartOf(1, 1)));
    await run("UPDATE order_items SET cancelled = 1 WHERE name = 'Nasi Goreng Spesial'");
    await expect(giveBack(orderId, 1)).rejects.toThrow('tidak ada di nota ini atau sudah dibatalkan.');
    expect((await pratinjauReturSebagian(orderId)).items).toMatchObject([{ name: 'Mie Goreng Ayam' }]);
  });

  test('is known by its id, on its own order only', async () => {
    // Two pieces each, so a repeated refund would still find goods to take back; what stops it is
    // the id.
    const [first, second] = [await sell({}, 2), await sell({}, 2)];
    const refundId = 'retur';
    const { amount } = await giveBack(first, 1, { refundId });
    // A repeat answers with the earlier amount and no lines, so a caller may send the same request
    // again without a second return.
    expect(await giveBack(first, 1, { refundId })).toMatchObject({ amount, per_baris: [] });
    await expect(giveBack(second, 1, { refundId })).rejects.toThrow('Id retur sudah dipakai retur lain.');
    // The sale itself has not changed, so it need not be sent again.
    expect((await order(first)).refunded_at).toBeNull();
  });
});

describe('points', () => {
  test('come back in step with the goods, and never more than were earned', async () => {
    const orderId = await sell({}, 5);
    await earned(orderId, 25, 100);
    // 25 points for 5 pieces are 5 a piece: 2 back take 10, and 100 − 10 = 90; the other 3 take
    // 15, and 90 − 15 = 75, so the 25 earned are gone in all.
    await giveBack(orderId, 2);
    expect(await points()).toBe(90);
    await giveBack(orderId, 3);
    expect(await points()).toBe(75);
  });

  // Of 10 points earned, 4 were taken back before, so 6 are still due: 100 − 6 = 94. With 3 left,
  // 3 − 6 would be negative, and the balance stops at 0.
  test.each([
    [100, 94],
    [3, 0],
  ])('of a member with %d, a void takes what was not yet taken back', async (total, rest) => {
    const orderId = await sell();
    await earned(orderId, 10, total);
    await run(
      "INSERT INTO loyalty_point_logs (id, member_id, order_id, points_delta, reason, created_at) VALUES ('b', 'm', ?, -4, 'refund', '2026')",
      [orderId],
    );
    await voidOrder(undoing(orderId));
    expect(await points()).toBe(rest);
  });

  // Writes the earning of points straight into the tables: the member, the log entry and the link
  // on the order. The balance is set apart from what the order earned, so a member may hold fewer
  // points than the undo wants back.
  async function earned(orderId: string, points_delta: number, total_points: number): Promise<void> {
    const now = '2026-05-01T05:00:00.000Z';
    const outlet_id = counter.outlet.id;
    await runBatch([
      insertRow('loyalty_members', {
        id: 'm',
        outlet_id,
        name: 'Sri',
        phone: '62812',
        total_points,
        joined_at: now,
      }),
      insertRow('loyalty_point_logs', {
        id: 'a',
        member_id: 'm',
        order_id: orderId,
        points_delta,
        reason: 'purchase',
        created_at: now,
      }),
      { statement: "UPDATE orders SET loyalty_member_id = 'm' WHERE id = ?", values: [orderId] },
    ]);
  }

  async function points(): Promise<number> {
    return (await getFirst<{ total_points: number }>('SELECT total_points FROM loyalty_members'))!
      .total_points;
  }
});

/**
 * The owner both acts and approves, so rights stand in the way of nothing unless a test changes
 * them. activeShiftId is typed as possibly null, because a case may override it with null.
 */
function undoing(orderId: string) {
  const { owner, shiftId } = counter;
  const activeShiftId: string | null = shiftId;
  return { orderId, userId: owner, approvedBy: approvalBy(owner), reason: 'Tamu batal', activeShiftId };
}

async function sell(changes: Partial<SaveOrderInput> = {}, quantity = 1): Promise<string> {
  return (await saveOrder(cashSale(counter, await cartOf(quantity), changes))).orderId;
}

/**
 * Counts on across the tests, giving each refund a new id; with a used one, the second call would
 * be taken for the first sent again.
 */
let refunds = 0;
/**
 * Gives back pieces of the first line found for the order. change is spread last, so it can
 * replace anything, refundId and items included; items given there make quantity irrelevant.
 */
async function giveBack(
  orderId: string,
  quantity: number,
  change: Partial<Parameters<typeof refundOrderItems>[0]> = {},
) {
  const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]);
  const items = [{ order_item_id: line!.id, quantity }];
  return refundOrderItems({ ...undoing(orderId), refundId: `r${(refunds += 1)}`, items, ...change });
}

async function order(id: string): Promise<Tables['orders']> {
  return (await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]))!;
}
