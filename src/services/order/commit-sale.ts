import { getFirst, runBatch, type BatchStatement } from '@/db/database';
import { breakIf } from '@/db/statements';
import { PESAN_DP_BERUBAH } from './checkout-checks';
import { resolvePaymentShift, whileShiftIsOpen } from './money-rules';

export interface NewSale {
  orderId: string;
  outletId: string;
  shiftId: string | null;
  reservationId: string | null;
  deposit: number;
}

/** Another order has taken the deposit that this one was checked with. */
export class DpSudahTerpakai extends Error {}

const DEPOSIT_TAKEN_SQL = `SELECT 1 FROM orders WHERE reservation_id = ? AND id <> ? AND status IS NOT 'cancelled'
  AND deposit_amount > 0`;

/**
 * Stores a new order while its shift is still open and its deposit still free. A sync may change either
 * after the checks; nothing is written then, and the refusal names the reason.
 */
export async function commitSale(sale: NewSale, statements: readonly BatchStatement[]): Promise<void> {
  const { orderId, outletId, shiftId, reservationId, deposit } = sale;
  const others = [reservationId, orderId];
  const guards = [
    ...(shiftId ? [whileShiftIsOpen(shiftId)] : []),
    ...(deposit > 0 ? [breakIf(`EXISTS (${DEPOSIT_TAKEN_SQL})`, others)] : []),
  ];
  try {
    await runBatch([...statements, ...guards]);
  } catch (error) {
    if (shiftId) await resolvePaymentShift(shiftId, outletId);
    const isTaken = deposit > 0 && (await getFirst(DEPOSIT_TAKEN_SQL, others)) !== null;
    throw isTaken ? new DpSudahTerpakai(PESAN_DP_BERUBAH, { cause: error }) : error;
  }
}
