/*
 * Checks the lock decision with fixed times instead of a real clock, and the shared count of
 * holds.
 */
import { expect, test } from 'vitest';
import { autoLockDecision, holdAutoLock, isAutoLockHeld } from './kunci-otomatis';

// The limit itself already locks: 10 minutes are 600,000 ms. Text after a number is ignored, and
// zero, negative or unreadable settings never lock.
test.each([
  ['10', 600_000, 'kunci'],
  ['10', 599_999, 'biarkan'],
  ['0.5', 30_000, 'kunci'],
  ['1 menit', 60_000, 'kunci'],
  ['0', 1e12, 'biarkan'],
  ['-5', 1e12, 'biarkan'],
  ['', 1e12, 'biarkan'],
  ['nanti', 1e12, 'biarkan'],
])('with "%s" minutes, %d ms without a touch mean: %s', (minutes, idle, decision) => {
  expect(autoLockDecision(minutes, 0, idle, false)).toBe(decision);
});

test('a clock that is set back a day starts the wait anew, instead of leaving the tablet open that long', () => {
  expect(autoLockDecision('10', 86_400_000, 0, false)).toBe('segarkan');
});

test('two screens hold the lock off until both are gone, however often one lets go', () => {
  const [release, other] = [holdAutoLock(), holdAutoLock()];
  release();
  // A second call of the same release must not use up the other screen's hold.
  release();
  expect(isAutoLockHeld()).toBe(true);
  expect(autoLockDecision('10', 0, 1e12, isAutoLockHeld())).toBe('segarkan');
  other();
  expect(isAutoLockHeld()).toBe(false);
});
