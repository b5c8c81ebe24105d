import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, runBatch } from '@/db/database';
import { insertRow, updateQuietly } from '@/db/statements';
import {
  createMenuCategory,
  deleteMenuCategory,
  findOrCreateCategory,
  listMenuCategories,
  reorderMenuCategories,
  updateMenuCategory,
} from './categories';
import {
  createMenuItem,
  deleteMenuItem,
  getMenuItem,
  listMenuItems,
  setMenuItemAvailable,
  updateMenuItem,
} from './menu.service';

const NO_RIGHT = 'Anda tidak berhak menghapus menu. Minta owner atau manajer yang berhak.';

beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('users', { id: 'owner', name: 'Rani', role: 'owner', is_active: 1 }),
    insertRow('users', { id: 'gone', name: 'Budi', role: 'owner', is_active: 0 }),
    ...['trusted', 'plain'].map((id) => insertRow('users', { id, name: id, role: 'manager', is_active: 1 })),
    insertRow('user_permissions', { user_id: 'trusted', can_delete_menu: 1 }),
    insertRow('user_permissions', { user_id: 'plain', can_delete_menu: 0 }),
  ]);
});

const add = (name: string, changes = {}) =>
  createMenuItem({ name, category_id: null, base_price: 10_000, ...changes }, 'owner');

async function auditOf(targetId: string) {
  const rows = await query<{ action: string; detail: string | null }>(
    'SELECT action, detail FROM audit_log WHERE target_id = ? ORDER BY rowid',
    [targetId],
  );
  return rows.map(({ action, detail }) => [action, detail && JSON.parse(detail)]);
}

test('a new item is known in every field, and comes last', async () => {
  const first = await add('Kopi');
  await deleteMenuItem(first, 'owner');
  const id = await add('  Sabun', { sku: ' 899 ', merek: ` ${'x'.repeat(90)}`, jenis_item: 'barang' });
  expect(await getMenuItem(id)).toMatchObject({
    name: '  Sabun',
    hpp: 0,
    is_available: 1,
    is_active: 1,
    is_taxable: 1,
    is_service_charged: 1,
    sort_order: 1,
    sku: '899',
    jenis_item: 'barang',
    merek: 'x'.repeat(80),
    rak: '',
    is_dirty: 1,
  });
  expect(await auditOf(id)).toEqual([['product_create', { data: '{"name":"  Sabun"}' }]]);
});

test.each([
  ['one of 65 letters', 'x'.repeat(65), 'Kode barang paling panjang 64 huruf.'],
  ['one with a blank inside', 'AB 1', 'Kode barang tidak boleh memuat spasi.'],
  ['one that another item has in other capitals', ' ÉCLAIR-1 ', 'Kode barang itu sudah dipakai menu lain.'],
])('a product code is refused: %s', async (_, sku, message) => {
  const holder = await add('Éclair', { sku: 'éclair-1' });
  const other = await add('Kopi', { sku: '   ' });
  await expect(add('Teh', { sku })).rejects.toThrow(new Error(message));
  await expect(updateMenuItem(other, { name: 'Kopi Susu', sku }, 'owner')).rejects.toThrow(message);
  expect((await listMenuItems()).map(({ name, sku: code }) => [name, code])).toEqual([
    ['Éclair', 'éclair-1'],
    ['Kopi', null],
  ]);
  // The holder may write its own code anew, and gives it free when it leaves the menu.
  await updateMenuItem(holder, { sku: 'ÉCLAIR-1' }, 'owner');
  await deleteMenuItem(holder, 'owner');
  await updateMenuItem(other, { sku: 'éclair-1' }, 'owner');
});

test('an edit writes what it carries, and nothing where it carries nothing', async () => {
  const id = await add('Kopi', { merek: 'Toraja' });
  await runBatch([updateQuietly('menu_items', id, { is_dirty: 0, merek: null })]);
  const before = await getMenuItem(id);
  await updateMenuItem(id, {}, 'owner');
  await updateMenuItem(id, { name: undefined }, 'owner');
  expect(await getMenuItem(id)).toEqual(before);
  expect(await auditOf(id)).toHaveLength(1);

  await updateMenuItem(id, { base_price: 12_000, rak: ' A1 ' }, 'owner');
  expect(await getMenuItem(id)).toMatchObject({
    ...before,
    base_price: 12_000,
    rak: 'A1',
    is_dirty: 1,
    versi_lokal: expect.any(Number),
  });
  await setMenuItemAvailable(id, false, 'owner');
  expect((await getMenuItem(id))?.is_available).toBe(0);
  expect((await auditOf(id)).slice(1)).toEqual([
    ['product_update', { data: '{"base_price":12000,"rak":" A1 "}' }],
    ['toggle_available', { data: '{"available":false}' }],
  ]);
});

