import { beforeEach, describe, expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { approvalBy } from '#test/accounts';
import { amountDue } from '@/lib/money/order-totals';
import { todayWib } from '@/lib/time';
import { recordReceivablePayment } from '@/services/cash/receivables';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { orderBillSummary } from '@/services/order/bill/amounts-due';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, outletHere, userOf, type Counter } from '#test/sale';
import { HISTORY_LIMIT, listOrderHistory, readOrderDetail, type HistoryFilter } from './order-history';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { saveOrder } from '@/services/order/pay/save-paid';

let counter: Counter;
let filter: HistoryFilter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  const outletId = counter.outlet.id;
  filter = { outletId, from: '2026-07-14', to: '2026-07-14', status: '', search: '', ownerId: null };
});

describe('the list', () => {
  beforeEach(async () => {
    const cashier = await userOf('cashier');
    await runBatch([
      order('tengah-malam', { created_at: '2026-07-13T17:00:00.000Z', tagihan_kode: '318' }),
      order('kemarin', { created_at: '2026-07-13T16:59:59.999Z' }),
      order('akhir-hari', { created_at: '2026-07-14T16:59:59.999Z', customer_name: 'Ratna' }),
      order('besok', { created_at: '2026-07-14T17:00:00.000Z' }),
      order('terbuka', { status: 'open' }),
      order('siap', { status: 'ready', created_at: '2026-07-14T05:00:00.000Z', user_id: cashier }),
      order('void', { status: 'voided', created_at: '2026-07-14T04:00:00.000Z' }),
      order('refund', { refunded_at: '2026-07-14T09:00:00.000Z', created_at: '2026-07-14T03:00:00.000Z' }),
      order('refund-pusat', { status: 'refunded', created_at: '2026-07-14T02:30:00.000Z' }),
      order('sebagian', { created_at: '2026-07-14T02:00:00.000Z', arena_meja: 'Meja 3' }),
      insertRow('refunds', {
        id: 'retur',
        order_id: 'sebagian',
        outlet_id: counter.outlet.id,
        refund_at: '2026-07-15T02:00:00.000Z',
        method: 'cash',
        amount: 5000,
        jenis: 'sebagian',
        created_at: '2026-07-15T02:00:00.000Z',
      }),
    ]);
  });

  test.each<[string, Partial<HistoryFilter>, string[]]>([
    [
      'a business day in WIB, newest first, without open bills',
      {},
      ['akhir-hari', 'siap', 'void', 'refund', 'refund-pusat', 'sebagian', 'tengah-malam'],
    ],
    ['paid, also those returned in part', { status: 'paid' }, ['akhir-hari', 'sebagian', 'tengah-malam']],
    ['refunded, whole or in part', { status: 'refunded' }, ['refund', 'refund-pusat', 'sebagian']],
    ['voided', { status: 'voided' }, ['void']],
    ['a buyer', { search: ' ratna ' }, ['akhir-hari']],
    ['a guest bill as it is shown', { search: 'T-31' }, ['tengah-malam']],
    ['an order number', { search: 'no-siap' }, ['siap']],
    ['a table of the arena', { search: 'meja 3' }, ['sebagian']],
    ['somebody else’s shifts hidden, but not what is still to be paid', { ownerId: 'lain' }, ['siap']],
  ])('%s', async (_, changes, ids) => {
    const { orders } = await listOrderHistory({ ...filter, ...changes });
    expect(orders.map(({ id }) => id)).toEqual(ids);
  });

  test('an order belongs to whoever holds the drawer that took its money, also on another tablet', async () => {
    await run("INSERT INTO laci_terbuka_pusat VALUES ('laci-b', ?, 'tablet-b', ?, 'kasir-b', 'B')", [
      counter.outlet.id,
      '2026-07-14T00:00:00.000Z',
    ]);
    await run("UPDATE orders SET shift_id_asal = 'laci-b' WHERE id = 'void'");
    await run("UPDATE orders SET shift_id = ? WHERE id = 'refund'", [counter.shiftId]);
    const of = async (ownerId: string) =>
      (await listOrderHistory({ ...filter, ownerId, status: '' })).orders.map(({ id }) => id);
    expect(await of('kasir-b')).toEqual(['siap', 'void']);
    expect(await of(counter.seller)).toContain('refund');
  });

  test('a long period shows its newest orders', async () => {
    await run(
      `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 300)
       INSERT INTO orders (id, local_order_number, outlet_id, order_type, status, created_at)
         SELECT 'n' || i, i, ?, 'takeaway', 'paid', printf('2026-06-01T00:00:00.%03dZ', i) FROM n`,
      [counter.outlet.id],
    );
    const { orders } = await listOrderHistory({ ...filter, from: '2026-01-01', to: '2026-06-30' });
    expect(orders).toHaveLength(HISTORY_LIMIT);
    expect(orders[0]!.id).toBe('n300');
    expect(orders.at(-1)!.id).toBe('n101');
  });
});

