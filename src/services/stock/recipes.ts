import { query } from '@/db/database';
import { readSetting } from '@/db/settings';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import type { StockItemLine } from '@/services/menu/sold-bundles';

export interface StockNeed {
  material_id: string;
  needed: number;
}

interface RecipeLine {
  item_id: string;
  material_id: string;
  quantity: number;
}

export async function isRecipeFeatureEnabled(): Promise<boolean> {
  const value = await readSetting('feature_recipe_enabled');
  return value === null || value === '1' || value === 'true';
}

/** What the lines take of each material: a variant's recipe wins over the item's, material by material. */
export async function computeRecipeNeeds(lines: readonly StockItemLine[]): Promise<StockNeed[]> {
  if (lines.length === 0) return [];
  const itemIds = [...new Set(lines.map((line) => line.item_id))];
  const variantIds = [...new Set(lines.flatMap((line) => line.variant_id ?? []))];
  const [recipes, variants] = await Promise.all([
    query<RecipeLine>(
      `SELECT resep.item_id, resep.material_id, resep.quantity FROM item_recipes AS resep
       JOIN inventory_materials AS bahan ON bahan.id = resep.material_id
       WHERE resep.item_id IN (${marks(itemIds)}) AND resep.quantity > 0 AND resep.dicabut = 0 ORDER BY bahan.name`,
      itemIds,
    ),
    query<{ variant_id: string; material_id: string; quantity: number }>(
      `SELECT variant_id, material_id, quantity FROM resep_varian
       WHERE variant_id IN (${marks(variantIds)}) AND quantity > 0`,
      variantIds,
    ),
  ]);
  const byItem = groupBy(recipes, (recipe) => recipe.item_id);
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
): Promise<StockNeed[]> {
  const rows = await query<{ id: string; material_id: string; per_unit: number; quantity: number }>(
    `SELECT oi.id, resep.material_id, resep.quantity AS per_unit, oi.quantity FROM order_items AS oi
     JOIN order_item_modifiers AS pilihan ON pilihan.order_item_id = oi.id
     JOIN resep_tambahan AS resep ON resep.modifier_option_id = pilihan.option_id AND resep.quantity > 0
     WHERE oi.order_id = ? AND COALESCE(oi.cancelled, 0) = 0 ORDER BY resep.material_id`,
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
