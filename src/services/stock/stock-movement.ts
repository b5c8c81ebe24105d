import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { StockMovementType } from '@/lib/stock/movement-type';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

export interface StockMovement {
  /** Where it follows from something; else a new one. */
  id?: string;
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
  const { id = newId(), outletId, materialId, quantity } = movement;
  return [
    insertRow('stock_mutations', {
      id,
      outlet_id: outletId,
      material_id: materialId,
      type: movement.type,
      quantity,
      notes: movement.notes ?? null,
      purchase_order_id: movement.purchaseOrderId ?? null,
      reference_id: movement.reference?.id ?? null,
      reference_type: movement.reference?.type ?? null,
      created_at: serverNowIso(),
      created_by: movement.userId,
    }),
    afterKnownCountStatement(id),
    ...stockChangeStatements(outletId, materialId, quantity),
  ];
}

/** A count from further ahead comes from a clock that was never set. */
export const CLOCKS_DIFFER_DAYS = 7;

/** Whatever the clocks of two tablets say: who knows of a count moves goods after it. */
function afterKnownCountStatement(id: string): BatchStatement {
  return {
    statement: `UPDATE stock_mutations SET created_at = strftime('%Y-%m-%dT%H:%M:%fZ', hitungan.pada, '+0.001 seconds')
      FROM (SELECT MAX(lain.created_at) AS pada FROM stock_mutations AS ini JOIN stock_mutations AS lain
          ON lain.created_at >= ini.created_at
          AND lain.created_at < strftime('%Y-%m-%dT%H:%M:%fZ', ini.created_at, '+${CLOCKS_DIFFER_DAYS} days')
          AND +lain.material_id = ini.material_id AND +lain.outlet_id = ini.outlet_id
          AND lain.reference_type = 'opname' AND lain.id <> ini.id
        WHERE ini.id = ?1) AS hitungan
      WHERE id = ?1 AND hitungan.pada IS NOT NULL`,
    values: [id],
  };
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
