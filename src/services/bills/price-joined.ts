/*
 * Prices an order anew after several bills have become one, and returns the result as statements
 * for the caller to run. The reading comes first and gathers the outlet, the offers and the costs
 * of possible gifts; the second step then works from those facts and the joined bill without any
 * query. Its statements rewrite the item discounts that changed, add gift lines newly earned and
 * end with the order's totals.
 */
import { readOutlet } from '@/db/current-outlet';
import type { BatchStatement, Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { derivedId } from '@/lib/derived-id';
import { discountAmountOf, isSavedLine, type AppliedDiscount } from '@/lib/order/cart-line';
import { prepareCostSnapshots, type CostSnapshots } from '@/services/order/price/cost-snapshots';
import { readMenu } from '@/services/order/ground/menu-facts';
import { newLineStatements } from '@/services/order/bill/new-lines';
import { readOffers, type Offers } from '@/services/order/price/offers';
import { billContent } from '@/services/order/ground/bill-content';
import { discountStatements } from '@/services/order/bill/discount-statements';
import { priceBill } from '@/services/order/price/price-bill';
import { orderTotalsColumns } from '@/services/order/bill/recompute-totals';
import type { StoredBill, StoredLine } from '@/services/order/ground/stored-bill';

export interface JoinedPriceFacts {
  /**
   * May be null after reading; the pricing step refuses to go on without it.
   */
  outlet: Tables['outlets'] | null;
  offers: Offers;
  /** What is in the bundles that may be given away. */
  costs: CostSnapshots;
}

export async function readJoinedPrice(read: Query, orderId: string): Promise<JoinedPriceFacts> {
  const [[order], offers] = await Promise.all([
    read<{ outlet_id: string }>('SELECT outlet_id FROM orders WHERE id = ?', [orderId]),
    readOffers(read),
  ]);
  // Only promotions that give an item away contribute one, as a plain dish without variant or
  // modifiers. The menu is read for these alone, since the costs are needed just for new gift
  // lines.
  const gifts = offers.promotions.flatMap(({ get_item_id }) =>
    get_item_id ? [{ menu_item_id: get_item_id, variant_id: null, modifiers: [] }] : [],
  );
  const [outlet, menu] = await Promise.all([
    readOutlet(order?.outlet_id ?? null, read),
    readMenu(read, gifts, null),
  ]);
  return { outlet, offers, costs: prepareCostSnapshots(menu) };
}

/** Dishes of several bills may earn together what none of them did, and are rounded once. */
export function joinedPriceStatements(
  joined: StoredBill,
  { outlet, offers, costs }: JoinedPriceFacts,
  now: string,
  /** The lines of each bill; none where the guests' own orders become one for them. */
  bills?: readonly (readonly StoredLine[])[],
): BatchStatement[] {
  // The totals depend on the outlet, so this fails before any statement is built.
  if (!outlet) throw new Error('Pengaturan outlet belum tersedia.');
  const { order } = joined;
  const content = billContent(joined);
  const { price_level_id: priceLevelId, id: orderId } = order;
  // Stays undefined when no bills were passed, so `priceBill` is then told of no separate bills.
  const from = bills?.map((lines) => lines.map(({ id }) => id));
  const bill = priceBill({ ...content, saved: content, priceLevelId, joined: from }, offers, new Date(now));
  // The discounts as they were before pricing. A line that was not there yet has no entry, which
  // the comparison treats as no discount.
  const before = new Map(content.items.map((line) => [line.line_id, line.discount]));
  // Lines whose discount stayed the same get no writes; the others have their discount rows
  // deleted and put in anew.
  const changed = bill.items.filter((line) => !isSameDiscount(line.discount, before.get(line.line_id)));
  return [
    ...changed
      .filter(isSavedLine)
      .flatMap(({ line_id: id, discount }) => [
        { statement: 'DELETE FROM order_discounts WHERE order_item_id = ?', values: [id] },
        updateRow('order_items', id, { discount_amount: discountAmountOf(discount) }),
        ...discountStatements(orderId, discount, 'discount_item', id),
      ]),
    ...bill.items
      .filter((line) => !isSavedLine(line))
      .flatMap((gift) => {
        const context = { orderId, costs, final: false, now };
        const { added_by_promo, menu_item_id } = gift;
        // The same may have been earned and withdrawn before.
        const earlier = joined.lines.filter(
          (line) => line.added_by_promo === added_by_promo && line.menu_item_id === menu_item_id,
        );
        // The count goes into the id: "0" for a first gift, "1" when one line of the same
        // promotion and dish exists already. A gift earned again is thus not derived from the same
        // parts as the earlier one.
        const id = derivedId(orderId, added_by_promo ?? '', menu_item_id, String(earlier.length));
        const { statements, components } = newLineStatements(context, gift, { id });
        return [...statements, ...components];
      }),
    updateRow('orders', orderId, orderTotalsColumns(order, bill, outlet)),
  ];
}

/**
 * Compares only amount and promotion, with null and undefined both meaning none. 5 000 from one
 * promotion and 5 000 from another are different, so the line is written again although its amount
 * stays; a difference in any other field of the discount goes unnoticed.
 */
function isSameDiscount(one: AppliedDiscount | null, other: AppliedDiscount | null | undefined): boolean {
  return (
    discountAmountOf(one) === discountAmountOf(other) &&
    (one?.promotion_id ?? null) === (other?.promotion_id ?? null)
  );
}
