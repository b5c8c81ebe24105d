/*
 * Plays 24 evenings, seeds 1 to 24, one after another on a shared stage; the first with faults
 * fails the test and prints its story.
 */
import { expect, test } from 'vitest';
import { playDepositEvening } from './deposit-evening';
import { prepareStage } from './simulation';

const EVENINGS = 24;

test('each deposit pays one bill of those who paid it, or somebody is told; who has paid leaves the table free', async () => {
  const stage = await prepareStage();
  for (let seed = 1; seed <= EVENINGS; seed += 1) {
    const { faults, story } = await playDepositEvening(stage, seed);
    expect(faults, `evening ${seed}\n${story.join('\n')}`).toEqual([]);
  }
});
