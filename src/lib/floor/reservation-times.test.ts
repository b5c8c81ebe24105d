/*
 * Pins booking times at their exact limits, with each moment passed in, so no result depends on
 * when the tests run.
 */
import { expect, test } from 'vitest';
import { doStaysMeet, firstArrival, hasPassed } from './reservation-times';

// From 19:00 on the offer is the next half hour; at 23:30 that would be 24:00, so tomorrow's 19:00
// comes instead.
test.each([
  ['09:10', '2026-05-31', '19:00'],
  ['18:59', '2026-05-31', '19:00'],
  ['19:00', '2026-05-31', '19:30'],
  ['19:42', '2026-05-31', '20:00'],
  ['23:29', '2026-05-31', '23:30'],
  ['23:30', '2026-06-01', '19:00'],
])('at %s guests are offered a table on %s at %s, which is still to come', (now, date, arrival) => {
  expect(firstArrival(Date.parse(`2026-05-31T${now}:00+07:00`))).toEqual({ date, arrival });
});

// The minute 20:00 isn't over at 20:00:30, and tomorrow's 03:15 isn't because the dates differ.
test.each([
  ['2026-05-31', '03:15', true],
  ['2026-05-31', '19:59', true],
  ['2026-05-31', '20:00', false],
  ['2026-06-01', '03:15', false],
  ['2026-05-31', '', false],
])('at eight in the evening, on %s "%s" is over: %s', (date, clock, isOver) => {
  expect(hasPassed(date, clock, Date.parse('2026-05-31T20:00:30+07:00'))).toBe(isOver);
});

// 17:00 plus 121 minutes ends at 19:01, one minute inside. An empty time becomes NaN, which fails
// both comparisons.
test.each([
  ['2026-05-31', '17:00', 90, false],
  ['2026-05-31', '17:00', 121, true],
  ['2026-05-31', '20:59', 120, true],
  ['2026-05-31', '21:00', 120, false],
  ['2026-05-30', '23:00', 1201, true],
  ['2026-05-31', '', 120, false],
])('who comes on %s at %s for %i minutes meets guests of 19.00 to 21.00: %s', (day, time, minutes, meets) => {
  const guests = { reservation_date: '2026-05-31', arrival_time: '19:00', minutes: 120 };
  const others = { reservation_date: day, arrival_time: time, minutes };
  expect([doStaysMeet(others, guests), doStaysMeet(guests, others)]).toEqual([meets, meets]);
});
