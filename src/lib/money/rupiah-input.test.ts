import { expect, test } from 'vitest';
import {
  caretIndexAfterDigits,
  caretSkipOverDot,
  formatRupiahInput,
  interpretRupiahEdit,
  parsePastedRupiah,
  pastePositionRefusal,
  readTypedRupiah,
} from './rupiah-input';

const at = (text: string, start: number, end = start) => ({ text, start, end });

test.each([
  [1250000, '1.250.000'],
  [-500, '-500'],
  [1500.6, '1.501'],
  ['', ''],
  ['lima', ''],
])('%s is shown as "%s"', (value, shown) => {
  expect(formatRupiahInput(value)).toBe(shown);
});

test.each([
  ['Rp 20.000,-', { digits: '20000' }],
  ['20.000,00', { digits: '20000' }],
  ['20,000', { digits: '20000' }],
  ['20,5', { refused: 'pecahan' }],
  ['-5000', { refused: 'negatif' }],
  ['dua puluh', { refused: 'bukan_angka' }],
])('pasting %s', (text, read) => {
  expect(parsePastedRupiah(text)).toEqual(read);
});

test.each([
  ['a digit at the end', at('20.000', 6), '20.0005', 7, { digits: '200005', caret: 6 }],
  ['a digit before a lone zero replaces it', at('0', 0), '70', 1, { digits: '7', caret: 1 }],
  [
    'a fourteenth digit changes nothing',
    at('9.999.999.999.999', 17),
    '9.999.999.999.9991',
    18,
    { caret: 13 },
  ],
  ['a letter changes nothing', at('20.000', 6), '20.000x', 7, { caret: 5 }],
  [
    'a suggestion over the whole number replaces it',
    at('20.000', 0, 6),
    '15000',
    5,
    { digits: '15000', caret: 5 },
  ],
  [
    'a suggestion of unknown place is refused',
    at('20.000', -1),
    '20.00015000',
    11,
    { refused: 'tidak_jelas' },
  ],
  ['emptied', at('5', 1), '', 0, { digits: '', caret: 0 }],
])('%s', (_, before, text, caret, edit) => {
  expect(interpretRupiahEdit(before, text, caret)).toEqual(edit);
});

test('a digit composed before a lone zero replaces it, and is reported once', () => {
  expect(readTypedRupiah('70', 1, '0')).toEqual({ digits: '7', caret: 1 });
  expect(readTypedRupiah('70', 1, '0', { current: '7' })).toEqual({ caret: 1 });
});

test('a typed comma is refused with the digits behind it, also while text is composed', () => {
  const refused = { refused: 'pecahan' };
  expect(interpretRupiahEdit(at('17', 2), '17,', 3)).toEqual(refused);
  expect(interpretRupiahEdit(at('17', 2), '175', 3, true)).toEqual(refused);
  expect(interpretRupiahEdit(at('17', 2), '1', 1, true)).toEqual({ digits: '1', caret: 1 });
  expect(readTypedRupiah('17,5', 4, '', { current: '17' })).toEqual(refused);
});

test('pasting goes over the whole number or after it, never into it', () => {
  expect(pastePositionRefusal(at('20.000', 6))).toBeNull();
  expect(pastePositionRefusal(at('20.000', 0, 6))).toBeNull();
  expect(pastePositionRefusal(at('20.000', 3))).toBe('bukan_di_akhir');
  expect(pastePositionRefusal(at('20.000', 1, 3))).toBe('sebagian');
});

test('the caret stays with its digit, and deleting passes over dots', () => {
  expect(caretIndexAfterDigits('200.005', 4)).toBe(5);
  expect(caretSkipOverDot('Backspace', '20.000', 3)).toBe(2);
  expect(caretSkipOverDot('Delete', '20.000', 2)).toBe(3);
});
