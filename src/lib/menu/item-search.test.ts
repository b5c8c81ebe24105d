/*
 * Checks how typed text and scanned codes find menu items. Typing matches any part of a name, code
 * or brand, while a scan needs one whole code that a single item has.
 */
import { expect, test } from 'vitest';
import { findMenuItemByCode, itemBrandShelfText, matchesMenuSearch } from './item-search';

/**
 * The stray spaces matter: '777' and '777 ' are the same code once trimmed, so scanning it finds
 * neither item.
 */
const items = [
  { name: 'Kopi Susu', sku: ' KS-1 ', merek: null },
  { name: 'Sabun', sku: '899', merek: 'Éco' },
  { name: 'Sampo', sku: '777' },
  { name: 'Sampo Kecil', sku: '777 ' },
  { name: 'Teh', sku: '' },
];

// Empty text matches every item, and 'null' proves that a missing brand isn't searched as a word.
test.each([
  [' susu ', ['Kopi Susu']],
  ['ks-', ['Kopi Susu']],
  ['ÉCO', ['Sabun']],
  ['', items.map(({ name }) => name)],
  ['null', []],
])('"%s" finds %j', (typed, names) => {
  expect(items.filter((item) => matchesMenuSearch(item, typed)).map(({ name }) => name)).toEqual(names);
});

test.each([
  ['ks-1', 'Kopi Susu'],
  [' 899 ', 'Sabun'],
  ['777', undefined],
  ['89', undefined],
  ['  ', undefined],
])('the scanned code "%s" is that of %s', (code, name) => {
  expect(findMenuItemByCode(items, code)?.name).toBe(name);
});

test.each([
  [{ name: '', merek: ' Eco ', rak: ' A1' }, 'Eco · Rak A1'],
  [{ name: '', merek: '  ', rak: 'A1' }, 'Rak A1'],
  [{ name: '', merek: null, rak: '' }, ''],
])('brand and shelf read %#', (item, text) => {
  expect(itemBrandShelfText(item)).toBe(text);
});
