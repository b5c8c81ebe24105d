import { expect, test } from 'vitest';
import { calculateOrderTotals, type PricedLine, type Tariff } from '@/lib/order-totals';
import {
  apportionPartialRefund,
  goodsTotal,
  type PartialRefundResult,
  type RefundableLine,
  type RefundedOrderMoney,
} from './partial-refund';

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
  expect(giveBack(nota, lines, done, [1, 0])).toEqual({
    amount: 23_120,
    tax_amount: 2100,
    service_charge_amount: 1000,
    porsi: 0.4,
    per_baris: [23_120],
  });
  expect(giveBack(nota, lines, done, [1, 1])).toEqual({
    amount: 34_680,
    tax_amount: 3150,
    service_charge_amount: 1500,
    porsi: 1,
    per_baris: [23_120, 11_560],
  });
});

test('however an order is returned, its refunds add up to it', () => {
  const random = seeded(20_260_501);
  const pick = <T>(choices: readonly T[]): T => choices[Math.floor(random() * choices.length)]!;
  for (let round = 0; round < 2000; round += 1) {
    const cart = Array.from(
      { length: 1 + Math.floor(random() * 5) },
      (): PricedLine & { satuan: string | null } => {
        const satuan = random() < 0.3 ? 'kg' : null;
        const quantity = satuan ? (1 + Math.floor(random() * 4000)) / 1000 : 1 + Math.floor(random() * 5);
        const unit_price = Math.floor(random() * 60_000);
        const amount = random() < 0.3 ? Math.floor(random() * unit_price * Math.min(1, quantity)) : 0;
        const flag = () => (random() < 0.8 ? 1 : 0);
        return {
          satuan,
          quantity,
          unit_price,
          discount: { amount },
          is_taxable: flag(),
          is_service_charged: flag(),
        };
      },
    );
    const tariff: Tariff = {
      tax_rate: pick([0, 10, 11]),
      service_charge_rate: pick([0, 5, 7.5]),
      price_mode: pick(['include', 'exclude']),
      rounding_mode: pick(['off', 'up', 'down', 'nearest']),
      rounding_to: pick([0, 100, 500]),
    };
    const totals = calculateOrderTotals(cart, tariff, [{ amount: pick([0, 0, 2500]) }]);
    const nota: RefundedOrderMoney = {
      total: totals.total + 9000,
      delivery_fee: 9000,
      tax_amount: totals.taxAmount,
      service_charge_amount: totals.serviceChargeAmount,
      tax_rate: tariff.tax_rate!,
      service_charge_rate: tariff.service_charge_rate!,
      price_mode: tariff.price_mode!,
    };
    const lines = cart.map(refundable);
    const done = { amount: 0, tax: 0, service: 0 };
    while (lines.some((line) => left(line) > 0)) {
      // The last refunds take all that is left, so that every round ends.
      const asked = lines.map((line) =>
        line.satuan || random() < 0.4 ? left(line) : Math.floor(random() * (left(line) + 1)),
      );
      const refund = giveBack(nota, lines, done, asked);
      expect(refund.per_baris.reduce((sum, part) => sum + part, 0)).toBe(refund.amount);
      expect(Math.min(...refund.per_baris, 0)).toBe(0);
    }
    const isWorthless = cart.every((line) => line.unit_price * line.quantity <= (line.discount?.amount ?? 0));
    if (!isWorthless) expect({ round, amount: done.amount }).toEqual({ round, amount: goodsTotal(nota) });
    expect(done.tax + done.service).toBeLessThanOrEqual(done.amount);
  }
});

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
  for (const line of lines) line.sudah += line.minta;
  return refund;
}

function refundable(line: PricedLine & { satuan?: string | null }, index: number): RefundableLine {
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

function left({ quantity, sudah }: RefundableLine): number {
  return Math.round((quantity - sudah) * 1000) / 1000;
}

function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}
