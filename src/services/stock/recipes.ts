import { queryOptions } from '@tanstack/react-query';
import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting } from '@/db/settings';
import { insertRow, marks, updateRow } from '@/db/statements';
import { isFlagOn } from '@/lib/shell/business-types';
import { groupBy } from '@/lib/group-by';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import type { StockItemLine } from '@/services/menu/sold-bundles';
import { convertToMaterialUnit } from './unit-conversions';

export interface StockNeed {
  material_id: string;
  needed: number;
}

export type RecipeLine = Pick<
  Tables['item_recipes'],
  'id' | 'item_id' | 'material_id' | 'quantity' | 'unit' | 'outlet_id' | 'qty_input' | 'satuan_input'
> & { material_name: string };

export type RecipeLineInput = Pick<
  RecipeLine,
  'id' | 'item_id' | 'material_id' | 'quantity' | 'unit' | 'outlet_id'
>;

export async function isRecipeFeatureEnabled(read?: Query): Promise<boolean> {
  const value = await readSetting('feature_recipe_enabled', read).catch(() => null);
  return value === null || isFlagOn(value);
}

export const recipeQuery = (itemId: string) =>
  queryOptions({
    queryKey: ['recipe', itemId],
    queryFn: () => listRecipeLines(itemId),
  });

export async function listRecipeLines(itemId: string): Promise<RecipeLine[]> {
  return (await loadRecipesForItems([itemId])).get(itemId) ?? [];
}

/** The lines that count, by item and then by the material's name. */
export async function loadRecipesForItems(
  itemIds: readonly string[],
  read: Query = query,
): Promise<Map<string, RecipeLine[]>> {
  if (itemIds.length === 0) return new Map();
  const lines = await read<RecipeLine>(
    `SELECT resep.id, resep.item_id, resep.material_id, bahan.name AS material_name, resep.quantity,
       resep.unit, resep.outlet_id, resep.qty_input, resep.satuan_input
     FROM item_recipes AS resep JOIN inventory_materials AS bahan ON bahan.id = resep.material_id
     WHERE resep.item_id IN (${marks(itemIds)}) AND resep.quantity > 0 AND resep.dicabut = 0
     ORDER BY bahan.name`,
    itemIds,
  );
  return groupBy(lines, (line) => line.item_id);
}

/** Adds so much of a material to what one portion takes, in any unit that the material knows. */
export async function addRecipeLine(
  itemId: string,
  materialId: string,
  quantity: number,
  unit: string,
  outletId: string,
): Promise<void> {
  // Stock is counted in the material's own unit, and so are recipes.
  const perPortion = await convertToMaterialUnit(materialId, quantity, unit);
  const [material] = await query<{ unit: string }>('SELECT unit FROM inventory_materials WHERE id = ?', [
    materialId,
  ]);
  await upsertRecipeLine({
    id: newId(),
    item_id: itemId,
    material_id: materialId,
    quantity: perPortion,
    unit: material!.unit,
    outlet_id: outletId,
  });
}

export function upsertRecipeLine(line: RecipeLineInput): Promise<void> {
  return runBatch([recipeLineStatement(line)]);
}

/** An item has one line of each material: a removed one comes back under its old id. */
export function recipeLineStatement(line: RecipeLineInput): BatchStatement {
  const { statement, values } = insertRow('item_recipes', {
    id: line.id,
    item_id: line.item_id,
    material_id: line.material_id,
    quantity: line.quantity,
    unit: line.unit,
    outlet_id: line.outlet_id,
    created_at: nowIso(),
  });
  return {
    statement: `${statement} ON CONFLICT (item_id, material_id) DO UPDATE SET
       quantity = excluded.quantity, unit = excluded.unit, qty_input = NULL, satuan_input = NULL,
       dicabut = 0, updated_at = excluded.updated_at, is_dirty = 1`,
    values,
  };
}

export function revokeRecipeLine(id: string): Promise<void> {
  return runBatch([revokedLineStatement(id)]);
}

/** The row stays until the server has taken the removal. */
export function revokedLineStatement(id: string): BatchStatement {
  return updateRow('item_recipes', id, { dicabut: 1 });
}

/** What the lines take of each material: a variant's recipe wins over the item's, material by material. */
export async function computeRecipeNeeds(
  lines: readonly StockItemLine[],
  read: Query = query,
): Promise<StockNeed[]> {
  if (lines.length === 0) return [];
  const itemIds = [...new Set(lines.map((line) => line.item_id))];
  const variantIds = [...new Set(lines.flatMap((line) => line.variant_id ?? []))];
  const [byItem, variants] = await Promise.all([
    loadRecipesForItems(itemIds, read),
    read<{ variant_id: string; material_id: string; quantity: number }>(
      `SELECT variant_id, material_id, quantity FROM resep_varian
       WHERE variant_id IN (${marks(variantIds)}) AND quantity > 0`,
      variantIds,
    ),
  ]);
  const byVariant = groupBy(variants, (recipe) => recipe.variant_id);
  return lines.flatMap((line) => {
    const perUnit = new Map(
      [...(byItem.get(line.item_id) ?? []), ...(byVariant.get(line.variant_id ?? '') ?? [])].map((recipe) => [
        recipe.material_id,
        recipe.quantity,
      ]),
    );
    return [...perUnit].map(([material_id, quantity]) => ({ material_id, needed: quantity * line.quantity }));
  });
}

/** What the chosen options take, added up for each material. */
export async function computeModifierRecipeNeeds(
  orderId: string,
  portions?: ReadonlyMap<string, number>,
  read: Query = query,
): Promise<StockNeed[]> {
  const rows = await read<{ id: string; material_id: string; per_unit: number; quantity: number }>(
    `SELECT oi.id, resep.material_id, resep.quantity AS per_unit, oi.quantity FROM order_items AS oi
     JOIN order_item_modifiers AS pilihan ON pilihan.order_item_id = oi.id
     JOIN resep_tambahan AS resep ON resep.modifier_option_id = pilihan.option_id AND resep.quantity > 0
     WHERE oi.order_id = ? AND oi.cancelled = 0 ORDER BY resep.material_id`,
    [orderId],
  );
  return sumNeeds(
    rows.map((row) => ({
      material_id: row.material_id,
      needed: row.per_unit * Math.max(0, portions ? (portions.get(row.id) ?? 0) : row.quantity),
    })),
  );
}

export function sumNeeds(needs: readonly StockNeed[]): StockNeed[] {
  const sums = new Map<string, number>();
  for (const { material_id, needed } of needs) {
    if (needed > 0) sums.set(material_id, (sums.get(material_id) ?? 0) + needed);
  }
  return [...sums].map(([material_id, needed]) => ({ material_id, needed }));
}
