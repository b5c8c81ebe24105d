import { queryOptions } from '@tanstack/react-query';
import { getFirst } from '@/db/database';
import { UNDONE_STATUS_SQL } from '@/db/order-status';
import { isMoveReason } from '@/lib/order/move-reasons';
import { AWALAN_TOLAK } from './reject-item';

export type DroppedDish = 'ditolak' | 'dibatalkan' | 'dipindah';

/** Why nobody makes or carries out a dish any longer that the kitchen had, null where it was simply done. */
export const droppedDishQuery = (lineId: string) =>
  queryOptions({ queryKey: ['barang-hilang', lineId], queryFn: () => readDroppedDish(lineId) });

export async function readDroppedDish(lineId: string): Promise<DroppedDish | null> {
  const dropped = await getFirst<{ reason: string }>(
    `SELECT COALESCE(CASE
        WHEN oi.cancelled = 1 THEN oi.cancel_reason
        WHEN o.${UNDONE_STATUS_SQL} THEN o.void_reason
        ELSE retur.reason END, '') AS reason
      FROM order_items AS oi
      JOIN orders AS o ON o.id = oi.order_id
      LEFT JOIN refunds AS retur ON retur.id = (SELECT refund_id FROM refund_items WHERE order_item_id = oi.id LIMIT 1)
      WHERE oi.id = ? AND (oi.cancelled = 1 OR o.${UNDONE_STATUS_SQL} OR retur.id IS NOT NULL)`,
    [lineId],
  );
  if (!dropped) return null;
  if (dropped.reason.startsWith(AWALAN_TOLAK)) return 'ditolak';
  return isMoveReason(dropped.reason) ? 'dipindah' : 'dibatalkan';
}
