import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { assertCanEditMaterials } from '@/services/accounts/rights/goods';
import { logStockChange } from './stock-log';
import { stockRowStatement } from './stock-movement';
import { isSameUnit } from './unit-conversions';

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

/** Why the material keeps its unit; null while nothing is reckoned in it yet. */
export const materialUnitLockQuery = (id: string) =>
  queryOptions({
    queryKey: ['material-unit-lock', id],
    queryFn: () => findUnitLock(id),
    enabled: id !== '',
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
  const refusal = unit === undefined ? null : await findUnitLock(id, unit);
  if (refusal) throw new Error(refusal);
  await runBatch([
    updateRow('inventory_materials', id, { ...changes }),
    ...(cost === undefined ? [] : [correctedPriceStatement(id, cost, await resolveOutletId())]),
  ]);
  logStockChange('material_update', userId, id, { patch: JSON.stringify(changes) });
}

/** Its stock, recipes and conversions are numbers of this unit: 1,000 gram would become 1,000 kg. */
async function findUnitLock(id: string, wanted?: string): Promise<string | null> {
  const material = await getFirst<{ unit: string; isUsed: number }>(
    `SELECT unit, EXISTS (SELECT 1 FROM stock_mutations WHERE outlet_id IN (SELECT id FROM outlets) AND material_id = ?1)
       OR EXISTS (SELECT 1 FROM outlet_stocks WHERE material_id = ?1 AND quantity <> 0)
       OR EXISTS (SELECT 1 FROM item_recipes WHERE material_id = ?1 AND quantity > 0 AND dicabut = 0)
       OR EXISTS (SELECT 1 FROM resep_varian WHERE material_id = ?1)
       OR EXISTS (SELECT 1 FROM resep_tambahan WHERE material_id = ?1)
       OR EXISTS (SELECT 1 FROM satuan_konversi WHERE material_id = ?1) AS isUsed
     FROM inventory_materials WHERE id = ?1`,
    [id],
  );
  if (!material?.isUsed || (wanted !== undefined && isSameUnit(wanted, material.unit))) return null;
  return `Satuan tetap ${material.unit}, karena stok atau resepnya dihitung dalam ${material.unit}. Untuk satuan lain, buat bahan baru.`;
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

/** The form saves it with the rest, in `updateMaterial`. */
export async function setMaterialCategory(
  id: string,
  categoryId: string | null,
  userId: string,
): Promise<void> {
  await assertCanEditMaterials(userId);
  await runBatch([updateRow('inventory_materials', id, { category_id: categoryId })]);
}
