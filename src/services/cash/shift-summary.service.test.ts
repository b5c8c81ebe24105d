import { beforeEach, expect, test } from 'vitest';
import { run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { openTestDatabase } from '#test/database';
import { openCounter, type Counter } from '#test/sale';
import { assertWithinDrawerCash, readExpectedCash } from './drawer-cash';
import { getShiftSummary, type ShiftSummary } from './shift-summary.service';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter(100_000);
});

type Order = Partial<Tables['orders']>;
const CASH: Order = { payment_method: 'cash', total: 50_000 };

/** What one order does to the figures of an untouched drawer. */
const CASES: [string, Order, Partial<ShiftSummary>][] = [
  ['cash', CASH, { sales_cash: 50_000, expected_cash: 150_000, transaction_count: 1 }],
  ['a cash tip', { ...CASH, tip_amount: 5000 }, { tips_cash: 5000, expected_cash: 155_000 }],
  [
    'a deposit received before',
    { ...CASH, deposit_amount: 20_000 },
    { sales_cash: 50_000, deposit_terpakai: 20_000, expected_cash: 130_000 },
  ],
  [
    'a deposit above the total',
    { ...CASH, deposit_amount: 80_000 },
    { deposit_terpakai: 50_000, expected_cash: 100_000 },
  ],
  [
    'a deposit below nothing',
    { ...CASH, deposit_amount: -1 },
    { deposit_terpakai: 0, expected_cash: 150_000 },
  ],
  [
    'QRIS after a deposit, with a tip',
    { payment_method: 'qris', total: 50_000, deposit_amount: 20_000, tip_amount: 1000 },
    { sales_qris: 50_000, deposit_terpakai_nontunai: 20_000, tips_non_cash: 1000, expected_cash: 100_000 },
  ],
  [
    'on account',
    { payment_method: 'credit', total: 50_000 },
    { sales_credit: 50_000, sales_total: 50_000, expected_cash: 100_000 },
  ],
  [
    'a kind that nobody knows',
    { payment_method: 'barter' as 'cash', total: 50_000 },
    { sales_total: 0, transaction_count: 1, expected_cash: 100_000 },
  ],
  ['an unpaid bill', { ...CASH, status: 'open' }, { sales_total: 0, transaction_count: 0 }],
  ['a void', { ...CASH, status: 'voided' }, { void_count: 1, expected_cash: 100_000 }],
  ['a void of old', { ...CASH, status: 'void' as 'voided' }, { void_count: 1, expected_cash: 100_000 }],
  ["a pulled order of the drawer's", { ...CASH, shift_id: null }, { sales_cash: 50_000 }],
  ['a pulled order that another drawer took', { ...CASH, shift_id_asal: 'lain' }, { sales_cash: 50_000 }],
];

test.each(CASES)('%s', async (_, order, figures) => {
  await addOrder(order);
  expect(await getShiftSummary(counter.shiftId)).toMatchObject(figures);
});

test('an order paid in parts counts by its parts', async () => {
  const id = await addOrder({ payment_method: 'split', total: 150_000, tip_amount: 1000 });
  const parts = [
    ['cash', 100_000],
    ['qris', 50_000],
  ] as const;
  await runBatch(
    parts.map(([metode, jumlah], index) =>
      insertRow('order_payments', { id: metode, order_id: id, urutan: index + 1, metode, jumlah }),
    ),
  );
  expect(await getShiftSummary(counter.shiftId)).toMatchObject({
    sales_cash: 100_000,
    sales_qris: 50_000,
    tips_cash: 0,
    tips_non_cash: 1000,
    expected_cash: 200_000,
  });
});

test('a closed drawer keeps what was expected then', async () => {
  await run("UPDATE shifts SET status = 'closed', closing_cash_expected = 100000");
  await addOrder(CASH);
  expect(await getShiftSummary(counter.shiftId)).toMatchObject({
    expected_cash: 100_000,
    expected_cash_hitung_ulang: 150_000,
  });
});

test('a drawer gives out what it holds, and not a rupiah more', async () => {
  const held = await readExpectedCash(counter.shiftId);
  assertWithinDrawerCash(held, 100_000, 'Kas keluar');
  expect(() => assertWithinDrawerCash(held, 100_001, 'Kas keluar')).toThrow(
    'Kas keluar melebihi uang yang seharusnya ada di laci.',
  );
  await expect(getShiftSummary('lain')).rejects.toThrow('Shift tidak ditemukan.');
});

async function addOrder(order: Order): Promise<string> {
  const id = newId();
  const { shiftId } = counter;
  await runBatch([
    insertRow('orders', {
      id,
      local_order_number: id,
      order_type: 'takeaway',
      status: 'paid',
      shift_id: shiftId,
      shift_id_asal: shiftId,
      ...order,
    }),
  ]);
  return id;
}
