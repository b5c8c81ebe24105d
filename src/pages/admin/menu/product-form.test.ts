/*
 * Checks the pure functions behind the product editor: which fields a save writes, how cost and
 * profit propose a price, what happens to counted stock, and when there are edits at all. Each
 * case starts from a stored item turned into a form by storedForm, and lays a few edits over it.
 * No database or component is involved.
 */
import { expect, test } from 'vitest';
import type { MenuItem } from '@/services/menu/sale-menu.queries';
import type { GoodsStockStatus } from '@/services/stock/barang.service';
import {
  changedFields,
  goodsChange,
  hasEdits,
  storedForm,
  withEdit,
  type ProductEdits,
} from './product-form';

const ITEM = {
  name: 'Kopi',
  description: 'Panas',
  category_id: 'lama',
  kitchen_id: null,
  base_price: 15_000,
  hpp: 5000,
  hpp_mode: 'manual',
  is_available: 1,
  is_taxable: 1,
  sku: null,
  merek: null,
  rak: null,
  jenis_item: null,
  is_bundle: 0,
} as MenuItem;
const OWNER = { hasCodes: true, countsStock: true };
/**
 * One ingredient is what goodsChange takes as goods that are already counted.
 */
const TRACKED = { jumlahBahan: 1, satuan: 'pcs', stok: 4 } as GoodsStockStatus;

/** What a save writes, without the fields that it leaves alone. */
function written(item: MenuItem | null, edits: ProductEdits, rules = OWNER) {
  // The round trip through JSON drops the keys whose value is undefined and keeps those that are
  // null. So 'not.toHaveProperty' can tell a field left alone from one that is emptied.
  return JSON.parse(JSON.stringify(changedFields({ ...storedForm(item), ...edits }, item, rules)));
}

// Each row gives what differs from ITEM in storage, the edits, and the fields expected in the
// save.
test.each<[string, Partial<MenuItem>, ProductEdits, object]>([
  ['nothing', {}, { name: 'Kopi', isTaxable: true }, {}],
  ['a name', {}, { name: ' Kopi Tubruk ' }, { name: 'Kopi Tubruk' }],
  ['no category any more', {}, { categoryId: '' }, { category_id: null }],
  ['an emptied description, which stays', {}, { description: ' ' }, {}],
  ['an emptied brand', { merek: 'ABC' }, { brand: '' }, { merek: '' }],
  ['a brand that isn’t shown', {}, { brand: 'ABC' }, {}],
  ['a cost from the recipe', { hpp_mode: 'resep' }, { hpp: '1' }, {}],
  ['a bundle, whose contents decide', { is_bundle: 1 }, { hpp: '1', price: '9' }, { base_price: 9 }],
])('a save writes only what was changed: %s', (_, stored, edits, fields) => {
  expect(written({ ...ITEM, ...stored }, edits)).toEqual(fields);
});

test('a new product is written whole, with its code only where codes are used', () => {
  const edits = { name: 'Sabun', price: '5000', sku: '899', kind: 'barang', brand: 'Cap Dua' } as const;
  // Fields left untyped are written too: the empty cost becomes 0, and the empty shelf is sent
  // because goods show brand and shelf.
  expect(written(null, edits)).toEqual({
    name: 'Sabun',
    category_id: null,
    kitchen_id: null,
    base_price: 5000,
    hpp: 0,
    is_available: 1,
    is_taxable: 1,
    is_service_charged: 1,
    sku: '899',
    merek: 'Cap Dua',
    rak: '',
    jenis_item: 'barang',
  });
  expect(written(null, edits, { ...OWNER, hasCodes: false })).not.toHaveProperty('sku');
});

test('cost and profit propose the price, until it is typed', () => {
  const stored = storedForm(ITEM);
  // A markup is taken on the cost: 5000 plus 30% is 6500.
  let edits = withEdit(stored, {}, { profitPercent: '30' });
  expect(edits.price).toBe('6500');
  // A margin is a share of the price: 5000 / 0.7 is about 7143, and the proposal is 7100.
  edits = withEdit(stored, edits, { profitBasis: 'margin' });
  expect(edits.price).toBe('7100');
  // An edit of the price alone triggers no calculation, and neither does the name after it, so
  // 8000 stays.
  edits = withEdit(stored, edits, { price: '8000' });
  expect(withEdit(stored, edits, { name: 'Teh' }).price).toBe('8000');
  // A profit that no price can bring leaves the price alone.
  expect(withEdit(stored, edits, { profitPercent: '150' }).price).toBe('8000');
  // The decimal comma is read as a point: 5000 × 1.125 is 5625, proposed as 5600. Changing the
  // profit again replaces even a typed price.
  expect(withEdit(stored, edits, { profitBasis: 'markup', profitPercent: '12,5' }).price).toBe('5600');
});

test.each<[string, ProductEdits, GoodsStockStatus | null, unknown]>([
  ['goods begin to be counted', { kind: 'barang', initialStock: '2,5' }, null, { satuan: '', stokAwal: 2.5 }],
  ['counted goods go on', { kind: 'barang', unit: 'pcs' }, TRACKED, null],
  [
    'counted goods change their unit',
    { kind: 'barang', unit: ' dus' },
    TRACKED,
    { satuan: 'dus', stokAwal: 0 },
  ],
  ['a service isn’t counted', { kind: 'jasa' }, TRACKED, 'stop'],
  ['a dish isn’t either', { kind: 'racikan' }, TRACKED, null],
])('%s', (_, edits, status, change) => {
  // Stored as goods in each row, since only a change from goods to a service can yield 'stop'.
  const stored = storedForm({ ...ITEM, jenis_item: 'barang' });
  expect(goodsChange({ ...stored, ...edits }, stored, status, OWNER)).toEqual(change);
  // Whoever may not count stock changes nothing, whatever the row says.
  expect(goodsChange({ ...stored, ...edits }, stored, status, { ...OWNER, countsStock: false })).toBeNull();
});

test('what was typed back to the stored value is no edit', () => {
  const stored = storedForm(ITEM);
  expect(hasEdits(stored, { name: 'Kopi', modifiers: {} })).toBe(false);
  // The comparison is made on the raw text, so a trailing space already counts as an edit.
  expect(hasEdits(stored, { name: 'Kopi ' })).toBe(true);
  expect(hasEdits(stored, { modifiers: { gula: true } })).toBe(true);
});
