import { runBatch } from '@/db/database';
import { deleteSettingStatement, settingStatement } from '@/db/settings';
import { stopAutoSync } from '@/lib/sync-request';
import { forgetLoginToken } from '@/services/accounts/masuk-server.service';

const SENT_ANEW = ['shifts', 'stock_mutations', 'purchase_orders'];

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
    ...SENT_ANEW.map((table) => ({ statement: `UPDATE ${table} SET is_dirty = 1` })),
  ]);
}
