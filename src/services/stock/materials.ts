import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { assertCanEditMaterials } from '@/services/accounts/rights/goods';
import { logStockChange } from './stock-log';
import { stockRowStatement } from './stock-movement';

export type Material = Tables['inventory_materials'];

export interface MaterialInput extends Pick<Material, 'name' | 'unit'> {
  cost?: number;
  min_stock?: number;
  category_id?: string | null;
}

/** All materials, those that are switched off too. */
export const allMaterialsQuery = queryOptions({
  queryKey: ['materials-all'],
  queryFn: () => listMaterials(true),
});

export function listMaterials(withInactive = false): Promise<Material[]> {
  return query(
    `SELECT * FROM inventory_materials ${withInactive ? '' : 'WHERE is_active = 1'} ORDER BY name`,
  );
}

export async function createMaterial(input: MaterialInput, userId: string): Promise<string> {
  await assertCanEditMaterials(userId);
  const id = newId();
  await runBatch(newMaterialStatements(id, input, await resolveOutletId()));
  logStockChange('material_create', userId, id, { name: input.name });
  return id;
}

/** A material with its first stock row, in the outlet where it was added. */
export function newMaterialStatements(
  id: string,
  { name, unit, cost = 0, min_stock = 0, category_id }: MaterialInput,
  outletId: string,
): BatchStatement[] {
  return [
    insertRow('inventory_materials', { id, name, unit, cost, min_stock, category_id, is_active: 1 }),
    stockRowStatement(outletId, id),
  ];
}

export async function updateMaterial(
  id: string,
  { name, unit, cost, min_stock, category_id }: Partial<MaterialInput>,
  userId: string,
): Promise<void> {
  await assertCanEditMaterials(userId);
  const changes = { name, unit, cost, min_stock, category_id };
  if (!hasChanges(changes)) return;
  await runBatch([
    updateRow('inventory_materials', id, { ...changes }),
    ...(cost === undefined ? [] : [correctedPriceStatement(id, cost, await resolveOutletId())]),
  ]);
  logStockChange('material_update', userId, id, { patch: JSON.stringify(changes) });
}

/** What the outlet has paid last goes before the price that holds everywhere, and would hide a correction. */
function correctedPriceStatement(materialId: string, cost: number, outletId: string): BatchStatement {
  return {
    statement: `UPDATE outlet_stocks SET cost = ?, is_dirty = 1
      WHERE outlet_id = ? AND material_id = ? AND cost IS NOT NULL`,
    values: [cost, outletId, materialId],
  };
}

export async function toggleMaterialActive(id: string, userId: string): Promise<void> {
  await assertCanEditMaterials(userId);
  await runBatch([
    {
      statement: 'UPDATE inventory_materials SET is_active = (is_active IS NOT 1), is_dirty = 1 WHERE id = ?',
      values: [id],
    },
  ]);
  logStockChange('material_toggle', userId, id);
}

/** Only hides the material: history and recipes keep it. */
export async function deleteMaterial(id: string, userId: string): Promise<void> {
  await assertCanEditMaterials(userId);
  const stock = await getFirst<{ left: number | null }>(
    'SELECT SUM(quantity) AS "left" FROM outlet_stocks WHERE material_id = ?',
    [id],
  );
  if ((stock?.left ?? 0) > 0) {
    throw new Error('Masih ada stok tersisa (di outlet mana pun). Habiskan atau pindahkan dulu.');
  }
  await runBatch([updateRow('inventory_materials', id, { is_active: 0 })]);
  logStockChange('material_delete', userId, id);
}

export async function setMaterialMinStock(id: string, value: number, userId: string): Promise<void> {
  await assertCanEditMaterials(userId);
  await runBatch([updateRow('inventory_materials', id, { min_stock: Math.max(0, value) })]);
}

export async function setMaterialCategory(
  id: string,
  categoryId: string | null,
  userId: string,
): Promise<void> {
  await assertCanEditMaterials(userId);
  await runBatch([updateRow('inventory_materials', id, { category_id: categoryId })]);
}
