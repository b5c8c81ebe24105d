/*
 * Checks the money rules of undoing a sale by plain calls on small order objects, and opens a
 * database just for the last test, as whether a shift is required is read from the settings.
 */
import { expect, test } from 'vitest';
import { run } from '@/db/database';
import type { PaymentMethod } from '@/lib/money/payment-methods';
import type { OrderRow } from '@/services/order/ground/order-row';
import { shiftWajib } from '@/services/order/ground/payment-shift';
import { openTestDatabase } from '#test/database';
import {
  bagianSaldoNota,
  bonSudahDicicil,
  metodeUangRetur,
  nilaiRefundPenuh,
  refundButuhShift,
  uangDiserahkan,
  uangKembaliVoid,
} from './undo-rules';

// Each pair is void, then refund, on a total of 100,000. With a deposit of 30,000 and a tip of
// 5,000, a void gives 100,000 − 30,000 + 5,000 = 75,000. A deposit above the total leaves 0 and
// not a negative rest, so the tip alone comes back.
test.each<[string, Partial<OrderRow>, [number, number]]>([
  ['a tip', { tip_amount: 5000 }, [105_000, 105_000]],
  ['a deposit, which a void keeps', { deposit_amount: 30_000, tip_amount: 5000 }, [75_000, 105_000]],
  ['a deposit above the total', { deposit_amount: 150_000, tip_amount: 5000 }, [5000, 105_000]],
  [
    'a part from the member balance, which returns there',
    { deposit_amount: 40_000, dp_saldo: 40_000 },
    [60_000, 60_000],
  ],
  ['sales on account', { payment_method: 'credit' }, [0, 0]],
  ['a deposit of a sale on account', { payment_method: 'credit', deposit_amount: 30_000 }, [0, 30_000]],
])('void and refund hand back what was taken, with %s', (_, changes, expected) => {
  const order = { total: 100_000, payment_method: 'cash' as const, ...changes };
  expect([uangDiserahkan('void', order), uangDiserahkan('refund', order)]).toEqual(expected);
});

test('the member balance never gets back more than the bill', () => {
  const order = { total: 100_000, dp_saldo: 150_000, deposit_amount: 150_000 };
  expect([bagianSaldoNota(order), nilaiRefundPenuh(order), uangKembaliVoid(order)]).toEqual([100_000, 0, 0]);
});

test('a debt counts as paid into from the first rupiah', () => {
  // The tiny 0.0005 still counts as nothing paid, so the comparison needs a tolerance, one below
  // 0.002.
  expect([bonSudahDicicil(null), bonSudahDicicil(0.0005), bonSudahDicicil(0.002)]).toEqual([
    false,
    false,
    true,
  ]);
});

test('money leaves the drawer only under an open shift', async () => {
  await openTestDatabase();
  const needs = async (payment_method: PaymentMethod) =>
    refundButuhShift({ payment_method }, await shiftWajib());
  expect(await needs('qris')).toBe(true);
  await run("INSERT INTO app_settings (key, value) VALUES ('shift_required', '0')");
  // Without the setting QRIS needs no shift, but cash and split still do: split is given back in
  // cash, as the next line shows.
  expect([await needs('qris'), await needs('cash'), await needs('split')]).toEqual([false, true, true]);
  expect([metodeUangRetur('split'), metodeUangRetur('qris')]).toEqual(['cash', 'qris']);
});
