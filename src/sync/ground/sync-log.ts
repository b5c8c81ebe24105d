import { queryOptions } from '@tanstack/react-query';
import { query, runBatch } from '@/db/background';
import type { Tables } from '@/db/rows';
import { insertQuietly } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

/** About a week of them. A run comes every minute: in a year, its entries would outgrow the business's own data. */
const KEPT = 10_000;

/** How one direction of a run has ended, and how many records it has moved. */
export function logDirection(
  outletId: string,
  direction: 'pull' | 'push',
  records: number,
  error?: string,
): Promise<void> {
  const entry = insertQuietly('sync_log', {
    id: newId(),
    outlet_id: outletId,
    direction,
    records_pulled: direction === 'pull' ? records : 0,
    records_pushed: direction === 'push' ? records : 0,
    status: error === undefined ? 'success' : 'error',
    error_message: error ?? null,
    started_at: nowIso(),
  });
  const old = `rowid <= (SELECT MAX(rowid) FROM sync_log) - ${KEPT}`;
  return runBatch([entry, { statement: `DELETE FROM sync_log WHERE ${old}` }]);
}

const SHOWN = 10;

/** The newest entries, whatever the outlet. */
export const recentSyncLogQuery = queryOptions({
  queryKey: ['riwayat-sinkron'],
  queryFn: listRecentSyncLog,
});

function listRecentSyncLog(): Promise<SyncLogEntry[]> {
  return query(
    `SELECT id, direction, status, records_pushed, records_pulled, error_message, started_at, outlet_id
     FROM sync_log ORDER BY started_at DESC LIMIT ${SHOWN}`,
  );
}

export type SyncLogEntry = Omit<Tables['sync_log'], 'finished_at'>;
