import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChimeRepeater } from './chime-repeater';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('it rings every ten seconds, for three minutes after the last cause, or until nobody is needed', () => {
  const ring = vi.fn();
  let isNeeded = true;
  const chime = createChimeRepeater(() => isNeeded, ring);
  chime.mulai();
  vi.advanceTimersByTime(100_000);
  expect(ring).toHaveBeenCalledTimes(11);
  chime.mulai();
  vi.advanceTimersByTime(1_000_000);
  expect(ring).toHaveBeenCalledTimes(11 + 18);
  expect(chime.berjalan()).toBe(false);
  chime.mulai();
  isNeeded = false;
  vi.advanceTimersByTime(1_000_000);
  expect(ring).toHaveBeenCalledTimes(11 + 18 + 1);
});
