import { priceTimesQty } from './quantity';

export const ROUNDING_MODES = ['off', 'up', 'down', 'nearest'] as const;
export type RoundingMode = (typeof ROUNDING_MODES)[number];
export type PriceMode = 'exclude' | 'include';
export type TaxType = 'pb1' | 'ppn' | 'custom';

/** The charges that price one order. */
export interface Tariff {
  tax_type?: TaxType | null;
  tax_rate: number | null;
  service_charge_rate: number | null;
  price_mode: PriceMode | null;
  rounding_mode: RoundingMode | null;
  rounding_to: number | null;
}

/** What the totals read of a line. */
export interface PricedLine {
  unit_price: number;
  quantity: number;
  discount?: { amount: number } | null;
  /** Only 0 exempts. */
  is_taxable?: number | null;
  is_service_charged?: number | null;
}

export interface OrderTotals {
  subtotal: number;
  discountAmount: number;
  loyaltyDiscountAmount: number;
  serviceChargeAmount: number;
  taxAmount: number;
  roundingAmount: number;
  total: number;
  taxIncluded: boolean;
}

/**
 * Prices an order. The order of the steps and each rounding are a contract: the cashier, the stored
 * order, the server and every report must come to the same rupiah.
 */
export function calculateOrderTotals(
  lines: readonly PricedLine[],
  tariff: Tariff,
  orderDiscounts: readonly { amount: number }[] = [],
  memberDiscount = 0,
): OrderTotals {
  const gross = sumLineGross(lines);
  const lineDiscounts = sumLineDiscounts(lines);
  const afterLines = Math.max(0, gross - lineDiscounts);
  const wanted = orderDiscounts.reduce((sum, discount) => sum + positiveOrZero(discount.amount), 0);
  const ordered = Math.min(wanted, afterLines);
  // The member's discount comes last and takes only what the others have left.
  const member = Math.min(positiveOrZero(memberDiscount), Math.max(0, afterLines - ordered));
  const discountAmount = roundRupiah(lineDiscounts + ordered);
  const loyaltyDiscountAmount = roundRupiah(member);
  // Two discounts of half a rupiah that cover the whole bill round to one more than it.
  const shownNet = gross - discountAmount - loyaltyDiscountAmount;
  const net = Math.max(0, shownNet);

  const { service, tax } = chargesOf(lines, tariff, roundRupiah(ordered + member));
  const taxIncluded = tariff.price_mode === 'include';
  const exact = taxIncluded ? net : net + service + tax;
  const total = roundRupiah(roundToStep(exact, tariff.rounding_mode, tariff.rounding_to));
  const serviceChargeAmount = roundRupiah(service);
  const taxAmount = roundRupiah(tax);
  const shown = taxIncluded ? shownNet : shownNet + serviceChargeAmount + taxAmount;
  return {
    subtotal: roundRupiah(gross),
    discountAmount,
    loyaltyDiscountAmount,
    serviceChargeAmount,
    taxAmount,
    // Takes up the difference between the rounded sum and the sum of the rounded, too.
    roundingAmount: roundRupiah(total - shown),
    total,
    taxIncluded,
  };
}

export function lineAmount(line: PricedLine): number {
  return priceTimesQty(positiveOrZero(line.unit_price), positiveOrZero(line.quantity));
}

export function sumLineGross(lines: readonly PricedLine[]): number {
  return lines.reduce((sum, line) => sum + lineAmount(line), 0);
}

export function sumLineDiscounts(lines: readonly PricedLine[]): number {
  return lines.reduce((sum, line) => sum + lineDiscount(line), 0);
}

/** What the lines leave for discounts on the whole order. */
export function sumLineNet(lines: readonly PricedLine[]): number {
  return Math.max(0, sumLineGross(lines) - sumLineDiscounts(lines));
}

/** What the discounts of lines and order leave for the member's own, in whole rupiah as on the bill. */
export function memberBase(lines: readonly PricedLine[], orderDiscount: { amount: number } | null): number {
  const gross = sumLineGross(lines);
  const lineDiscounts = sumLineDiscounts(lines);
  const ordered = Math.min(positiveOrZero(orderDiscount?.amount), Math.max(0, gross - lineDiscounts));
  return Math.max(0, roundRupiah(gross) - roundRupiah(lineDiscounts + ordered));
}

/** What a discount leaves of an amount. On the screen, in whole rupiah, the three add up as on the bill. */
export function afterDiscount(amount: number, discount: number): number {
  return Math.max(0, amount - roundRupiah(discount));
}

/** Halves go up, also below zero. */
export function roundRupiah(value: number): number {
  return Number.isFinite(value) ? Math.round(value) + 0 : 0;
}

export function roundToStep(value: number, mode: string | null, step: number | null): number {
  const whole = Math.round(value);
  // A sum that lands a hair above a whole number must not be pushed to the next step.
  const clean = Number.isFinite(value) && Math.abs(value - whole) <= 0.000001 ? whole : value;
  const size = Number(step) || 0;
  if (mode === 'off' || size <= 0) return clean;
  const steps = clean / size;
  if (mode === 'up') return Math.ceil(steps) * size;
  if (mode === 'down') return Math.floor(steps) * size;
  return Math.round(steps) * size;
}

