/*
 * Sends typed texts through the normalizing and the matching, as one search, against a card
 * grouped from a single order.
 */
import { expect, test } from 'vitest';
import { matchesBillSearch, normalizeBillSearch } from './bill-search';
import { groupBills, type UnpaidOrder } from './open-bill';

const ORDER: UnpaidOrder = {
  id: 'a',
  tagihan_tamu_id: 't',
  tagihan_kode: '182',
  arena_sesi_id: null,
  arena_meja: null,
  notes: null,
  isRent: 0,
  isFromPhone: 0,
  customer_name: 'Ibu Tuti',
  customer_phone: '0812-3456-7800',
  pelanggan_kode: null,
  asal_pusat: 1,
  server_order_number: 'P-000321',
  local_order_number: 'A-0007',
  order_type: 'dine_in',
  table_number: 'B12',
  created_at: '2026-01-01T00:00:00.000Z',
  total: 1000,
  jumlahMenu: 1,
  jumlahSemua: 1,
  totalSemua: 0,
  belum: 0,
};

// '7800' is found in the phone, having four digits. '345' stands in it as well but is too short,
// while '0007' comes from the local order number. An empty text finds the bill.
test.each([
  ['T-182', true],
  ['t182', true],
  [' 182 ', true],
  ['tuti', true],
  ['b12', true],
  ['0007', true],
  ['p-000321', true],
  ['7800', true],
  ['345', false],
  ['9999', false],
  ['', true],
])('"%s" finds the bill: %s', (typed, isFound) => {
  const [card] = groupBills([ORDER], false);
  expect(matchesBillSearch(card!, normalizeBillSearch(typed))).toBe(isFound);
});
