/** Where a run stood that the app's end cut off, until somebody has read it. */
export const CUT_OFF_KEY = 'sync_terputus';
export const RUN_KEYS = ['sync_mulai_pada', 'sync_selesai_pada', 'sync_tahap_terakhir'] as const;

/** The last step of the last run, when nothing has told of its end. */
export function cutOffStep({
  sync_mulai_pada: start,
  sync_selesai_pada: end,
  sync_tahap_terakhir: step,
}: Partial<Record<(typeof RUN_KEYS)[number], string>>): string | null {
  return start && step && !(end && end >= start) ? step : null;
}
