/*
 * Lets the first fetch fail and the second succeed, on fake timers that skip the three seconds
 * between them.
 */
import { expect, test, vi } from 'vitest';
import { fetchLater } from './fetch-later';

test('code that the network holds up comes once it is back', async () => {
  vi.useFakeTimers();
  const fetchCode = vi.fn(async () => 'ada').mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const code = fetchLater(fetchCode);
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect(await code).toBe('ada');
  expect(fetchCode).toHaveBeenCalledTimes(2);
});
