import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';

/** Portions that two tablets have moved at the same moment: one of the places has to do. */
export const ALASAN_SUDAH_PINDAH = 'Sudah ada di nota lain';
const MOVED = ['Dipisah ke nota ', 'Digabung ke nota ', ALASAN_SUDAH_PINDAH];

/** Whether its dishes have gone to another order, rather than been called off. */
export function isMoved({ cancel_reason, void_reason }: PulledRow): boolean {
  const reason = textOf(cancel_reason) || textOf(void_reason);
  return MOVED.some((words) => reason.startsWith(words));
}

export const isTwin = ({ cancel_reason }: PulledRow) => cancel_reason === ALASAN_SUDAH_PINDAH;

/** A bill that ended since all of it stood on others already. */
export const isTwinBill = ({ status, void_reason }: PulledRow) =>
  status === 'cancelled' && void_reason === ALASAN_SUDAH_PINDAH;

/** What somebody has called off counts more than where a copy of it went. */
export function reasonOf(line: PulledRow): number {
  if (isTwin(line)) return 2;
  return isMoved(line) ? 1 : 0;
}

/** A bill that is called off leaves its dishes as they are, but says why on those that were on it then. */
export const wasSeen = ({ cancelled, cancel_reason }: PulledRow) => !cancelled && Boolean(cancel_reason);
