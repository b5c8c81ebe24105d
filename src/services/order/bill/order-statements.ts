import type { BatchStatement } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import type { OrderTotals } from '@/lib/money/order-totals';
import { discountAmountOf, type AppliedDiscount } from '@/lib/order/cart-line';
import { newRelatedId, relatedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import type { Tables } from '@/db/rows';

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

type DiscountRow = Tables['order_discounts'];

/** The discount's row; one of no rupiah has none. Of what was given before, it takes the place. */
export function discountStatements(
  orderId: string,
  discount: AppliedDiscount | null,
  type: 'discount_order' | 'discount_item' | 'voucher',
  orderItemId: string | null = null,
  amount = discountAmountOf(discount),
  earlier: readonly DiscountRow[] = [],
): BatchStatement[] {
  if (!discount || amount <= 0) return [];
  const { promotion_id, voucher_id, value_type, value, approved_by } = discount;
  return [
    // A discount travels with its order.
    insertQuietly('order_discounts', {
      id: idOfDiscount({ ...discount, amount }, earlier, orderItemId),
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

/**
 * Two tablets that save the same bill keep its discount, rather than give it twice: by its family they know it. So does
 * a voucher or a promotion that takes the place of what was given by hand: whoever gave that sees that it was known.
 */
function idOfDiscount(
  { promotion_id, voucher_id, value_type, value, amount }: AppliedDiscount,
  earlier: readonly DiscountRow[],
  orderItemId: string | null,
): string {
  const rows = earlier.filter(
    (row) =>
      row.order_item_id === orderItemId && row.promotion_id === promotion_id && row.voucher_id === voucher_id,
  );
  const isSame =
    rows.reduce((sum, row) => sum + row.amount, 0) === amount ||
    (value_type === 'percent' && rows.some((row) => row.value_type === value_type && row.value === value));
  const [first] = rows.map(({ id }) => id).toSorted();
  if (first && isSame) return relatedId(first, 'simpan');
  const byHand = earlier.find(
    (row) => row.order_item_id === orderItemId && !row.promotion_id && !row.voucher_id,
  );
  return byHand && (promotion_id || voucher_id) ? newRelatedId(byHand.id) : newId();
}
