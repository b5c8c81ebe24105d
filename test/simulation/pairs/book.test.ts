import { expect, test } from 'vitest';
import { Book } from './book';

const TEA = { menu_item_id: 'teh', name: 'Es Teh', unit_price: 8000, quantity: 1, discount: null };

test.each([
  ['both of two teas', 0, [14_400]],
  ['whichever one was left', 1, [8000, 6400]],
  ['neither', 2, [0]],
])('a guest who ordered one tea before happy hour and one in it owes for %s', (_, quantity, sums) => {
  const book = new Book(false);
  book.know(TEA);
  for (const reduction of [0, 1600]) {
    book.add('ordered', 'teh', 1);
    book.reduce('teh', reduction);
  }
  book.add('paid', 'teh', quantity);
  expect(book.sumsOf((dish) => book.dueOf(dish))).toEqual(sums);
});
