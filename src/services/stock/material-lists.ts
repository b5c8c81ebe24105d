import { queryOptions } from '@tanstack/react-query';
import { writeChecked } from '@/db/checked-change';
import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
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

export const allMaterialCategoriesQuery = queryOptions({
  queryKey: ['material-categories-all'],
  queryFn: () => listMaterialCategories(true),
});

export function listMaterialUnits(withInactive = false): Promise<Tables['material_units'][]> {
  return listEntries('material_units', withInactive);
}

export function listMaterialCategories(withInactive = false): Promise<Tables['material_categories'][]> {
  return listEntries('material_categories', withInactive);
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
  await seed('material_units', async (read) => {
    const used = await read<{ unit: string }>('SELECT DISTINCT TRIM(unit) AS unit FROM inventory_materials');
    const spellings = new Map<string, string>();
    for (const unit of [...used.map((row) => row.unit), ...DEFAULT_UNITS]) {
      if (unit && !spellings.has(unit.toLowerCase())) spellings.set(unit.toLowerCase(), unit);
    }
    return [...spellings.values()];
  });
  await seed('material_categories', async () => DEFAULT_CATEGORIES);
}

/** Once, also when two screens find the list empty together. */
function seed(table: ListTable, namesFor: (read: Query) => Promise<string[]>): Promise<void> {
  const isUsed = `EXISTS (SELECT 1 FROM ${table})`;
  return writeChecked(
    async (read) => {
      const [list] = await read<{ used: number }>(`SELECT ${isUsed} AS used`);
      return list?.used ? null : namesFor(read);
    },
    (names) => ({
      obstacles: [{ condition: isUsed, values: [] }],
      statements: names && names.map((name) => entryStatement(table, name)),
      result: undefined,
    }),
  );
}

function listEntries<Row>(table: ListTable, withInactive: boolean): Promise<Row[]> {
  return query(`SELECT * FROM ${table} ${withInactive ? '' : 'WHERE is_active = 1'} ORDER BY name`);
}

async function addEntry(table: ListTable, name: string, userId: string, whenEmpty: string): Promise<void> {
  await assertCanEditMaterials(userId);
  const trimmed = name.trim();
  if (!trimmed) throw new Error(whenEmpty);
  await runBatch([entryStatement(table, trimmed)]);
}

async function setActive(table: ListTable, id: string, active: boolean, userId: string): Promise<void> {
  await assertCanEditMaterials(userId);
  await runBatch([updateRow(table, id, { is_active: active ? 1 : 0 })]);
}

function entryStatement(table: ListTable, name: string): BatchStatement {
  const now = nowIso();
  return insertRow(table, { id: newId(), name, is_active: 1, created_at: now });
}
