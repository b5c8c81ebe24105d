import { run } from '@/db/background';
import { insertQuietly } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

/** How one direction of a run has ended, and how many records it has moved. */
export function logDirection(
  outletId: string,
  direction: 'pull' | 'push',
  records: number,
  error?: string,
): Promise<void> {
  const { statement, values } = insertQuietly('sync_log', {
    id: newId(),
    outlet_id: outletId,
    direction,
    records_pulled: direction === 'pull' ? records : 0,
    records_pushed: direction === 'push' ? records : 0,
    status: error === undefined ? 'success' : 'error',
    error_message: error ?? null,
    started_at: nowIso(),
  });
  return run(statement, values);
}
