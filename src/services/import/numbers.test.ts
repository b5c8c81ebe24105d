/*
 * Puts single cells through validateImportRow and compares either the value read or the first
 * sentence that refuses it. The tables show how rupiah and quantities treat the same separators
 * differently, and how a cell that was a number in the spreadsheet is read by other rules than
 * text. The last two tests cover the length of texts and the way values are quoted in messages.
 */
import { describe, expect, test } from 'vitest';
import { quoteImportValue } from './numbers';
import { validateImportRow } from './rows';
import { MATERIAL_IMPORT_SPEC, MENU_IMPORT_SPEC } from './specs';

const NOT_RUPIAH = 'harus berupa angka rupiah, misalnya 15000. Tertulis';
const NOT_WHOLE = 'harus rupiah bulat tanpa desimal, misalnya 15000. Tertulis';

/** What a cell of the column says, or the sentence that refuses it. */
function read(spec: typeof MENU_IMPORT_SPEC, column: string, text: string, isNumeric = false) {
  // The other cells are filled so that they cause no message of their own. The column under test
  // comes last and so replaces its default.
  const cells = { nama: 'Kopi', satuan: 'kg', harga: '1', [column]: text };
  const { values, messages } = validateImportRow(
    { nomor: 1, nilai: cells, numerik: { [column]: isNumeric } },
    spec,
  );
  // A message wins over any value. With ?? a value of 0 would still be returned as such.
  return messages[0] ?? values.rupiah[column] ?? values.angka[column] ?? values.teks[column];
}

describe('rupiah as people write them', () => {
  // The third entry marks a numeric cell. Rupiah has no decimals, so "15.000" can only mean
  // thousands, while "2,5" is refused as not whole. Text of 13 digits passes and 14 are refused,
  // yet a numeric cell may hold 1e13.
  test.each<[string, number | string, boolean?]>([
    ['15000', 15_000],
    ['Rp 15.000', 15_000],
    ['Rp. 15.000,00', 15_000],
    ['Rp. 15.000,-', 15_000],
    ['rp\u00A015,000', 15_000],
    ['15 000', 15_000],
    ['1.250.000', 1_250_000],
    ['1.00', 1],
    ['10.0', 10],
    ['9999999999999', 9_999_999_999_999],
    ['15000', 15_000, true],
    ['1e+3', 1000, true],
    ['10000000000000', 1e13, true],
    ['1.0', `Harga Jual ${NOT_WHOLE} "1.0".`],
    ['2,5', `Harga Jual ${NOT_WHOLE} "2,5".`],
    ['2.5', `Harga Jual ${NOT_WHOLE} "2.5".`, true],
    ['-5000', 'Harga Jual tidak boleh minus.'],
    ['15.000,50', `Harga Jual ${NOT_RUPIAH} "15.000,50".`],
    ['IDR\t15000', `Harga Jual ${NOT_RUPIAH} "IDR\\t15000".`],
    ['12345678901234', `Harga Jual ${NOT_RUPIAH} "12345678901234".`],
    ['', 'Harga Jual wajib diisi.'],
  ])('%s', (text, result, isNumeric) => {
    expect(read(MENU_IMPORT_SPEC, 'harga', text, isNumeric)).toBe(result);
  });
});

describe('quantities as people write them', () => {
  // A quantity may have decimals, so "2.500" could be 2500 or 2.5 and is refused rather than
  // guessed. "3.500.000" is clear because a decimal sign can't occur twice, and "1.234,5" because
  // its last separator must be the decimal one.
  test.each<[string, number | string, boolean?]>([
    ['2,5', 2.5],
    ['2.5', 2.5],
    ['1.234,5', 1234.5],
    ['1,234.5', 1234.5],
    ['3.500.000', 3_500_000],
    ['2500', 2500],
    ['2.5', 2.5, true],
    [
      '2.500',
      'Stok Minimum "2.500" bisa dibaca dua cara. Tulis tanpa pemisah ribuan, misalnya 2500 atau 2,5.',
    ],
    ['dua', 'Stok Minimum harus berupa angka, misalnya 2,5. Tertulis "dua".'],
    ['inf', 'Stok Minimum harus berupa angka, misalnya 2,5. Tertulis "inf".', true],
  ])('%s', (text, result, isNumeric) => {
    expect(read(MATERIAL_IMPORT_SPEC, 'stok_min', text, isNumeric)).toBe(result);
  });
});

test('texts are as long as people count them', () => {
  // This sign takes two UTF-16 units, so 255 of them have a length of 510. Counting by length
  // would refuse a name that is within the limit.
  expect(read(MENU_IMPORT_SPEC, 'nama', '🍜'.repeat(255))).toBe('🍜'.repeat(255));
  expect(read(MENU_IMPORT_SPEC, 'nama', '🍜'.repeat(256))).toBe(
    'Nama Menu terlalu panjang, maksimal 255 karakter.',
  );
});

test('what nobody sees in a value is shown in its message', () => {
  // Control signs and invisible ones appear as escapes whose width grows with the code: two, four
  // or eight digits. Visible signs such as é and 🍜 stay as they are.
  expect(quoteImportValue('a"\\\n\u0001\u200B é🍜\u{E0001}')).toBe(
    '"a\\"\\\\\\n\\x01\\u200b é🍜\\U000e0001"',
  );
});
