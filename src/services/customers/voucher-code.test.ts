/*
 * Checks which codes are accepted, with which message the others are refused, and how much a
 * voucher takes off an order.
 */
import { expect, test } from 'vitest';
import { promotion, voucher } from '#test/promotions';
import { validateVoucherCode, voucherDiscount } from './voucher-code';

/**
 * Late in the evening, so a voucher that ends on this day at 00:00 has passed by the clock but
 * must still be good by the day.
 */
const AT = new Date('2025-01-31T23:30+07:00');

// Some rows break two rules at once and so fix the order of the checks: inactive comes before not
// started, and expired before used up. A max_uses of 0 sets no limit, even after 4 uses.
test.each([
  ['  hemat50 ', {}, {}, null],
  ['HEMAT50', { code: 'hemat50', max_uses: 0, used_count: 4 }, {}, null],
  ['HEMAT50', { valid_from: '2025-01-31', valid_to: '2025-01-31T00:00:00Z' }, {}, null],
  ['   ', {}, {}, 'Kode kosong.'],
  ['HEMAT5', {}, {}, 'Kode voucher tidak ditemukan.'],
  ['HEMAT50', { is_active: 0, valid_from: '2030-01-01' }, {}, 'Voucher dinonaktifkan.'],
  ['HEMAT50', { valid_from: '2025-02-01' }, {}, 'Voucher belum berlaku.'],
  ['HEMAT50', { valid_to: '2025-01-30', used_count: 1 }, {}, 'Voucher kedaluwarsa.'],
  ['HEMAT50', { used_count: 1 }, {}, 'Voucher sudah habis dipakai.'],
  ['HEMAT50', {}, { id: 'lain' }, 'Promo terkait voucher tidak tersedia.'],
  ['HEMAT50', {}, { is_active: 0 }, 'Promo terkait voucher tidak aktif.'],
] as const)('code %j, voucher %o, promotion %o: %s', (code, ofVoucher, ofPromotion, refusal) => {
  const check = validateVoucherCode(code, [voucher(ofVoucher)], [promotion(ofPromotion)], AT);
  expect(check.valid ? null : check.errorMessage).toBe(refusal);
});

// Ten percent of 995 is 99.5 and becomes 100, but a nominal voucher is cut down to 895 on a base
// of 895.5.
test.each<['percent' | 'nominal', number, number, number]>([
  ['percent', 20, 0, 0],
  ['percent', 10, 995, 100],
  ['nominal', 50_000, 30_000, 30_000],
  // Half a rupiah more than there is would be refused at payment.
  ['nominal', 50_000, 895.5, 895],
  ['percent', -5, 1000, 0],
])('a voucher of %s %d on %d gives %d', (value_type, value, base, amount) => {
  expect(voucherDiscount(promotion({ value_type, value }), 'voucher', base).amount).toBe(amount);
});
