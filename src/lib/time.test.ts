/*
 * Pins the business day to WIB whatever zone the machine runs in, and with it the order numbers
 * that carry that day. The last table covers the rounding of rupiah amounts.
 */
import { describe, expect, test } from 'vitest';
import { formatRupiah } from './money/money';
import { formatOrderNumber } from './order/order-number';
import { formatDateTime, msUntilWibMidnight, wibDate, wibDayBounds, wibTimeHm, wibWeekday } from './time';

describe('business time', () => {
  test('a day begins at midnight in WIB, seven hours before UTC', () => {
    // In WIB this is 23:59:59.999, one millisecond before midnight; the other moment is already
    // 00:30 on Saturday.
    const lateEvening = '2026-12-04T16:59:59.999Z';
    const pastMidnight = '2026-12-04T17:30:00Z';
    expect([wibDate(lateEvening), msUntilWibMidnight(lateEvening)]).toEqual(['2026-12-04', 1]);
    expect([wibDate(pastMidnight), wibTimeHm(pastMidnight), wibWeekday(pastMidnight)]).toEqual([
      '2026-12-05',
      '00:30',
      6,
    ]);
    expect(wibDayBounds('2026-12-05')).toEqual(['2026-12-04T17:00:00.000Z', '2026-12-05T17:00:00.000Z']);
  });

  test('what SQL stamped itself is read in the same zone as the rest', () => {
    const stamped = formatDateTime('2026-12-04 17:30:00');
    expect(stamped).toBe(formatDateTime(new Date('2026-12-04T17:30:00Z')));
    // The day and clock stay open because formatDateTime uses the device's own zone; only month
    // and year are the same everywhere.
    expect(stamped).toMatch(/^\d\d\/12\/2026 \d\d\.\d\d$/);
    expect([formatDateTime('kapan-kapan'), formatDateTime(null)]).toEqual(['-', '-']);
  });

  test('order numbers carry the business day and keep long sequences whole', () => {
    const date = '2026-12-04T17:30:00Z';
    expect(formatOrderNumber({ deviceCode: 'T1', date, sequence: 7 })).toBe('T1-20261205-0007');
    expect(formatOrderNumber({ deviceCode: 'T1', date, sequence: 10234 })).toBe('T1-20261205-10234');
  });
});

// Halves round upwards, so -2500.5 becomes -2.500, and -0.4 loses its minus.
test.each([
  [2345678.5, 'Rp\u00a02.345.679'],
  [-2500.5, '-Rp\u00a02.500'],
  [-0.4, 'Rp\u00a00'],
  [Number.NaN, 'Rp 0'],
  ['5000', 'Rp 0'],
])('%s is shown as %s', (value, shown) => {
  expect(formatRupiah(value)).toBe(shown);
});
