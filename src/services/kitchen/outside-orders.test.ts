import { describe, expect, test } from 'vitest';
import { isDueForAutoKot, kotFollowsAdoptedOrder } from './outside-orders';
import { kotRoleDecision, type KotPrintSettings } from './printer-role';

const HOUR = 3_600_000;
const NOW = Date.parse('2026-12-23T12:00:00Z');
const SETTINGS: KotPrintSettings = {
  dariPusat: true,
  dariTablet: true,
  sejakPusat: null,
  sejakTablet: null,
  pusatDiTabletLain: false,
};
const GUEST = {
  status: 'open',
  created_at: '2026-12-23T11:00:00Z',
  owner_device_id: null,
  asal_pusat: 1,
} as const;
const WAITER = { ...GUEST, owner_device_id: 'hp', asal_pusat: null };
const OWN = { ...WAITER, owner_device_id: 'ini' };

describe('an order that nobody has printed yet is printed here', () => {
  test.each([
    ['when it comes from the server', GUEST, {}, true],
    ['when it comes from another tablet', WAITER, {}, true],
    ['not when the switch of its kind is off', WAITER, { dariTablet: false }, false],
    ['not when it is older than the switch', GUEST, { sejakPusat: NOW }, false],
    ['not when this tablet took it', OWN, {}, false],
    ['not when it was called off', { ...GUEST, status: 'cancelled' }, {}, false],
    ['not after half a day', { ...GUEST, created_at: '2026-12-22T23:00:00Z' }, {}, false],
  ] as const)('%s', (_, order, changes, isDue) => {
    expect(isDueForAutoKot(order, 'ini', { ...SETTINGS, ...changes }, NOW)).toBe(isDue);
  });
});

describe('a later change of an order that was opened here is printed here', () => {
  test.each([
    ['of its own order, whatever the switches say', OWN, { dariPusat: false, dariTablet: false }, true],
    ['of a guest’s order, while no other tablet is named', GUEST, { dariPusat: false }, true],
    ['not of a guest’s order that the named tablet prints', GUEST, { pusatDiTabletLain: true }, false],
    ['not of another tablet’s order with its switch off', WAITER, { dariTablet: false }, false],
    ['also when it was called off', { ...GUEST, status: 'cancelled' }, {}, true],
  ] as const)('%s', (_, order, changes, isDue) => {
    expect(kotFollowsAdoptedOrder(order, 'ini', { ...SETTINGS, ...changes }, NOW)).toBe(isDue);
    expect(kotFollowsAdoptedOrder(order, 'ini', { ...SETTINGS, ...changes }, NOW + 12 * HOUR)).toBe(false);
  });
});

test('the switch here and the tablet that the server names come to agree', () => {
  expect(kotRoleDecision(true, null, 'ini')).toBe('ambil');
  expect(kotRoleDecision(true, 'lain', 'ini')).toBe('matikan');
  expect(kotRoleDecision(false, 'ini', 'ini')).toBe('lepas');
  expect(kotRoleDecision(true, 'ini', 'ini')).toBe('diam');
  expect(kotRoleDecision(true, null, '')).toBe('diam');
});
