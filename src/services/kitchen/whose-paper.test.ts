/*
 * Checks which tablet prints dishes that others ordered, and when the print role changes hands.
 * The table varies one base role and three kinds of order, so each row differs from a printing
 * case by its id, its order or a few settings. Every row is then repeated with a wrong clock and
 * with a later time.
 */
import { describe, expect, test } from 'vitest';
import { printedDishId } from '@/lib/order/printed-dish';
import { newId } from '@/lib/uuid';
import { kotRoleDecision, type KotPrintSettings } from './printer-role';
import { printsForOthers } from './whose-paper';

const HOUR = 3_600_000;
const NOW = Date.parse('2026-12-23T12:00:00Z');
/**
 * Null start times count as 0, so no order is too old for either switch until a row sets one.
 */
const NAMED: KotPrintSettings = {
  dariPusat: true,
  dariTablet: true,
  sejakPusat: null,
  sejakTablet: null,
  tabletDiTabletLain: false,
};
const GUESTS = {
  local_order_number: 'P-1',
  created_at: '2026-12-23T11:00:00Z',
  owner_device_id: null,
  asal_pusat: 1,
};
/**
 * With asal_pusat null the number decides: its ending of eight digits and four more marks it as
 * built by a tablet.
 */
const WAITERS = {
  ...GUESTS,
  local_order_number: 'H1-20261223-0001',
  owner_device_id: 'hp',
  asal_pusat: null,
};
/**
 * Begins with the role's code K1, so this tablet counts as the one that took the bill.
 */
const OWN = { ...WAITERS, local_order_number: 'K1-1' };

describe('what others order is printed by one tablet', () => {
  const [unprinted, printed] = [newId(), printedDishId(newId())];
  test.each([
    ['a guest’s order, by the one that is named for these', unprinted, GUESTS, {}, true],
    ['not by another one', unprinted, GUESTS, { dariPusat: false }, false],
    ['not when it is older than the switch', unprinted, GUESTS, { sejakPusat: NOW }, false],
    ['not what a waiter has printed on it', printed, GUESTS, { dariTablet: false }, false],
    ['a waiter’s order', unprinted, WAITERS, {}, true],
    ['also with a printer of its own, as the switch says', printed, WAITERS, {}, true],
    ['not with that switch off', unprinted, WAITERS, { dariTablet: false }, false],
    [
      'what a waiter without a printer adds to a bill of this tablet',
      unprinted,
      OWN,
      { dariTablet: false },
      true,
    ],
    [
      'not where another one is named',
      unprinted,
      OWN,
      { dariTablet: false, tabletDiTabletLain: true },
      false,
    ],
    ['not what has come out of another printer', printed, OWN, { dariTablet: false }, false],
  ] as const)('%s', (_, id, order, changes, isPrinted) => {
    const role = { kodePerangkat: 'K1', setelan: { ...NAMED, ...changes } };
    const dish = { id, orderedAt: null, order };
    // The later of the two times counts, so the order's 11:00 outweighs the dish's 11:30 of the
    // day before.
    expect(printsForOthers(dish, role, NOW)).toBe(isPrinted);
    // Ordered on a tablet whose clock is a day behind.
    expect(printsForOthers({ ...dish, orderedAt: '2026-12-22T11:30:00Z' }, role, NOW)).toBe(isPrinted);
    // At midnight the order of 11:00 is 13 hours old, past the window of 12, whatever the switches
    // say.
    expect(printsForOthers(dish, role, NOW + 12 * HOUR)).toBe(false);
  });
});

test('the switch here and the tablet that the server names come to agree', () => {
  expect(kotRoleDecision(true, null, 'ini')).toBe('ambil');
  expect(kotRoleDecision(true, 'lain', 'ini')).toBe('matikan');
  expect(kotRoleDecision(false, 'ini', 'ini')).toBe('lepas');
  expect(kotRoleDecision(true, 'ini', 'ini')).toBe('diam');
  expect(kotRoleDecision(true, null, '')).toBe('diam');
});
