import { expect, test } from 'vitest';
import { buildWhatsAppReceiptText, normalisePhoneForWhatsApp, whatsAppLink } from './whatsapp-receipt';

test.each([
  ['0812-3456 7890', '6281234567890'],
  ['81234567890', '6281234567890'],
  ['+62 812 3456 7890', '6281234567890'],
  ['62 0812 3456 7890', '6281234567890'],
  ['+0812 3456 7890', '081234567890'],
  ['+65 9123 4567', '6591234567'],
  ['0812345', null],
  ['+1234567890123456', null],
  ['telepon', null],
  [null, null],
])('%s is dialled as %s', (typed, digits) => {
  expect(normalisePhoneForWhatsApp(typed)).toBe(digits);
});

const receipt = {
  namaUsaha: 'Kopi Pagi Sore',
  nomorNota: 'T1-20261222-0001',
  totalDibayar: 'Rp 25.000',
  labelBayar: 'Tunai',
  url: null,
  teksStruk: null,
};

test.each([
  [
    'with a link',
    { url: 'https://sorvena.id/s/abc' },
    'Bayar: Tunai\n\nStruk lengkap:\nhttps://sorvena.id/s/abc',
  ],
  [
    'with the receipt itself',
    { teksStruk: 'KOPI   18.000\n\n\n' },
    'Berikut struk belanja Anda:\n\n```\nKOPI   18.000\n```',
  ],
  ['with neither', {}, 'No. nota: T1-20261222-0001\nTotal: Rp 25.000\nBayar: Tunai'],
])('a receipt %s', (_, changes, ending) => {
  const text = buildWhatsAppReceiptText({ ...receipt, ...changes });
  expect(text.startsWith('Terima kasih sudah berbelanja di *Kopi Pagi Sore*.')).toBe(true);
  expect(text.endsWith(ending)).toBe(true);
  const { searchParams, pathname } = new URL(whatsAppLink('6281234567890', text));
  expect([pathname, searchParams.get('text')]).toEqual(['/6281234567890', text]);
});
