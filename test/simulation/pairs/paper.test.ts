/*
 * Checks the judge of kitchen paper itself, with tickets written by hand. Each case gives the same
 * book, two teas ordered and one called off, and other tickets. The judge must find no fault
 * exactly where a cook would end up making one tea.
 */
import { expect, test } from 'vitest';
import type { Tablet } from '#test/simulation/tablet';
import { Book } from './book';
import { findPaperFaults } from './paper';

const TEA = { menu_item_id: 'teh', name: 'Es Teh', unit_price: 8000, quantity: 1, discount: null };
const LINE = { id: 'baris', dish: 'teh', quantity: 2 };

/** Two teas were ordered, and one called off. */
test.each([
  ['both, and that one is off', ['2x ES TEH', 'BATAL 1x ES TEH'], true],
  ['one, as the other was off before its paper came', ['1x ES TEH'], true],
  ['nothing of what is off', ['2x ES TEH'], false],
  ['both off, and one anew', ['2x ES TEH', 'BATAL 2x ES TEH', '1x ES TEH'], false],
  ['it twice that one is off', ['2x ES TEH', 'BATAL 1x ES TEH', 'BATAL 1x ES TEH'], false],
  ['another way to make it', ['2x ES TEH', 'BATAL 1x ES TEH', 'UBAH 1x ES TEH'], false],
  ['once more what may be out', ['2x ES TEH', 'BATAL 1x ES TEH', 'MUNGKIN SUDAH TERCETAK\n1x ES TEH'], false],
])('the judge reads whether the kitchen was told %s', (_, tickets, isRight) => {
  const book = new Book(false);
  book.know(TEA);
  book.add('ordered', 'teh', 2);
  book.callOff(LINE, 1);
  const tablets = [{} as Tablet];
  // One sticker, as one tea is still wanted. It is the same in all cases, so only the tickets
  // decide.
  const stickers = [{ tablet: 0, destination: 'label', text: 'ES TEH', at: 0 } as const];
  const sheets = [
    ...tickets.map((text) => ({ tablet: 0, destination: 'bar', text, at: 0 }) as const),
    ...stickers,
  ];
  // With a single printing tablet no needless cancellation is excused: two of them against one
  // surplus tea leave 2 - (2 - 1) = 1 too many.
  const kitchen = { sheets, tablets, printing: tablets, hearsGuests: true, isLate: false };
  const faults = findPaperFaults(kitchen, book, {
    missing: new Map(),
    overpaid: new Map(),
    billedAnew: new Map(),
    refused: new Map(),
  });
  expect(faults.length === 0).toBe(isRight);
});
