import { readSetting } from '@/db/settings';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { isOnline } from '@/platform/lifecycle';
import { countAnswers } from './ask-server';
import { syncTersambung } from './server-connection';

/** Whoever moves money or stock waits no longer for the other tablets' news. */
export const LIMIT_MS = 3000;

/** When the last sync had got through as somebody waited for one in vain: until the next does, nobody waits again. */
let vainSync: string | null | undefined;
/** How many answers had come when somebody waited for one in vain. */
let vainAnswer: number | undefined;

/** Lets the other tablets' changes in before something is decided that can't be taken back. Never fails. */
export async function hearNewsFirst(limitMs = LIMIT_MS): Promise<void> {
  if (!isOnline() || isServerSilent() || !(await syncTersambung())) return;
  const lastSync = await readSetting('last_sync_at');
  if (lastSync === vainSync) return;
  vainSync = (await sinkronSegeraDanTunggu(limitMs)) ? undefined : lastSync;
}

/**
 * Whether a guest who pays would wait in vain as the one before did. A sync that fails says nothing of that: what it
 * sends may be refused for days, while questions are answered.
 */
export function isServerSilent(): boolean {
  return vainAnswer === countAnswers();
}

/** Somebody has waited for an answer in vain. */
export function noteSilence(): void {
  vainAnswer = countAnswers();
}
