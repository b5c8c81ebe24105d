/*
 * Checks which chart a period gets at each limit of its length, and how amounts are shortened
 * where rounding changes the unit.
 */
import { expect, test } from 'vitest';
import { wibDayEndIso, wibDayStartIso } from './report-period';
import { bucketSalesChart, formatShortAmount, type SalesChart } from './sales-chart';

// The last period is longer than 800 days, so only the two days with sales become points.
test.each<[from: string, to: string, SalesChart['bentuk'], points: number, first: string, last: string]>([
  ['2024-05-01', '2024-05-07', 'batang', 7, '01', '07'],
  ['2024-05-01', '2024-05-08', 'garis', 8, '01', '08'],
  ['2024-01-15', '2024-02-14', 'garis', 31, '15/01', '14/02'],
  ['2024-03-01', '2024-04-01', 'bulanan', 2, 'Mar', 'Apr'],
  ['2024-11-15', '2025-02-10', 'bulanan', 4, 'Nov 24', 'Feb 25'],
  ['2020-01-01', '2024-11-20', 'batang', 2, '11-14', '11-20'],
])('from %s to %s it shows "%s" with %d points', (from, to, bentuk, points, first, last) => {
  const day = (date: string, revenue: number) => ({ date, revenue, transaction_count: 1 });
  // The later day comes first, so the last case also needs the sorting. In the fifth, 14 November
  // lies one day before the period and must not count, though its month is shown.
  const days = [day(to, 5), day('2024-11-14', 1)];
  const chart = bucketSalesChart(days, { from: wibDayStartIso(from), to: wibDayEndIso(to) });
  expect(chart).toMatchObject({ bentuk });
  expect(chart.titik).toHaveLength(points);
  expect([chart.titik[0]!.label, chart.titik.at(-1)]).toEqual([
    first,
    expect.objectContaining({ label: last, value: 5, transaksi: 1 }),
  ]);
});

test.each([
  [1_250_000, '1,3jt'],
  [2_000_000, '2jt'],
  [999_500, '1jt'],
  [999_499, '999rb'],
  [15_400, '15rb'],
  [-2500, '-3rb'],
  [999_999_999, '1000jt'],
  [1_540_000_000, '1,5M'],
  [750, '750'],
])('%d is written as %s', (amount, text) => {
  expect(formatShortAmount(amount)).toBe(text);
});
