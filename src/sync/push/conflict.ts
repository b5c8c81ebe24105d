import type { BatchStatement } from '@/db/database';
import { textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import type { PulledColumns } from '@/sync/pulled-columns';
import { sqlValueOf } from '@/sync/server-values';
import { keyColumnOf } from '@/sync/synced-tables';
import { forgetRejectionStatement } from './refusals';
import type { PushRecord } from './units';

/** What became of a deposit that didn't pay a bill. */
export const DECISION_COLUMNS = [
  'dp_nasib',
  'dp_selesai_pada',
  'dp_selesai_oleh',
  'dp_disetujui_oleh',
  'dp_alasan',
] as const;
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
  const deposit = table === 'dining_reservations' ? unknownDeposit(data, copy) : null;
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

/**
 * Money that the server's copy knows nothing of lies in the drawer here, or has left it: it joins that copy, and is
 * sent with it.
 */
function unknownDeposit(
  data: PushRecord['data'],
  copy: Record<string, unknown>,
): Record<string, unknown> | null {
  const isReceived = Number(data.deposit_amount) > 0 && !(Number(copy.deposit_amount) > 0);
  const isDecided = Boolean(data.dp_nasib) && !copy.dp_nasib;
  const columns = [
    ...(isReceived ? ['deposit_amount', 'deposit_method'] : []),
    ...(isDecided ? ['status', ...DECISION_COLUMNS] : []),
  ];
  if (columns.length === 0) return null;
  const [now, changed] = [nowIso(), textOf(copy.updated_at)];
  return {
    ...Object.fromEntries(columns.map((column) => [column, data[column]])),
    updated_at: changed > now ? changed : now,
  };
}
