import { queryOptions } from '@tanstack/react-query';
import { runBatch } from '@/db/database';
import { beginNamedList, changeNamed, listNamed, newNamed } from '@/db/named-lists';
import type { Tables } from '@/db/rows';
import { assertCanEditMaterials } from '@/services/accounts/rights/goods';

/** The lists that materials choose their unit and category from. */

const DEFAULT_UNITS = ['kg', 'gram', 'liter', 'ml', 'pcs', 'pack', 'botol', 'porsi'];
const DEFAULT_CATEGORIES = ['Bahan Basah', 'Bahan Kering', 'Bumbu', 'Minuman', 'Kemasan', 'Lain-lain'];

type ListTable = 'material_units' | 'material_categories';

/** All units, those that are switched off too. */
export const allMaterialUnitsQuery = queryOptions({
  queryKey: ['material-units-all'],
  queryFn: () => listMaterialUnits(true),
});

export const allMaterialCategoriesQuery = materialCategoriesQuery();

/** The category that a material has stands for all of its name. */
export function materialCategoriesQuery(chosenId?: string) {
  return queryOptions({
    queryKey: ['material-categories-all', chosenId],
    queryFn: () => listNamed('material_categories', { withInactive: true, chosenId }),
  });
}

export function listMaterialUnits(withInactive = false): Promise<Tables['material_units'][]> {
  return listNamed('material_units', { withInactive });
}

/** Screens take the queries above. */
export function listMaterialCategories(withInactive = false): Promise<Tables['material_categories'][]> {
  return listNamed('material_categories', { withInactive });
}

export function addMaterialUnit(name: string, userId: string): Promise<void> {
  return addEntry('material_units', name, userId, 'Nama satuan wajib diisi.');
}

export function addMaterialCategory(name: string, userId: string): Promise<void> {
  return addEntry('material_categories', name, userId, 'Nama kategori wajib diisi.');
}

export function setMaterialUnitActive(id: string, active: boolean, userId: string): Promise<void> {
  return setActive('material_units', id, active, userId);
}

export function setMaterialCategoryActive(id: string, active: boolean, userId: string): Promise<void> {
  return setActive('material_categories', id, active, userId);
}

/** Fills lists that were never used. Units that materials already have keep their spelling. */
export async function seedMaterialUnitsAndCategories(): Promise<void> {
  await beginNamedList('material_units', async (read) => {
    const used = await read<{ unit: string }>('SELECT DISTINCT TRIM(unit) AS unit FROM inventory_materials');
    const spellings = new Map<string, string>();
    for (const unit of [...used.map((row) => row.unit), ...DEFAULT_UNITS]) {
      if (unit && !spellings.has(unit.toLowerCase())) spellings.set(unit.toLowerCase(), unit);
    }
    return [...spellings.values()];
  });
  await beginNamedList('material_categories', async () => DEFAULT_CATEGORIES);
}

async function addEntry(table: ListTable, name: string, userId: string, whenEmpty: string): Promise<void> {
  await assertCanEditMaterials(userId);
  const trimmed = name.trim();
  if (!trimmed) throw new Error(whenEmpty);
  await runBatch([newNamed(table, { name: trimmed })]);
}

async function setActive(table: ListTable, id: string, active: boolean, userId: string): Promise<void> {
  await assertCanEditMaterials(userId);
  await runBatch([changeNamed(table, id, ['is_active', active ? 1 : 0])]);
}
