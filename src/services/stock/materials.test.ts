import { QueryClient } from '@tanstack/react-query';
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { writtenBy } from '#test/written';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { materialCostMap } from './material-cost';
import {
  addMaterialCategory,
  addMaterialUnit,
  listMaterialCategories,
  listMaterialUnits,
  materialCategoriesQuery,
  seedMaterialUnitsAndCategories,
  setMaterialCategoryActive,
  setMaterialUnitActive,
} from './material-lists';
import {
  createMaterial,
  deleteMaterial,
  listMaterials,
  setMaterialCategory,
  setMaterialMinStock,
  toggleMaterialActive,
  updateMaterial,
} from './materials';
import { addRecipeLine, listRecipeLines } from './recipes';
import { recordStockMutation } from './stock';
import { createSupplier, toggleSupplierActive } from './suppliers';
import { convertToMaterialUnit, listUnitConversions } from './unit-conversions';

beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    insertRow('users', { id: 'owner', name: 'Rani', role: 'owner', is_active: 1 }),
    insertRow('users', { id: 'manager', name: 'Budi', role: 'manager', is_active: 1 }),
    insertRow('users', { id: 'gone', name: 'Tono', role: 'owner', is_active: 0 }),
    insertRow('users', { id: 'cashier', name: 'Sari', role: 'cashier', is_active: 1 }),
    insertRow('user_permissions', { user_id: 'cashier', can_input_stock_mutation: 1 }),
  ]);
});

test.each([
  ['owner', true],
  ['manager', true],
  ['gone', false],
  ['cashier', false],
  ['nobody', false],
])('%s may change materials: %s', async (userId, allowed) => {
  const id = await createMaterial({ name: 'Beras', unit: 'kg' }, 'owner');
  const before = await getFirst('SELECT * FROM inventory_materials');
  const attempts = [
    () => createMaterial({ name: 'Gula', unit: 'kg' }, userId),
    () => updateMaterial(id, { cost: 1 }, userId),
    () => setMaterialMinStock(id, -1, userId),
    () => setMaterialCategory(id, null, userId),
    () => toggleMaterialActive(id, userId),
    () => deleteMaterial(id, userId),
    () => addMaterialUnit('kg', userId),
    () => addMaterialCategory('Bumbu', userId),
    () => setMaterialUnitActive('x', true, userId),
  ];
  for (const attempt of attempts) {
    if (allowed) await attempt();
    else
      await expect(attempt()).rejects.toThrow('Hanya owner atau manajer yang bisa mengubah data bahan baku.');
  }
  if (!allowed) {
    expect(await query('SELECT * FROM inventory_materials')).toEqual([before]);
    expect(await query('SELECT 1 FROM material_units UNION SELECT 1 FROM material_categories')).toEqual([]);
  }
});

test('a price that somebody corrects counts, whatever the last purchase or batch has cost', async () => {
  const materialId = await createMaterial({ name: 'Susu', unit: 'liter' }, 'owner');
  const bought = { materialId, type: 'purchase', quantity: 10, userId: 'owner' } as const;
  await recordStockMutation({ ...bought, unitCost: 81_000 });
  await updateMaterial(materialId, { cost: 18_000 }, 'owner');
  expect(await materialCostMap()).toEqual(new Map([[materialId, 18_000]]));
});

test('a material starts with an empty stock, and hides only when all of it is used', async () => {
  const id = await createMaterial({ name: 'Beras', unit: 'kg', min_stock: 5 }, 'owner');
  await updateMaterial(id, {}, 'owner');
  await updateMaterial(id, { name: 'Beras Pandan', cost: 14_000 }, 'owner');
  expect(await query('SELECT outlet_id, quantity, is_dirty, cost FROM outlet_stocks')).toEqual([
    { outlet_id: 'pusat', quantity: 0, is_dirty: 1, cost: null },
  ]);
  await run('UPDATE outlet_stocks SET quantity = 0.5');
  await expect(deleteMaterial(id, 'owner')).rejects.toThrow(
    'Masih ada stok tersisa (di outlet mana pun). Habiskan atau pindahkan dulu.',
  );
  await run('UPDATE outlet_stocks SET quantity = -2');
  await deleteMaterial(id, 'owner');
  expect(await listMaterials()).toEqual([]);
  await toggleMaterialActive(id, 'owner');
  expect(await listMaterials()).toMatchObject([
    { name: 'Beras Pandan', cost: 14_000, min_stock: 5, is_dirty: 1 },
  ]);
  expect(await query('SELECT action, detail FROM audit_log ORDER BY rowid')).toEqual([
    { action: 'material_create', detail: '{"name":"Beras"}' },
    { action: 'material_update', detail: JSON.stringify({ patch: '{"name":"Beras Pandan","cost":14000}' }) },
    { action: 'material_delete', detail: null },
    { action: 'material_toggle', detail: null },
  ]);
});

