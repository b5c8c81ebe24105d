/*
 * Feeds the scanner test typed text with total durations, so no real keys or timers are needed.
 */
import { expect, test } from 'vitest';
import { isScanned } from './key-burst';

const EVEN = (pace: number) => (text: string) => text.length * pace;

// Trailing zeros count as one key: 1500000 is three keys in 480 ms, 160 each and too slow. At 80
// ms a key only seven digits in a row pass as scanned.
test.each([
  ['a fast scanner', '8991002000011', EVEN(2), true],
  ['a short code of one’s own', 'A12', EVEN(10), true],
  ['a wireless scanner with a late key', '8991001', () => 7 * 10 + 60, true],
  ['a slow scanner', '8991002000011', EVEN(80), true],
  ['a quick hand that types a name', 'Budi', EVEN(80), false],
  ['a quick hand that types a phone number', '081234567890', EVEN(130), false],
  ['an amount with a key for thousands', '1500000', () => 4 * 120, false],
  ['a small amount with such a key', '5000', () => 2 * 100, false],
] as const)('%s with Enter behind it is told from the other: %s', (_, text, msOf, isCode) => {
  expect(isScanned(text, msOf(text), true)).toBe(isCode);
});

// Without an ending key, six characters are needed, and one to six digits alone may be a PIN.
test.each([
  ['8991002', true],
  ['KP-001', true],
  ['123456', false],
])('where nothing follows, %s at once is a code unless it may be a PIN: %s', (text, isCode) => {
  expect(isScanned(text, text.length * 2, false)).toBe(isCode);
});
