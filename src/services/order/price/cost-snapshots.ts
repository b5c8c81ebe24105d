import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { roundRupiah } from '@/lib/money/order-totals';
import { newId } from '@/lib/uuid';
import type { BundleComponent } from '@/services/menu/bundles';
import type { MenuFacts } from '@/services/order/ground/menu-facts';

export interface CostSnapshots {
  /** What one unit of the line costs. */
  hppBaris: (line: CartLine) => number;
  componentStatements: (
    orderItemId: string,
    menuItemId: string,
    idOf?: (index: number) => string,
  ) => BatchStatement[];
  isiPaket: (menuItemId: string) => BundleComponent[];
}

/** Costs as they are at the sale. */
export function prepareCostSnapshots({ items, variants, options, contents }: MenuFacts): CostSnapshots {
  const isiPaket = (menuItemId: string): BundleComponent[] =>
    items.get(menuItemId)?.is_bundle === 1 ? (contents.get(menuItemId) ?? []) : [];
  const itemCost = (menuItemId: string): number => {
    const item = items.get(menuItemId);
    if (item?.is_bundle !== 1) return item?.hpp ?? 0;
    return roundRupiah(
      isiPaket(menuItemId).reduce((sum, { quantity, child_hpp }) => sum + quantity * child_hpp, 0),
    );
  };
  return {
    isiPaket,
    hppBaris: (line) =>
      roundRupiah(
        line.modifiers.reduce(
          (sum, { option_id }) => sum + (options.get(option_id)?.hpp ?? 0),
          itemCost(line.menu_item_id) + (variants.get(line.variant_id ?? '')?.hpp_delta ?? 0),
        ),
      ),
    componentStatements: (orderItemId, menuItemId, idOf = newId) =>
      isiPaket(menuItemId).map((component, index) =>
        insertRow('order_item_components', {
          id: idOf(index),
          order_item_id: orderItemId,
          child_item_id: component.child_item_id,
          name: component.child_name ?? '',
          quantity: component.quantity,
          hpp_snapshot: component.child_hpp,
        }),
      ),
  };
}
