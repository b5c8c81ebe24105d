import type { BatchStatement } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import type { OrderTotals } from '@/lib/money/order-totals';
import { discountAmountOf, type AppliedDiscount } from '@/lib/order/cart-line';
import { newId } from '@/lib/uuid';

export function totalsColumns(totals: OrderTotals) {
  return {
    subtotal: totals.subtotal,
    discount_amount: totals.discountAmount,
    service_charge_amount: totals.serviceChargeAmount,
    tax_amount: totals.taxAmount,
    rounding_amount: totals.roundingAmount,
    total: totals.total,
  };
}

/** The discount's row; one of no rupiah has none. */
export function discountStatements(
  orderId: string,
  discount: AppliedDiscount | null,
  type: 'discount_order' | 'discount_item' | 'voucher',
  orderItemId: string | null = null,
  amount = discountAmountOf(discount),
): BatchStatement[] {
  if (!discount || amount <= 0) return [];
  const { promotion_id, voucher_id, value_type, value, approved_by } = discount;
  return [
    // A discount travels with its order.
    insertQuietly('order_discounts', {
      id: newId(),
      order_id: orderId,
      order_item_id: orderItemId,
      promotion_id,
      voucher_id,
      type,
      value_type,
      value,
      amount,
      approved_by,
    }),
  ];
}
