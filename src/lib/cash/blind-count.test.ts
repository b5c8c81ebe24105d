import { describe, expect, test } from 'vitest';
import { cutRangeAtOpenDrawer, isOrderInOpenDrawer, maySeeDrawerAmounts } from './blind-count';

test.each([
  ['open', 'cashier', true, false],
  ['open', 'waiter', undefined, false],
  ['open', 'manager', true, true],
  ['closed', 'cashier', true, true],
  ['open', 'cashier', false, true],
] as const)(
  'of a drawer that is %s, a %s counting blind (%s) sees the amounts: %s',
  (status, role, isBlind, sees) => {
    expect(maySeeDrawerAmounts(status, role, isBlind)).toBe(sees);
  },
);

const OPENED = '2026-05-01T01:00:00.000Z';
const NOON = '2026-05-01T05:00:00.000Z';

test.each([
  ['ends before the drawer opened', NOON, OPENED, false, '2026-05-01T00:59:59.999Z', true],
  ['already ended by then', '2026-05-01T00:59:59.999Z', OPENED, false, '2026-05-01T00:59:59.999Z', false],
  ['is whole without an open drawer', NOON, null, false, NOON, false],
  ['is whole for who may see all', NOON, OPENED, true, NOON, false],
  ['is empty when the time is unreadable', NOON, 'rusak', false, '1970-01-01T00:00:00.000Z', true],
])('a report %s', (_, end, earliest, showAll, to, isCut) => {
  expect(cutRangeAtOpenDrawer(end, earliest, showAll)).toEqual({ to, isCut });
});

describe('an order is hidden', () => {
  const drawers = [{ id: 'laci', opened_at: OPENED }];
  const BEFORE = '2026-04-30T12:00:00.000Z';
  test.each([
    ['while nobody knows the open drawers', { shift_id: 'lama', created_at: BEFORE }, null, true],
    ['never without one', { shift_id: 'laci', created_at: NOON }, [], false],
    ['of an open drawer, whenever it was made', { shift_id: 'laci', created_at: BEFORE }, drawers, true],
    ['of a drawer on another tablet', { shift_id_asal: 'laci', created_at: BEFORE }, drawers, true],
    ['not from an earlier shift', { shift_id: 'lama', created_at: BEFORE }, drawers, false],
    ['from a closed shift of the same hours', { shift_id: 'lain', created_at: NOON }, drawers, true],
    ['without a readable time', { shift_id: 'lain', created_at: null }, drawers, true],
  ])('%s', (_, order, open, hidden) => {
    expect(isOrderInOpenDrawer({ shift_id: null, shift_id_asal: null, ...order }, open)).toBe(hidden);
  });
});
