/*
 * Tests adding and changing products against a real test database, with photo files kept in
 * memory. Each test starts from the same outlet, two users and one option group, adds products
 * through the service and then reads the tables or the stock status to see what was stored. The
 * helpers look products up by name, so a test uses each name for one product. The last two tables
 * of cases test only how a typed unit and opening stock are read, and need no product.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { itemKindOf } from '@/lib/menu/item-kind';
import { markAsBundle } from '@/services/menu/bundles';
import { listItemModifierGroups } from '@/services/menu/modifiers';
import { getGoodsStockStatus, readGoodsTrackingInput } from '@/services/stock/barang.service';
import { createMaterial } from '@/services/stock/materials';
import { upsertRecipeLine } from '@/services/stock/recipes';
import { addProduct, changeProduct, type NewProduct, type ProductChanges } from './product.service';

const PICTURE = { full: new Blob(['x']), small: new Blob(['x']) };
const ACTOR = { userId: 'owner', outletId: 'pusat' };
let device: ReturnType<typeof keepFilesInMemory>;

// The seeded rows are what foreign keys and the check of rights rely on: an owner who may count
// stock, a cashier who may not, and one option group to link.
beforeEach(async () => {
  await openTestDatabase();
  device = keepFilesInMemory();
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat' }),
    insertRow('users', { id: 'owner', name: 'Rani', role: 'owner', is_active: 1 }),
    insertRow('users', { id: 'cashier', name: 'Sari', role: 'cashier', is_active: 1 }),
    insertRow('modifiers', { id: 'gula', name: 'Gula', is_active: 1 }),
  ]);
});

/**
 * The changes replace whole top-level fields. A test that alters one field of the item must spread
 * the default item itself, or the price and the rest are lost.
 */
const product = (name: string, changes: Partial<NewProduct> = {}): NewProduct => ({
  item: { name, category_id: null, base_price: 5000, hpp: 3000 },
  modifierIds: [],
  photos: [],
  goods: null,
  ...changes,
});

/**
 * The exclamation mark only quiets the type check: for a name that is not stored the result is
 * undefined, and the test fails where it reads a field of it.
 */
async function stored(name: string): Promise<Tables['menu_items']> {
  return (await getFirst<Tables['menu_items']>('SELECT * FROM menu_items WHERE name = ?', [name]))!;
}

/**
 * Reads the stored row first, so that the service gets the present cost and whether the product is
 * a bundle by now. What a test leaves out counts as no change.
 */
async function change(name: string, changes: Partial<ProductChanges>, actor = ACTOR): Promise<void> {
  const item = await stored(name);
  await changeProduct(
    { id: item.id, name, hpp: item.hpp, isBundle: itemKindOf(item) === 'paket' },
    { item: {}, modifierIds: [], knownModifierIds: [], goods: null, ...changes },
    actor,
  );
}

/** Everything that a save could leave behind. */
async function everything() {
  // Rows are counted, not compared, and the kept photo files count as well. A refused product must
  // leave all six numbers as they were.
  const tables = ['menu_items', 'menu_images', 'item_modifiers', 'item_recipes', 'inventory_materials'];
  const counts = tables.map((table) => getFirst<{ n: number }>(`SELECT COUNT(*) AS n FROM ${table}`));
  return [...(await Promise.all(counts)).map((row) => row!.n), device.kept.size];
}

test('a product is stored with its photos, options and opening stock', async () => {
  await addProduct(
    product('Air Mineral', {
      item: { name: 'Air Mineral', category_id: null, base_price: 5000, hpp: 3000, jenis_item: 'barang' },
      modifierIds: ['gula'],
      photos: [false, true].map((isPrimary) => ({ picture: PICTURE, isPrimary })),
      goods: { satuan: 'botol', stokAwal: 24 },
    }),
    ACTOR,
  );
  const { id } = await stored('Air Mineral');
  // The single material is the one made for the goods themselves; its cost below, 3000, is the hpp
  // of the product.
  expect(await getGoodsStockStatus(id)).toMatchObject({ jumlahBahan: 1, satuan: 'botol', stok: 24 });
  expect(await query('SELECT is_primary FROM menu_images ORDER BY sort_order')).toEqual([
    { is_primary: 0 },
    { is_primary: 1 },
  ]);
  expect(await listItemModifierGroups(id)).toHaveLength(1);
  expect(await query('SELECT name, unit, cost FROM inventory_materials')).toEqual([
    { name: 'Air Mineral', unit: 'botol', cost: 3000 },
  ]);
  expect(await query('SELECT type, quantity, notes FROM stock_mutations')).toEqual([
    { type: 'adjustment', quantity: 24, notes: 'Stok awal' },
  ]);
});

