import { query, type Query } from '@/db/database';
import { groupBy } from '@/lib/group-by';

/** What stock sees of an order's line. */
export interface StockItemLine {
  item_id: string;
  quantity: number;
  variant_id: string | null;
}

export interface SoldBundleContent {
  name: string;
  /** In one bundle. */
  quantity: number;
  child_item_id: string | null;
}

/** What the order's bundles held when they were sold, by order line. */
export async function loadOrderBundleContents(
  orderId: string,
  read: Query = query,
): Promise<Map<string, SoldBundleContent[]>> {
  const rows = await read<SoldBundleContent & { order_item_id: string }>(
    `SELECT isi.order_item_id, isi.name, isi.quantity, isi.child_item_id FROM order_item_components AS isi
     JOIN order_items AS oi ON oi.id = isi.order_item_id WHERE oi.order_id = ? ORDER BY isi.rowid`,
    [orderId],
  );
  return groupBy(rows, (row) => row.order_item_id);
}

/** Bundles move the stock of what was in them when they were sold, never of today's contents. */
export async function expandOrderLinesForStock(
  orderId: string,
  portions?: ReadonlyMap<string, number>,
  read: Query = query,
): Promise<StockItemLine[]> {
  const [lines, contents] = await Promise.all([
    read<{ id: string; menu_item_id: string | null; variant_id: string | null; quantity: number }>(
      `SELECT id, menu_item_id, variant_id, quantity FROM order_items
       WHERE order_id = ? AND cancelled = 0 ORDER BY rowid`,
      [orderId],
    ),
    loadOrderBundleContents(orderId, read),
  ]);
  return lines.flatMap((line): StockItemLine[] => {
    const quantity = portions ? (portions.get(line.id) ?? 0) : line.quantity;
    if (quantity <= 0) return [];
    const inside = (contents.get(line.id) ?? []).flatMap((part) =>
      part.child_item_id === null
        ? []
        : [{ item_id: part.child_item_id, quantity: part.quantity * quantity, variant_id: null }],
    );
    if (inside.length > 0) return inside;
    return line.menu_item_id ? [{ item_id: line.menu_item_id, quantity, variant_id: line.variant_id }] : [];
  });
}
