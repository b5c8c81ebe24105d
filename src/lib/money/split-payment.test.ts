import { expect, test } from 'vitest';
import type { PaymentKind } from './payment-methods';
import {
  equalSplitNote,
  parseEqualSplitNote,
  sharesNamed,
  splitEvenly,
  splitSummaryText,
  validateSplitPayments,
  type PaymentPart,
} from './split-payment';

const part = (urutan: number, metode: PaymentKind, jumlah: number, changes: Partial<PaymentPart> = {}) => ({
  id: String(urutan),
  urutan,
  metode,
  payment_method_id: null,
  jumlah,
  diterima: metode === 'cash' ? jumlah : 0,
  kembalian: 0,
  bagian_ke: null,
  bagian_dari: null,
  bukti: null,
  ...changes,
});
const share = (which: number | null, of: number | null) => ({ bagian_ke: which, bagian_dari: of });
const cash = part(1, 'cash', 50_000, { diterima: 100_000, kembalian: 50_000 });
const qris = part(2, 'qris', 76_000);

test.each<[string, PaymentPart[], string, { bill?: number; tip?: number; deposit?: number }?]>([
  ['cash and QRIS', [cash, qris], ''],
  ['a bill with a fraction of a rupiah', [cash, qris], '', { bill: 126_000.4 }],
  ['one part', [part(1, 'cash', 126_000)], 'Bayar campuran butuh paling sedikit dua bagian.'],
  ['a tip', [cash, qris], 'Nota bayar campuran tidak bisa memakai tip.', { tip: 1 }],
  ['a deposit', [cash, qris], 'Bill dengan DP tidak bisa dibayar campuran.', { deposit: 1 }],
  ['one place twice', [cash, { ...qris, urutan: 1 }], 'Urutan bagian bayar tidak sah.'],
  ['place 51', [cash, { ...qris, urutan: 51 }], 'Urutan bagian bayar tidak sah.'],
  [
    'a part on account',
    [cash, part(2, 'credit', 76_000)],
    'Bagian hanya boleh tunai, QRIS, EDC atau transfer.',
  ],
  ['half a rupiah', [cash, part(2, 'qris', 75_999.5)], 'Jumlah tiap bagian harus lebih dari 0.'],
  ['too little cash', [{ ...cash, diterima: 49_999 }, qris], 'Uang tunai yang diterima belum cukup.'],
  ['wrong change', [{ ...cash, kembalian: 49_999 }, qris], 'Perhitungan kembalian tidak valid.'],
  [
    'cash by QRIS',
    [cash, { ...qris, diterima: 1 }],
    'Bagian nontunai tidak punya uang diterima atau kembalian.',
  ],
  ['too little', [cash, part(2, 'qris', 75_999)], 'Jumlah semua bagian masih kurang dari tagihan.'],
  ['too much', [cash, part(2, 'qris', 76_001)], 'Jumlah semua bagian melebihi tagihan.'],
  [
    'two of three shares',
    [
      { ...cash, ...share(1, 3) },
      { ...qris, ...share(2, 3) },
    ],
    '',
  ],
  ['half a share', [{ ...cash, ...share(1, null) }, qris], 'Bagian bagi rata tidak lengkap.'],
  ['one part without a share', [{ ...cash, ...share(1, 2) }, qris], 'Bagian bagi rata tidak lengkap.'],
  [
    'shares of different sizes',
    [
      { ...cash, ...share(1, 3) },
      { ...qris, ...share(1, 2) },
    ],
    'Bagian bagi rata tidak sah.',
  ],
])('%s', (_, parts, refusal, { bill = 126_000, tip, deposit } = {}) => {
  expect(validateSplitPayments(parts, bill, tip, deposit)).toBe(refusal);
});

test('equal shares always make up the whole', () => {
  expect([splitEvenly(100_000, 3), splitEvenly(10, 3), splitEvenly(-5, 2)]).toEqual([
    [33_333, 33_333, 33_334],
    [3, 3, 4],
    [0, 0],
  ]);
  expect(splitEvenly(100, 80)).toHaveLength(50);
});

test('a dish that came after the first share is one part more, which all parts name', () => {
  const [agreed, more] = [splitEvenly(86_600, 3), 34_700];
  const parts = [...agreed, more].map((amount, at) => part(at + 1, 'cash', amount, share(at + 1, 3)));
  expect(validateSplitPayments(parts, 121_300)).toBe('Bagian bagi rata tidak sah.');
  expect(sharesNamed(parts).map(({ bagian_dari }) => bagian_dari)).toEqual([4, 4, 4, 4]);
  expect(validateSplitPayments(sharesNamed(parts), 121_300)).toBe('');
});

test('a payment is told in words, and its note is understood again', () => {
  expect(splitSummaryText([qris, cash])).toBe('Tunai 50.000 + QRIS 76.000');
  expect(parseEqualSplitNote(`meja dekat jendela, ${equalSplitNote(4)}`)).toBe(4);
  expect([parseEqualSplitNote('SPLIT BILL 3 orang'), parseEqualSplitNote('Bagi rata 51 orang')]).toEqual([
    3, 0,
  ]);
});
