/*
 * Holds the calculation of a bill to worked examples and to a second calculation in bigint
 * fractions. Generated bills go through both, and service charge, tax and total must agree, save
 * where a value lies so near a rounding edge that a double could fall either way. Each generated
 * bill must also add up from its own figures. Smaller cases cover discounts larger than the bill,
 * deposits with a tip, and the wording of labels.
 */
import { describe, expect, test } from 'vitest';
import {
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

// In the first case the lines leave 45,000 + 18,000 + 12,000 = 75,000, and 12,300 of further
// discounts bring that to 62,700. The two charged lines keep 63,000 × 0.836 = 52,668, which bears
// 2,633.40 of service and 5,530.14 of tax. The 70,863.54 due becomes 71,000; the 137 is counted
// from the rounded charges, so that the figures add up.
test.each([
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

// The lines leave 75,000 after their own discount of 5,000, so the order discount stops there and
// nothing remains for the member's.
test('an order discount takes at most what the lines leave, a member discount the rest', () => {
  const free = calculateOrderTotals(bill, tariff, [{ amount: 1_000_000 }], 5000);
  expect(free).toMatchObject({ discountAmount: 80_000, loyaltyDiscountAmount: 0, total: 0 });
});

/** Fractions of whole numbers, so that the check shares no floating point with what it checks. */
class Exact {
  constructor(
    readonly n: bigint,
    readonly d: bigint = 1n,
  ) {}
  add = (o: Exact) => new Exact(this.n * o.d + o.n * this.d, this.d * o.d);
  sub = (o: Exact) => new Exact(this.n * o.d - o.n * this.d, this.d * o.d);
  mul = (o: Exact) => new Exact(this.n * o.n, this.d * o.d);
  div = (o: Exact) => new Exact(this.n * o.d, this.d * o.n);
  /**
   * Bigint division cuts towards zero, so a negative value that isn't whole needs one less: -3/2
   * gives -1 and must become -2. This counts on a positive `d`, so divide by positive values only.
   */
  floor = () => (this.n >= 0n || this.n % this.d === 0n ? this.n / this.d : this.n / this.d - 1n);
  round = () => this.add(new Exact(1n, 2n)).floor();
  /** How far from a half that the last digit of a double could tip. */
  nearHalf = () => {
    const twice = this.mul(new Exact(2n));
    const rest = Number(((twice.n % twice.d) * 1_000_000_000n) / twice.d) / 1e9;
    // 2.5 doubles to 5, odd with no rest; 2.4999999 doubles to 4.9999998, with a rest of almost
    // one. Values just below a whole number pass the second check too, which merely leaves out
    // some more bills.
    return twice.floor() % 2n !== 0n && rest < 1e-6 ? true : rest > 1 - 1e-6;
  };
}

describe('against exact arithmetic', () => {
  let seed = 20_261_222;
  const random = (below: number) => {
    // The fixed seed gives the same bills on each run, as long as the order of the draws stays.
    // The product stays below 2^53 and is therefore exact.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const whole = (value: number) => new Exact(BigInt(value));

  test('thousands of generated bills agree to the rupiah, and every bill adds up', () => {
    let compared = 0;
    for (let round = 0; round < 6000; round++) {
      const lines = Array.from({ length: 1 + random(8) }, () => {
        const measured = random(4) === 0;
        return {
          unit_price: random(200) * 500 + random(3) * 37,
          quantity: measured ? (1 + random(5000)) / 1000 : 1 + random(9),
          discount: random(3) === 0 ? { amount: random(40_000) } : null,
          is_taxable: random(5) === 0 ? 0 : 1,
          is_service_charged: random(5) === 0 ? 0 : 1,
        };
      });
      const rates: Tariff = {
        tax_rate: [0, 10, 11, 12][random(4)]!,
        service_charge_rate: [0, 5, 7][random(3)]!,
        price_mode: ['exclude', 'include'][random(2)]!,
        rounding_mode: ['off', 'up', 'down', 'nearest'][random(4)]!,
        rounding_to: [0, 100, 500, 1000][random(4)]!,
      };
      const discount = random(2) * random(60_000);
      const member = random(2) * random(20_000);
      const totals = calculateOrderTotals(lines, rates, [{ amount: discount }], member);

      const shown = totals.subtotal - totals.discountAmount - totals.loyaltyDiscountAmount;
      // Prices that include the charges hold them already; adding them again would count them
      // twice.
      const charges = rates.price_mode === 'include' ? 0 : totals.serviceChargeAmount + totals.taxAmount;
      expect(shown + charges + totals.roundingAmount).toBe(totals.total);

      const expected = exactTotals(lines, rates, discount, member);
      if (expected === null) continue;
      compared += 1;
      expect([totals.serviceChargeAmount, totals.taxAmount, totals.total].map(BigInt)).toEqual(expected);
    }
    // Without this the test would still pass if nearly all bills were skipped as too close to
    // call.
    expect(compared).toBeGreaterThan(5000);
  });

  function exactTotals(
    lines: PricedLine[],
    rates: Tariff,
    discount: number,
    member: number,
  ): bigint[] | null {
    // Quantities become whole thousandths, and the 500 rounds a half up: 537 × 1.5 is 805,500
    // thousandths, which gives 806.
    const amounts = lines.map(({ unit_price: price, quantity }) =>
      BigInt(Math.round(price * 1000 * quantity) + 0) >= 0n
        ? (BigInt(price) * BigInt(Math.round(quantity * 1000)) + 500n) / 1000n
        : 0n,
    );
    const nets = amounts.map((amount, index) => {
      const own = BigInt(lines[index]!.discount?.amount ?? 0);
      return own > amount ? 0n : amount - own;
    });
    const left = nets.reduce((sum, net) => sum + net, 0n);
    const ordered = BigInt(discount) > left ? left : BigInt(discount);
    const loyal = BigInt(member) > left - ordered ? left - ordered : BigInt(member);
    const spread = ordered + loyal;
    let service = whole(0);
    let tax = whole(0);
    for (const [index, line] of lines.entries()) {
      // A bill that its line discounts make free has nothing to spread, and `left` is the divisor
      // below.
      if (left === 0n) break;
      const base = new Exact(nets[index]! * (left - spread), left);
      const s = new Exact(line.is_service_charged === 0 ? 0n : BigInt(rates.service_charge_rate!), 100n);
      const t = new Exact(line.is_taxable === 0 ? 0n : BigInt(rates.tax_rate!), 100n);
      const one = whole(1);
      // The tax is reckoned on the service charge as well, so both factors come out of an
      // inclusive price: at 5% and 10%, 52,668 / 1.155 = 45,600.
      const bare = rates.price_mode === 'include' ? base.div(one.add(s).mul(one.add(t))) : base;
      service = service.add(bare.mul(s));
      tax = tax.add(bare.add(bare.mul(s)).mul(t));
    }
    const net = new Exact(left - spread);
    const due = rates.price_mode === 'include' ? net : net.add(service).add(tax);
    const step = BigInt(rates.rounding_to!);
    // A step of 0 means no rounding, and can't be divided by.
    const steps = step > 0n ? due.div(new Exact(step)) : due;
    // A half that a double can't tell from its neighbour may go either way.
    if (service.nearHalf() || tax.nearHalf() || due.nearHalf() || steps.nearHalf()) return null;
    let total = due.round();
    if (rates.rounding_mode !== 'off' && step > 0n) {
      const down = steps.floor();
      // A total that is a multiple of the step already must not be raised by another one.
      const even = steps.sub(new Exact(down)).n === 0n;
      if (rates.rounding_mode === 'up') total = (even ? down : down + 1n) * step;
      else if (rates.rounding_mode === 'down') total = down * step;
      else total = steps.round() * step;
    }
    return [service.round(), tax.round(), total];
  }
});

test('a deposit pays the bill, never the tip', () => {
  // Only 100,000 of the deposit counts, as the bill is no larger; the tip of 5,000 is still to be
  // paid, so 10,000 in cash gives 5,000 back.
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
