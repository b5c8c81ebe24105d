/*
 * Checks how many coupons a sale earns under each rule, when a draw stops being valid and how
 * coupon numbers are written. Each coupon case lays a few changed fields over one normalised draw,
 * so it states only what matters to it.
 */
import { expect, test } from 'vitest';
import {
  couponsEarned,
  formatCouponNumber,
  isDrawValidAt,
  normaliseArenaConfig,
  type ArenaDraw,
} from './raffle';

/**
 * Normalising fills the gaps: only named goods count, and the minimum spend and the step are 0.
 */
const [DRAW] = normaliseArenaConfig({ undian: [{ id: 'a', pemicu_kategori: ['kopi'] }] }).undian as [
  ArenaDraw,
];
/**
 * The dish id follows from the category, so a "rokok" line becomes `menu-rokok`, the one excluded
 * below.
 */
const sold = (quantity: number, subtotal: number, category_id = 'kopi') => ({
  menu_item_id: `menu-${category_id}`,
  category_id,
  quantity,
  subtotal,
});

// Results are rounded down: 2.5 pieces earn 2, and 29,999 spent in steps of 10,000 earns 2.
// Exclusion is checked before "bebas", so an excluded dish earns nothing even where everything
// counts. An unknown rule earns 0 instead of failing.
test.each<[string, Partial<ArenaDraw>, ReturnType<typeof sold>[], number]>([
  ['one for the sale', { aturan_penonton: 'transaksi' }, [sold(3, 30_000)], 1],
  ['one for each piece, of fractions only whole ones', { aturan_penonton: 'barang' }, [sold(2.5, 0)], 2],
  [
    'pieces that make a whole together',
    { aturan_penonton: 'barang' },
    [sold(0.1, 0), sold(0.2, 0), sold(0.7, 0)],
    1,
  ],
  ['at most 50', { aturan_penonton: 'barang' }, [sold(80, 0)], 50],
  [
    'one for each step that was spent',
    { aturan_penonton: 'kelipatan', kelipatan_rp: 10_000 },
    [sold(1, 29_999)],
    2,
  ],
  [
    'nothing below the minimum',
    { aturan_penonton: 'transaksi', minimal_belanja: 30_000 },
    [sold(1, 29_999)],
    0,
  ],
  ['nothing for other goods', { aturan_penonton: 'barang' }, [sold(2, 0, 'kue')], 0],
  [
    'everything counts where the draw says so',
    { aturan_penonton: 'barang', syarat_penonton: 'bebas' },
    [sold(2, 0, 'kue')],
    2,
  ],
  [
    'nothing for what never counts',
    { aturan_penonton: 'barang', syarat_penonton: 'bebas' },
    [sold(2, 0, 'rokok')],
    0,
  ],
  ['a rule of a later version', { aturan_penonton: 'lain' }, [sold(2, 0)], 0],
])('coupons: %s', (_case, draw, lines, count) => {
  expect(couponsEarned({ ...DRAW, ...draw }, lines, ['menu-rokok'])).toBe(count);
});

test('a draw ends with the day of its event, and coupons keep all their digits', () => {
  const day = { ...DRAW, tanggal: '2026-03-02' };
  // WIB is seven hours ahead of UTC, so the day ends at 17:00 UTC, and that instant itself is
  // already too late.
  expect(isDrawValidAt(day, '2026-03-02T16:59:59.999Z')).toBe(true);
  expect(isDrawValidAt(day, '2026-03-02T17:00:00.000Z')).toBe(false);
  expect([7, 12_345].map((sequence) => formatCouponNumber('k1', sequence))).toEqual(['K1-0007', 'K1-12345']);
});
