/*
 * Holds the texts, colours and starting values for editing a loyalty programme, and the two
 * operations that change its list of tiers. Both return a new array and leave the given one alone,
 * so the read-only defaults can be passed in directly. They keep tier_order in step with the
 * position in the list, counted from 1. New tiers, the defaults included, are built by one helper
 * that fills the remaining fields.
 */
import type { TierBasis } from './loyalty-rules';

/** What decides a member's tier, as the owner reads it. */
export const TIER_BASIS_TEXT = {
  points: {
    title: 'Poin terkumpul',
    unit: 'poin',
    explanation: 'Naik tingkat setelah mengumpulkan sejumlah poin.',
  },
  spend: {
    title: 'Total belanja',
    unit: 'rupiah belanja',
    explanation: 'Naik tingkat berdasarkan jumlah rupiah yang sudah dibelanjakan.',
  },
  visits: {
    title: 'Jumlah kunjungan',
    unit: 'kunjungan',
    explanation: 'Naik tingkat berdasarkan berapa kali bertransaksi, berapa pun nilainya.',
  },
} as const satisfies Record<TierBasis, unknown>;

/**
 * The order matters: withNextTier picks by the number of tiers so far, so moving an entry changes
 * the colour that the next tier gets.
 */
export const TIER_COLORS = [
  { name: 'Abu', color: '#94A3B8' },
  { name: 'Kuning', color: '#F59E0B' },
  { name: 'Oranye', color: '#F97316' },
  { name: 'Merah', color: '#EF4444' },
  { name: 'Ungu', color: '#8B5CF6' },
  { name: 'Biru', color: '#3B82F6' },
  { name: 'Hijau', color: '#10B981' },
  { name: 'Pink', color: '#EC4899' },
] as const;

/** Of members who have no tier yet, and of tiers without a colour. */
export const NO_TIER_COLOR = '#94A3B8';
/**
 * For callers to keep to; withNextTier adds a tier whatever the count.
 */
export const MAX_TIERS = 5;

export interface TierForm {
  /**
   * Absent on tiers built here; withoutTier carries an existing one over.
   */
  id?: string;
  tier_order: number;
  name: string;
  color: string;
  min_points: number;
  min_spend: number;
  min_visits: number;
  discount_pct: number;
  discount_cap: number;
  birthday_discount_pct: number;
  birthday_discount_cap: number;
  birthday_window_days: number;
}

/**
 * The const assertion keeps the field names as literals, so the result of thresholdField can index
 * a TierForm with its type intact.
 */
const THRESHOLD = { points: 'min_points', spend: 'min_spend', visits: 'min_visits' } as const;

export function thresholdField(basis: TierBasis): (typeof THRESHOLD)[TierBasis] {
  return THRESHOLD[basis];
}

/** What a new programme begins with. */
export const DEFAULT_LOYALTY_TIERS: readonly TierForm[] = [
  tier(1, 'Silver', '#94A3B8', [0, 0, 0], [3, 20_000], [10, 30_000]),
  tier(2, 'Gold', '#F59E0B', [500, 1_000_000, 10], [7, 50_000], [15, 75_000]),
  tier(3, 'Platinum', '#8B5CF6', [2000, 5_000_000, 30], [12, 100_000], [20, 150_000]),
];

/** One more tier, a step above the last. */
export function withNextTier(tiers: readonly TierForm[]): TierForm[] {
  const place = tiers.length + 1;
  // Last by position, not by threshold. With an empty list the steps are counted from 0.
  const last = tiers.at(-1);
  const above = [
    (last?.min_points ?? 0) + 500,
    (last?.min_spend ?? 0) + 500_000,
    (last?.min_visits ?? 0) + 5,
  ];
  // The remainder starts the palette over after its last colour, so the index always hits an entry
  // and the assertion holds.
  const color = TIER_COLORS[tiers.length % TIER_COLORS.length]!.color;
  return [...tiers, tier(place, `Tier ${place}`, color, above, [5, 30_000], [10, 50_000])];
}

/** The tier that becomes the first is open to everybody: its thresholds have no field there. */
export function withoutTier(tiers: readonly TierForm[], place: number): TierForm[] {
  // The second index counts what is left after the filter, which closes the gap: removing place 1
  // of three gives the old third tier the order 2. A place outside the list removes nothing.
  return tiers
    .filter((_, at) => at !== place)
    .map((one, at) => ({
      ...one,
      tier_order: at + 1,
      ...(at === 0 ? { min_points: 0, min_spend: 0, min_visits: 0 } : {}),
    }));
}

/**
 * The three groups are the thresholds (points, spend, visits), the member discount and the
 * birthday discount, the last two as percent and cap. An entry left out of a group becomes 0.
 */
function tier(
  tier_order: number,
  name: string,
  color: string,
  [min_points = 0, min_spend = 0, min_visits = 0]: readonly number[],
  [discount_pct = 0, discount_cap = 0]: readonly number[],
  [birthday_discount_pct = 0, birthday_discount_cap = 0]: readonly number[],
): TierForm {
  return {
    tier_order,
    name,
    color,
    min_points,
    min_spend,
    min_visits,
    discount_pct,
    discount_cap,
    birthday_discount_pct,
    birthday_discount_cap,
    birthday_window_days: 7,
  };
}