/** What a rounding rule does, told by one bill. */
export function roundingExampleText(mode: string, step: number): string {
  const sample = 150_140;
  if (mode === 'off' || step <= 0) {
    return `Total tidak dibulatkan. Contoh: total ${dotted(sample)} ditagih ${dotted(sample)}.`;
  }
  const billed = roundToStep(sample, mode, step);
  const change = billed - sample;
  const text = change === 0 ? 'tetap' : change < 0 ? `turun ${dotted(-change)}` : `naik ${dotted(change)}`;
  return `Contoh: total ${dotted(sample)} ditagih ${dotted(billed)}, ${text}.`;
}

interface LabelOptions {
  short?: boolean;
  included?: boolean;
}

export function taxLabel(
  type: string | null | undefined,
  rate: number | null,
  options: LabelOptions = {},
): string {
  const names: Record<string, string> = { pb1: options.short ? 'PB1' : 'PB1 (Pajak Restoran)', ppn: 'PPN' };
  return chargeLabel(names[type ?? ''] ?? 'Pajak', rate, options);
}

export function serviceChargeLabel(rate: number | null, options: LabelOptions = {}): string {
  return chargeLabel(options.short ? 'Service' : 'Service Charge', rate, options);
}

/** The money side of a stored order, after its total. */
export interface OrderMoney {
  total: number | null;
  deposit_amount?: number | null;
  dp_saldo?: number | null;
  tip_amount?: number | null;
}

export function depositApplied(order: OrderMoney): number {
  return Math.min(positiveOrZero(order.deposit_amount), positiveOrZero(order.total));
}

export function amountDue(order: OrderMoney): number {
  return Math.max(0, positiveOrZero(order.total) - positiveOrZero(order.deposit_amount));
}

/** A deposit never pays a tip. */
export function amountDueWithTip(order: OrderMoney): number {
  return amountDue(order) + positiveOrZero(order.tip_amount);
}

export function depositLineLabel(order: OrderMoney): string {
  return positiveOrZero(order.dp_saldo) > 0 ? 'Dibayar saldo member' : 'DP diterima';
}

export function afterTotalRows(order: OrderMoney): {
  rows: { label: string; value: number }[];
  paid: number | null;
} {
  const deposit = depositApplied(order);
  const tip = positiveOrZero(order.tip_amount);
  const rows = [
    ...(deposit > 0 ? [{ label: depositLineLabel(order), value: -deposit }] : []),
    ...(tip > 0 ? [{ label: 'Tip pelayan', value: tip }] : []),
  ];
  return { rows, paid: rows.length > 0 ? amountDueWithTip(order) : null };
}

export function cashTenderCheck(order: OrderMoney, tendered: number) {
  const toPay = amountDueWithTip(order);
  const enough = Number.isFinite(tendered) && tendered >= toPay;
  return { bill: amountDue(order), toPay, enough, change: enough ? tendered - toPay : 0 };
}

/** Spreads the order's discounts over the lines by what each has left, and charges what remains. */
function chargesOf(
  lines: readonly PricedLine[],
  tariff: Tariff,
  spread: number,
): { service: number; tax: number } {
  const nets = lines.map((line) => Math.max(0, lineAmount(line) - lineDiscount(line)));
  const all = nets.reduce((sum, net) => sum + net, 0);
  const serviceRate = positiveOrZero(tariff.service_charge_rate) / 100;
  const taxRate = positiveOrZero(tariff.tax_rate) / 100;
  let service = 0;
  let tax = 0;
  for (const [index, line] of lines.entries()) {
    const net = nets[index]!;
    const base = Math.max(0, net - (all > 0 ? spread * (net / all) : 0));
    const s = line.is_service_charged === 0 ? 0 : serviceRate;
    const t = line.is_taxable === 0 ? 0 : taxRate;
    const bare = tariff.price_mode === 'include' ? base / ((1 + s) * (1 + t)) : base;
    service += bare * s;
    tax += (bare + bare * s) * t;
  }
  return { service, tax };
}

function lineDiscount(line: PricedLine): number {
  return line.discount ? Math.min(lineAmount(line), positiveOrZero(line.discount.amount)) : 0;
}

/** Amounts and rates as they count: what is missing, broken or below zero is nothing. */
export function positiveOrZero(value: number | null | undefined): number {
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : 0;
}

function chargeLabel(name: string, rate: number | null, { included }: LabelOptions): string {
  const percent = positiveOrZero(rate);
  const shown = percent > 0 ? ` ${String(Math.round(percent * 100) / 100).replace('.', ',')}%` : '';
  return `${name}${shown}${included ? ' · sudah termasuk' : ''}`;
}

function dotted(value: number): string {
  return `Rp ${String(value).replace(/\B(?=(\d{3})+$)/g, '.')}`;
}
