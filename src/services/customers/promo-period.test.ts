/*
 * Checks when a promotion runs, by date, hour and weekday on the WIB clock, and which promotions
 * apply without a code. Each row changes one aspect of a promotion that otherwise runs at any
 * time.
 */
import { expect, test } from 'vitest';
import { promotion, voucher } from '#test/promotions';
import { automaticPromotions, isPromotionActiveAt } from './promo-period';

// 2025-01-31 is a Friday.
test.each([
  [{}, '2025-01-31T12:00', true],
  [{ is_active: 0 }, '2025-01-31T12:00', false],
  [{ active_to: '2025-01-31T00:00:00Z' }, '2025-01-31T23:59', true],
  [{ active_to: '2025-01-31' }, '2025-02-01T00:00', false],
  [{ active_from: '2025-02-01' }, '2025-01-31T23:59', false],
  [{ active_from: '2025-02-01' }, '2031-02-01T00:00', true],
  [{ active_hours_start: '15:00', active_hours_end: '18:00' }, '2025-01-31T18:00:59', true],
  [{ active_hours_start: '15:00', active_hours_end: '18:00' }, '2025-01-31T18:01', false],
  [{ active_hours_start: '22:00', active_hours_end: '02:00' }, '2025-01-31T23:30', true],
  [{ active_hours_start: '22:00', active_hours_end: '02:00' }, '2025-01-31T01:15', true],
  [{ active_hours_start: '22:00', active_hours_end: '02:00' }, '2025-01-31T12:00', false],
  [{ active_hours_start: ' 9:30', active_hours_end: '10:00' }, '2025-01-31T09:29', false],
  [{ active_hours_start: '9:30', active_hours_end: '24:00' }, '2025-01-31T05:00', true],
  [{ active_hours_start: '15:00' }, '2025-01-31T05:00', true],
  [{ active_days: '1,2,3,4, 5' }, '2025-01-31T00:10', true],
  [{ active_days: '1,2,3,4,5' }, '2025-02-01T00:10', false],
  [{ active_days: '7,x' }, '2025-01-31T12:00', true],
] as const)('%o at %s WIB: %s', (changes, time, runs) => {
  // The offset is added here, so the times in the table are WIB whatever zone the machine uses.
  // Hours are compared to the minute, which is why 18:00:59 still falls within a window ending at
  // 18:00. Hours or days that can't be read, such as 24:00 or 7, restrict nothing.
  expect(isPromotionActiveAt(promotion(changes), new Date(`${time}+07:00`))).toBe(runs);
});

test('a promotion with a voucher never comes by itself', () => {
  const promotions = [promotion({ id: 'a' }), promotion({ id: 'b' }), promotion({ id: 'c', is_active: 0 })];
  const ids = (codes: Parameters<typeof automaticPromotions>[1]) =>
    automaticPromotions(promotions, codes, new Date()).map(({ id }) => id);
  // The voucher without a promotion holds nothing back, and c is missing because it is switched
  // off.
  expect(ids([voucher({ promotion_id: 'a' }), voucher({ promotion_id: null })])).toEqual(['b']);
  expect(ids([])).toEqual(['a', 'b']);
});
