/*
 * Checks which notes count as a sentence of the program: it must open the note and name something
 * shaped like a bill number.
 */
import { expect, test } from 'vitest';
import { isMadeOfOthers } from './bill-notes';

// A number needs a hyphen with a digit somewhere after it, so 'teman-teman' is none.
test.each([
  ['Dipisah dari nota T1-20261204-0007 meja 4', true],
  ['Dipisah dari nota P-000012 · Bagi rata 2 orang', true],
  ['Dipindah dari bill SRV-0A1B2C3D', true],
  ['Dipindah dari bill K2-20261204-0007 ke bill Arena', true],
  ['Sisa bill dari nota T1-20261204-0007, belum dibayar', true],
  ['Sisa bill kemarin digabung ya', false],
  ['Sisa bill dari nota kemarin, belum dibayar', false],
  ['Dipisah dari nota teman-teman ya', false],
  ['Dipindah dari meja 4', false],
  ['Tolong, dipisah dari nota T1-20261204-0007', false],
  [null, false],
])('"%s" tells of dishes from another bill: %s', (notes, isSo) => {
  expect(isMadeOfOthers(notes)).toBe(isSo);
});