test('a new cost of an item changes that of every bundle that holds it', async () => {
  const nasi = await add('Nasi', { hpp: 4000 });
  const teh = await add('Teh', { hpp: 1001 });
  const [one, two, other] = [await add('Paket B'), await add('Paket A'), await add('Paket C')];
  const hold = (parent_item_id: string, child_item_id: string, quantity: number) =>
    insertRow('menu_item_components', {
      id: parent_item_id + child_item_id,
      parent_item_id,
      child_item_id,
      quantity,
    });
  await runBatch([
    ...[one, two, other].map((id) => updateQuietly('menu_items', id, { is_bundle: 1, is_dirty: 0, hpp: 1 })),
    hold(one, nasi, 2),
    hold(one, teh, 1),
    hold(two, nasi, 0.5),
    hold(other, teh, 1),
  ]);
  await updateMenuItem(nasi, { hpp: 5001, jenis_item: 'jasa' }, 'owner');
  // What a bundle is stays decided by its contents.
  await updateMenuItem(one, { jenis_item: 'barang' }, 'owner');
  const costs = await query<{ hpp: number }>(
    "SELECT name, hpp, is_dirty, jenis_item FROM menu_items WHERE name LIKE 'Paket%' ORDER BY name",
  );
  expect(costs).toEqual([
    { name: 'Paket A', hpp: 2501, is_dirty: 1, jenis_item: 'racikan' },
    { name: 'Paket B', hpp: 11_003, is_dirty: 1, jenis_item: 'paket' },
    { name: 'Paket C', hpp: 1, is_dirty: 0, jenis_item: 'racikan' },
  ]);

  expect(await deleteMenuItem(nasi, 'owner')).toEqual({ paketTerdampak: ['Paket A', 'Paket B'] });
  expect((await auditOf(nasi)).at(-1)).toEqual([
    'product_delete',
    { paketTerdampak: ['Paket A', 'Paket B'] },
  ]);
  expect(await query('SELECT 1 FROM menu_item_components')).toHaveLength(4);
});

test('lists show active items with their category and main photo', async () => {
  const { id: drinks } = await createMenuCategory('Minuman', 'owner');
  const kopi = await add('Kopi', { category_id: drinks, is_available: 0 });
  await add('Nasi');
  await runBatch([
    insertRow('menu_images', { id: 'a', item_id: kopi, local_path: 'a.jpg', is_primary: 0 }),
    insertRow('menu_images', { id: 'b', item_id: kopi, local_path: 'b.jpg', is_primary: 1 }),
  ]);
  expect(await listMenuItems()).toMatchObject([
    { name: 'Kopi', category_name: 'Minuman', primary_image_path: 'b.jpg' },
    { name: 'Nasi', category_name: null, primary_image_path: null },
  ]);
  expect(await listMenuItems({ categoryId: drinks })).toHaveLength(1);
});

test('a category must be empty before it goes, and keeps its place when it is off', async () => {
  const first = await createMenuCategory('Makanan', 'owner');
  expect(first).toMatchObject({ sort_order: 0, is_active: 1, printer_target: 'dapur', is_dirty: 1 });
  const items = [];
  for (const name of ['a', 'b', 'c']) items.push(await add(name, { category_id: first.id }));
  await expect(deleteMenuCategory(first.id, 'owner')).rejects.toThrow(
    'Kategori ini punya 3 item aktif. Nonaktifkan item dulu.',
  );
  await updateMenuCategory(first.id, { is_active: 0 }, 'trusted');
  const second = await createMenuCategory('Minuman', 'owner');
  expect(second.sort_order).toBe(1);
  await reorderMenuCategories([second.id, first.id]);
  expect((await listMenuCategories()).map(({ name, is_active }) => [name, is_active])).toEqual([
    ['Minuman', 1],
    ['Makanan', 0],
  ]);
  for (const id of items) await deleteMenuItem(id, 'owner');
  await deleteMenuCategory(first.id, 'owner');
  expect((await auditOf(first.id)).map(([action]) => action)).toEqual([
    'category_create',
    'category_update',
    'category_delete',
  ]);
});

test.each([
  ['owner', true],
  ['trusted', true],
  ['plain', false],
  ['gone', false],
  ['nobody', false],
])('%s may delete from the menu: %s', async (userId, allowed) => {
  const id = await add('Kopi');
  const { id: category } = await createMenuCategory('Minuman', 'owner');
  const attempts = [
    () => deleteMenuItem(id, userId),
    () => deleteMenuCategory(category, userId),
    () => updateMenuCategory(category, { is_active: 0 }, userId),
  ];
  for (const attempt of attempts) {
    if (allowed) await attempt();
    else await expect(attempt()).rejects.toThrow(NO_RIGHT);
  }
  expect(await getFirst('SELECT is_active FROM menu_items')).toEqual({ is_active: allowed ? 0 : 1 });
  await updateMenuCategory(category, { name: 'Kopi & Teh' }, 'plain');
});

test('a category is found by its name in any spelling, and made when there is none', async () => {
  const drinks = await createMenuCategory('Minuman  Dingin', 'owner');
  const old = await createMenuCategory('Musiman', 'owner');
  await updateMenuCategory(old.id, { is_active: 0 }, 'owner');
  expect(await findOrCreateCategory(' minuman dingin ', 'owner')).toEqual({ category: drinks, isNew: false });
  const { category, isNew } = await findOrCreateCategory('  Es   Krim', 'owner');
  expect([category.name, category.sort_order, isNew]).toEqual(['Es Krim', 2, true]);
  await expect(findOrCreateCategory('MUSIMAN', 'owner')).rejects.toThrow(
    'Kategori MUSIMAN sudah ada tetapi sedang nonaktif. Aktifkan dulu di tab Kategori.',
  );
  await expect(findOrCreateCategory(' ', 'owner')).rejects.toThrow('Ketik nama kategori dulu.');
  await expect(findOrCreateCategory('x'.repeat(61), 'owner')).rejects.toThrow('paling panjang 60 huruf');
  expect(await listMenuCategories()).toHaveLength(3);
});
