/*
 * Checks how the tier list grows and shrinks, starting from the three defaults.
 */
import { expect, test } from 'vitest';
import { DEFAULT_LOYALTY_TIERS, withNextTier, withoutTier } from './loyalty-form';

test('the next tier stands a step above the last, in the next colour', () => {
  // Platinum's 2000 points, 5,000,000 rupiah and 30 visits each rise by one step; three existing
  // tiers pick the colour at index 3.
  expect(withNextTier(DEFAULT_LOYALTY_TIERS).at(-1)).toMatchObject({
    tier_order: 4,
    name: 'Tier 4',
    color: '#EF4444',
    min_points: 2500,
    min_spend: 5_500_000,
    min_visits: 35,
  });
});

// Without Silver, Gold drops from 500 points to 0, while Platinum keeps its 2000.
test('whoever becomes the first tier is open to everybody', () => {
  expect(withoutTier(DEFAULT_LOYALTY_TIERS, 0)).toMatchObject([
    { tier_order: 1, name: 'Gold', min_points: 0, min_spend: 0, min_visits: 0 },
    { tier_order: 2, name: 'Platinum', min_points: 2000 },
  ]);
});
