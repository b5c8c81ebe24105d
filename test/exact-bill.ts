import type { PricedLine, Tariff } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';

/** Only its amount, or with how it was given. */
type Discount = { amount: number } & Partial<AppliedDiscount>;

/** A bill in exact fractions: the values that each amount may have when it is computed in doubles. */
export interface ExactBill {
  subtotal: number[];
  discountAmount: number[];
  loyaltyDiscountAmount: number[];
  serviceChargeAmount: number[];
  taxAmount: number[];
  total: number[];
}

/** Prices a bill without floating point, and by kinds of lines instead of line by line. */
export function exactBill(
  lines: readonly PricedLine[],
  tariff: Tariff,
  orderDiscount: Discount | null = null,
  memberDiscount = 0,
): ExactBill {
  const priced = lines.map((line) => {
    const amount = Fraction.of(line.unit_price).times(Fraction.of(line.quantity)).rounded();
    return { line, amount, net: amount.minus(taken(amount, line.discount)) };
  });
  const gross = sum(priced.map(({ amount }) => amount));
  const left = sum(priced.map(({ net }) => net));
  const ordered = taken(left, orderDiscount);
  const member = left.minus(ordered).min(Fraction.of(memberDiscount));
  const discount = gross.minus(left).plus(ordered).rounded();
  const net = ZERO.max(gross.minus(discount).minus(member.rounded()));

  const charged = ZERO.max(left.minus(ordered.plus(member).rounded()));
  const isIncluded = tariff.price_mode === 'include';
  let service = ZERO;
  let tax = ZERO;
  for (const [isServed, isTaxed] of [
    [true, true],
    [true, false],
    [false, true],
  ]) {
    const kind = priced.filter(
      ({ line }) => (line.is_service_charged !== 0) === isServed && (line.is_taxable !== 0) === isTaxed,
    );
    if (left.n === 0n) break;
    const base = sum(kind.map((entry) => entry.net))
      .times(charged)
      .over(left);
    const s = isServed ? Fraction.of(tariff.service_charge_rate ?? 0).over(HUNDRED) : ZERO;
    const t = isTaxed ? Fraction.of(tariff.tax_rate ?? 0).over(HUNDRED) : ZERO;
    const bare = isIncluded ? base.over(ONE.plus(s).times(ONE.plus(t))) : base;
    service = service.plus(bare.times(s));
    tax = tax.plus(bare.times(ONE.plus(s)).times(t));
  }
  const due = isIncluded ? net : net.plus(service).plus(tax);
  return {
    subtotal: [gross.toNumber()],
    discountAmount: [discount.toNumber()],
    loyaltyDiscountAmount: [member.rounded().toNumber()],
    serviceChargeAmount: service.roundings(),
    taxAmount: tax.roundings(),
    total: totals(due, tariff),
  };
}

/** What staff give in percent is reckoned anew, to the hundredth of a rupiah. */
function taken(base: Fraction, discount: Discount | null | undefined): Fraction {
  if (!discount) return ZERO;
  const { source, value_type, value = 0, amount } = discount;
  const stored = Fraction.of(amount);
  if (source !== 'manual' || value_type !== 'percent') return base.min(stored);
  const given = base.times(Fraction.of(value)).rounded().over(HUNDRED);
  // Of a line that was raised, the rows share its cents out.
  return given.minus(stored).isCentAtMost() ? stored : given;
}

function totals(due: Fraction, { rounding_mode: mode, rounding_to: step }: Tariff): number[] {
  if (mode === 'off' || !step) return due.roundings();
  const steps = due.over(Fraction.of(step));
  const down = steps.floor();
  const isWhole = steps.minus(down).n === 0n;
  const taken = { up: isWhole ? down : down.plus(ONE), down, nearest: steps.rounded() }[mode ?? 'down'];
  return [taken.toNumber() * step];
}

class Fraction {
  constructor(
    readonly n: bigint,
    readonly d: bigint = 1n,
  ) {}

  /** Up to four decimals. */
  static of(value: number): Fraction {
    return new Fraction(BigInt(Math.round(value * 10_000)), 10_000n);
  }

  plus = (o: Fraction) => new Fraction(this.n * o.d + o.n * this.d, this.d * o.d);
  minus = (o: Fraction) => new Fraction(this.n * o.d - o.n * this.d, this.d * o.d);
  times = (o: Fraction) => new Fraction(this.n * o.n, this.d * o.d);
  over = (o: Fraction) => new Fraction(this.n * o.d, this.d * o.n);
  min = (o: Fraction) => (this.minus(o).n < 0n ? this : o);
  max = (o: Fraction) => (this.minus(o).n < 0n ? o : this);
  floor = () => new Fraction(this.n / this.d - (this.n % this.d < 0n ? 1n : 0n));
  /** Halves go up. */
  rounded = () => this.plus(HALF).floor();
  isCentAtMost = () => this.min(CENT) === this && this.max(ZERO.minus(CENT)) === this;
  toNumber = () => Number(this.n / this.d);

  /** A half that a double can't tell from its neighbours may go either way. */
  roundings = () => [
    ...new Set([this.minus(HAIR).rounded().toNumber(), this.plus(HAIR).rounded().toNumber()]),
  ];
}

const ZERO = new Fraction(0n);
const ONE = new Fraction(1n);
const HUNDRED = new Fraction(100n);
const CENT = new Fraction(1n, 100n);
const HALF = new Fraction(1n, 2n);
const HAIR = new Fraction(1n, 1_000_000n);

function sum(fractions: readonly Fraction[]): Fraction {
  return fractions.reduce((total, fraction) => total.plus(fraction), ZERO);
}
