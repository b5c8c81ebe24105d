import { useState } from 'react';
import { useNavigate } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { pathOf } from '@/lib/shell/screens';
import type { BackupFileEntry } from '@/services/device/backup-files';
import {
  GalatBelumTerkirimPulih,
  GalatPinPulihkan,
  PerluSandiCadangan,
  restoreBackup,
  SandiTabletBelumAda,
} from '@/services/device/restore.service';
import { enterNewData } from '@/stores/new-data';

interface Attempt {
  file: BackupFileEntry;
  pinPemilik: string;
  sandi?: string;
  cadangkanDulu?: boolean;
}

/** What is asked before a backup takes the place of the data, one thing at a time. */
export type RestoreStep =
  | { ask: 'sure'; file: BackupFileEntry; error: string }
  | { ask: 'own password'; text: string }
  | { ask: 'password'; attempt: Attempt; error: string }
  | { ask: 'unsent'; attempt: Attempt; text: string }
  | { ask: 'wait'; share: number };

export function useRestore(outletId: string, userId: string) {
  const navigate = useNavigate();
  const [step, setStep] = useState<RestoreStep | null>(null);

  const run = async (attempt: Attempt) => {
    setStep({ ask: 'wait', share: 0 });
    try {
      await restoreBackup(attempt.file, outletId, userId, {
        ...attempt,
        onProgress: (share) => setStep({ ask: 'wait', share }),
      });
      setStep(null);
      await enterNewData();
      await navigate(pathOf('login'), { replace: true });
    } catch (error) {
      setStep(nextStep(error, attempt));
    }
  };
  return {
    step,
    start: (file: BackupFileEntry) => setStep({ ask: 'sure', file, error: '' }),
    cancel: () => setStep(null),
    run,
  };
}

function nextStep(error: unknown, attempt: Attempt): RestoreStep | null {
  const text = messageOf(error);
  if (error instanceof GalatPinPulihkan) return { ask: 'sure', file: attempt.file, error: text };
  if (error instanceof SandiTabletBelumAda) return { ask: 'own password', text };
  if (error instanceof GalatBelumTerkirimPulih) return { ask: 'unsent', attempt, text };
  if (error instanceof PerluSandiCadangan) return { ask: 'password', attempt, error: '' };
  if (attempt.sandi) return { ask: 'password', attempt, error: text };
  showToast(`Gagal restore: ${text}`, { failed: true });
  return null;
}
