import { expect, test } from 'vitest';
import type { LabelUnit } from './label-units';
import { buildLabelUnit, labelUnitsForChanges, labelUnitsForReprint } from './label-units';
import {
  normalizeLabelSize,
  renderLabelProgram,
  renderTsplLabels,
  renderZplLabels,
  sampleLabelUnit,
} from './label-programs';
import { readPaper, textsOf } from '#test/printer/paper';

const time = new Date(2026, 11, 23, 9, 5);
const size = { lebarMm: 40, tinggiMm: 30, celahMm: 2, dpi: 203 } as const;
const head = { nomor: 'T1-20261223-0042', tempat: 'Meja 5', pelanggan: ' Budi ', waktu: time };
const drink = (id: string, qty: number) => ({
  id,
  qty,
  nama: 'Es Kopi',
  satuan: null,
  catatan: null,
  komponen: null,
  pilihan: ['Large', ' '],
});

test('stickers are counted across the order, new ones after those that are out', () => {
  const sequence = [
    { id: 'teh', qty: 2 },
    { id: 'kopi', qty: 3 },
  ];
  const changes = {
    ragu: [{ ...drink('kopi', 1), isBatal: false }],
    baru: [drink('kopi', 2), drink('baru', 1)],
    ubah: [drink('teh', 2)],
  };
  const places = (units: LabelUnit[]) => units.map(({ ke, dari, tanda }) => [ke, dari, tanda]);
  expect(places(labelUnitsForChanges(head, changes, sequence))).toEqual([
    [3, 5, 'ULANG'],
    [4, 5, null],
    [5, 5, null],
    [1, 1, null],
    [1, 5, 'GANTI'],
    [2, 5, 'GANTI'],
  ]);
  expect(places(labelUnitsForReprint(head, changes.baru)).at(-1)).toEqual([3, 3, 'ULANG']);
});

test('a label printer gets its own language', () => {
  const tspl = linesOf(renderTsplLabels([sampleLabelUnit(time)], size), '\r\n');
  expect(tspl).toEqual([
    'SIZE 40 mm,30 mm',
    'GAP 2 mm,0 mm',
    'DIRECTION 1,0',
    'REFERENCE 0,0',
    'CLS',
    'TEXT 12,12,"3",0,1,1,"#K1-0001"',
    'TEXT 12,40,"2",0,1,1,"Contoh | Bawa Pulang"',
    'TEXT 12,64,"3",0,1,1,"ES KOPI SUSU GULA"',
    'TEXT 12,92,"3",0,1,1,"AREN"',
    'TEXT 12,120,"2",0,1,1,"Large, Less sugar, Less"',
    'TEXT 12,144,"2",0,1,1,"ice"',
    'TEXT 12,168,"2",0,1,1,">> Extra shot"',
    'TEXT 12,204,"2",0,1,1,"1/2 09.05"',
    'PRINT 1,1',
    '',
  ]);
  const zpl = linesOf(renderZplLabels([sampleLabelUnit(time)], size), '\n');
  expect(zpl.slice(0, 5)).toEqual(['^XA', '^PW320', '^LL240', '^LH0,0', '^FO12,12^A0N,27,27^FD#K1-0001^FS']);
  expect(zpl.slice(-3)).toEqual(['^PQ1', '^XZ', '']);
});

test('what guests write stays text, whatever the printer speaks', () => {
  const nasty = { ...drink('x', 1), nama: 'A"\n^XZ', catatan: '"\r\nCLS\r\n~JR\u001b@' };
  const unit = buildLabelUnit(head, nasty, 1, 1);
  const tspl = linesOf(renderTsplLabels([unit], size), '\r\n');
  expect(tspl.filter((line) => !/^TEXT \d+,\d+,"\d",0,1,1,"[^"\r\n]*"$/.test(line))).toHaveLength(7);
  const zpl = linesOf(renderZplLabels([unit], size), '\n');
  expect(zpl.join('').match(/\^XZ|~/g)).toEqual(['^XZ']);
  const paper = { bahasa: 'escpos', lebarKertas: 58, potong: true, ukuran: size } as const;
  const [text] = textsOf(readPaper(renderLabelProgram([unit], paper)));
  expect(text).toBe(`#T1-0042\nBudi | Meja 5\nA" ^XZ\nLarge\n>> " CLS ~JR @\n1/1 09.05\n\n\n`);
});

test('a low sticker gives up whose it is, and keeps what it is', () => {
  const long = { ...drink('x', 1), nama: 'Es Kopi Susu Gula Aren Spesial Ukuran Jumbo Sekali' };
  const low = renderTsplLabels([buildLabelUnit(head, long, 1, 1)], { ...size, tinggiMm: 15 });
  const texts = linesOf(low, '\r\n').flatMap((line) => /,"([^"]*)"$/.exec(line)?.[1] ?? []);
  expect(texts).toEqual(['#T1-0042', 'ES KOPI SUSU GULA', '1/1 09.05']);
});

test.each([
  [{ lebarMm: 5, tinggiMm: 500, celahMm: 12, dpi: 600 }, size],
  [
    { lebarMm: 57.6, tinggiMm: 40, celahMm: 2.5, dpi: 300 },
    { lebarMm: 58, tinggiMm: 40, celahMm: 2.5, dpi: 300 },
  ],
  [{ lebarMm: Number.NaN, tinggiMm: null }, size],
])('%o is a sticker of %o', (typed, stored) => {
  expect(normalizeLabelSize(typed as never)).toEqual(stored);
});

function linesOf(bytes: Uint8Array, end: string): string[] {
  return new TextDecoder().decode(bytes).split(end);
}
