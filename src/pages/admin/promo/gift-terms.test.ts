/*
 * Checks the wording of giftTerms for gifts that do and do not count among the bought items. Each
 * case lays a few fields over the same typed form.
 */
import { expect, test } from 'vitest';
import { giftTerms } from './gift-terms';

const ITEMS = [
  { id: 'susu', name: 'Kopi Susu', category_id: 'kopi' },
  { id: 'teh', name: 'Es Teh', category_id: null },
];
/**
 * With both itemId and categoryId empty, each case sets just the fields that matter to it.
 */
const typed = {
  buyQty: '2',
  getQty: '1',
  getItemId: 'susu',
  getPercent: '100',
  itemId: '',
  categoryId: '',
};

test.each([
  ['another dish', { itemId: 'teh', categoryId: 'kopi' }, 'beli 2, dapat 1'],
  ['the same dish', { itemId: 'susu' }, 'dari 2 yang dibeli, 1 gratis'],
  ['the same dish at half price', { itemId: 'susu', getPercent: '50' }, 'dari 2 yang dibeli, 1 diskon 50%'],
  [
    'the category that holds the gift',
    { categoryId: 'kopi' },
    'dari 2 yang dibeli, 1 gratis bila itu Kopi Susu. Selain itu beli 2, dapat 1',
  ],
  ['a gift outside all categories', { getItemId: 'teh' }, 'beli 2, dapat 1'],
])('a promotion on %s', (_, chosen, terms) => {
  expect(giftTerms({ ...typed, ...chosen }, ITEMS)).toBe(terms);
});
