/*
 * Runs one search through typing, deleting and pasting, and holds each answer against a plain
 * filter of the whole list.
 */
import { expect, test } from 'vitest';
import { narrowingSearch } from './narrowing-search';

test('whatever is typed, deleted or pasted finds the same as a search of the whole list', () => {
  const dishes = ['Kopi Susu', 'Kopi', 'Es Kopi', 'Teh', 'Roti'];
  const matches = (dish: string, sought: string) => dish.toLowerCase().includes(sought.trim().toLowerCase());
  const search = narrowingSearch(dishes, matches);
  // The second 'kopi' and 'ko' are answered from memory; 'e' has only the empty text to start
  // from.
  for (const sought of ['k', 'ko', 'kopi', 'kopi ', 'kopi s', 'kopi', 'ko', 'e', 'es kopi', '', 'x', 't']) {
    expect(search(sought)).toEqual(dishes.filter((dish) => matches(dish, sought)));
  }
});
