/*
 * Gathers in one call what a decision about undoing a paid order rests on, and leaves the judging
 * to its callers. The order is read first, because its shift, member and outlet steer the reads
 * that follow; those run side by side. Every query goes through the reader passed in, so the
 * caller settles in which connection or transaction the facts are seen.
 */
import type { Query } from '@/db/database';
import { readOrderPayments } from '@/db/pembayaran-nota';
import { isOfOwnPayment } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { readSettings } from '@/db/settings';
import type { PaymentPart } from '@/lib/money/split-payment';
import type { Approval } from '@/lib/people/approval';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { readPeople } from '@/services/accounts/rights/person';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { readPointFacts, type PointFacts } from '@/services/customers/loyalty-points';
import type { OrderRow } from '@/services/order/ground/order-row';
import { SALE_SETTINGS, type SaleSettings } from '@/services/order/ground/sale-facts';

export interface OrderActionRequest {
  orderId: string;
  userId: string;
  reason: string;
  approvedBy: Approval | null;
}

/** A paid order, and what decides whether and from where its money may go back. */
export interface UndoFacts {
  settings: SaleSettings;
  order: OrderRow;
  approver: StaffActor | null;
  refunds: readonly Tables['refunds'][];
  /** Of a sale on account. */
  debt: Tables['receivables'] | null;
  parts: readonly PaymentPart[];
  points: PointFacts | null;
  /** The shift whose drawer gives the money, and what that should hold. */
  shift: Tables['shifts'] | null;
  drawerCash: number;
}

/** Without a shift, the money leaves the drawer that took it. */
export async function readUndo(
  read: Query,
  { orderId, approvedBy }: Pick<OrderActionRequest, 'orderId' | 'approvedBy'>,
  activeShiftId?: string | null,
): Promise<UndoFacts> {
  const [order] = await read<OrderRow>('SELECT * FROM orders WHERE id = ?', [orderId]);
  if (!order) throw new Error('Order tidak ditemukan.');
  // Undefined and null differ here, so ?? would not do: left out, the order's own shift counts;
  // null says that there is no shift, and then the query by id matches no row and shift ends up
  // null.
  const shiftId = activeShiftId === undefined ? order.shift_id : activeShiftId;
  const memberId = order.loyalty_member_id;
  // The defaults in this pattern turn an empty result into null, as a sale without a debt is
  // normal. readPeople yields a lookup, which is asked for the approver below.
  const [settings, person, refunds, [debt = null], parts, points, [shift = null], drawerCash] =
    await Promise.all([
      readSettings(SALE_SETTINGS, read),
      readPeople(read, [approvedBy]),
      read<Tables['refunds']>(`SELECT * FROM refunds WHERE order_id = ? AND ${isOfOwnPayment('refunds')}`, [
        orderId,
      ]),
      read<Tables['receivables']>('SELECT * FROM receivables WHERE order_id = ?', [orderId]),
      readOrderPayments(orderId, read),
      memberId ? readPointFacts(read, { memberId, orderId, outletId: order.outlet_id ?? '' }) : null,
      read<Tables['shifts']>('SELECT * FROM shifts WHERE id = ?', [shiftId]),
      readExpectedCash(shiftId, read),
    ]);
  return {
    settings,
    order,
    approver: person(approvedBy),
    refunds,
    debt,
    parts,
    points,
    shift,
    drawerCash,
  };
}
