/*
 * Plays 250 seeded bills in one shared shop; a failure names the seed and tells the story of the
 * bill that went wrong.
 */
import { expect, test } from 'vitest';
import { openPromotedShop, playPromotedBill } from '#test/promoted-bill';

const BILLS = 250;

test('what was priced costs the same when it is priced again, whatever is promoted', async () => {
  const shop = await openPromotedShop();
  for (let seed = 1; seed <= BILLS; seed += 1) {
    const { faults, story } = await playPromotedBill(shop, seed);
    expect(faults, `npm run simulate promotions 1 ${seed}\n${story.join('\n')}`).toEqual([]);
  }
});
