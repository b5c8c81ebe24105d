import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, runBatch, type BatchStatement } from './database';
import { insertQuietly, insertRow, updateQuietly, updateRow } from './statements';

const ids = { parent_item_id: 'paket', sort_order: 0 };

beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    ...['paket', 'paket-lain'].map((id) =>
      insertRow('menu_items', { id, name: id, base_price: 20_000, is_bundle: 1 }),
    ),
    ...['nasi', 'teh', 'kopi', 'roti', 'jus'].map((id) =>
      insertRow('menu_items', { id, name: id, base_price: 8000 }),
    ),
    insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg' }),
    insertRow('modifiers', { id: 'pedas', name: 'Level Pedas' }),
    insertRow('menu_item_components', { ...ids, id: 'isi', child_item_id: 'nasi', quantity: 1 }),
    recipe('roti', 'r1'),
    insertRow('item_variants', { id: 'besar', item_id: 'kopi', name: 'Besar', price: 9000 }),
    insertRow('item_modifiers', { item_id: 'jus', modifier_id: 'pedas' }),
    insertRow('promotions', {
      id: 'promo',
      name: 'Hemat',
      type: 'discount_order',
      value_type: 'percent',
      value: 10,
    }),
    ...[
      { id: 'terpakai', max_uses: 1, used_count: 1, is_active: 1 },
      { id: 'tanpa-batas-tertulis', max_uses: null as unknown as number, used_count: 1, is_active: 1 },
      { id: 'mati', max_uses: 5, used_count: 0, is_active: 0 },
      { id: 'sisa-satu', max_uses: 2, used_count: 1, is_active: 1 },
    ].map((row) => insertQuietly('vouchers', { ...row, code: row.id, promotion_id: 'promo', is_dirty: 0 })),
  ]);
});

function recipe(item: string, id = 'baru'): BatchStatement {
  return insertRow('item_recipes', {
    id,
    item_id: item,
    material_id: 'beras',
    quantity: 0.1,
    created_at: '2026-01-01T00:00:00.000Z',
    updated_at: '2026-01-01T00:00:00.000Z',
  });
}

const component = (child: string, quantity = 1) =>
  insertRow('menu_item_components', { ...ids, id: 'baru', child_item_id: child, quantity });
const promote = (item: string) => updateRow('menu_items', item, { is_bundle: 1 });
const redeem = (voucher: string) => updateRow('vouchers', voucher, { used_count: 2 });
const SPENT = 'Voucher sudah habis terpakai atau tidak aktif.';

test.each([
  ['a bundle inside itself', component('paket'), 'Paket tidak boleh memuat dirinya sendiri.'],
  [
    'a bundle inside a bundle',
    component('paket-lain'),
    'Komponen paket harus menu satuan, bukan paket lain.',
  ],
  [
    'a component that becomes a bundle',
    promote('nasi'),
    'Menu ini sudah dipakai sebagai komponen paket lain, jadi tidak bisa dijadikan paket.',
  ],
  [
    'a recipe of a bundle',
    recipe('paket'),
    'Paket tidak boleh punya resep sendiri — stoknya dipotong lewat resep komponennya.',
  ],
  [
    'an item with a recipe that becomes a bundle',
    promote('roti'),
    'Menu ini punya resep sendiri. Hapus resepnya dulu sebelum dijadikan paket.',
  ],
  [
    'a variant of a bundle',
    insertRow('item_variants', { id: 'v', item_id: 'paket', name: 'Besar', price: 1 }),
    'Paket tidak boleh punya varian. Buat paket terpisah untuk setiap pilihan.',
  ],
  [
    'an item with variants that becomes a bundle',
    promote('kopi'),
    'Menu ini punya varian. Hapus variannya dulu sebelum dijadikan paket.',
  ],
  [
    'options of a bundle',
    insertRow('item_modifiers', { item_id: 'paket', modifier_id: 'pedas' }),
    'Paket tidak boleh punya modifier tambahan.',
  ],
  ['a spent voucher', redeem('terpakai'), SPENT],
  ['a second use of a voucher without a stated limit', redeem('tanpa-batas-tertulis'), SPENT],
  ['a voucher that is switched off', redeem('mati'), SPENT],
])('the database refuses %s, and all that is written with it', async (_, forbidden, message) => {
  const alongside = updateRow('menu_items', 'teh', { name: 'Teh Tarik' });
  // The sentence reaches people as it stands here.
  await expect(runBatch([alongside, forbidden])).rejects.toThrow(new Error(message));
  expect(await getFirst("SELECT name FROM menu_items WHERE id = 'teh'")).toEqual({ name: 'teh' });
});

test.each([
  [
    'an item whose recipe was withdrawn may become a bundle',
    [updateRow('item_recipes', 'r1', { dicabut: 1 }), promote('roti')],
  ],
  ['options do not stand in the way of a new bundle', [promote('jus')]],
  ['a bundle with contents may become a single item', [updateRow('menu_items', 'paket', { is_bundle: 0 })]],
  ['the last use of a voucher counts', [redeem('sisa-satu')]],
  [
    "the server's count of a spent voucher is taken over",
    [updateQuietly('vouchers', 'terpakai', { used_count: 2, is_active: 0, is_dirty: 0 })],
  ],
  ['a use can be taken back', [updateRow('vouchers', 'terpakai', { used_count: 0 })]],
])('%s', async (_, allowed) => {
  await runBatch(allowed);
});

test('a component needs a quantity, and what a deleted bundle held goes with it', async () => {
  await expect(runBatch([component('teh', 0)])).rejects.toThrow('CHECK constraint failed');
  await runBatch([component('teh'), { statement: "DELETE FROM menu_items WHERE id = 'paket'", values: [] }]);
  expect(await query('SELECT * FROM menu_item_components')).toEqual([]);
});
