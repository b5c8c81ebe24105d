import { expect, test } from 'vitest';
import { formatQtyTimesSign, isValidQty, parseQuantityText, priceTimesQty } from './quantity';

test.each([
  ['2,50', { mili: 2500, teks: '2.5' }],
  ['1,250', { mili: 1250, teks: '1.25' }],
  ['10000', { mili: 10_000_000, teks: '10000' }],
  ['1.250', { pesan: 'Tanpa titik ribuan: tulis 1250, atau 1,25 bila maksudnya desimal.' }],
  ['0,0005', { pesan: 'Jumlah paling banyak 3 angka di belakang koma.' }],
  ['0,000', { pesan: 'Jumlah harus lebih dari 0.' }],
  ['10000,001', { pesan: 'Jumlah satu baris paling banyak 10.000.' }],
  ['0000000001', { pesan: 'Jumlah terlalu besar.' }],
  ['1,5,0', { pesan: 'Jumlah harus berupa angka.' }],
  [',5', { pesan: 'Jumlah harus berupa angka.' }],
])('%s', (typed, read) => {
  expect(parseQuantityText(typed)).toEqual(read);
});

test('measured amounts are whole rupiah, whole units exact', () => {
  expect([priceTimesQty(85_000, 1.25), priceTimesQty(12_345, 0.333), priceTimesQty(999.6, 2.5)]).toEqual([
    106_250, 4111, 2500,
  ]);
  expect(priceTimesQty(999.6, 2)).toBe(1999.2);
});

test('only measured lines may hold fractions', () => {
  expect([
    isValidQty(2.5),
    isValidQty(2.5, 'kg'),
    isValidQty(2.5, 'ember'),
    isValidQty(10_000.001, 'kg'),
  ]).toEqual([false, true, false, false]);
  expect([formatQtyTimesSign(2), formatQtyTimesSign(1.2999999, 'kg')]).toEqual(['2×', '1,3 kg']);
});
