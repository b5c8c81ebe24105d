import { expect, test } from 'vitest';
import type { CartLine } from '@/lib/order/cart-line';
import { reconcileGifts, type GiftGrant, type GiftState } from './gift-lines';

const NOTHING: GiftState = { items: [], hadiahDitarik: [], declinedFreePromos: new Set() };
const cake = { name: 'Kue', unit_price: 12_000, is_taxable: 1, is_service_charged: 1 };
const grant = (total_free_units: number, dari_beli = 0): GiftGrant => ({
  promotion_id: 'promo',
  menu_item_id: 'kue',
  total_free_units,
  dari_beli,
});
const settle = (state: GiftState, ...grants: GiftGrant[]): GiftState => ({
  ...state,
  ...reconcileGifts(state, grants, (id) => (id === 'kue' ? cake : null)),
});
const quantities = (lines: readonly CartLine[]) => lines.map(({ quantity }) => quantity);

test('gifts follow what is granted', () => {
  const one = settle(NOTHING, grant(1));
  expect(settle(one, grant(1))).toEqual(one);
  const two = settle(one, grant(2));
  expect(quantities(two.items)).toEqual([1, 1]);
  expect(quantities(settle(two, grant(2, 1)).items)).toEqual([1]);
  expect(quantities(settle(one, grant(1), { ...grant(1), menu_item_id: 'tidak ada' }).items)).toEqual([1]);
  expect(settle({ ...two, declinedFreePromos: new Set(['promo']) }, grant(2)).items).toEqual([]);
});

test('what the kitchen has made is kept aside, and comes back before new gifts', () => {
  const [gift] = settle(NOTHING, grant(3)).items;
  const made = { ...gift!, line_id: 'tersimpan', diproses: true as const, jumlah_tersimpan: 3 };
  const less = settle({ ...NOTHING, items: [made] }, grant(2));
  expect([quantities(less.items), quantities(less.hadiahDitarik)]).toEqual([[2], [1]]);
  const none = settle(less);
  expect([quantities(none.items), quantities(none.hadiahDitarik)]).toEqual([[], [1, 2]]);
  // What the guest ordered instead has taken two of the three.
  expect(quantities(settle(none, grant(3, 2)).items)).toEqual([1]);
  const all = settle(none, grant(4));
  expect([quantities(all.items), quantities(all.hadiahDitarik)]).toEqual([[3, 1], []]);
  expect(all.items.map(({ line_id, dipulihkan }) => [line_id === 'tersimpan', dipulihkan])).toEqual([
    [true, true],
    [false, undefined],
  ]);
});
