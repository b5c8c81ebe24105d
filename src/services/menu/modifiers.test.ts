import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow, updateQuietly } from '@/db/statements';
import {
  createModifierGroup,
  createModifierOption,
  deactivateModifierGroup,
  deactivateModifierOption,
  listItemModifierGroups,
  listModifierGroups,
  listModifierGroupsWithOptions,
  listModifierOptions,
  modifierLinkStatements,
  updateModifierGroup,
} from './modifiers';
import { createItemVariant, deleteItemVariant, listItemVariants, updateItemVariant } from './variants';

beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('users', { id: 'u', name: 'Rani', role: 'owner' }),
    insertRow('menu_items', { id: 'mie', name: 'Mie', base_price: 15_000 }),
    insertRow('menu_items', { id: 'paket', name: 'Paket', base_price: 30_000, is_bundle: 1 }),
  ]);
});

const group = (name: string) =>
  createModifierGroup({ name, is_required: 0, min_select: 0, max_select: 2 }, 'u');

const link = (itemId: string, chosen: string[], known?: string[]) =>
  runBatch(modifierLinkStatements(itemId, chosen, known));

test('an item offers its active groups with their active options, in order', async () => {
  const [topping, spicy, old] = [await group('Topping'), await group('Level Pedas'), await group('Lama')];
  const egg = await createModifierOption(topping, 'Telur', 3000, 'u');
  await deactivateModifierOption(egg);
  await createModifierOption(topping, 'Sosis', 5000, 'u');
  await createModifierOption(topping, 'Keju', 4000, 'u');
  await link('mie', [topping, spicy, old, topping]);
  await deactivateModifierGroup(old, 'u');
  await updateModifierGroup(spicy, { is_required: 1, min_select: 1 }, 'u');
  await updateModifierGroup(spicy, {}, 'u');

  expect(await listItemModifierGroups('mie')).toMatchObject([
    { name: 'Level Pedas', is_required: 1, min_select: 1, max_select: 2, options: [] },
    {
      name: 'Topping',
      options: [
        { name: 'Sosis', price: 5000 },
        { name: 'Keju', modifier_id: topping },
      ],
    },
  ]);
  expect((await listModifierOptions(topping)).map(({ sort_order }) => sort_order)).toEqual([1, 2]);
  expect((await listModifierGroups()).map(({ name }) => name)).toEqual(['Level Pedas', 'Topping']);
  const counted = await listModifierGroupsWithOptions();
  expect(counted.map(({ item_count, options }) => [item_count, options.length])).toEqual([
    [1, 0],
    [1, 2],
  ]);
  expect(await query('SELECT action FROM audit_log WHERE target_id = ?', [spicy])).toHaveLength(2);
});

test('of the links only what was changed is written, and a refusal leaves the old ones', async () => {
  const [spicy, topping, sugar] = [await group('Level Pedas'), await group('Topping'), await group('Gula')];
  const names = async () => (await listItemModifierGroups('mie')).map(({ name }) => name);
  await link('mie', [spicy]);
  await runBatch([updateQuietly('menu_items', 'mie', { is_dirty: 0 })]);
  await expect(link('mie', ['tidak-ada'], [spicy])).rejects.toThrow('FOREIGN KEY');
  expect(await names()).toEqual(['Level Pedas']);
  expect(await getFirst("SELECT is_dirty FROM menu_items WHERE id = 'mie'")).toEqual({ is_dirty: 0 });
  // Two people opened the item with only "Level Pedas": what the first one adds outlives the second one's save.
  await link('mie', [spicy, topping], [spicy]);
  await link('mie', [sugar, topping], [spicy]);
  expect(await names()).toEqual(['Gula', 'Topping']);
  // The links reach the server with their item.
  expect(await getFirst("SELECT is_dirty FROM menu_items WHERE id = 'mie'")).toEqual({ is_dirty: 1 });
  await expect(link('paket', [spicy])).rejects.toThrow('Paket tidak boleh punya modifier tambahan.');
});

test.each([
  [3, 2, 'Pilihan minimal tidak boleh melebihi pilihan maksimal.'],
  [0, 0, 'Pilihan maksimal harus 1 atau lebih.'],
])('a group of at least %s and at most %s options is refused', async (min_select, max_select, message) => {
  const choice = { name: 'Saus', is_required: 1, min_select, max_select };
  await expect(createModifierGroup(choice, 'u')).rejects.toThrow(message);
  await expect(updateModifierGroup(await group('Saus'), choice, 'u')).rejects.toThrow(message);
});

test('variants are kept in order, and stay where a sale names them', async () => {
  const large = await createItemVariant('mie', 'Jumbo', 20_000, 'u');
  const small = await createItemVariant('mie', 'Kecil', 12_000, 'u');
  await updateItemVariant(small, { is_active: 0, price: 11_000 }, 'u');
  await updateItemVariant(small, {}, 'u');
  expect(await listItemVariants('mie')).toMatchObject([
    { id: large, price: 20_000, is_active: 1, is_dirty: 1 },
    { id: small, price: 11_000, is_active: 0 },
  ]);
  await expect(createItemVariant('mie', 'Sedang', 0, 'u')).rejects.toThrow('harus lebih dari 0');
  await expect(createItemVariant('paket', 'Jumbo', 1, 'u')).rejects.toThrow(
    new Error('Paket tidak boleh punya varian. Buat paket terpisah untuk setiap pilihan.'),
  );

  await run(
    "INSERT INTO order_items (id, variant_id, name, quantity, unit_price, subtotal) VALUES ('l', ?, 'Mie', 1, 1, 1)",
    [large],
  );
  await expect(deleteItemVariant(large, 'u')).rejects.toThrow('Nonaktifkan saja.');
  await deleteItemVariant(small, 'u');
  expect(await listItemVariants('mie')).toHaveLength(1);
});
