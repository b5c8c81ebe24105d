/*
 * Checks how typed days and clock times are read into their stored form, with null for what is
 * none, and how signs are put in during typing.
 */
import { expect, test } from 'vitest';
import { readTypedClock, readTypedDay, withSigns } from './typed-time';

// 29/2/2026 would roll over into March and is therefore refused. The year 45 means 1945 while 2045
// lies more than ten years ahead.
test.each([
  ['23/12/2026', '2026-12-23'],
  ['3-1-2026', '2026-01-03'],
  ['231226', '2026-12-23'],
  ['23122026', '2026-12-23'],
  [' 2026-12-23 ', '2026-12-23'],
  ['17/8/45', '1945-08-17'],
  ['29/2/2028', '2028-02-29'],
  ['29/2/2026', null],
  ['31/04/2026', null],
  ['12/23/2026', null],
  ['23/12', null],
  ['23/12/202', null],
  ['0/1/2026', null],
  ['', null],
])('the day %o is %o', (typed, day) => {
  expect(readTypedDay(typed)).toBe(day);
});

test.each([
  ['9.41', '09:41'],
  ['09:41', '09:41'],
  ['941', '09:41'],
  ['2359', '23:59'],
  ['7', '07:00'],
  ['24.00', null],
  ['9.60', null],
  ['9.4', null],
  ['', null],
])('the time %o is %o', (typed, clock) => {
  expect(readTypedClock(typed)).toBe(clock);
});

test('signs come by themselves while typing, and an edit in the middle keeps its place', () => {
  // Feeds each result back as the text before the next key, so '23' and '1' give '23/1'.
  const typeAll = (keys: string, sign: string) =>
    keys.split('').reduce((text, key) => withSigns(text + key, text, sign), '');
  expect([typeAll('23122026', '/'), typeAll('23/12/2026', '/'), typeAll('0941', '.')]).toEqual([
    '23/12/2026',
    '23/12/2026',
    '09.41',
  ]);
  expect(withSigns('2/12/2026', '23/12/2026', '/')).toBe('2/12/2026');
  expect(withSigns('23/12', '23/122', '/')).toBe('23/12');
});
