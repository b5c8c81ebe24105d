import { expect, test } from 'vitest';
import type { PriceLevelRow } from '@/services/menu/price-level.service';
import { freshPriceLevel, leavesItsMode, settlesItsLevel } from './OrderSettling';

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

test.each([
  ['a sale begins in the usual mode', { isFresh: true, isFirst: true }, true],
  ['a chosen table stays', { isFresh: true, isFirst: true, hasTable: true }, false],
  ['a mode that was switched off is left', { isFirst: true, isOff: true }, true],
  ['but not amid a sale', { isOff: true }, false],
  ['and never by a saved bill', { isBill: true, isFirst: true, isOff: true }, false],
])('%s', (_, changes, expected) => {
  const sale = { isBill: false, isFresh: false, isOff: false, isFirst: false, hasTable: false };
  expect(leavesItsMode({ ...sale, ...changes })).toBe(expected);
});

test.each([
  ['dishes keep the prices at which they were chosen', {}, false],
  ["those for a partner's guests keep his", { hasPartner: true, isBorrowed: true }, false],
  ['a guest who takes them along after all pays the usual ones', { isBorrowed: true }, true],
  ['a saved bill keeps its own', { isBill: true, isBorrowed: true }, false],
])('%s', (_, changes, expected) => {
  const sale = { isBill: false, isFresh: false, hasPartner: false, isBorrowed: false };
  expect(settlesItsLevel({ ...sale, ...changes })).toBe(expected);
});
