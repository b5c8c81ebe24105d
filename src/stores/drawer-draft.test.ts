import { expect, test } from 'vitest';
import { countedIn, type DrawerDraft } from './drawer-draft';

test.each<[string, DrawerDraft, number | null]>([
  ['nothing typed', { mode: 'manual', amount: '', pieces: {} }, null],
  ['an empty drawer', { mode: 'manual', amount: '0', pieces: {} }, 0],
  ['pieces still to count, after a sum was typed', { mode: 'denom', amount: '350000', pieces: {} }, null],
  [
    'pieces, after another sum was typed',
    { mode: 'denom', amount: '350000', pieces: { 100000: 3 } },
    300_000,
  ],
  ['a sum, after pieces were counted', { mode: 'manual', amount: '350000', pieces: { 100000: 3 } }, 350_000],
])('a drawer is counted by what its record will say: %s', (_, draft, counted) => {
  expect(countedIn(draft)).toBe(counted);
});
