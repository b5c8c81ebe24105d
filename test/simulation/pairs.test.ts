import { expect, test } from 'vitest';
import { PAIRS, playChain, playPair, playTrio } from './pairs/pair';
import { prepareStage } from './simulation';

const PLAYED = 48;
const CHAINS = 16;
const TRIOS = 16;

test('whatever two or three tablets do to a bill at the same moment, each dish is due or paid once, or somebody is told', async () => {
  const stage = await prepareStage();
  for (let played = 0; played < CHAINS; played += 1) {
    const { name, faults, story } = await playChain(stage, played * 41);
    expect(faults, `${name}, and more\n${story.join('\n')}`).toEqual([]);
  }
  for (let played = 0; played < TRIOS; played += 1) {
    const { name, faults, story } = await playTrio(stage, played * 97);
    expect(faults, `${name}, and a third\n${story.join('\n')}`).toEqual([]);
  }
  // Each act comes up on both sides, on every network and, as the number is odd, in every kitchen.
  const apart = Math.floor((3 * PAIRS.length) / PLAYED) | 1;
  for (let played = 0; played < PLAYED; played += 1) {
    const { name, faults, story } = await playPair(stage, played * apart);
    expect(faults, `${name}\n${story.join('\n')}`).toEqual([]);
  }
});
