import { readSetting } from '@/db/settings';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { isOnline } from '@/platform/lifecycle';
import { syncTersambung } from './server-connection';

/** Whoever moves money or stock waits no longer for the other tablets' news. */
export const LIMIT_MS = 3000;

/** When the last sync had got through as somebody waited in vain: until the next one does, nobody waits again. */
let silentSince: string | null | undefined;

/** Lets the other tablets' changes in before something is decided that can't be taken back. Never fails. */
export async function hearNewsFirst(limitMs = LIMIT_MS): Promise<void> {
  if (!isOnline() || !(await syncTersambung())) return;
  const lastSync = await readSetting('last_sync_at');
  if (lastSync === silentSince) return;
  silentSince = (await sinkronSegeraDanTunggu(limitMs)) ? undefined : lastSync;
}

/** Whether a guest who pays would wait in vain as the one before did. */
export async function isServerSilent(): Promise<boolean> {
  return silentSince !== undefined && silentSince === (await readSetting('last_sync_at'));
}

/** Somebody has waited for it in vain. */
export async function noteSilence(): Promise<void> {
  silentSince = (await readSetting('last_sync_at')) ?? undefined;
}
