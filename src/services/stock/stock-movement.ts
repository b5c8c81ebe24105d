import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { StockMovementType } from '@/lib/stock/movement-type';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

export interface StockMovement {
  outletId: string;
  materialId: string;
  type: StockMovementType;
  /** In the material's own unit; below zero it leaves the stock. */
  quantity: number;
  notes?: string | null;
  userId: string;
  purchaseOrderId?: string | null;
  /** The document that caused it. */
  reference?: { id: string; type: string };
}

/** People see three decimals: stock that lacks less than half of the last one is short only on paper. */
export const UNSEEN_QUANTITY = 0.000501;

/**
 * The only way that stock changes: one movement, and its stock row changed by what moved, never set
 * to a value read before.
 */
export function stockMovementStatements(movement: StockMovement): BatchStatement[] {
  const { outletId, materialId, quantity } = movement;
  return [
    insertRow('stock_mutations', {
      id: newId(),
      outlet_id: outletId,
      material_id: materialId,
      type: movement.type,
      quantity,
      notes: movement.notes ?? null,
      purchase_order_id: movement.purchaseOrderId ?? null,
      reference_id: movement.reference?.id ?? null,
      reference_type: movement.reference?.type ?? null,
      created_at: nowIso(),
      created_by: movement.userId,
    }),
    ...stockChangeStatements(outletId, materialId, quantity),
  ];
}

/** Finer than anything that is weighed or measured. */
export const STOCK_DECIMALS = 9;

/** The second half of a movement, for those that note it in their own way. */
export function stockChangeStatements(
  outletId: string,
  materialId: string,
  quantity: number,
): BatchStatement[] {
  return [
    stockRowStatement(outletId, materialId),
    {
      // Ten times 0,1 kg out of 1 kg would leave a hair that isn't there.
      statement: `UPDATE outlet_stocks SET quantity = ROUND(COALESCE(quantity, 0) + ?, ${STOCK_DECIMALS}),
          updated_at = ?, is_dirty = 1 WHERE outlet_id = ? AND material_id = ?`,
      values: [quantity, nowIso(), outletId, materialId],
    },
  ];
}

/** Makes sure that the material has a stock row in the outlet. */
export function stockRowStatement(outletId: string, materialId: string): BatchStatement {
  return {
    statement: `INSERT INTO outlet_stocks (id, outlet_id, material_id, quantity, updated_at, is_dirty)
      VALUES (?, ?, ?, 0, ?, 1) ON CONFLICT (outlet_id, material_id) DO NOTHING`,
    values: [newId(), outletId, materialId, nowIso()],
  };
}
