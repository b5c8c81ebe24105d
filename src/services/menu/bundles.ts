import { query } from '@/db/database';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';

export interface BundleComponent {
  parent_item_id: string;
  child_item_id: string;
  /** In one bundle. */
  quantity: number;
  child_name: string | null;
  child_price: number;
  child_hpp: number;
  child_is_active: number;
}

/** What stock sees of an order's line. */
export interface StockItemLine {
  item_id: string;
  quantity: number;
  variant_id: string | null;
}

export async function loadBundleComponentsMap(
  bundleIds: readonly string[],
): Promise<Map<string, BundleComponent[]>> {
  if (bundleIds.length === 0) return new Map();
  const rows = await query<BundleComponent>(
    `SELECT isi.parent_item_id, isi.child_item_id, isi.quantity, anak.name AS child_name,
       COALESCE(anak.base_price, 0) AS child_price, COALESCE(anak.hpp, 0) AS child_hpp,
       COALESCE(anak.is_active, 0) AS child_is_active
     FROM menu_item_components AS isi LEFT JOIN menu_items AS anak ON anak.id = isi.child_item_id
     WHERE isi.parent_item_id IN (${marks(bundleIds)}) ORDER BY isi.sort_order, anak.name`,
    bundleIds,
  );
  return groupBy(rows, (row) => row.parent_item_id);
}

/** Bundles move the stock of what was in them when they were sold, never of today's contents. */
export async function expandOrderLinesForStock(
  orderId: string,
  portions?: ReadonlyMap<string, number>,
): Promise<StockItemLine[]> {
  const [lines, components] = await Promise.all([
    query<{ id: string; menu_item_id: string | null; variant_id: string | null; quantity: number }>(
      `SELECT id, menu_item_id, variant_id, quantity FROM order_items
       WHERE order_id = ? AND COALESCE(cancelled, 0) = 0 ORDER BY rowid`,
      [orderId],
    ),
    query<{ order_item_id: string; child_item_id: string; quantity: number }>(
      `SELECT isi.order_item_id, isi.child_item_id, isi.quantity FROM order_item_components AS isi
       JOIN order_items AS oi ON oi.id = isi.order_item_id
       WHERE oi.order_id = ? AND isi.child_item_id IS NOT NULL ORDER BY isi.rowid`,
      [orderId],
    ),
  ]);
  const contents = groupBy(components, (row) => row.order_item_id);
  return lines.flatMap((line): StockItemLine[] => {
    const quantity = portions ? (portions.get(line.id) ?? 0) : line.quantity;
    if (quantity <= 0) return [];
    const inside = contents.get(line.id);
    if (inside) {
      return inside.map((part) => ({
        item_id: part.child_item_id,
        quantity: part.quantity * quantity,
        variant_id: null,
      }));
    }
    return line.menu_item_id ? [{ item_id: line.menu_item_id, quantity, variant_id: line.variant_id }] : [];
  });
}
