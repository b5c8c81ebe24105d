import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting } from '@/db/settings';
import { relatedId } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { DP_REFUND_MUTATION_KIND } from '@/services/floor/deposit-decision';
import type { PulledRow } from '@/sync/ground/statement';

/**
 * Two tablets that give back the same deposit write the same row, but the cash has left two drawers. Where the server
 * names the other one, what was paid out here goes on under a related id: both drawers are right, and both tablets see
 * that it was paid twice.
 */
export async function doubledRefundStatements(
  movements: readonly PulledRow[] = [],
): Promise<BatchStatement[]> {
  const refunds = movements.filter(({ jenis }) => jenis === DP_REFUND_MUTATION_KIND);
  if (refunds.length === 0) return [];
  const device = (await readSetting('device_id', query)) ?? '';
  return refunds.map(({ id, shift_id }) => {
    const ownId = relatedId(textOf(id), device);
    return {
      statement: `UPDATE cash_mutations SET id = ?, is_dirty = 1 WHERE id = ? AND shift_id <> ?
        AND NOT EXISTS (SELECT 1 FROM cash_mutations WHERE id = ?)`,
      values: [ownId, textOf(id), textOf(shift_id), ownId],
    };
  });
}
