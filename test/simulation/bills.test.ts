import { beforeAll, expect, test } from 'vitest';
import { chargeLate, killDuringPayment } from './interrupted-payment';
import { shareBills } from './shared-bills';
import { playGuestEvening } from './phones/evening';
import { playCheckout } from './checkouts/slow-payment';
import { prepareStage, type Stage } from './simulation';

/**
 * A dish, a refusal, an hour of play or money from a phone comes at the wrong moment; then one each of a birthday, something
 * weighed, a tip, a courier, no server (twice) and two tills.
 */
const SLOW_PAYMENTS = [3, 15, 29, 410, 717, 845, 1242, 2214, 3210, 4207, 5128, 5207, 6205];

let stage: Stage;
beforeAll(async () => {
  stage = await prepareStage();
});

test.each([2, 3, 5, 6])(
  'evening %d: a bill costs the same wherever it is seen, and together they hold what was ordered',
  async (seed) => {
    const { faults, story } = await shareBills(stage, seed);
    expect(faults, story.join('\n')).toEqual([]);
  },
);

test.each([2, 9, 11])(
  'evening %d with phones: each dish is paid once, and whoever has paid too much gets it back',
  async (seed) => {
    const { faults, story } = await playGuestEvening(stage, seed);
    expect(faults, story.join('\n')).toEqual([]);
  },
);

test('whoever has paid what the checkout showed is done, whatever others do to the bill meanwhile', async () => {
  for (const seed of SLOW_PAYMENTS) {
    const { name, faults, story } = await playCheckout(stage, seed);
    expect(faults, `${name}\n${story.join('\n')}`).toEqual([]);
  }
});

test('a member pays a bill once or not at all, whenever the tablet goes dark', async () => {
  const outcomes = [];
  for (let afterMs = 0; afterMs < 7000; afterMs += 350) {
    const outcome = await killDuringPayment(stage, afterMs);
    expect(outcome.charged, `dark after ${afterMs} ms`).toBe(outcome.paid);
    outcomes.push(outcome);
  }
  // Some of the moments were before the charge, some after the payment, and some between them.
  expect(outcomes.some(({ hasCharged }) => !hasCharged)).toBe(true);
  expect(outcomes.some(({ paid }) => paid > 0)).toBe(true);
  expect(outcomes.some(({ hasCharged, paid }) => hasCharged && paid === 0)).toBe(true);
});

test('a charge that arrives when nobody waits for it any more is given back', async () => {
  expect(await chargeLate(stage, 90_000)).toEqual({ charged: 0, paid: 0, hasCharged: true });
});
