import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { messageOf } from '@/lib/message-of';
import { nowIso } from '@/lib/time';
import { showToast } from './ui/Toast';
import { heldRowsSummaryText } from '@/sync/pull/held-rows-texts';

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
  const [isBusy, setBusy] = useState(false);
  const [isJustSynced, setJustSynced] = useState(false);
  const [notice, setNotice] = useState<SyncNotice | null>(null);

  const run = async (): Promise<Omit<SyncNotice, 'at'> | null> => {
    if (!isLinked) return null;
    const { PESAN_DILEWATI, syncNow } = await import('@/sync/sync.service');
    const { success, dilewati, error, ditahan = 0 } = await syncNow(true);
    if (dilewati)
      return { failed: false, text: `Sinkronisasi belum dijalankan. ${PESAN_DILEWATI[dilewati]}` };
    if (!success) return { failed: true, text: FAILED + (error || 'sebab tidak diketahui') };
    if (ditahan > 0) return { failed: false, text: heldRowsSummaryText(ditahan) };
    setJustSynced(true);
    setTimeout(() => setJustSynced(false), JUST_SYNCED_MS);
    return null;
  };

  const tell = (told: SyncNotice) => {
    setNotice(told);
    if (asToast) showToast(told.text, { failed: told.failed });
  };
  const sync = async (): Promise<void> => {
    if (isBusy) return;
    const at = nowIso();
    setBusy(true);
    setNotice(null);
    try {
      const outcome = await run();
      if (outcome) tell({ ...outcome, at });
      await cache.invalidateQueries();
    } catch (error) {
      tell({ failed: true, text: FAILED + messageOf(error), at });
    } finally {
      setBusy(false);
    }
  };
  return { sync, isBusy, isJustSynced, notice };
}
