import { expect, test } from 'vitest';
import { firstArrival } from './reservation-times';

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
