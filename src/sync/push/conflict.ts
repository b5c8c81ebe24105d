import type { BatchStatement } from '@/db/database';
import { textOf } from '@/lib/parse-object';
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
  const deposit = table === 'dining_reservations' ? receivedDeposit(data, copy) : null;
  const written = { ...copy, ...deposit };
  const known = Object.keys(written).filter(
    (column) =>
      columns.get(table)?.has(column) && column !== 'id' && column !== key && !SYNC_COLUMNS.includes(column),
  );
  return [
    {
      statement: `UPDATE ${table} SET ${known.map((column) => `${column} = ?, `).join('')}is_dirty = ${deposit ? 1 : 0}, synced_at = ?
        WHERE ${key} = ? AND COALESCE(versi_lokal, 0) = ?`,
      values: [...known.map((column) => sqlValueOf(written[column])), nowIso(), id, version],
    },
    forgetRejectionStatement(table, id),
  ];
}

/** Money that the server's copy knows nothing of lies in the drawer here: it joins that copy, and is sent with it. */
function receivedDeposit(
  { deposit_amount, deposit_method }: PushRecord['data'],
  copy: Record<string, unknown>,
): Record<string, unknown> | null {
  if (!(Number(deposit_amount) > 0) || Number(copy.deposit_amount) > 0) return null;
  const [now, changed] = [nowIso(), textOf(copy.updated_at)];
  return { deposit_amount, deposit_method, updated_at: changed > now ? changed : now };
}
