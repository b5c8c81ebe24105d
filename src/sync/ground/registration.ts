import { query } from '@/db/background';
import { readSetting } from '@/db/settings';

/** Whether this tablet has a server to talk to. */
export async function isRegistered(): Promise<boolean> {
  return ((await readSetting('sync_server_ready', query)) ?? '0') !== '0';
}
