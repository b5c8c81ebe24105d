import { expect, test } from 'vitest';
import type { KitchenPrintAlertEntry } from '@/stores/kitchen-print.store';
import { summaryOf } from './kitchen-alert-texts';

const order = { hanyaLabel: false };
const label = { hanyaLabel: true };
const news = { kabar: true, info: true, judul: 'Pesanan baru' };

test.each<[Partial<KitchenPrintAlertEntry>[], string]>([
  [[label], '1 label belum tercetak'],
  [[order, label, order], '2 pesanan belum sampai ke dapur, 1 label belum tercetak'],
  [
    [{ ...order, mungkinTercetak: true }, order],
    '1 pesanan mungkin sudah tercetak, 1 pesanan belum sampai ke dapur',
  ],
  [[news, label], 'Pesanan baru, 1 label belum tercetak'],
  [
    [news, { kabar: true, judul: 'Uang harus dikembalikan' }, news, order],
    'Uang harus dikembalikan, 1 pesanan belum sampai ke dapur, 2 kabar lain',
  ],
])('%j together say: %s', (entries, text) => {
  expect(summaryOf(entries.map((entry) => ({ orderId: 'a', nomor: '1', pesan: '', ...entry })))).toBe(text);
});
