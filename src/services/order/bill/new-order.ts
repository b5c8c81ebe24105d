import { auditStatement } from '@/db/audit';
import type { Obstacle } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { Approval } from '@/lib/people/approval';
import type { OrderRow } from '@/services/order/ground/order-row';
import type { BillEntries } from './cart-content';
import { nextOrderNumber, numberTaken } from './order-number';
import { totalsColumns } from './totals-columns';
import type { PriceLevelRecord, PriceMember } from '@/services/order/price/sale-rules';
import {
  billOfGuestsStatement,
  depositTaken,
  resolveReservationDeposit,
  type ReservationDeposit,
} from '@/services/order/ground/deposit';
import { othersBillStatements } from '@/services/order/ground/others-bills';

/** What every new order brings, whether it is paid at once or later. */
export interface NewOrderInput extends Omit<
  BillEntries,
  'deliveryFee' | 'memberDiscount' | 'loyaltyMemberId'
> {
  reservationId: string | null;
  /** The booked guests whose order it isn't, as somebody has said. */
  strangersTo?: readonly string[];
  outletId: string;
  userId: string;
  shiftId: string | null;
  priceLevelId: string | null;
  priceLevelApprovedBy: Approval | null;
  memberHarga: PriceMember | null;
  items: readonly CartLine[];
  /** As the screen showed them. */
  totals: OrderTotals;
  orderDiscount: AppliedDiscount | null;
  waiterId: string | null;
}

/** Where a new order takes its place, and what it takes over from a reservation. */
export interface NewOrderFacts {
  localOrderNumber: string;
  deposit: ReservationDeposit;
}

export async function readNewOrder(
  read: Query,
  input: NewOrderInput,
  orderId: string,
): Promise<NewOrderFacts> {
  const [localOrderNumber, deposit] = await Promise.all([
    nextOrderNumber(read),
    resolveReservationDeposit({ ...input, exceptOrderId: orderId }, read),
  ]);
  return { localOrderNumber, deposit };
}

/** Nobody else may have taken its number or its deposit meanwhile. */
export function newOrderObstacles({ localOrderNumber, deposit }: NewOrderFacts, orderId: string): Obstacle[] {
  const { reservationId, dp } = deposit;
  return [numberTaken(localOrderNumber), ...(dp > 0 ? [depositTaken(reservationId, orderId)] : [])];
}

export function newOrderColumns(
  input: NewOrderInput,
  { localOrderNumber, deposit }: NewOrderFacts,
  order: { id: string; now: string },
): Partial<OrderRow> {
  return {
    id: order.id,
    local_order_number: localOrderNumber,
    shift_id: input.shiftId,
    outlet_id: input.outletId,
    user_id: input.userId,
    order_type: input.orderType,
    table_id: input.tableId,
    // Otherwise the bill could neither be divided nor joined to another: that the guests name it has to do.
    reservation_id: deposit.isBound ? deposit.reservationId : null,
    customer_name: input.customerName || null,
    customer_phone: input.customerPhone || null,
    customer_address: input.customerAddress || null,
    price_level_id: input.priceLevelId,
    ...totalsColumns(input.totals),
    discount_pct: 0,
    deposit_amount: deposit.dp,
    waiter_id: input.waiterId,
    notes: input.notes || null,
    created_at: order.now,
  };
}

/** Belongs behind the order itself. */
export function guestsStatements(
  { deposit: { reservationId } }: NewOrderFacts,
  { strangersTo }: NewOrderInput,
  orderId: string,
): BatchStatement[] {
  return [
    ...(reservationId ? [billOfGuestsStatement(reservationId, orderId)] : []),
    ...othersBillStatements(orderId, strangersTo),
  ];
}

export function priceLevelAuditStatement(
  { levelId, nama, approvedBy, member }: PriceLevelRecord,
  { userId, shiftId }: NewOrderInput,
  orderId: string,
  localOrderNumber: string,
): BatchStatement {
  return auditStatement({
    category: 'order',
    action: 'price_level',
    userId,
    targetType: 'order',
    targetId: orderId,
    approvedBy,
    shiftId,
    detail: { orderNumber: localOrderNumber, levelId, level: nama, ...(member ? { member } : {}) },
  });
}
