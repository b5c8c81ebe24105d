import { heldRowsSummaryText } from './ground/held-rows-texts';
import { PESAN_DILEWATI, type SyncRunResult } from './sync.service';

export interface RunOutcome {
  tone: 'baik' | 'awas' | 'bahaya';
  title: string;
  /** Empty when there is nothing to add. */
  detail: string;
}

/** How a run that somebody has asked for went, in words. */
export function describeRun({ success, dilewati, error, ditahan = 0 }: SyncRunResult): RunOutcome {
  if (dilewati)
    return { tone: 'awas', title: 'Sinkronisasi belum dijalankan', detail: PESAN_DILEWATI[dilewati] };
  if (!success)
    return { tone: 'bahaya', title: 'Sinkronisasi gagal', detail: error || 'sebab tidak diketahui' };
  return {
    tone: 'baik',
    title: 'Sinkronisasi selesai',
    detail: ditahan > 0 ? heldRowsSummaryText(ditahan) : '',
  };
}
