import { expect, test } from 'vitest';
import { defaultShiftName } from './open-shift-form';

test.each([
  ['Malam', [0, 3, 17, 23]],
  ['Pagi', [4, 10]],
  ['Siang', [11, 16]],
])('shift "%s" is proposed at the hours %j', (name, hours) => {
  expect(hours.map(defaultShiftName)).toEqual(hours.map(() => name));
});
