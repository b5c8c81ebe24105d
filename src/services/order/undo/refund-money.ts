import { billToApprove } from '@/lib/order/to-approve';
import type { Obstacle } from '@/db/checked-change';
import type { BatchStatement } from '@/db/database';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { canRefundOrders } from '@/lib/people/hak-akses';
import { may } from '@/services/accounts/rights/person';
import { assertWithinDrawerCash, shiftClosed, wayToMoreCash } from '@/services/cash/drawer-cash';
import { moveDrawerCash } from '@/services/cash/drawer-movement';
import { depositInHand } from '@/services/order/undo/undo-rules';
import { resolvePaymentShift } from '@/services/order/ground/payment-shift';
import type { OrderActionRequest, UndoFacts } from './undo-facts';

export function requireRefundApprover(
  { approver, order }: UndoFacts,
  { approvedBy }: OrderActionRequest,
): Approval {
  if (approvedBy && may(approver, canRefundOrders)) return approvedBy;
  throw new PerluPersetujuan('Refund perlu persetujuan owner atau manajer yang berhak melakukan refund.', {
    right: 'can_refund',
    details: [billToApprove(order)],
  });
}

/**
 * What of a refund the guest gets in cash. A debt shrinks first; only what it can't take, because a deposit was
 * paid, comes back as money.
 */
export function cashGivenBack(
  { order, debt }: Pick<UndoFacts, 'order' | 'debt'>,
  method: PaymentKind,
  amount: number,
): number {
  if (method === 'cash') return Math.max(0, amount);
  if (method !== 'credit') return 0;
  return Math.min(depositInHand(order), Math.max(0, amount - (debt?.amount ?? 0)));
}

export interface CashOut {
  shiftId: string | null;
  obstacles: Obstacle[];
  /** Of the record in the drawer's book; none without cash. */
  mutationId: string | null;
  statements: BatchStatement[];
}

/** Lets the money go back under the running shift, and the cash out of its drawer. */
export function giveBackCash(
  facts: UndoFacts,
  out: { activeShiftId: string | null; amount: number; description: string; userId: string },
): CashOut {
  const { activeShiftId, amount, description, userId } = out;
  // The kitchen, which refuses a dish that is only owed, has no drawer.
  if (!activeShiftId && amount <= 0 && facts.order.payment_method === 'credit') {
    return { shiftId: null, obstacles: [], mutationId: null, statements: [] };
  }
  const shiftId = resolvePaymentShift(facts, activeShiftId, facts.order.outlet_id, 'refund');
  const isOpen = shiftId ? [shiftClosed(shiftId)] : [];
  if (amount <= 0) return { shiftId, obstacles: isOpen, mutationId: null, statements: [] };
  if (!shiftId) throw new Error('Refund tunai butuh shift terbuka: uang yang keluar laci harus tercatat.');
  assertWithinDrawerCash(facts.drawerCash, amount, 'Refund tunai', wayToMoreCash(true));
  const { movementId, ...moved } = moveDrawerCash(shiftId, { type: 'cash_out', amount, description, userId });
  return { shiftId, mutationId: movementId, ...moved };
}
