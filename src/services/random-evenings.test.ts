/*
 * Plays six seeded evenings of 40 steps with only Date faked; Evening acts and checks, and its
 * story must grow longer than the steps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Evening } from '#test/evening';

const STEPS = 40;

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test.each([1, 2, 3, 4, 5, 6])(
  'random evening %d: every place names the same total, which is right',
  async (seed) => {
    const evening = await Evening.begin(seed);
    for (let step = 0; step < STEPS; step += 1) await evening.step();
    expect(evening.story.length).toBeGreaterThan(STEPS);
  },
);
