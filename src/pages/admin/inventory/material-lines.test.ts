import { expect, test } from 'vitest';
import { newMaterialLine, readMaterialLines } from './material-lines';

const line = (materialId: string, qty: string) => ({ ...newMaterialLine(), materialId, qty });

test('only lines without anything are left out', () => {
  const lines = [
    line('beras', '2,5'),
    line('', ' '),
    line('gula', ''),
    line('teh', '0.250'),
    line('kopi', '1,250'),
  ];
  expect(readMaterialLines(lines).map(({ materialId, quantity }) => [materialId, quantity])).toEqual([
    ['beras', 2.5],
    // What an amount of nothing means is for the one who stores it.
    ['gula', 0],
    ['teh', 0.25],
    ['kopi', 1.25],
  ]);
});

test.each([
  ['Pilih bahan baku.', line('', '3')],
  ['Tanpa titik ribuan', line('beras', '1.000')],
  ['12,000 bisa berarti 12 atau 12000.', line('susu', '12,000')],
  ['Jumlah harus lebih dari 0.', line('beras', '0')],
])('%s', (message, half) => {
  expect(() => readMaterialLines([line('gula', '1'), half])).toThrow(message);
});

test('a line whose other fields are filled was begun', () => {
  expect(() => readMaterialLines([line('', '')], () => true)).toThrow('Pilih bahan baku.');
});
