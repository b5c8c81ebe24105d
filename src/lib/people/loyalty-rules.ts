import { wibDate } from '@/lib/time';

const TIER_BASES = ['points', 'spend', 'visits'] as const;
/** What decides a member's tier. */
export type TierBasis = (typeof TIER_BASES)[number];

export interface TierThresholds {
  tier_order: number;
  min_points?: number | null;
  min_spend?: number | null;
  min_visits?: number | null;
}

export interface MemberStanding {
  total_points?: number | null;
  total_spend?: number | null;
  visit_count?: number | null;
}

const DAY_MS = 24 * 60 * 60 * 1000;
/** Lifts a product such as 22.000 × 1/22.000 back over the whole number that it misses by a hair. */
const HAIR = 1e-9;

export function isTierBasis(text: string): text is TierBasis {
  return TIER_BASES.some((basis) => basis === text);
}

/** Without a programme, members stand by their points. */
export function tierBasisOf(program: { tier_basis: string } | null): TierBasis {
  return program && isTierBasis(program.tier_basis) ? program.tier_basis : 'points';
}

export function memberTierValue(member: MemberStanding, basis: TierBasis): number {
  const values = { points: member.total_points, spend: member.total_spend, visits: member.visit_count };
  return values[basis] ?? 0;
}

export function tierThreshold(tier: TierThresholds, basis: TierBasis): number {
  const thresholds = { points: tier.min_points, spend: tier.min_spend, visits: tier.min_visits };
  return thresholds[basis] ?? 0;
}

/** The highest tier that the value reaches; below all of them, the first of the list. */
export function pickTierForValue<Tier extends TierThresholds>(
  value: number,
  tiers: readonly Tier[],
  basis: TierBasis,
): Tier | null {
  const highestFirst = tiers.toSorted(
    (a, b) => tierThreshold(b, basis) - tierThreshold(a, basis) || b.tier_order - a.tier_order,
  );
  return highestFirst.find((tier) => tierThreshold(tier, basis) <= value) ?? tiers[0] ?? null;
}

/** Preview, credit and the ratio on the settings screen all count points here. */
export function pointsFor(amount: number, pointsPerRupiah: number): number {
  return Math.floor(amount * pointsPerRupiah + HAIR);
}

/** The member discount in whole rupiah. A cap of 0 is no cap. */
export function computeLoyaltyDiscount(amount: number, percent: number, cap: number): number {
  return Math.floor(exactLoyaltyDiscount(amount, percent, cap) + 0.5 + HAIR);
}

export function exactLoyaltyDiscount(amount: number, percent: number, cap: number): number {
  if (percent <= 0) return 0;
  const discount = (amount * percent) / 100;
  return cap > 0 ? Math.min(discount, cap) : discount;
}

/** Who bought last before this moment counts as inactive. */
export function inactivityCutoff(months: number, now = new Date()): Date {
  const cutoff = new Date(now);
  cutoff.setMonth(cutoff.getMonth() - months);
  return cutoff;
}

/** Whether the birthday is today or within the next days of the window, by the WIB calendar. */
export function isWithinBirthdayWindow(
  birthDate: string | null | undefined,
  windowDays: number,
  now = new Date(),
): boolean {
  const [, monthText, dayText] = /^\d{4}-(\d\d)-(\d\d)/.exec(birthDate?.trim() ?? '') ?? [];
  const [month, day] = [Number(monthText), Number(dayText)];
  if (!(month >= 1 && month <= 12 && day >= 1 && day <= 31)) return false;
  const reach = Number.isFinite(windowDays) ? Math.max(0, Math.floor(windowDays)) : 0;
  const today = wibDate(now);
  const year = Number(today.slice(0, 4));
  return [year, year + 1].some((birthdayYear) => {
    const daysLeft = Math.round((Date.UTC(birthdayYear, month - 1, day) - Date.parse(today)) / DAY_MS);
    return daysLeft >= 0 && daysLeft <= reach;
  });
}
