import { expect, test } from 'vitest';
import { shiftGateDecision, type ShiftGateCase } from './shift-gate';

const NO_SHIFT: ShiftGateCase = {
  role: 'cashier',
  isShiftRequired: true,
  isReady: true,
  isLoading: false,
  adaShift: false,
};

test.each<[string, Partial<ShiftGateCase>, string]>([
  ['a cashier without a shift opens one', {}, '/shift/open'],
  ['a superior may go back', { role: 'manager' }, 'panel-atasan'],
  ['a waiter takes orders without one', { role: 'waiter', isLoading: true }, 'lanjut'],
  ['an outlet may work without shifts', { isShiftRequired: false }, 'lanjut'],
  ['nobody is sent away before the answer', { isLoading: true, adaShift: true }, 'memuat'],
  ['with a shift one sells', { adaShift: true }, 'lanjut'],
])('%s', (_, change, decision) => {
  expect(shiftGateDecision({ ...NO_SHIFT, ...change })).toBe(decision);
});
