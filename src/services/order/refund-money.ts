/*
 * Keeps the money rules that partial and full refunds share: who may approve, which shift carries
 * the refund, and the cash movement out of the drawer. Callers go in that order, since the
 * movement needs the shift found before it.
 */
import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { Approval } from '@/lib/people/approval';
import { canRefundOrders } from '@/lib/people/hak-akses';
import { refuseBuiltInPinSelfApproval } from '@/services/accounts/rights/approval';
import { userMay } from '@/services/accounts/rights/person';
import { assertWithinDrawerCash } from '@/services/cash/shift-summary.service';
import { resolvePaymentShift } from './money-rules';

export async function requireRefundApprover(userId: string, approvedBy: Approval | null): Promise<Approval> {
  // A missing approval and an approver without the right get the same message. The PIN rule is
  // checked only after both.
  if (!approvedBy || !(await userMay(approvedBy, canRefundOrders))) {
    throw new Error('Refund perlu persetujuan owner atau manajer yang berhak melakukan refund.');
  }
  await refuseBuiltInPinSelfApproval(userId, approvedBy);
  return approvedBy;
}

/** The running shift under which the money goes back, with enough in its drawer for the cash part. */
export async function resolveRefundShift(
  activeShiftId: string | null,
  outletId: string,
  cashAmount: number,
): Promise<string | null> {
  const shiftId = await resolvePaymentShift(activeShiftId, outletId, 'refund');
  // Without cash the refund may go on with no shift at all, and the drawer isn't looked at. Cash
  // needs an open shift first, because the drawer check is made against that shift.
  if (cashAmount <= 0) return shiftId;
  if (!shiftId) {
    throw new Error('Refund tunai butuh shift terbuka: uang yang keluar laci harus tercatat.');
  }
  await assertWithinDrawerCash(shiftId, cashAmount, 'Refund tunai');
  return shiftId;
}

/** Money that leaves the drawer; a refund without cash has no id for it. */
export function cashOutStatements(cashOut: {
  id: string | null;
  shiftId: string | null;
  amount: number;
  description: string;
  userId: string;
  now: string;
}): BatchStatement[] {
  const { id, shiftId, amount, description, userId, now } = cashOut;
  if (!id || !shiftId) return [];
  return [
    insertRow('cash_mutations', {
      id,
      shift_id: shiftId,
      type: 'cash_out',
      amount,
      description,
      created_at: now,
      created_by: userId,
    }),
  ];
}
