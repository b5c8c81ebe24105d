import { afterEach, beforeEach, expect, test } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { formatRupiah } from '@/lib/money/money';
import { nowIso, todayWib } from '@/lib/time';
import { listLedgerCustomers } from '@/reports/ledgers';
import { recordReceivablePayment } from '@/services/cash/receivables';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import { saveOrder } from '@/services/order/pay/save-paid';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';

let server: CentralServer;
let counter: Counter;

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  await run('UPDATE outlets SET payment_credit = 1');
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const told = async () => (await listKeptNotices()).map(({ pesan }) => pesan);

async function owe(): Promise<Tables['receivables']> {
  const payment = { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null } as const;
  const customer = { customerId: null, customerName: 'Bu Sri', customerPhone: '' };
  const receivable = { ...customer, dueDate: null, notes: '' };
  await saveOrder(cashSale(counter, await cartOf(2), { payment, receivable }));
  await syncNow(true);
  await syncNow(true);
  return (await getFirst<Tables['receivables']>('SELECT * FROM receivables'))!;
}

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();

/** At this tablet, and a moment earlier at another one. */
async function payBoth(
  { id, amount }: Tables['receivables'],
  here: number,
  there: number,
  by: readonly ('cash' | 'qris')[] = ['cash', 'cash'],
  days = 0,
): Promise<void> {
  const { records } = server.business.sync;
  const payment = { receivable_id: id, method: by[1], created_by: counter.owner, shift_id: null };
  const paid_at = new Date(Date.parse(daysAgo(days)) - 2000).toISOString();
  records.store('receivable_payments', { ...payment, id: 'lain', amount: there * amount, paid_at });
  records.change('receivables', id, {});
  const { shiftId, owner: userId } = counter;
  const paying = { shiftId, userId, method: by[0]!, notes: null };
  await recordReceivablePayment({ ...paying, receivableId: id, amount: here * amount });
  if (days > 0) await run('UPDATE receivable_payments SET paid_at = ?', [daysAgo(days)]);
  await syncNow(true);
  await syncNow(true);
}

test('a debt that was paid on two tablets is told once, with whose drawer gives it back', async () => {
  const debt = await owe();
  await payBoth(debt, 1, 1);
  const { name } = (await getFirst<{ name: string }>('SELECT name FROM users WHERE id = ?', [
    counter.seller,
  ]))!;
  expect(await told()).toEqual([
    expect.stringMatching(new RegExp(`Kembalikan .* kepada Bu Sri dari laci ${name}`)),
  ]);
  await run("DELETE FROM app_settings WHERE key GLOB 'kabar:*'");
  await syncNow(true);
  expect(await told()).toEqual([]);
});

test('a debt that was paid on two tablets is told of when the one that was away for weeks is back', async () => {
  await payBoth(await owe(), 1, 1, ['cash', 'cash'], 20);
  expect(await told()).toEqual([expect.stringContaining('Kembalikan')]);
});

test.each<['cash' | 'qris', 'cash' | 'qris', boolean]>([
  ['qris', 'qris', true],
  ['qris', 'cash', false],
])(
  'a debt that was paid by %s here and by %s elsewhere may be the same money: %s',
  async (here, there, is) => {
    await payBoth(await owe(), 1, 1, [here, there]);
    expect((await told()).map((text) => text.includes(MAYBE_SAME_MONEY))).toEqual([is]);
  },
);

test('a debt that was paid in two halves is paid', async () => {
  await payBoth(await owe(), 0.5, 0.5);
  expect(await query('SELECT status FROM receivables')).toEqual([{ status: 'settled' }]);
  expect(await told()).toEqual([]);
});

test('nothing more is owed for a sale that was called off elsewhere after an instalment', async () => {
  const debt = await owe();
  server.business.sync.records.change('orders', debt.order_id, { refunded_at: nowIso() });
  await payBoth(debt, 0.5, 0);
  expect(await query('SELECT status FROM receivables')).toEqual([{ status: 'settled' }]);
  expect(await told()).toEqual([expect.stringContaining('barangnya sudah diretur')]);
  const today = todayWib();
  expect(await listLedgerCustomers(today, today)).toEqual([{ customer_name: 'Bu Sri', outstanding: 0 }]);
});

test('whoever clocks in on two tablets at the same moment is there once', async () => {
  const shared = { outlet_id: OUTLET_ID, user_id: counter.owner, work_date: todayWib() };
  const at = (minutes: number) => new Date(Date.parse(nowIso()) + minutes * 60_000).toISOString();
  await runBatch([
    insertRow('attendances', { ...shared, id: 'pagi', clock_in: at(-400), clock_out: at(-2) }),
    insertRow('attendances', { ...shared, id: 'sini', clock_in: at(0) }),
    insertRow('attendances', { ...shared, id: 'sana', clock_in: at(4) }),
  ]);
  await syncNow(true);
  expect(await query('SELECT id FROM attendances WHERE clock_out IS NULL')).toEqual([{ id: 'sini' }]);
  expect(await query("SELECT 1 FROM attendances WHERE id = 'sana' AND clock_out = clock_in")).toHaveLength(1);
});

