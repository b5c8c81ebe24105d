/*
 * Plays MATTER_ROUND seeds, from 0 up, on one shared stage and stops at the first with faults,
 * showing its name and story.
 */
import { expect, test } from 'vitest';
import { MATTER_ROUND, playMatter } from './pairs/matter-pair';
import { prepareStage } from './simulation';

test('money, goods and guests that two tablets touch at the same moment count once, or both are told', async () => {
  const stage = await prepareStage();
  for (let seed = 0; seed < MATTER_ROUND; seed += 1) {
    const { name, faults, story } = await playMatter(stage, seed);
    expect(faults, `${name}\n${story.join('\n')}`).toEqual([]);
  }
});