test('what waits to be paid says what is due by now', async () => {
  const { payment: _, ...sale } = cashSale(counter, await cartOf(2));
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  await run("UPDATE orders SET status = 'ready', deposit_amount = 10000");
  await run("UPDATE order_items SET status = 'ready'");
  await run('UPDATE outlets SET service_charge_rate = 20');
  const { total } = await orderBillSummary(orderId, true);
  const today = todayWib();
  const { orders } = await listOrderHistory({ ...filter, from: today, to: today });
  expect(orders).toMatchObject([{ total }]);
  expect(amountDue((await readOrderDetail(orderId)).order)).toBe(total);
});

test('a sale on account is owed until its last instalment', async () => {
  await run('UPDATE outlets SET payment_credit = 1');
  counter.outlet = await outletHere();
  const payment = { method: 'credit' as const, cashTendered: null, changeAmount: null, proofImage: null };
  const receivable = { customerId: null, customerName: 'Ratna', customerPhone: '', dueDate: '', notes: '' };
  const sale = cashSale(counter, await cartOf(1), { payment, receivable });
  await saveOrder(sale);
  const pay = async (amount: number) =>
    recordReceivablePayment({
      receivableId: (await query<{ id: string }>('SELECT id FROM receivables'))[0]!.id,
      shiftId: counter.shiftId,
      amount,
      method: 'cash',
      notes: '',
      userId: counter.owner,
    });
  const today = todayWib();
  const isOwed = async () =>
    (await listOrderHistory({ ...filter, from: today, to: today })).orders.map((order) => order.is_owed);
  expect(await isOwed()).toEqual([1]);
  await pay(1000);
  expect(await isOwed()).toEqual([1]);
  await pay(sale.totals.total - 1000);
  expect(await isOwed()).toEqual([0]);
});

test('an opened order tells its lines, what came back of them, and who did it', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(2, 1)));
  const [two] = await query<Tables['order_items']>('SELECT * FROM order_items WHERE quantity = 2');
  const { amount } = await refundOrderItems({
    orderId,
    refundId: 'retur',
    userId: counter.owner,
    approvedBy: approvalBy(counter.owner),
    activeShiftId: counter.shiftId,
    reason: 'Salah buat',
    items: [{ order_item_id: two!.id, quantity: 1 }],
  });
  const detail = await readOrderDetail(orderId);
  expect(detail.order).toMatchObject({ partial_refund_count: 1, partial_refund_amount: amount });
  expect(detail.lines.find(({ id }) => id === two!.id)).toMatchObject({ quantity: 2, returned: 1 });
  expect(detail.events.map(({ action }) => action)).toEqual(['refund_partial', 'create_paid']);
  expect(detail.isShiftOpen).toBe(true);
});

test('an order whose money is in a delivery partner’s app says so, one that its guest has paid here doesn’t', async () => {
  const partner = { outlet_id: counter.outlet.id, name: 'GoFood', payment_method_id: 'saldo' };
  const paid = { order_type: 'delivery', delivery_partner_id: 'gofood' } as const;
  const method = (id: string) => insertRow('payment_methods', { id, name: id, settlement_type: 'transfer' });
  await runBatch([
    method('saldo'),
    method('bank'),
    insertRow('delivery_partners', { ...partner, id: 'gofood' }),
    order('aplikasi', { ...paid, payment_method_id: 'saldo' }),
    order('sini', { ...paid, payment_method_id: 'bank' }),
  ]);
  const told = [await readOrderDetail('aplikasi'), await readOrderDetail('sini')];
  expect(told.map(({ order: { paid_in_app } }) => paid_in_app)).toEqual(['GoFood', null]);
});

function order(id: string, changes: Partial<Tables['orders']>) {
  return insertRow('orders', {
    id,
    local_order_number: `no-${id}`,
    outlet_id: counter.outlet.id,
    user_id: counter.owner,
    order_type: 'takeaway',
    status: 'paid',
    total: 10_000,
    created_at: '2026-07-14T06:00:00.000Z',
    ...changes,
  });
}