test('a changed product gets and loses options, but not those that were linked meanwhile', async () => {
  await runBatch([insertRow('modifiers', { id: 'es', name: 'Es', is_active: 1 })]);
  await addProduct(product('Teh', { modifierIds: ['gula'] }), ACTOR);
  const options = async () => (await listItemModifierGroups((await stored('Teh')).id)).map(({ id }) => id);
  // "gula" was known and is no longer wanted, so it goes; "es" is new, so it is linked.
  await change('Teh', { modifierIds: ['es'], knownModifierIds: ['gula'] });
  expect(await options()).toEqual(['es']);
  // Here "es" is linked but not among the known groups. Its absence from the wanted ones is
  // therefore no wish to remove it, and both remain.
  await change('Teh', { modifierIds: ['gula'], knownModifierIds: [] });
  expect((await options()).toSorted()).toEqual(['es', 'gula']);
});

test.each<[string, Partial<NewProduct>, string]>([
  ['an unknown group', { modifierIds: ['tidak-ada'] }, 'FOREIGN KEY'],
  ['a code that is taken', { item: { ...product('Teh').item, sku: 'a1' } }, 'sudah dipakai'],
  ['a photo that the tablet has no room for', {}, 'tidak bisa ditulis'],
  ['goods of somebody who may not count stock', { goods: { satuan: '', stokAwal: 0 } }, 'Hanya owner'],
])('nothing of a product stays when it is refused for %s', async (_, changes, message) => {
  // The product already there holds the code A1, which makes "a1" taken despite the different
  // case.
  await addProduct(product('Lama', { item: { ...product('Lama').item, sku: 'A1' } }), ACTOR);
  const before = await everything();
  // Two photos go with each case. An unknown group is refused only by the database, after the
  // files were written, so this also proves that they are dropped again.
  const photos = [PICTURE, PICTURE].map((picture) => ({ picture, isPrimary: false }));
  // The expected message also picks the setup: it breaks the photo folder in one case and lets the
  // cashier act in another.
  if (message.includes('ditulis')) device.broken.add('menu-images');
  const actor = message.startsWith('Hanya') ? { ...ACTOR, userId: 'cashier' } : ACTOR;
  await expect(addProduct(product('Teh', { photos, ...changes }), actor)).rejects.toThrow(message);
  expect(await everything()).toEqual(before);
});

