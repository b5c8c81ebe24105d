/*
 * Checks what typed text becomes for the printer, and the head of a picture command.
 */
import { expect, test } from 'vitest';
import { buildBitmapCommand, encodeText, teksAmanPrinter } from './escpos';

test.each([
  ['Café — 10½ × 2', 'Cafe - 101/2 x 2'],
  ['Rp\u00a010.000…', 'Rp 10.000...'],
  ['Ayam 👩🏽‍🍳 enak 🇮🇩©™', 'Ayam  enak (c)TM'],
  ['قهوة 咖啡', '???? ??'],
  ['pedas\u001b@\u001dV\u0001\t\u007f!', 'pedas @ V   !'],
  ['baris\r\nbaru', 'baris\r\nbaru'],
])('%j is printed as %j', (text, printed) => {
  expect(teksAmanPrinter(text)).toBe(printed);
  // One byte for each printed letter, so columns can be counted on the replaced text.
  expect(encodeText(text)).toHaveLength(printed.length);
});

test('a picture tells its size, low byte first', () => {
  const command = buildBitmapCommand(Uint8Array.of(1, 2), 48, 300);
  // 300 is 1 * 256 + 44, hence 44, 1; the two picture bytes follow unchanged.
  expect([...command]).toEqual([29, 118, 48, 0, 48, 0, 44, 1, 1, 2]);
});
