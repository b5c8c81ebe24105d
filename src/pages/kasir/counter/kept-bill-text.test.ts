import { expect, test } from 'vitest';
import { addedToBillText, keptBillText, type KeptBill } from './kept-bill-text';

const news = { toMake: 2, added: 2, plan: null, isMadeOnly: true, kitchen: 'Dapur', paper: null };

test.each<[string, Partial<KeptBill>, string]>([
  ['dishes', {}, 'Pesanan tersimpan. 2 menu masuk Dapur dan tampil di Open Bill sesudah dibuat.'],
  ['a service', { toMake: 0, added: 1 }, 'Pesanan tersimpan di Open Bill.'],
  ['a service and a dish', { toMake: 1 }, 'Pesanan tersimpan di Open Bill. 1 menu masuk Dapur.'],
  ['a service at a table', { toMake: 0, added: 1, plan: 'Denah Meja' }, 'Pesanan tersimpan di Denah Meja.'],
  ['nothing new', { toMake: 0, added: 0, paper: 'pencetak' }, 'Bill diperbarui di Open Bill.'],
  [
    'dishes without paper',
    { plan: 'Denah Meja', paper: 'sambungan' },
    'Pesanan tersimpan di Denah Meja. 2 menu masuk Dapur. Kertas dapurnya keluar begitu tablet ini tersambung.',
  ],
])('%s that will be paid later', (_, changes, text) => {
  expect(keptBillText('', { ...news, ...changes })).toBe(text);
});

test('what is added to a bill says where it goes', () => {
  expect(addedToBillText('Budi', news)).toBe(
    '2 menu untuk Budi masuk Dapur. Masuk ke bill sesudah diterima.',
  );
  expect(addedToBillText('Budi', { ...news, toMake: 0 })).toBe('2 menu masuk ke bill Budi.');
});
