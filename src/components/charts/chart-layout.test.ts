import { expect, test } from 'vitest';
import { formatShortAmount } from '@/lib/sales-chart';
import { layOutChart } from './chart-layout';

const days = (count: number) => Array.from({ length: count }, (_, day) => String(day + 1).padStart(2, '0'));

test.each([
  ['a week on a phone', 326, 7, 9_000_000, { hasAmounts: true, named: [0, 1, 2, 3, 4, 5, 6] }],
  ['a good week on a phone', 326, 7, 12_900_000, { hasAmounts: true }],
  ['a fortnight on a phone', 326, 14, 2_500_000, { hasAmounts: false }],
  ['a fortnight on a tablet', 760, 14, 2_500_000, { hasAmounts: true }],
  ['a year of large months on a phone', 326, 12, 55_600_000, { hasAmounts: false }],
  ['a month on a tablet', 560, 30, 300, { hasAmounts: false }],
])('%s has as many labels as fit', (_, width, count, value, expected) => {
  const labels = days(count);
  const layout = layOutChart({
    width,
    labels,
    values: labels.map(() => value),
    say: formatShortAmount,
    mayCarryAmounts: true,
  });
  expect(layout).toMatchObject(expected);
  expect(layout.named.at(-1)).toBe(count - 1);
  expect(layout.named.length * 16).toBeLessThan(width);
});

test.each([
  [[1], ['0', '1']],
  [
    [3, 0],
    ['0', '1', '2', '3'],
  ],
  [[0], ['0', '1']],
  [[750], ['0', '200', '400', '600', '800']],
  [[1_300_000], ['0', '500rb', '1jt', '1,5jt']],
  [[3_880_000_000], ['0', '1M', '2M', '3M', '4M']],
  [
    [-40, 90],
    ['-50', '0', '50', '100'],
  ],
])('the axis of %j reads %j, each once', (values, marks) => {
  const layout = layOutChart({ width: 300, labels: days(values.length), values, say: formatShortAmount });
  expect(layout.marks.map(formatShortAmount)).toEqual(marks);
});
