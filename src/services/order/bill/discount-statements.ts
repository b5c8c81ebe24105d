import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly } from '@/db/statements';
import { newRelatedId, relatedId } from '@/lib/derived-id';
import { discountAmountOf, type AppliedDiscount } from '@/lib/order/cart-line';
import { isByHand } from '@/lib/order/discount';
import { newId } from '@/lib/uuid';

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
  const before = earlier.filter((row) => row.order_item_id === orderItemId);
  const rows = before.filter((row) => row.promotion_id === promotion_id && row.voucher_id === voucher_id);
  // What several tablets have given by hand stays apart: each of them knows its own.
  const parts =
    isByHand(discount) && rows.length > 1 && worthOf(rows) === amount
      ? rows.map((row) => ({ ...row, id: relatedId(row.id, 'simpan') }))
      : [{ id: idOfDiscount({ ...discount, amount }, rows, before), value_type, value, amount, approved_by }];
  return parts.map((part) =>
    // A discount travels with its order.
    insertQuietly('order_discounts', {
      id: part.id,
      order_id: orderId,
      order_item_id: orderItemId,
      promotion_id,
      voucher_id,
      type,
      value_type: part.value_type,
      value: part.value,
      amount: part.amount,
      approved_by: part.approved_by,
    }),
  );
}

const worthOf = (rows: readonly DiscountRow[]) => rows.reduce((sum, { amount }) => sum + amount, 0);

/**
 * Two tablets that save the same bill keep its discount, rather than give it twice: by its family they know it. So does
 * a voucher or a promotion that takes the place of what was given by hand: whoever gave that sees that it was known.
 */
function idOfDiscount(
  discount: AppliedDiscount,
  rows: readonly DiscountRow[],
  before: readonly DiscountRow[],
): string {
  const { value_type, value, amount } = discount;
  const isSame =
    worthOf(rows) === amount ||
    (value_type === 'percent' && rows.some((row) => row.value_type === value_type && row.value === value));
  const [first] = rows.map(({ id }) => id).toSorted();
  if (first && isSame) return relatedId(first, 'simpan');
  const replaced = isByHand(discount) ? undefined : before.find(isByHand);
  return replaced ? newRelatedId(replaced.id) : newId();
}
