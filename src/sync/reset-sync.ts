import { runBatch } from '@/db/database';
import { HELD_HERE_SQL } from '@/db/order-status';
import { deleteSettingStatement, settingUpsertStatement } from '@/db/settings';
import { stopAutoSync } from '@/lib/sync-request';
import { forgetLoginToken } from '@/services/accounts/masuk-server.service';
import { OPENED_HERE_SQL } from '@/services/cash/open-drawers.service';

/** The server makes the reversals of productions itself, and never hears of a batch that was cancelled here alone. */
const TOLD_TO_SERVER = `type <> 'production_void' AND NOT (COALESCE(reference_type, '') = 'production'
  AND synced_at IS NULL AND reference_id IN (SELECT id FROM productions WHERE voided_at IS NOT NULL))`;

/** Goes offline; everything of this tablet is sent once more when it connects again. */
export async function resetSync(): Promise<void> {
  forgetLoginToken();
  stopAutoSync();
  await runBatch([
    deleteSettingStatement('auth_token'),
    settingUpsertStatement('mode', 'offline'),
    { statement: 'DELETE FROM sync_log' },
    { statement: 'DELETE FROM tarikan_datang' },
    // What another device has gone on with since would be undone by the old copy here: a paid bill would open
    // again, and a closed shift lose the cash that was counted.
    { statement: `UPDATE orders SET is_dirty = 1 WHERE ${HELD_HERE_SQL}` },
    { statement: `UPDATE shifts SET is_dirty = 1 WHERE ${OPENED_HERE_SQL}` },
    { statement: `UPDATE stock_mutations SET is_dirty = 1 WHERE ${TOLD_TO_SERVER}` },
    { statement: 'UPDATE purchase_orders SET is_dirty = 1' },
  ]);
}
