import { runBatch } from '@/db/database';
import { deleteSettingStatement, settingStatement } from '@/db/settings';
import { stopAutoSync } from '@/lib/sync-request';
import { forgetLoginToken } from '@/services/accounts/masuk-server.service';

const SENT_ANEW = ['shifts', 'purchase_orders'];
/** The server makes the reversals of productions itself, and never hears of a batch that was cancelled here alone. */
const TOLD_TO_SERVER = `type <> 'production_void' AND NOT (COALESCE(reference_type, '') = 'production'
  AND synced_at IS NULL AND reference_id IN (SELECT id FROM productions WHERE voided_at IS NOT NULL))`;

/** Goes offline; everything of this tablet is sent once more when it connects again. */
export async function resetSync(): Promise<void> {
  forgetLoginToken();
  stopAutoSync();
  await runBatch([
    deleteSettingStatement('auth_token'),
    settingStatement('mode', 'offline'),
    { statement: 'DELETE FROM sync_log' },
    // A bill that another device holds may have been paid there since: an old copy would open it again.
    {
      statement: `UPDATE orders SET is_dirty = 1 WHERE COALESCE(owner_device_id, '') IN
        ('', COALESCE((SELECT value FROM app_settings WHERE key = 'device_id'), ''))`,
    },
    { statement: `UPDATE stock_mutations SET is_dirty = 1 WHERE ${TOLD_TO_SERVER}` },
    ...SENT_ANEW.map((table) => ({ statement: `UPDATE ${table} SET is_dirty = 1` })),
  ]);
}