test('cash that came to a drawer as it was closed elsewhere is told', async () => {
  await saveOrder(cashSale(counter, await cartOf(1)));
  await run(
    "UPDATE shifts SET status = 'closed', closed_at = ?, closing_cash_expected = opening_cash, is_dirty = 1",
    [nowIso()],
  );
  await syncNow(true);
  expect(await told()).toEqual([expect.stringContaining('tidak ikut dihitung')]);
});

test('cash that came for days to a drawer that was closed from afar is told of, however long the tablet was away', async () => {
  await syncNow(true);
  const { records } = server.business.sync;
  await saveOrder(cashSale(counter, await cartOf(1)));
  const closing = { status: 'closed', closing_cash_expected: 100_000, closing_cash_actual: 100_000 };
  records.change('shifts', counter.shiftId, { ...closing, closed_at: daysAgo(9) });
  await syncNow(true);
  expect(await told()).toEqual([expect.stringContaining('tidak ikut dihitung')]);
});

test('those who have closed the drawer hear of it, too, as soon as some of the sales have come', async () => {
  const closed = { status: 'closed', closed_at: daysAgo(9), closing_cash_expected: 0, is_dirty: 0 } as const;
  const drawer = { id: 'bazar', outlet_id: OUTLET_ID, user_id: counter.owner, opened_at: daysAgo(10) };
  await runBatch([insertRow('shifts', { ...drawer, ...closed, opening_cash: 0 })]);
  await syncNow(true);
  await syncNow(true);
  const sale = { order_type: 'takeaway', status: 'paid', payment_method: 'cash', total: 5000 };
  const elsewhere = { outlet_id: OUTLET_ID, shift_id: 'bazar', owner_device_id: 'lain' };
  const { records } = server.business.sync;
  records.store('orders', {
    ...sale,
    ...elsewhere,
    id: 'nota',
    local_order_number: 'K9-1',
    created_at: daysAgo(8),
  });
  await syncNow(true);
  expect(await told()).toEqual([expect.stringContaining(formatRupiah(5000))]);
});

test.each([
  ['less what the member gets every day', 4, 600],
  ['whole, where the member gets more by now', 30, 1000],
])('a birthday discount that was given on two tablets is told of, %s', async (_, discount_pct, over) => {
  const member = {
    id: 'sri',
    outlet_id: OUTLET_ID,
    name: 'Bu Sri',
    phone: '1',
    joined_at: '2026',
    tier_id: 'emas',
  };
  const tier = {
    id: 'emas',
    outlet_id: OUTLET_ID,
    name: 'Emas',
    tier_order: 9,
    discount_pct,
    created_at: nowIso(),
  };
  const { records } = server.business.sync;
  records.store('loyalty_tiers', { ...tier, updated_at: nowIso() });
  records.store('loyalty_members', member);
  await syncNow(true);
  const sales = [];
  for (const _sale of [1, 2]) sales.push((await saveOrder(cashSale(counter, await cartOf(1)))).orderId);
  await run('UPDATE orders SET subtotal = 10000, loyalty_discount_amount = 1000');
  const claim = { member_id: 'sri', claim_year: 2026, claimed_at: nowIso() };
  await runBatch([insertRow('loyalty_birthday_claims', { ...claim, id: 'awal', order_id: sales[0]! })]);
  await syncNow(true);
  records.store('loyalty_birthday_claims', { ...claim, id: 'lagi', order_id: sales[1] });
  await syncNow(true);
  expect(await told()).toEqual([expect.stringContaining(`tagih kekurangannya ${formatRupiah(over)}`)]);
});

test('a drawer that was counted here long ago is no news when it comes back from the server', async () => {
  await saveOrder(cashSale(counter, await cartOf(1)));
  await run(
    `UPDATE shifts SET status = 'closed', closed_at = ?, closing_cash_expected = 0, closing_cash_actual = 0,
       is_dirty = 1`,
    [daysAgo(30)],
  );
  await syncNow(true);
  await syncNow(true);
  expect(server.business.sync.records.rows('shifts')).toMatchObject([{ status: 'closed' }]);
  expect(await told()).toEqual([]);
});

test('drawers that a till had counted before it joined are no news while what was taken out of them is on its way', async () => {
  await syncNow(true);
  await syncNow(true);
  const { records } = server.business.sync;
  const drawer = { outlet_id: OUTLET_ID, user_id: counter.owner, opened_at: daysAgo(31), opening_cash: 0 };
  const counted = { status: 'closed', closed_at: daysAgo(30), closing_cash_expected: 2000 };
  const sale = { order_type: 'takeaway', status: 'paid', payment_method: 'cash', total: 5000 };
  records.store('orders', {
    ...sale,
    id: 'nota',
    local_order_number: 'K9-1',
    outlet_id: OUTLET_ID,
    shift_id: 'laci',
    created_at: daysAgo(30),
  });
  records.store('shifts', { ...drawer, ...counted, id: 'laci' });
  await syncNow(true);
  const paidOut = { type: 'cash_out', amount: 3000, description: 'Es batu', created_by: counter.owner };
  records.store('cash_mutations', { ...paidOut, id: 'es', shift_id: 'laci', created_at: daysAgo(30) });
  await syncNow(true);
  expect(await told()).toEqual([]);
});
