/*
 * Turns the input that every new order shares into the values of its orders row, and builds the
 * audit statement for the price level it was sold at. Both functions only assemble data and leave
 * it to the caller to run the statements. The caller first settles the order id, the local number,
 * the reservation, the deposit and the time, then adds what is absent here, such as the status.
 */
import type { OrderType } from '@/lib/order/order-values';
import { auditStatement } from '@/db/audit';
import type { BatchStatement } from '@/db/database';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { Approval } from '@/lib/people/approval';
import type { OrderRow } from './money-rules';
import { totalsColumns } from './order-statements';
import type { PriceLevelRecord, PriceMember } from './sale-rules';

/** What every new order brings, whether it is paid at once or later. */
export interface NewOrderInput {
  reservationId: string | null;
  outletId: string;
  userId: string;
  deviceCode: string;
  shiftId: string | null;
  orderType: OrderType;
  tableId: string | null;
  priceLevelId: string | null;
  priceLevelApprovedBy: Approval | null;
  memberHarga: PriceMember | null;
  customerName: string;
  customerPhone: string;
  customerAddress: string;
  customerId: string | null;
  notes: string;
  items: readonly CartLine[];
  /** As the screen showed them. */
  totals: OrderTotals;
  orderDiscount: AppliedDiscount | null;
  waiterId: string | null;
}

/**
 * The reservation comes from `order`, where the caller puts the resolved one, and not from
 * input.reservationId. Empty customer texts and notes are stored as null. input.customerId isn't
 * copied, so a caller that wants the customer linked must set that column itself.
 */
export function newOrderColumns(
  input: NewOrderInput,
  order: {
    orderId: string;
    localOrderNumber: string;
    reservationId: string | null;
    deposit: number;
    now: string;
  },
): Partial<OrderRow> {
  return {
    id: order.orderId,
    local_order_number: order.localOrderNumber,
    shift_id: input.shiftId,
    outlet_id: input.outletId,
    user_id: input.userId,
    order_type: input.orderType,
    table_id: input.tableId,
    reservation_id: order.reservationId,
    customer_name: input.customerName || null,
    customer_phone: input.customerPhone || null,
    customer_address: input.customerAddress || null,
    price_level_id: input.priceLevelId,
    ...totalsColumns(input.totals),
    discount_pct: 0,
    deposit_amount: order.deposit,
    waiter_id: input.waiterId,
    notes: input.notes || null,
    created_at: order.now,
    updated_at: order.now,
  };
}

/**
 * Without a member the detail has no `member` key at all, rather than one that holds null.
 */
export function priceLevelAuditStatement(
  { levelId, nama, approvedBy, member }: PriceLevelRecord,
  order: { orderId: string; userId: string; shiftId: string | null; localOrderNumber: string },
): BatchStatement {
  return auditStatement({
    category: 'order',
    action: 'price_level',
    userId: order.userId,
    targetType: 'order',
    targetId: order.orderId,
    approvedBy,
    shiftId: order.shiftId,
    detail: { orderNumber: order.localOrderNumber, levelId, level: nama, ...(member ? { member } : {}) },
  });
}
