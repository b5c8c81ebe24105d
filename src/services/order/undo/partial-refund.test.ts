/*
 * Tests how a partial refund is divided over the returned lines: once on a bill worked out by
 * hand, then on 2000 generated bills returned in random steps, and finally on the clean-up of
 * typed quantities. `giveBack` stands in for a caller that remembers earlier refunds, changing
 * both `lines` and `done` so that each step builds on the one before.
 */
import { expect, test } from 'vitest';
import { ROUNDING_MODES, calculateOrderTotals, type PricedLine } from '@/lib/money/order-totals';
import { seededRandom } from '#test/random';
import {
  apportionPartialRefund,
  goodsTotal,
  returnLinesFromQuantities,
  type PartialRefundResult,
  type RefundableLine,
  type RefundedOrderMoney,
} from './partial-refund';

// The goods come to 40,000 + 10,000 = 50,000. Service of 5% adds 2,500, tax of 10% on 52,500 adds
// 5,250, and 57,750 is rounded to 57,800.
test('a bill with service, tax, a discount and rounding comes back in two parts', () => {
  const nota: RefundedOrderMoney = {
    total: 57_800,
    delivery_fee: 0,
    tax_amount: 5250,
    service_charge_amount: 2500,
    tax_rate: 10,
    service_charge_rate: 5,
    price_mode: 'exclude',
  };
  const lines = [
    refundable({ unit_price: 20_000, quantity: 2 }, 0),
    refundable({ unit_price: 15_000, quantity: 1, discount: { amount: 5000 } }, 1),
  ];
  const done = { amount: 0, tax: 0, service: 0 };
  // One of the two pieces is 20,000 of 50,000, a share of 0.4, and 0.4 × 57,800 = 23,120.
  expect(giveBack(nota, lines, done, [1, 0])).toEqual({
    amount: 23_120,
    tax_amount: 2100,
    service_charge_amount: 1000,
    porsi: 0.4,
    per_baris: [23_120],
  });
  // The second refund takes what is left, 57,800 − 23,120 = 34,680, split 2 to 1 like the 20,000
  // and 10,000 of goods. `porsi` is 1 because it counts the earlier return too.
  expect(giveBack(nota, lines, done, [1, 1])).toEqual({
    amount: 34_680,
    tax_amount: 3150,
    service_charge_amount: 1500,
    porsi: 1,
    per_baris: [23_120, 11_560],
  });
});

test('however an order is returned, its refunds add up to it', () => {
  // The fixed seed makes a failing bill come up again at the same round.
  const random = seededRandom(20_260_501);
  const pick = <T>(choices: readonly T[]): T => choices[random(choices.length)]!;
  const line = (): SoldLine => {
    const satuan = pick(['kg', null]);
    const quantity = satuan ? (1 + random(4000)) / 1000 : 1 + random(5);
    const unit_price = random(60_000);
    // The discount shrinks with quantities below one: 0.25 kg at 40,000 gets at most 3,333.
    const discount = { amount: pick([0, Math.floor((unit_price * Math.min(1, quantity)) / 3)]) };
    return {
      satuan,
      quantity,
      unit_price,
      discount,
      is_taxable: pick([0, 1, 1]),
      is_service_charged: pick([0, 1, 1]),
    };
  };
  for (let round = 0; round < 2000; round += 1) {
    const cart = Array.from({ length: 1 + random(5) }, line);
    const [tax_rate, service_charge_rate] = [pick([0, 10, 11]), pick([0, 5, 7.5])];
    const price_mode = pick(['include', 'exclude'] as const);
    const rounding = { rounding_mode: pick(ROUNDING_MODES), rounding_to: pick([0, 100, 500]) };
    const tariff = { tax_rate, service_charge_rate, price_mode, ...rounding };
    const totals = calculateOrderTotals(cart, tariff, [{ amount: pick([0, 2500]) }]);
    const nota: RefundedOrderMoney = {
      total: totals.total + 9000,
      delivery_fee: 9000,
      tax_amount: totals.taxAmount,
      service_charge_amount: totals.serviceChargeAmount,
      tax_rate,
      service_charge_rate,
      price_mode,
    };
    const lines = cart.map(refundable);
    const done = { amount: 0, tax: 0, service: 0 };
    while (lines.some((sold) => left(sold) > 0)) {
      // A weighed line comes back whole or not at all in a step, a counted one in any number up to
      // what is left. A step may ask for nothing, which tests an empty refund.
      const asked = lines.map((sold) => pick([left(sold), sold.satuan ? 0 : random(left(sold) + 1)]));
      const refund = giveBack(nota, lines, done, asked);
      expect(refund.per_baris.reduce((sum, part) => sum + part, 0)).toBe(refund.amount);
      // The extra 0 turns this into a check that no line gets a negative part.
      expect(Math.min(...refund.per_baris, 0)).toBe(0);
    }
    // Once everything is returned, the refunds must match the goods total exactly, whatever the
    // steps were. A bill whose goods were worth nothing gives back 0.
    expect({ round, amount: done.amount }).toEqual({
      round,
      amount: totals.subtotal > 0 ? goodsTotal(nota) : 0,
    });
    expect(done.tax + done.service).toBeLessThanOrEqual(done.amount);
  }
});

type SoldLine = PricedLine & { satuan?: string | null };

/** Refunds these quantities, and remembers what came back. */
function giveBack(
  nota: RefundedOrderMoney,
  lines: RefundableLine[],
  done: { amount: number; tax: number; service: number },
  asked: readonly number[],
): PartialRefundResult {
  for (const [index, line] of lines.entries()) line.minta = asked[index]!;
  const refund = apportionPartialRefund(nota, lines, done);
  done.amount += refund.amount;
  done.tax += refund.tax_amount;
  done.service += refund.service_charge_amount;
  // Raised after the calculation, which has to see `sudah` as it was before this refund.
  for (const line of lines) line.sudah += line.minta;
  return refund;
}

/**
 * A missing flag counts as taxable or service-charged; just an explicit 0 switches it off.
 */
function refundable(line: SoldLine, index: number): RefundableLine {
  return {
    id: String(index),
    unit_price: line.unit_price,
    quantity: line.quantity,
    discount_amount: line.discount?.amount ?? 0,
    is_taxable: line.is_taxable !== 0,
    is_service_charged: line.is_service_charged !== 0,
    satuan: line.satuan ?? null,
    sudah: 0,
    minta: 0,
  };
}

/**
 * Rounding to thousandths removes floating-point remainders: 0.3 − 0.1 becomes 0.2 instead of
 * 0.19999999999999998. Without it the loop above might never see a line reach zero.
 */
function left({ quantity, sudah }: RefundableLine): number {
  return Math.round((quantity - sudah) * 1000) / 1000;
}

test('returned quantities are whole, or weighed to the gram', () => {
  const typed = new Map([
    ['buah', 1.5],
    ['setengah', 0.5],
    ['kg', 0.25],
    ['kosong', Number.NaN],
  ]);
  // Without a unit, 1.5 is cut to 1 and 0.5 to 0, which drops the line; an empty entry, read as
  // NaN, is dropped too.
  expect(returnLinesFromQuantities(typed, (id) => (id === 'kg' ? 'kg' : null))).toEqual([
    { order_item_id: 'buah', quantity: 1 },
    { order_item_id: 'kg', quantity: 0.25 },
  ]);
});
