/*
 * Checks how typed phone numbers are tidied, accepted by the field and judged fit for a personal
 * code.
 */
import { expect, test } from 'vitest';
import { hpBisaKodePribadi, isPhoneEmptyOrValid, rapikanHP } from './phone-field';

test.each([
  ['+62 812-7000-0055', '081270000055', true],
  ['0812 7000 0055', '081270000055', true],
  ['62', '0', false],
  ['0812 700', '0812700', false],
])('%s tidies to %s', (typed, hp, sah) => {
  expect(rapikanHP(typed)).toEqual({ hp, sah });
});

// Refused are repeated digits, also after a four-digit prefix, and runs up or down. 08901234
// counts upwards too, but passes because runs are judged from ten digits on.
test.each([
  ['0812 7000 0055', true],
  ['+62 (812) 7000.0055', true],
  ['0888 888 888', false],
  ['0812 1111 1111', false],
  ['0812345678', false],
  ['0898765432', false],
  ['08901234', true],
  ['0812 7000 0055 rumah', false],
  ['', false],
])('%s may carry a personal code: %s', (typed, may) => {
  expect(hpBisaKodePribadi(typed)).toBe(may);
});

test.each([
  ['', true],
  [' (0812) 7000-555 ', true],
  ['0812 700', false],
  ['0812345678901234', false],
  ['0812 7000 rumah', false],
])('the field accepts "%s": %s', (typed, isFine) => {
  expect(isPhoneEmptyOrValid(typed)).toBe(isFine);
});
