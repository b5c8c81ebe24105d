/*
 * Checks the selling price worked out from cost and profit, and the conversion between the two
 * profit bases.
 */
import { expect, test } from 'vitest';
import { equivalentProfitPercent, priceFromHpp } from './selling-price';

// 3000 plus 15 % is 3450, exactly between two hundreds, and goes up to 3500. A margin of 99.95 %
// exceeds the limit of 99.9 and gives null, whereas a markup may pass 100 %.
test.each([
  [10_000, 30, 'markup', 13_000],
  [10_000, 30, 'margin', 14_300],
  [12_500, 25, 'markup', 15_600],
  [7250, 10, 'markup', 8000],
  [3000, 15, 'markup', 3500],
  [10_000, 99.9, 'margin', 10_000_000],
  [10_000, 99.95, 'margin', null],
  [10_000, 150, 'markup', 25_000],
  [0, 30, 'markup', null],
  [10_000, 0, 'markup', null],
  [Number.NaN, 30, 'markup', null],
] as const)('a cost of %d with %d %% %s sells at %s', (hpp, percent, basis, price) => {
  expect(priceFromHpp(hpp, percent, basis)).toBe(price);
});

test.each([
  [30, 'markup', 23.1],
  [25, 'margin', 33.3],
] as const)('%d %% %s is %d %% on the other basis', (percent, basis, other) => {
  expect(equivalentProfitPercent(percent, basis)).toBeCloseTo(other, 1);
});
