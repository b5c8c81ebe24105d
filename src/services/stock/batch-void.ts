import { logAction } from '@/db/audit';
import type { BatchStatement, Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateQuietly } from '@/db/statements';
import { BATCH_NOT_FOUND } from './production-history';
import { refreshLowStockAlertCount } from './low-stock';

/** What both ways of cancelling a production batch share: on the tablet alone, and at the central server. */

export interface BatchCancelRequest {
  productionId: string;
  alasan: string;
  userId: string;
  /** Also where that leaves a stock below zero. */
  paksa: boolean;
}

export interface StockShortage {
  nama: string;
  satuan: string;
  stok: number;
  /** Once the batch is cancelled. */
  sesudah: number;
}

/** What the batch made is used up in part. It can still be cancelled, by force. */
export class StokMinusBatalError extends Error {
  override readonly name = 'StokMinusBatalError';
  constructor(
    message: string,
    readonly bahan: readonly StockShortage[],
  ) {
    super(message);
  }
}

type BatchHead = Pick<Tables['productions'], 'id' | 'outlet_id' | 'output_material_id' | 'cost_per_unit'>;

export const MAX_BATCH_CANCEL_REASON_LENGTH = 500;

export function validateBatchCancelReason(reason: string): string {
  const trimmed = reason.trim();
  if (!trimmed) throw new Error('Alasan pembatalan wajib diisi.');
  if (trimmed.length > MAX_BATCH_CANCEL_REASON_LENGTH) {
    throw new Error(`Alasan pembatalan maksimal ${MAX_BATCH_CANCEL_REASON_LENGTH} karakter.`);
  }
  return trimmed;
}

export async function loadBatchHead(id: string, read: Query): Promise<BatchHead> {
  const [head] = await read<BatchHead>(
    'SELECT id, outlet_id, output_material_id, cost_per_unit FROM productions WHERE id = ?',
    [id],
  );
  if (!head) throw new Error(BATCH_NOT_FOUND);
  return head;
}

/** The batch is cancelled, and the server needn't hear of it. */
export function voidedBatchStatements(
  head: BatchHead,
  changes: Pick<Tables['productions'], 'voided_at' | 'voided_by' | 'void_reason'>,
): BatchStatement[] {
  return [
    updateQuietly('productions', head.id, { ...changes, is_dirty: 0, updated_at: changes.voided_at }),
    restoreOutputCostStatement(head),
  ];
}

/**
 * The output costs again what it did by the batch before, or what holds everywhere. A price that was set since
 * stays.
 */
function restoreOutputCostStatement(head: BatchHead): BatchStatement {
  const { id, outlet_id: outletId, output_material_id: materialId, cost_per_unit: cost } = head;
  return {
    statement: `UPDATE outlet_stocks SET is_dirty = 1, cost = (
        SELECT cost_per_unit FROM productions
        WHERE id <> ? AND outlet_id = ? AND output_material_id = ? AND voided_at IS NULL
        ORDER BY production_date DESC, created_at DESC LIMIT 1)
      WHERE outlet_id = ? AND material_id = ? AND cost = ?`,
    values: [id, outletId, materialId, outletId, materialId, cost],
  };
}

export function afterBatchVoid(
  { productionId, userId }: BatchCancelRequest,
  jalur: 'perangkat' | 'pusat',
  alasan: string,
): void {
  void refreshLowStockAlertCount();
  void logAction({
    category: 'stock',
    action: 'production_void',
    userId,
    targetId: productionId,
    targetType: 'production',
    detail: { jalur, alasan },
  });
}
