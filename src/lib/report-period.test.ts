/*
 * Checks that each preset becomes the right pair of UTC moments when days are counted in UTC+7,
 * where midnight falls at 17:00Z.
 */
import { expect, test } from 'vitest';
import { reportDateRange, type PeriodPreset } from './report-period';

// At 18:00Z on 1 May it is already 2 May there, so seven days counting today begin on 26 April.
test.each<[PeriodPreset, string, string, string]>([
  ['today', '2024-05-01T17:00:00Z', '2024-05-01T17:00:00.000Z', '2024-05-02T16:59:59.999Z'],
  ['7d', '2024-05-01T18:00:00Z', '2024-04-25T17:00:00.000Z', '2024-05-02T16:59:59.999Z'],
  ['30d', '2024-03-01T05:00:00Z', '2024-01-31T17:00:00.000Z', '2024-03-01T16:59:59.999Z'],
  ['this_month', '2024-03-31T20:00:00Z', '2024-03-31T17:00:00.000Z', '2024-04-01T16:59:59.999Z'],
  ['this_year', '2024-12-31T18:00:00Z', '2024-12-31T17:00:00.000Z', '2025-01-01T16:59:59.999Z'],
])('%s, asked at %s, is the time from %s to %s', (preset, now, from, to) => {
  expect(reportDateRange(preset, new Date(now))).toEqual({ from, to });
});
