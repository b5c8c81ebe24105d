/*
 * Checks the loyalty arithmetic at its edges: rounding of discounts and points, the birthday
 * window, the choice of a tier and the cutoff for inactive members. Dates are passed in, so the
 * day of the run doesn't matter.
 */
import { expect, test } from 'vitest';
import {
  computeLoyaltyDiscount,
  inactivityCutoff,
  isWithinBirthdayWindow,
  pickTierForValue,
  pointsFor,
} from './loyalty-rules';

// Half a rupiah rounds up: 3 % of 150 is 4.5 and gives 5. At 7 %, a million would earn 70,000,
// which the cap cuts to 50,000 and a cap of 0 leaves whole.
test.each([
  [100_000, 7, 50_000, 7_000],
  [1_000_000, 7, 50_000, 50_000],
  [1_000_000, 7, 0, 70_000],
  [150, 3, 0, 5],
  // 1.149,9999… as a double, though exactly 1.150 and a half rupiah up.
  [50_022, 2.3, 0, 1_151],
  [100_000, 0, 0, 0],
])('Rp %i at %d %% with cap %i gives Rp %i off', (amount, percent, cap, discount) => {
  expect(computeLoyaltyDiscount(amount, percent, cap)).toBe(discount);
});

test('an amount that a ratio names earns its points in full', () => {
  // Tries 500 to 100,000 rupiah per point. The exact amount must give 1 point, and one rupiah
  // short of three must still give 2, so the allowance for rounding errors can't grow into a gift.
  const missed = Array.from({ length: 200 }, (_, index) => (index + 1) * 500).filter(
    (perPoint) => pointsFor(perPoint, 1 / perPoint) !== 1 || pointsFor(perPoint * 3 - 1, 1 / perPoint) !== 2,
  );
  expect(missed).toEqual([]);
});

// 05:00 UTC is noon in WIB, well inside the day. Both ends of the window count, so day 7 is in and
// day 8 is out.
test.each([
  ['today', '1990-06-10', 0, '2026-06-10T05:00:00Z', true],
  ['in 7 days', '1990-06-17', 7, '2026-06-10T05:00:00Z', true],
  ['in 8 days', '1990-06-18', 7, '2026-06-10T05:00:00Z', false],
  ['yesterday', '1990-06-09', 7, '2026-06-10T05:00:00Z', false],
  ['after New Year', '1990-01-03', 7, '2026-12-31T05:00:00Z', true],
  // 23.30 UTC is already the next day at the counter.
  ['today by the clock of the business', '1990-06-11', 0, '2026-06-10T23:30:00Z', true],
  ['29 February in a common year', '1992-02-29', 0, '2026-03-01T05:00:00Z', true],
  ['unreadable', '17-06-1990', 90, '2026-06-10T05:00:00Z', false],
  ['impossible', '1990-13-10', 90, '2026-06-10T05:00:00Z', false],
])('a birthday %s', (_when, birthDate, windowDays, now, isWithin) => {
  expect(isWithinBirthdayWindow(birthDate, windowDays, new Date(now))).toBe(isWithin);
});

test('a member belongs to the highest tier reached', () => {
  // Gold and Platinum ask for the same spend, so there tier_order has to decide.
  const tiers = [
    { tier_order: 1, name: 'Silver', min_points: 0, min_spend: 0 },
    { tier_order: 2, name: 'Gold', min_points: 500, min_spend: 1_000_000 },
    { tier_order: 3, name: 'Platinum', min_points: 2_000, min_spend: 1_000_000 },
  ];
  const named = [499, 500, 1_999, 2_000].map((points) => pickTierForValue(points, tiers, 'points')?.name);
  expect(named).toEqual(['Silver', 'Gold', 'Gold', 'Platinum']);
  expect(pickTierForValue(1_000_000, tiers, 'spend')?.name).toBe('Platinum');
  // Ten points reach neither tier, so the first of the list is the answer.
  expect(pickTierForValue(10, tiers.slice(1), 'points')?.name).toBe('Gold');
  expect(pickTierForValue(10, [], 'points')).toBeNull();
});

test('a day that the month before lacks runs on into the next one', () => {
  // Month 4 is May. Three months back would be 31 February, which in 2026 runs on to 3 March.
  const cutoff = inactivityCutoff(3, new Date(2026, 4, 31, 12));
  expect([cutoff.getMonth() + 1, cutoff.getDate()]).toEqual([3, 3]);
});
