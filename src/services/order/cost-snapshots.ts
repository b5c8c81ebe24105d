import { query, type BatchStatement } from '@/db/database';
import { insertRow, marks } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { roundRupiah } from '@/lib/money/order-totals';
import { newId } from '@/lib/uuid';
import { loadBundleComponentsMap, type BundleComponent } from '@/services/menu/bundles';

export interface CostSnapshots {
  /** What one unit of the line costs. */
  hppBaris: (line: CartLine) => number;
  componentStatements: (orderItemId: string, menuItemId: string) => BatchStatement[];
  isiPaket: (menuItemId: string) => BundleComponent[];
}

/** Costs as they are at the sale, read once for all lines. */
export async function prepareCostSnapshots(cart: readonly CartLine[]): Promise<CostSnapshots> {
  const [items, variants, options] = await Promise.all([
    costsById<{ is_bundle: number }>(
      'menu_items',
      'hpp, is_bundle',
      distinct(cart, (line) => [line.menu_item_id]),
    ),
    costsById(
      'item_variants',
      'hpp_delta AS hpp',
      distinct(cart, (line) => [line.variant_id]),
    ),
    costsById(
      'modifier_options',
      'hpp',
      distinct(cart, (line) => line.modifiers.map(({ option_id }) => option_id)),
    ),
  ]);
  const bundleIds = [...items.values()].filter((item) => item.is_bundle === 1).map(({ id }) => id);
  const contents = bundleIds.length > 0 ? await loadBundleComponentsMap(bundleIds) : new Map();
  const isiPaket = (menuItemId: string): BundleComponent[] => contents.get(menuItemId) ?? [];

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
          itemCost(line.menu_item_id) + (variants.get(line.variant_id ?? '')?.hpp ?? 0),
        ),
      ),
    componentStatements: (orderItemId, menuItemId) =>
      isiPaket(menuItemId).map((component) =>
        insertRow('order_item_components', {
          id: newId(),
          order_item_id: orderItemId,
          child_item_id: component.child_item_id,
          name: component.child_name ?? '',
          quantity: component.quantity,
          hpp_snapshot: component.child_hpp,
        }),
      ),
  };
}

type Cost<Extra> = { id: string; hpp: number | null } & Extra;

async function costsById<Extra = object>(
  table: 'menu_items' | 'item_variants' | 'modifier_options',
  columns: string,
  ids: readonly string[],
): Promise<Map<string, Cost<Extra>>> {
  if (ids.length === 0) return new Map();
  const rows = await query<Cost<Extra>>(
    `SELECT id, ${columns} FROM ${table} WHERE id IN (${marks(ids)})`,
    ids,
  );
  return new Map(rows.map((row) => [row.id, row]));
}

function distinct(cart: readonly CartLine[], idsOf: (line: CartLine) => (string | null)[]): string[] {
  return [...new Set(cart.flatMap(idsOf))].filter((id) => id !== null && id !== '') as string[];
}