test('a material and a supplier are stored as they were entered', async () => {
  await addMaterialCategory('Bumbu', 'owner');
  const { id: category_id } = (await getFirst<{ id: string }>('SELECT id FROM material_categories'))!;
  const material = { name: 'Lada', unit: 'gram', cost: 120, min_stock: 50, category_id };
  const supplier = { name: 'CV Sayur', address: 'Pasar', phone: '0812', email: 'a@b.id', notes: 'Pagi' };
  const { inventory_materials, suppliers } = await writtenBy(async () => {
    const id = await createMaterial(material, 'owner');
    await createSupplier(supplier, 'owner');
    await setMaterialMinStock(id, -1, 'owner');
  });
  const { min_stock: _, ...stored } = material;
  expect({ inventory_materials, suppliers }).toEqual({
    inventory_materials: [{ ...stored, category_id: 'Bumbu', is_active: 1 }],
    suppliers: [{ ...supplier, is_active: 1 }],
  });
});

test.each([
  ['inventory_materials', toggleMaterialActive],
  ['suppliers', toggleSupplierActive],
] as const)('what is switched off and on again in %s is sent', async (table, toggle) => {
  const row = { id: 'lama', name: 'Lama', is_active: 1 };
  await runBatch([insertRow('inventory_materials', { ...row, unit: 'kg' }), insertRow('suppliers', row)]);
  for (const is_active of [0, 1]) {
    await run(`UPDATE ${table} SET is_dirty = 0`);
    await toggle('lama', 'owner');
    const state = `SELECT is_active, is_dirty FROM ${table} WHERE id = 'lama'`;
    expect(await query(state)).toEqual([{ is_active, is_dirty: 1 }]);
  }
});

test('without an outlet no material is half made', async () => {
  await run('DELETE FROM outlets');
  await expect(createMaterial({ name: 'Beras', unit: 'kg' }, 'owner')).rejects.toThrow(
    'Belum ada outlet. Buat outlet dulu di Kelola Outlet.',
  );
  expect(await listMaterials(true)).toEqual([]);
});

test('the list of units starts with the spellings in use, once', async () => {
  await createMaterial({ name: 'Beras', unit: ' Kg ' }, 'owner');
  await createMaterial({ name: 'Susu', unit: 'liter' }, 'owner');
  await createMaterial({ name: 'Gula', unit: 'kg' }, 'owner');
  await run("UPDATE inventory_materials SET unit = '' WHERE name = 'Gula'");
  await seedMaterialUnitsAndCategories();
  const names = async () =>
    (await query<{ name: string }>('SELECT name FROM material_units ORDER BY rowid')).map(({ name }) => name);
  expect(await names()).toEqual(['Kg', 'liter', 'gram', 'ml', 'pcs', 'pack', 'botol', 'porsi']);
  expect(await listMaterialCategories()).toHaveLength(6);

  await run("DELETE FROM material_units WHERE name <> 'Kg'");
  const [unit] = await listMaterialUnits();
  await setMaterialUnitActive(unit!.id, false, 'owner');
  await seedMaterialUnitsAndCategories();
  expect(await listMaterialUnits()).toEqual([]);
  expect(await listMaterialUnits(true)).toHaveLength(1);
  await expect(addMaterialUnit('  ', 'owner')).rejects.toThrow('Nama satuan wajib diisi.');
  await expect(addMaterialCategory('', 'owner')).rejects.toThrow('Nama kategori wajib diisi.');
});

