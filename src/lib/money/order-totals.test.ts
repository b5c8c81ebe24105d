import { expect, test } from 'vitest';
import { exactBill, type ExactBill } from '#test/exact-bill';
import { seededRandom } from '#test/random';
import {
  ROUNDING_MODES,
  afterDiscount,
  afterTotalRows,
  calculateOrderTotals,
  cashTenderCheck,
  roundingExampleText,
  taxLabel,
  type PricedLine,
  type Tariff,
} from './order-totals';

const tariff: Tariff = {
  tax_rate: 10,
  service_charge_rate: 5,
  price_mode: 'exclude',
  rounding_mode: 'nearest',
  rounding_to: 500,
};
const bill: PricedLine[] = [
  { unit_price: 25_000, quantity: 2, discount: { amount: 5000 } },
  { unit_price: 18_000, quantity: 1 },
  { unit_price: 12_000, quantity: 1, is_taxable: 0, is_service_charged: 0 },
];

test.each<[string, Partial<Tariff>, number[]]>([
  ['charges on top', {}, [71_000, 2633, 5530, 137]],
  ['without rounding', { rounding_mode: 'off' }, [70_864, 2633, 5530, 1]],
  ['charges inside the prices', { price_mode: 'include' }, [62_500, 2280, 4788, -200]],
  [
    'up to the next thousand',
    { price_mode: 'include', rounding_mode: 'up', rounding_to: 1000 },
    [63_000, 2280, 4788, 300],
  ],
])('a bill with all discounts, %s', (_, changes, [total, service, tax, rounding]) => {
  const totals = calculateOrderTotals(bill, { ...tariff, ...changes }, [{ amount: 10_000 }], 2300);
  expect(totals).toMatchObject({
    subtotal: 80_000,
    discountAmount: 15_000,
    loyaltyDiscountAmount: 2300,
    total,
    serviceChargeAmount: service,
    taxAmount: tax,
    roundingAmount: rounding,
  });
});

test('an order discount takes at most what the lines leave, a member discount the rest', () => {
  const free = calculateOrderTotals(bill, tariff, [{ amount: 1_000_000 }], 5000);
  expect(free).toMatchObject({ discountAmount: 80_000, loyaltyDiscountAmount: 0, total: 0 });
});

test('generated bills agree with exact fractions to the rupiah, and every bill adds up', () => {
  const random = seededRandom(20_261_222);
  const pick = <T>(choices: readonly T[]) => choices[random(choices.length)]!;
  // Discounts typed as a percentage keep fractions of a rupiah.
  const discount = (below: number) => (random(2) === 0 ? 0 : random(below * 4) / 4);
  for (let round = 0; round < 8000; round++) {
    const lines = Array.from({ length: 1 + random(8) }, () => ({
      unit_price: random(200) * 500 + random(3) * 37,
      quantity: random(4) === 0 ? (1 + random(5000)) / 1000 : 1 + random(9),
      discount: random(3) === 0 ? { amount: discount(40_000) } : null,
      is_taxable: pick([1, 1, 1, 0]),
      is_service_charged: pick([1, 1, 1, 0]),
    }));
    const rates: Tariff = {
      tax_rate: pick([0, 2.5, 10, 11, 12]),
      service_charge_rate: pick([0, 5, 7.5]),
      price_mode: pick(['exclude', 'include']),
      rounding_mode: pick(ROUNDING_MODES),
      rounding_to: pick([0, 50, 100, 500, 1000]),
    };
    const [ordered, member] = [discount(60_000), discount(20_000)];
    const totals = calculateOrderTotals(lines, rates, [{ amount: ordered }], member);

    const shown = totals.subtotal - totals.discountAmount - totals.loyaltyDiscountAmount;
    const charges = rates.price_mode === 'include' ? 0 : totals.serviceChargeAmount + totals.taxAmount;
    const exact = Object.entries(exactBill(lines, rates, { amount: ordered }, member));
    const wrong = exact.filter(([amount, allowed]) => !allowed.includes(totals[amount as keyof ExactBill]));
    if (wrong.length === 0 && shown + charges + totals.roundingAmount === totals.total) continue;
    expect.fail(JSON.stringify({ wrong, totals, lines, rates, ordered, member }));
  }
});

test.each([
  [10_005, 10],
  [4111, 50],
  [333, 33.3],
])('Rp %d less %d %% is shown as the bill asks for it', (unit_price, percent) => {
  const amount = Math.round(unit_price * percent) / 100;
  const line = { unit_price, quantity: 1, discount: { amount } };
  const untaxed: Tariff = { ...tariff, tax_rate: 0, service_charge_rate: 0, rounding_mode: 'off' };
  expect(afterDiscount(unit_price, amount)).toBe(calculateOrderTotals([line], untaxed).total);
});

test('a deposit pays the bill, never the tip', () => {
  const order = { total: 100_000, deposit_amount: 150_000, tip_amount: 5000 };
  expect(cashTenderCheck(order, 10_000)).toEqual({ bill: 0, toPay: 5000, enough: true, change: 5000 });
  expect(afterTotalRows(order)).toEqual({
    rows: [
      { label: 'DP diterima', value: -100_000 },
      { label: 'Tip pelayan', value: 5000 },
    ],
    paid: 5000,
  });
});

test('rules are told by example', () => {
  expect(roundingExampleText('nearest', 500)).toBe(
    'Contoh: total Rp 150.140 ditagih Rp 150.000, turun Rp 140.',
  );
  expect(taxLabel('pb1', 10)).toBe('PB1 (Pajak Restoran) 10%');
  expect(taxLabel('lain', 2.5, { included: true })).toBe('Pajak 2,5% · sudah termasuk');
});
