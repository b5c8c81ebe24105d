import { expect, test } from 'vitest';
import { renderKitchenTicket } from '@/printing/kitchen-ticket';
import {
  diffKitchenTicket,
  kotDestination,
  kotLineMark,
  type KitchenLine,
  type PrintedRecord,
} from './kitchen-diff';

const head = { nomor: 'T1-1', tempat: 'Meja 5', pelanggan: null, waktu: new Date(2026, 11, 23, 9, 5) };
const line = (id: string, quantity: number, changes: Partial<KitchenLine> = {}): KitchenLine => ({
  id,
  nama: id,
  tujuan: 'dapur',
  isService: false,
  quantity,
  satuan: null,
  cancelled: false,
  catatan: null,
  pilihan: [],
  komponen: null,
  label: false,
  ...changes,
});

test.each([
  ['nothing that is known', [line('mi', 2)], [['mi', 2]], null],
  [
    'a service, also one that was printed before',
    [line('sewa', 1, { isService: true })],
    [['sewa', 2]],
    null,
  ],
  ['a first order', [line('mi', 2), line('kopi', 1, { tujuan: 'bar' })], [], '2x MI'],
  ['what was added', [line('mi', 3)], [['mi', 1]], 'TAMBAHAN|2x MI'],
  ['what was taken off', [line('mi', 1)], [['mi', 3]], 'PEMBATALAN|BATAL 2x MI'],
  ['a line that is gone, by its old name', [], [['mie ayam', 2]], 'PEMBATALAN|BATAL 2x MIE AYAM'],
  ['a cancelled line', [line('mi', 2, { cancelled: true })], [['mi', 2]], 'PEMBATALAN|BATAL 2x MI'],
  ['a dish that moved to the bar', [line('mi', 2, { tujuan: 'bar' })], [['mi', 2]], 'PEMBATALAN|BATAL 2x MI'],
  [
    'another note, also on what was added',
    [line('mi', 3, { catatan: 'pedas' })],
    [['mi', 2]],
    'TAMBAHAN|UBAH 2x MI|  >> pedas|1x MI|  >> pedas',
  ],
  [
    'a note that was taken back',
    [line('mi', 2)],
    [['mi', 2, '["pedas",[]]']],
    'PERUBAHAN|UBAH 2x MI|  >> tanpa catatan',
  ],
  [
    'weights',
    [line('gula', 2, { satuan: 'kg' }), line('teh', 1.2, { satuan: 'kg' })],
    [
      ['gula', 1.5],
      ['teh', 1.5],
    ],
    'TAMBAHAN|BATAL 0,3 kg TEH|0,5 kg GULA',
  ],
  ['whole portions only', [line('mi', 2.7)], [['mi', 1]], 'TAMBAHAN|1x MI'],
] as [string, KitchenLine[], [string, number, string?][], string | null][])(
  'the kitchen hears of %s',
  (_what, lines, records, expected) => {
    const diff = diffKitchenTicket('dapur', lines, records.map(record));
    const ticket = renderKitchenTicket('dapur', head, diff);
    const told = ticket
      ?.map(({ text }) => text)
      .filter((row) => /TAMBAHAN|PEMBATALAN|PERUBAHAN|^\S*\d|^BATAL|^UBAH|>>/.test(row));
    expect(told?.map((row) => (row.startsWith('  >>') ? row : row.trim())).join('|') ?? null).toBe(expected);
    // Once that is printed, there is nothing more to tell.
    const known = new Map(records.map((entry) => [entry[0], record(entry)]));
    for (const entry of diff.catat) known.set(entry.order_item_id, { ...record(['', 0]), ...entry });
    expect(diffKitchenTicket('dapur', lines, [...known.values()]).catat).toEqual([]);
  },
);

test('an order that is undone calls off everything that was printed', () => {
  const diff = diffKitchenTicket('dapur', [line('mi', 3), line('teh', 1)], [record(['mi', 2])], true);
  expect(diff.batal).toEqual([{ id: 'mi', nama: 'mi', qty: 2, satuan: null }]);
  expect(diff.baru).toEqual([]);
});

test.each([
  [null, 'dapur'],
  ['baru', 'dapur'],
  ['minuman', 'bar'],
  ['rokok', null],
  ['titipan', null],
])('category %s is made at: %s', (category, station) => {
  const map = { minuman: 'bar', rokok: 'none', titipan: 'kasir' } as const;
  expect(kotDestination(category, map)).toBe(station);
});

test('blanks around a note are no change', () => {
  expect(kotLineMark({ catatan: ' pedas ', pilihan: [' L ', ''] })).toBe('["pedas",["L"]]');
  expect(kotLineMark({ catatan: ' ', pilihan: [' '] })).toBe('');
});

function record([id, qty, tanda = '']: [string, number, string?]): PrintedRecord {
  return {
    order_item_id: id,
    tujuan: 'dapur',
    order_id: 'o',
    nama: id,
    qty,
    tanda,
    dikirim: null,
    kiriman: null,
    dari_luar: 0,
    updated_at: null,
  };
}
