import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly } from '@/db/statements';
import { discountAmountOf, type CartLine, type ChosenModifier } from '@/lib/order/cart-line';
import { priceTimesQty } from '@/lib/money/quantity';
import { derivedId } from '@/lib/derived-id';
import { toServerTime } from '@/lib/server-clock';
import { newId } from '@/lib/uuid';
import type { CostSnapshots } from '@/services/order/price/cost-snapshots';
import { discountStatements } from './discount-statements';

interface NewLineContext {
  orderId: string;
  costs: CostSnapshots;
  /** The order is being paid: what its lines cost is settled now. */
  final: boolean;
  now: string;
}

export interface LineStatements {
  statements: BatchStatement[];
  /** Contents of bundles, to be written last. */
  components: BatchStatement[];
}

/** All lines of a new order, each with its options and its discount. Their ids follow from the order's. */
export function newLinesStatements({
  items,
  ...context
}: NewLineContext & { items: readonly CartLine[] }): LineStatements {
  const lines = items.map((line) => {
    const isVoucher = context.final && line.discount?.source === 'voucher';
    return newLineStatements(context, line, {
      id: derivedId(context.orderId, line.line_id),
      discountType: isVoucher ? 'voucher' : 'discount_item',
    });
  });
  return {
    statements: lines.flatMap(({ statements }) => statements),
    components: lines.flatMap(({ components }) => components),
  };
}

/** One new row for the line; a raised line gives it only a part of its quantity and discount. */
export function newLineStatements(
  { orderId, costs, final, now }: NewLineContext,
  line: CartLine,
  row: { id: string; quantity?: number; discount?: number; discountType?: 'voucher' | 'discount_item' },
): LineStatements {
  const { id, quantity = line.quantity, discount = discountAmountOf(line.discount) } = row;
  return {
    statements: [
      // Lines and their options travel with their order.
      insertQuietly('order_items', {
        ...lineColumns(line, quantity, discount),
        id,
        order_id: orderId,
        status: 'pending',
        cancelled: 0,
        hpp_snapshot: final ? costs.hppBaris(line) : null,
        added_by_promo: line.added_by_promo,
        satuan: line.satuan,
        // Kitchens put the dishes of all tablets in one row.
        created_at: toServerTime(now),
      }),
      ...line.modifiers.map((modifier, index) =>
        modifierStatement(id, modifier, derivedId(id, 'tambahan', String(index))),
      ),
      ...discountStatements(orderId, line.discount, row.discountType ?? 'discount_item', id, discount),
    ],
    components: costs.componentStatements(id, line.menu_item_id, (index) =>
      derivedId(id, 'isi', String(index)),
    ),
  };
}

/** What a change of the cart's line changes in its row. */
export function lineColumns(
  line: CartLine,
  quantity: number,
  discount: number,
): Partial<Tables['order_items']> {
  return {
    menu_item_id: line.menu_item_id || null,
    variant_id: line.variant_id || null,
    name: line.name,
    unit_price: line.unit_price,
    quantity,
    subtotal: priceTimesQty(line.unit_price, quantity),
    discount_amount: discount,
    notes: line.notes || null,
    is_taxable: line.is_taxable ?? 1,
    is_service_charged: line.is_service_charged ?? 1,
    teknisi_id: line.teknisi_id,
  };
}

export function modifierStatement(
  orderItemId: string,
  modifier: ChosenModifier,
  id = newId(),
): BatchStatement {
  // A dish's option travels with its order.
  return insertQuietly('order_item_modifiers', {
    id,
    order_item_id: orderItemId,
    modifier_id: modifier.modifier_id || null,
    option_id: modifier.option_id || null,
    option_name: modifier.option_name,
    price: modifier.price,
  });
}
