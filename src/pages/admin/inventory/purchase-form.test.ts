import { expect, test } from 'vitest';
import { countedSince, newPurchaseLine } from './purchase-form';

const COUNTS = new Map([
  ['beras', '2027-01-31T13:00:00.000Z'],
  // Half past midnight of the 30th, in Indonesia.
  ['gula', '2027-01-29T17:30:00.000Z'],
  ['teh', '2027-01-29T12:00:00.000Z'],
]);

test.each([
  ['an invoice that comes after the count', '2027-01-30', ['beras', 'gula']],
  ['one that is entered the same day', '2027-02-02', []],
  ['no date yet', '', []],
])('counted since: %s', (_, purchaseDate, counted) => {
  const lines = ['beras', 'gula', 'teh', 'kopi', 'beras', ''].map((materialId) => ({
    ...newPurchaseLine(),
    materialId,
  }));
  const form = { supplierId: '', purchaseDate, invoiceNumber: '', notes: '', lines };
  expect(countedSince(form, COUNTS, '2027-02-02')).toEqual(counted);
});
