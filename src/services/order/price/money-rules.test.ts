import type { PaymentMethod } from '@/lib/money/payment-methods';
import { expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { openCounter } from '#test/sale';
import {
  bagianSaldoNota,
  bonSudahDicicil,
  metodeUangRetur,
  nilaiRefundPenuh,
  refundButuhShift,
  resolvePaymentShift,
  returnLinesFromQuantities,
  shiftWajib,
  uangDiserahkan,
  uangKembaliVoid,
} from './money-rules';
import type { OrderRow } from '@/services/order/ground/order-row';
import { readSale } from '@/services/order/ground/sale-facts';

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
  expect([bonSudahDicicil(null), bonSudahDicicil(0.0005), bonSudahDicicil(0.002)]).toEqual([
    false,
    false,
    true,
  ]);
});

test('returned quantities are whole, or weighed to the gram', () => {
  const typed = new Map([
    ['buah', 1.5],
    ['setengah', 0.5],
    ['kg', 0.25],
    ['kosong', Number.NaN],
  ]);
  expect(returnLinesFromQuantities(typed, (id) => (id === 'kg' ? 'kg' : null))).toEqual([
    { order_item_id: 'buah', quantity: 1 },
    { order_item_id: 'kg', quantity: 0.25 },
  ]);
});

test('money leaves the drawer only under an open shift', async () => {
  await openTestDatabase();
  const needs = async (payment_method: PaymentMethod) =>
    refundButuhShift({ payment_method }, await shiftWajib());
  expect(await needs('qris')).toBe(true);
  await run("INSERT INTO app_settings (key, value) VALUES ('shift_required', '0')");
  expect([await needs('qris'), await needs('cash'), await needs('split')]).toEqual([false, true, true]);
  expect([metodeUangRetur('split'), metodeUangRetur('qris')]).toEqual(['cash', 'qris']);
});

test('a payment goes to the shift that is open at this outlet', async () => {
  await openTestDatabase({ sample: true });
  const { outlet, shiftId } = await openCounter();
  const shiftFor = async (id: string | null, outletId: string, purpose?: 'refund') => {
    const sale = { outletId, shiftId: id, items: [], orderDiscount: null, priceLevelId: null, people: [] };
    return resolvePaymentShift(await readSale(query, sale), id, outletId, purpose);
  };
  expect(await shiftFor(shiftId, outlet.id)).toBe(shiftId);
  await expect(shiftFor(null, outlet.id)).rejects.toThrow('sebelum menerima pembayaran.');
  await expect(shiftFor(null, outlet.id, 'refund')).rejects.toThrow('sebelum melakukan refund.');
  await expect(shiftFor(shiftId, 'lain')).rejects.toThrow('milik outlet lain');
  await run("UPDATE app_settings SET value = '0' WHERE key = 'shift_required'");
  await run("UPDATE shifts SET status = 'closed'");
  expect(await shiftFor(null, outlet.id)).toBeNull();
  await expect(shiftFor(shiftId, outlet.id)).rejects.toThrow('Shift sudah ditutup.');
});
