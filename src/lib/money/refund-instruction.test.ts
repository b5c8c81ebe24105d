import { expect, test } from 'vitest';
import { refundHandoverText, refundMoneyInstruction, type RefundedMoney } from './refund-instruction';

const parts = [
  { metode: 'cash', jumlah: 40_000 },
  { metode: 'qris', jumlah: 30_000 },
];

test.each<['void' | 'refund', Partial<RefundedMoney>, string]>([
  ['void', {}, 'Serahkan Rp 70.000 dari laci ke tamu.'],
  [
    'void',
    { deposit: 10_000 },
    'Serahkan Rp 70.000 dari laci ke tamu. DP Rp 10.000 tidak ikut karena diterima terpisah.',
  ],
  [
    'refund',
    { balancePart: 10_000 },
    'Serahkan Rp 70.000 dari laci ke tamu. Rp 10.000 yang dibayar saldo member kembali otomatis ke saldonya.',
  ],
  ['refund', { payment_method: 'edc' }, 'Kembalikan Rp 70.000 ke tamu lewat EDC/Kartu secara manual.'],
  [
    'void',
    { payment_method: 'transfer', paidInApp: 'GoFood' },
    'Rp 70.000 dibayar di aplikasi GoFood, bukan di sini. Bila harus kembali ke tamu, GoFood yang mengembalikannya.',
  ],
  [
    'void',
    { payment_method: 'split', parts },
    'Serahkan Rp 40.000 tunai dari laci ke tamu. Kembalikan Rp 30.000 lewat QRIS secara manual.',
  ],
  [
    'refund',
    { payment_method: 'split', parts },
    'Nota ini dibayar campuran. Uangnya kembali tunai: serahkan Rp 70.000 dari laci ke tamu.',
  ],
  [
    'void',
    { payment_method: 'credit', deposit: 10_000, handedOver: 0 },
    'Sisa bon belum dibayar, jadi tidak ada uang keluar dari laci. DP Rp 10.000 yang sudah diterima tidak dikembalikan di sini.',
  ],
  [
    'refund',
    { payment_method: 'credit', deposit: 10_000, handedOver: 10_000 },
    'Bonnya dihapus. Serahkan DP Rp 10.000 dari laci ke tamu.',
  ],
  ['void', { handedOver: 0 }, 'Tidak ada uang yang dikembalikan untuk nota ini.'],
])('a %s of %o', (action, money, told) => {
  const of = {
    payment_method: 'cash' as const,
    handedOver: 70_000,
    deposit: 0,
    balancePart: 0,
    parts: [],
    ...money,
  };
  expect(plain(refundMoneyInstruction(action, of))).toBe(told);
});

test.each([
  ['cash', 5000, 5000, 'Serahkan Rp 5.000 dari laci ke tamu.'],
  ['cash', 0, 0, 'Tidak ada uang yang dikembalikan untuk barang ini.'],
  [
    'credit',
    5000,
    0,
    'Nota bon ini belum menerima uang. Tagihan bonnya turun Rp 5.000 tanpa uang keluar dari laci.',
  ],
  ['credit', 5000, 2000, 'Tagihan bonnya turun Rp 3.000. Serahkan Rp 2.000 dari DP-nya ke tamu.'],
  ['credit', 2000, 2000, 'Serahkan Rp 2.000 dari DP-nya ke tamu.'],
  [
    'split',
    5000,
    5000,
    'Nota ini dibayar campuran. Uangnya kembali tunai: serahkan Rp 5.000 dari laci ke tamu.',
  ],
  ['qris', 5000, 0, 'Kembalikan Rp 5.000 ke tamu lewat QRIS secara manual.'],
])('goods of a sale paid by %s for %d', (method, value, cash, told) => {
  expect(plain(refundHandoverText(method, value, cash))).toBe(told);
});

/** Without the no-break space of amounts. */
function plain(text: string | null): string {
  return (text ?? '').replaceAll('\u00a0', ' ');
}
