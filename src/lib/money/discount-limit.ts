/** The largest manual discount that needs no superior; 0 switches a limit off. */
export interface DiscountLimits {
  percent: number;
  amount: number;
}

export const DISCOUNT_LIMIT_KEYS = [
  'discount_approval_threshold_pct',
  'discount_approval_threshold_amount',
] as const;

export function discountLimits(
  settings: Readonly<Record<string, string | null | undefined>>,
): DiscountLimits {
  const [percent, amount] = DISCOUNT_LIMIT_KEYS;
  return { percent: numberOr(settings[percent], 10), amount: numberOr(settings[amount], 50_000) };
}

/** Compared in rupiah: as a quotient, 7 % of 100.000 comes out above 7. */
export function isOverPercentLimit(amount: number, base: number, { percent }: DiscountLimits): boolean {
  return percent > 0 && base > 0 && amount > (base * percent) / 100 + 0.01;
}

export function isOverAmountLimit(amount: number, limits: DiscountLimits): boolean {
  return limits.amount > 0 && amount > limits.amount;
}

function numberOr(text: string | null | undefined, fallback: number): number {
  const value = Number(text);
  return text?.trim() && Number.isFinite(value) ? value : fallback;
}
