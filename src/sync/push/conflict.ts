import type { BatchStatement } from '@/db/database';
import { nowIso } from '@/lib/time';
import type { PulledColumns } from '@/sync/pulled-columns';
import { sqlValueOf } from '@/sync/server-values';
import { keyColumnOf } from '@/sync/synced-tables';
import { forgetRejectionStatement } from './refusals';
import type { PushRecord } from './units';

const SYNC_COLUMNS = ['is_dirty', 'synced_at', 'versi_lokal'];

/** The server's copy wins over the one that was sent, but not over what has changed here since. */
export function applyPushConflict(
  columns: PulledColumns,
  { table, data }: PushRecord,
  copy: Record<string, unknown> | undefined,
): BatchStatement[] {
  if (!copy) return [];
  const [id, version, key] = [String(data.id), Number(data.versi_lokal ?? 0), keyColumnOf(table)];
  if (table === 'orders') {
    const number = copy.server_order_number;
    if (typeof number !== 'string' || number === '') return [];
    return [
      {
        statement: `UPDATE orders SET server_order_number = ?, synced_at = ?,
            is_dirty = CASE WHEN COALESCE(versi_lokal, 0) = ? THEN 0 ELSE is_dirty END
          WHERE id = ?`,
        values: [number, nowIso(), version, id],
      },
    ];
  }
  const known = Object.keys(copy).filter(
    (column) =>
      columns.get(table)?.has(column) && column !== 'id' && column !== key && !SYNC_COLUMNS.includes(column),
  );
  return [
    {
      statement: `UPDATE ${table} SET ${known.map((column) => `${column} = ?, `).join('')}is_dirty = 0, synced_at = ?
        WHERE ${key} = ? AND COALESCE(versi_lokal, 0) = ?`,
      values: [...known.map((column) => sqlValueOf(copy[column])), nowIso(), id, version],
    },
    forgetRejectionStatement(table, id),
  ];
}