test.each([
  ['beras', 250, ' Gram ', 0.25],
  ['beras', 2, 'KG', 2],
  ['beras', 3, '  ', 3],
  ['beras', 1, 'karung', 'Satuan "karung" tidak dikenal untuk bahan ini.'],
  ['beras', 1, 'ons', 'Satuan "ons" tidak dikenal untuk bahan ini.'],
  ['entah', 1, 'gram', 'Bahan tidak ditemukan.'],
])('%s: %d %s counts as %s', async (material, quantity, unit, expected) => {
  const conversion = (nama: string, faktor: number, is_active = 1) =>
    insertRow('satuan_konversi', { id: nama, material_id: 'beras', nama, faktor, is_active });
  await runBatch([
    insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg ' }),
    conversion('gram', 0.001),
    conversion('karung', 25, 0),
  ]);
  const converted = convertToMaterialUnit(material, quantity, unit);
  if (typeof expected === 'string') await expect(converted).rejects.toThrow(expected);
  else expect(await converted).toBe(expected);
  expect((await listUnitConversions()).get('beras')).toMatchObject([{ nama: 'gram', faktor: 0.001 }]);
});

test('a recipe is kept in the unit of the stock, whichever unit was typed', async () => {
  const sugar = await createMaterial({ name: 'Gula', unit: 'kg' }, 'owner');
  await runBatch([
    insertRow('menu_items', { id: 'teh', name: 'Teh', base_price: 5000 }),
    insertRow('satuan_konversi', { id: 'g', material_id: sugar, nama: 'gram', faktor: 0.001, is_active: 1 }),
  ]);
  await addRecipeLine('teh', sugar, 20, ' Gram', 'pusat');
  expect(await listRecipeLines('teh')).toMatchObject([{ quantity: 0.02, unit: 'kg', outlet_id: 'pusat' }]);
  await expect(addRecipeLine('teh', sugar, 1, 'sdm', 'pusat')).rejects.toThrow(
    'Satuan "sdm" tidak dikenal untuk bahan ini.',
  );
});

test('what two tablets have put on a list is there once, and the category of a material is found again', async () => {
  await seedMaterialUnitsAndCategories();
  const lists = ['material_units', 'material_categories'] as const;
  for (const table of lists) {
    await run(`INSERT INTO ${table} (id, name) SELECT 'kembaran ' || name, name FROM ${table}`);
  }
  expect(await listMaterialUnits()).toHaveLength(8);
  expect(await listMaterialCategories()).toHaveLength(6);
  const twin = 'kembaran Bumbu';
  const options = await new QueryClient().fetchQuery(materialCategoriesQuery(twin));
  expect(options.filter(({ name }) => name === 'Bumbu')).toMatchObject([{ id: twin }]);

  await setMaterialCategoryActive(twin, false, 'owner');
  expect(await listMaterialCategories()).toHaveLength(5);
  const [kg] = (await listMaterialUnits()).filter(({ name }) => name === 'kg');
  await setMaterialUnitActive(kg!.id, false, 'owner');
  expect(await listMaterialUnits()).toHaveLength(7);
});

test('a material keeps the unit in which its figures are, however that is written', async () => {
  const id = await createMaterial({ name: 'Gula', unit: 'gram' }, 'owner');
  const change = (unit: string) => updateMaterial(id, { unit }, 'owner');
  await change('Kg');
  await recordStockMutation({ materialId: id, type: 'purchase', quantity: 2, userId: 'owner' });
  await recordStockMutation({ materialId: id, type: 'spoilage', quantity: -2, userId: 'owner' });
  await expect(change('gram')).rejects.toThrow('Satuan tetap Kg');
  await change('kg');
  expect(await listMaterials()).toMatchObject([{ name: 'Gula', unit: 'kg' }]);

  const cooked = await createMaterial({ name: 'Sirup', unit: 'ml' }, 'owner');
  await runBatch([insertRow('menu_items', { id: 'teh', name: 'Teh', base_price: 5000 })]);
  await addRecipeLine('teh', cooked, 20, 'ml', 'pusat');
  await expect(updateMaterial(cooked, { unit: 'liter' }, 'owner')).rejects.toThrow('Satuan tetap ml');
});
