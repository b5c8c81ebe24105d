import { queryOptions } from '@tanstack/react-query';
import { refundHandoverText } from '@/lib/money/refund-instruction';
import type { Approval } from '@/lib/people/approval';
import { approvalWithoutPin } from '@/services/accounts/rights/approval';
import type { ReturnLine } from '@/services/order/undo/partial-refund';
import { pratinjauReturSebagian, refundOrderItems } from '@/services/order/undo/refund-items';
import { AWALAN_TOLAK } from './reject-item';

export const owedItemQuery = (orderId: string, line: ReturnLine) =>
  queryOptions({
    queryKey: ['tolak-bon', orderId, line],
    queryFn: () => whatDebtLoses(orderId, line),
    retry: false,
  });

/** Tells what becomes of the debt without this dish. Null where money was taken for it, which has to go back. */
export async function whatDebtLoses(orderId: string, line: ReturnLine): Promise<string | null> {
  const { method, can_refund } = await pratinjauReturSebagian(orderId);
  if (method !== 'credit' || !can_refund) return null;
  const { refund, cash } = await pratinjauReturSebagian(orderId, [line]);
  return refundHandoverText(method, refund.amount, cash);
}

/** The kitchen can't make a dish that was sold on account: its guest owes less. */
export async function rejectOwedItem({
  line,
  reason,
  approvedBy,
  ...request
}: {
  /** The same again when it is tried again. */
  refundId: string;
  orderId: string;
  line: ReturnLine;
  reason: string;
  userId: string;
  activeShiftId: string | null;
  approvedBy: Approval | null;
}): Promise<void> {
  await refundOrderItems({
    ...request,
    items: [line],
    reason: `${AWALAN_TOLAK}${reason}`,
    approvedBy: approvedBy ?? (await approvalWithoutPin(request.userId, 'can_refund')),
  });
}
