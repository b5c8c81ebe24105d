/*
 * Checks how stickers are numbered, what the three printer languages say, and which text gives way
 * when room is short. Most tests build a unit, render it and decode the bytes back into lines, so
 * they cover layout and language together. The helpers at the end do the decoding. Expected
 * positions and line breaks depend on the margins, fonts and gaps in the label programs, and
 * change with them.
 */
import { expect, test } from 'vitest';
import type { LabelUnit } from './label-units';
import { buildLabelUnit, labelUnitsForChanges, labelUnitsForReprint } from './label-units';
import {
  LABEL_SIZE_PRESETS,
  normalizeLabelSize,
  renderLabelProgram,
  renderTsplLabels,
  renderZplLabels,
  sampleLabelUnit,
} from './label-programs';
import { readPaper, textsOf } from '#test/printer/paper';

/**
 * Hour and minute have one digit each, to show that the clock pads them: 09.05.
 */
const time = new Date(2026, 11, 23, 9, 5);
/**
 * The same values as the default size, which is why the last table expects it wherever a typed
 * value is refused.
 */
const size = { lebarMm: 40, tinggiMm: 30, celahMm: 2, dpi: 203 } as const;
const head = { nomor: 'T1-20261223-0042', tempat: 'Meja 5', pelanggan: ' Budi ', waktu: time };
/**
 * The blank option must not reach the sticker.
 */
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
  // The order has 5 stickers, of which the second line holds 3 to 5. Its doubtful portion goes
  // before the two new ones. The line "baru" is not in the sequence, so it is 1 of 1.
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
  // Heights add up from the margin: 12, then 28 for a title or name and 24 for smaller text. The
  // footer stands at 240 - 12 - 24 = 204, whatever is above it. The empty last entry comes from
  // splitting after the final line end.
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
  // Four lines of setup, CLS, PRINT and the empty end make seven. A note that got out of its
  // string would add to them.
  expect(tspl.filter((line) => !/^TEXT \d+,\d+,"\d",0,1,1,"[^"\r\n]*"$/.test(line))).toHaveLength(7);
  const zpl = linesOf(renderZplLabels([unit], size), '\n');
  // Just the sticker's own end is left: the one in the name has lost its caret.
  expect(zpl.join('').match(/\^XZ|~/g)).toEqual(['^XZ']);
  const paper = { bahasa: 'escpos', lebarKertas: 58, potong: true, ukuran: size } as const;
  const [text] = textsOf(readPaper(renderLabelProgram([unit], paper)));
  expect(text).toBe(`#T1-0042\nBudi | Meja 5\nA" ^XZ\nLarge\n>> " CLS ~JR @\n1/1 09.05\n\n\n`);
});

test.each([
  ['Es Kopi Susu Gula Aren Spesial Ukuran Jumbo Sekali', 'ES KOPI SUSU GULA'],
  ['Es Kopi Susu Gula Aren (Large)', 'ES KOPI... (LARGE)'],
])('a low sticker gives up whose it is, and keeps what it is: %s', (nama, kept) => {
  const long = { ...drink('x', 1), nama };
  // At 15 mm the sticker is 120 dots high. Margins, footer and title leave 44, too few for the
  // info line of 24 and a name of 28, so the info goes. One line of name then leaves 16, not
  // enough for any details.
  const low = renderTsplLabels([buildLabelUnit(head, long, 1, 1)], { ...size, tinggiMm: 15 });
  expect(textsIn(low)).toEqual(['#T1-0042', kept, '1/1 09.05']);
});

const USUAL_NAMES = [
  'Es Kopi Susu Gula Aren',
  'Nasi Goreng Spesial Kampung',
  'Kentang Goreng Keju Mozarella',
  'Es Coklat Hazelnut Premium dengan Whipped Cream',
  'Teh',
];
const languages = ['escpos', 'tspl', 'zpl'] as const;

test.each(languages)('every size can be told on a sticker, whatever else is wanted: %s', (bahasa) => {
  const wishes = [
    { pilihan: [], catatan: null },
    { pilihan: ['Less sugar', 'Less ice', 'Extra shot'], catatan: 'Jangan terlalu manis, gelas besar' },
  ];
  for (const size of LABEL_SIZE_PRESETS) {
    for (const dpi of [203, 300] as const) {
      const setup = { bahasa, lebarKertas: 58, potong: true, ukuran: { ...size, celahMm: 2, dpi } } as const;
      for (const nama of USUAL_NAMES) {
        for (const wish of wishes) {
          const sized = { ...drink('x', 1), ...wish, nama: `${nama} (Dingin Large)` };
          const program = renderLabelProgram([buildLabelUnit(head, sized, 1, 1, 'ULANG')], setup);
          const text = textsIn(program).join(' ');
          // Lines are joined first, so the mark and the size may stand on different lines. The
          // size has to come through whole, in the capitals that names are printed in.
          expect(text, `${JSON.stringify(size)} ${dpi}`).toMatch(/ULANG .*\(DINGIN LARGE\)/);
        }
      }
    }
  }
});

test('a long name takes no room from what the guest wants', () => {
  const texts = (catatan: string | null) => {
    const dish = { ...drink('x', 1), nama: 'Es Kopi Susu Gula Aren (Large)', catatan };
    return textsIn(renderZplLabels([buildLabelUnit(head, dish, 1, 1)], size)).slice(2, -1);
  };
  // After title and info 139 dots are left. With one detail of 23, three name lines of 28 fit. The
  // note makes it three details, which leaves 70, so the name gets two lines and is shortened
  // before its size.
  expect(texts(null)).toEqual(['ES KOPI SUSU', 'GULA AREN', '(LARGE)', 'Large']);
  expect(texts('Tanpa kacang, alergi berat')).toEqual([
    'ES KOPI SUSU',
    'GULA... (LARGE)',
    'Large',
    '>> Tanpa kacang, alergi',
    'berat',
  ]);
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

/** Line by line, in whatever language. */
function textsIn(program: Uint8Array): string[] {
  // The greedy match runs to the last opening quote of a TEXT line, past the one around the font's
  // name. If neither language matches, the program is read as ESC/POS paper.
  const texts = [...new TextDecoder().decode(program).matchAll(/(?:^TEXT.*,"|\^FD)(.*?)(?:"\r|\^FS)/gm)];
  return texts.length > 0 ? texts.map(([, text]) => text!) : textsOf(readPaper(program))[0]!.split('\n');
}

function linesOf(bytes: Uint8Array, end: string): string[] {
  return new TextDecoder().decode(bytes).split(end);
}
