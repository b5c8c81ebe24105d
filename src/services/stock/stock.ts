/*
 * Reads an outlet's stock of the active materials and records movements that a user enters. A
 * movement resolves its outlet first, then writes the stock change and, for a purchase with a
 * price, the new price in one batch. The audit entry and the low-stock count follow once the batch
 * has succeeded, and the caller doesn't wait for them.
 */
import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { resolveOutletId } from '@/db/current-outlet';
import { query, runBatch, type BatchStatement } from '@/db/database';
import { updateRow } from '@/db/statements';
import { refreshLowStockAlertCount } from './low-stock';
import { materialCostExpr } from './material-cost';
import { stockMovementStatements, type StockMovement } from './stock-movement';

export interface MaterialStockRow {
  id: string;
  name: string;
  unit: string;
  /** As it counts in the outlet. */
  cost: number;
  min_stock: number;
  is_active: number;
  quantity: number;
  stock_id: string | null;
}

export interface StockMutationInput extends Omit<StockMovement, 'outletId' | 'reference'> {
  outletId?: string | null;
  /** Of a purchase; it becomes the price of the material. */
  unitCost?: number | null;
}

export const materialStockQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['stocks', outletId],
    queryFn: () => listMaterialStock(outletId),
    enabled: outletId !== '',
  });

/** The active materials, those nearest to running out first. */
export async function listMaterialStock(outletId?: string | null): Promise<MaterialStockRow[]> {
  // The outlet condition stands in the join, because in WHERE it would drop materials without a
  // stock row, which count as 0 here. The ratio sorts 3 of 4 (0.75) ahead of 10 of 10 (1), and
  // 9999 puts materials without a minimum behind.
  return query(
    `SELECT m.id, m.name, m.unit, ${materialCostExpr()} AS cost, m.min_stock, m.is_active,
       COALESCE(os.quantity, 0) AS quantity, os.id AS stock_id
     FROM inventory_materials AS m
     LEFT JOIN outlet_stocks AS os ON os.material_id = m.id AND os.outlet_id = ?
     WHERE m.is_active = 1
     ORDER BY CASE WHEN m.min_stock > 0 THEN COALESCE(os.quantity, 0) / m.min_stock ELSE 9999 END, m.name`,
    [await resolveOutletId(outletId)],
  );
}

/** A movement that somebody enters. */
export async function recordStockMutation(input: StockMutationInput): Promise<void> {
  const { materialId, type, quantity, notes, userId, unitCost } = input;
  const outletId = await resolveOutletId(input.outletId);
  // The movement comes first because the price update changes just an existing outlet_stocks row,
  // and the movement creates one where there is none. A cost of 0 or null leaves the price as it
  // was.
  await runBatch([
    ...stockMovementStatements({ ...input, outletId }),
    ...(type === 'purchase' && unitCost && unitCost > 0
      ? purchasePriceStatements(outletId, materialId, unitCost)
      : []),
  ]);
  void logAction({
    category: 'stock',
    action: `stock_${type}`,
    userId,
    targetId: materialId,
    detail: { qty: quantity, notes: notes ?? '' },
  });
  void refreshLowStockAlertCount();
}

/** The last purchase sets the price, in its outlet and as the one that holds everywhere. */
export function purchasePriceStatements(
  outletId: string,
  materialId: string,
  unitCost: number,
): BatchStatement[] {
  // Another outlet with a cost of its own keeps it; the general cost counts where an outlet has
  // none.
  return [
    {
      statement: 'UPDATE outlet_stocks SET cost = ?, is_dirty = 1 WHERE outlet_id = ? AND material_id = ?',
      values: [unitCost, outletId, materialId],
    },
    updateRow('inventory_materials', materialId, { cost: unitCost }),
  ];
}