test('goods take over the stock that was already counted under their name, without counting it twice', async () => {
  // The material differs from the product in case and unit and is inactive from the next line on.
  // It must still be found, made active again and keep "dus" rather than take "pcs".
  const material = await createMaterial({ name: 'air mineral', unit: 'dus' }, 'owner');
  await run('UPDATE inventory_materials SET is_active = 0');
  await addProduct(product('Air Mineral', { goods: { satuan: 'pcs', stokAwal: 5 } }), ACTOR);
  const { id } = await stored('Air Mineral');
  expect(await getGoodsStockStatus(id)).toMatchObject({ materialId: material, satuan: 'dus', stok: 5 });
  expect(await getFirst('SELECT is_active, unit FROM inventory_materials')).toEqual({
    is_active: 1,
    unit: 'dus',
  });
  // The first 5 are already in the stock history, so a second opening stock is refused instead of
  // added.
  await expect(change('Air Mineral', { goods: { satuan: '', stokAwal: 5 } })).rejects.toThrow(
    'Barang ini sudah punya riwayat stok.',
  );
  // With a quantity other than one, the check below shows that a new unit renames the recipe line
  // but does not convert its 6.
  await run('UPDATE item_recipes SET quantity = 6');
  // The product's own material takes the unit that is typed now.
  await change('Air Mineral', { goods: { satuan: ' botol ', stokAwal: 0 } });
  expect(await getGoodsStockStatus(id)).toMatchObject({ satuan: 'botol', stok: 5 });
  expect(await query('SELECT unit, quantity FROM item_recipes')).toEqual([{ unit: 'botol', quantity: 6 }]);

  // Once it is in other dishes, too, its unit is theirs as well.
  await addProduct(product('Es Sirup'), ACTOR);
  await run(
    `INSERT INTO item_recipes (id, item_id, material_id, quantity, unit)
     SELECT 'sirup', id, ?, 0.2, 'botol' FROM menu_items WHERE name = 'Es Sirup'`,
    [material],
  );
  // Asking for "ml" changes nothing now: the syrup's recipe counts 0.2 in "botol" and would mean
  // another amount.
  await change('Air Mineral', { goods: { satuan: 'ml', stokAwal: 0 } });
  expect(await getFirst('SELECT unit FROM inventory_materials')).toEqual({ unit: 'botol' });
  expect(await getGoodsStockStatus(id)).toMatchObject({ satuan: 'botol', dipakaiLain: 1 });

  // Tracking is stopped twice, yet only one entry may reach the audit log. The counted 5 stay in
  // the outlet's stock, although the product no longer points to the material.
  await change('Air Mineral', { item: { jenis_item: 'jasa' }, goods: 'stop' });
  await change('Air Mineral', { goods: 'stop' });
  expect(await getGoodsStockStatus(id)).toMatchObject({ jumlahBahan: 0, materialId: null });
  expect(await query("SELECT 1 FROM audit_log WHERE action = 'barang_berhenti_dilacak'")).toHaveLength(1);
  expect(await getFirst('SELECT quantity FROM outlet_stocks')).toEqual({ quantity: 5 });
});

test('a dish made of several materials, and a bundle, have no stock of their own', async () => {
  await addProduct(product('Kopi Susu'), ACTOR);
  const { id } = await stored('Kopi Susu');
  for (const name of ['Kopi', 'Susu']) {
    const material_id = await createMaterial({ name, unit: 'kg' }, 'owner');
    await upsertRecipeLine({
      id: name,
      item_id: id,
      material_id,
      quantity: 1,
      unit: 'kg',
      outlet_id: 'pusat',
    });
  }
  const goods = { satuan: '', stokAwal: 0 };
  // The new name travels with the refused goods. Finding the product under its old name afterwards
  // proves that the name was not stored either.
  await expect(change('Kopi Susu', { item: { name: 'Baru' }, goods })).rejects.toThrow(
    'Produk ini punya resep berisi beberapa bahan.',
  );
  expect(await stored('Kopi Susu')).toMatchObject({ id });
  await addProduct(product('Hemat'), ACTOR);
  await markAsBundle((await stored('Hemat')).id, 'owner');
  await expect(change('Hemat', { goods })).rejects.toThrow('Stok produk paket mengikuti isi paketnya');
});

// Comma and point both mark decimals, an empty field means zero, and spaces around the unit and
// the number are dropped.
test.each([
  ['', 0],
  [' 12 ', 12],
  ['2,5', 2.5],
  ['0.250', 0.25],
])('the opening stock "%s" reads as %s', (typed, stokAwal) => {
  expect(readGoodsTrackingInput(' dus ', typed)).toEqual({ satuan: 'dus', stokAwal });
});

// "0.250" is read above, but "1.000" is refused rather than taken for one or a thousand. The last
// two cases lie just one past their limits.
test.each([
  ...['1.000', '1.000,5', '-3', 'dua'].map((typed) => [
    'pcs',
    typed,
    'Stok awal diisi angka saja, misalnya 12 atau 2,5.',
  ]),
  ['pcs', '10000001', 'Stok awal paling banyak 10.000.000.'],
  ['x'.repeat(21), '', 'Satuan paling panjang 20 huruf.'],
])('a unit "%s" with stock "%s" is refused', (unit, stock, message) => {
  // An Error object is compared by its whole message, where a plain string would match a part of
  // it.
  expect(() => readGoodsTrackingInput(unit, stock)).toThrow(new Error(message));
});
