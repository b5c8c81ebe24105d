import { ALREADY_MOVED, isMoveReason } from '@/lib/order/move-reasons';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';

/** Whether its dishes have gone to another order, rather than been called off. */
export function isMoved({ cancel_reason, void_reason }: PulledRow): boolean {
  return isMoveReason(textOf(cancel_reason) || textOf(void_reason));
}

/** What becomes of a line whose portions stand on others already. */
export const FOUND_ELSEWHERE = { cancelled: 1, cancel_reason: ALREADY_MOVED, discount_amount: 0 };

export const isTwin = ({ cancel_reason }: PulledRow) => cancel_reason === ALREADY_MOVED;

/** A bill that ended since all of it stood on others already. */
export const isTwinBill = ({ status, void_reason }: PulledRow) =>
  status === 'cancelled' && void_reason === ALREADY_MOVED;

/** What somebody has called off counts more than where a copy of it went. */
export function reasonOf(line: PulledRow): number {
  if (isTwin(line)) return 2;
  return isMoved(line) ? 1 : 0;
}

/** A bill that is called off leaves its dishes as they are, but says why on those that were on it then. */
export const wasSeen = ({ cancelled, cancel_reason }: PulledRow) => !cancelled && Boolean(cancel_reason);
