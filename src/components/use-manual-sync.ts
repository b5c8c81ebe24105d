import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { nowIso } from '@/lib/time';
import { showToast } from './ui/Toast';
import { useTask } from './use-task';

export interface SyncNotice {
  failed: boolean;
  text: string;
  at: string;
}

const JUST_SYNCED_MS = 4000;
const FAILED = 'Sinkronisasi gagal: ';

/** A run that somebody asks for with a button, and what to say of it: in passing where it has no place to stay. */
export function useManualSync(isLinked: boolean, asToast: boolean) {
  const cache = useQueryClient();
  const [isJustSynced, setJustSynced] = useState(false);
  const [notice, setNotice] = useState<SyncNotice | null>(null);

  const run = async (): Promise<Omit<SyncNotice, 'at'> | null> => {
    if (!isLinked) return null;
    const { syncNow } = await import('@/sync/sync.service');
    const { describeRun } = await import('@/sync/run-outcome');
    const { tone, title, detail } = describeRun(await syncNow(true));
    if (tone === 'bahaya') return { failed: true, text: FAILED + detail };
    if (tone === 'awas') return { failed: false, text: `${title}. ${detail}` };
    if (detail) return { failed: false, text: detail };
    setJustSynced(true);
    setTimeout(() => setJustSynced(false), JUST_SYNCED_MS);
    return null;
  };

  const tell = (told: SyncNotice) => {
    setNotice(told);
    if (asToast) showToast(told.text, { failed: told.failed });
  };
  const { run: sync, busy: isBusy } = useTask(
    async (at: string) => {
      setNotice(null);
      const outcome = await run();
      if (outcome) tell({ ...outcome, at });
      await cache.invalidateQueries();
    },
    { onFailed: (reason, at) => tell({ failed: true, text: FAILED + reason, at }) },
  );
  return { sync: () => sync(nowIso()), isBusy, isJustSynced, notice };
}
