import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { query } from '@/db/database';

export const materialCostsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['biaya-bahan-outlet', outletId],
    queryFn: () => materialCostMap(outletId),
  });

/**
 * What one unit of a material costs in an outlet, as SQL over a stock row and its material: the
 * server's price, else the outlet's own, else the one that holds everywhere.
 */
export function materialCostExpr(stockAlias = 'os', materialAlias = 'm'): string {
  return `COALESCE(${materialAlias}.harga_efektif, ${stockAlias}.cost, ${materialAlias}.cost, 0)`;
}

export async function materialCostMap(outletId?: string | null): Promise<Map<string, number>> {
  const rows = await query<{ id: string; cost: number }>(
    `SELECT m.id, ${materialCostExpr()} AS cost FROM inventory_materials AS m
     LEFT JOIN outlet_stocks AS os ON os.material_id = m.id AND os.outlet_id = ?`,
    [await resolveOutletId(outletId)],
  );
  return new Map(rows.map(({ id, cost }) => [id, Number(cost) || 0]));
}
