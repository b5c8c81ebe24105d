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

test.each([
  ['17,5', '17'],
  ['250,00', '250'],
  ['17,500', '17500'],
  ['250,000,00', '250000'],
  ['250,000,000', '250000000'],
  ['1750,000', '1750000'],
  ['17,5000', '175000'],
  [',500', ''],
  ['0,500', '500'],
])(
  'typed key by key, %s is %s, also while a keyboard composes the digits behind the comma',
  (keys, digits) => {
    const type = (isComposed: boolean) => {
      let value = '';
      let withComma: string | undefined;
      for (const key of keys) {
        const shown = formatRupiahInput(value);
        const text = shown + key;
        const edit = isComposed
          ? readTypedRupiah(text, text.length, shown, { withComma })
          : interpretRupiahEdit(at(shown, shown.length), text, text.length, withComma);
        if ('digits' in edit) value = edit.digits;
        withComma = 'refused' in edit ? edit.withComma : undefined;
      }
      return value;
    };
    expect([type(false), type(true)]).toEqual([digits, digits]);
  },
);

test('a comma within composed text, or before the amount’s end', () => {
  expect(readTypedRupiah('17,5', 4, '', { current: '17' })).toMatchObject({ refused: 'pecahan' });
  expect(readTypedRupiah('17,500', 6, '', { current: '17' })).toEqual({ digits: '17500', caret: 5 });
  const refused = interpretRupiahEdit(at('123', 1), '1,23', 2);
  expect(refused).toEqual({ refused: 'pecahan', withComma: ',' });
  expect(interpretRupiahEdit(at('123', 3), '1234', 4, ',')).toMatchObject({ refused: 'pecahan' });
  expect(interpretRupiahEdit(at('17', 2), '1', 1, '17,')).toEqual({ digits: '1', caret: 1 });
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
