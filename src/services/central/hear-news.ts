import { readSetting } from '@/db/settings';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { isOnline } from '@/platform/lifecycle';
import { countAnswers } from './ask-server';
import { syncTersambung } from './server-connection';

/** Whoever moves money or stock waits no longer for the other tablets' news. */
export const LIMIT_MS = 3000;

/** Somebody waited in vain: until there is another sign of life, nobody waits again. */
export const inVain: {
  /** For a sync, when the last one had got through then. */
  sync?: string | null;
  /** For an answer, after so many had come. */
  answer?: number;
} = {};

/** Lets the other tablets' changes in before something is decided that can't be taken back. Never fails. */
export async function hearNewsFirst(limitMs = LIMIT_MS): Promise<void> {
  if (!isOnline() || isServerSilent() || !(await syncTersambung())) return;
  const lastSync = await readSetting('last_sync_at');
  if (lastSync === inVain.sync) return;
  inVain.sync = (await sinkronSegeraDanTunggu(limitMs)) ? undefined : lastSync;
}

/**
 * Whether a guest who pays would wait in vain as the one before did. A sync that fails says nothing of that: what it
 * sends may be refused for days, while questions are answered.
 */
export function isServerSilent(): boolean {
  return inVain.answer === countAnswers();
}

/** Somebody has waited for an answer in vain. */
export function noteSilence(): void {
  inVain.answer = countAnswers();
}
