import { expect, test } from 'vitest';
import type { PriceLevelRow } from '@/services/menu/price-level.service';
import { freshPriceLevel } from './OrderSettling';

const level = (id: string, changes: Partial<PriceLevelRow> = {}) =>
  ({ id, name: id, ...changes }) as PriceLevelRow;
const levels = [level('biasa', { is_default: 1 }), level('grosir'), level('anggota', { khusus_member: 1 })];

test.each([
  ['the usual price stays', { levelId: 'biasa' }, 'biasa'],
  ["a member's price stays with its member", { levelId: 'anggota', hasMember: true }, 'anggota'],
  ["a member's price goes with its member", { levelId: 'anggota' }, 'biasa'],
  ['wholesale stays where somebody allowed it', { levelId: 'grosir', mayStay: true }, 'grosir'],
  ['what came with a partner goes with it', { levelId: 'grosir', mayStay: true, isBorrowed: true }, 'biasa'],
  ['a partner brings his own', { levelId: 'biasa', partnerLevelId: 'grosir' }, 'grosir'],
  ['a level that is gone is replaced', { levelId: 'lama', mayStay: true }, 'biasa'],
])('%s', (_, changes, expected) => {
  const sale = { outletId: 'o', partnerLevelId: null, hasMember: false, mayStay: false, isBorrowed: false };
  expect(freshPriceLevel({ ...sale, levels, ...changes })).toBe(expected);
});
