/**
 * The discounts of the row of `orders` that belong to no line of it: whatever they are called. Most orders have none,
 * and needn't be looked up.
 */
const ORDER_DISCOUNT_SQL = `CASE WHEN orders.discount_amount > 0 OR orders.loyalty_discount_amount > 0 THEN
  orders.loyalty_discount_amount
  + COALESCE((SELECT SUM(potongan.amount) FROM order_discounts AS potongan WHERE potongan.order_id = orders.id
      AND COALESCE(potongan.order_item_id, '') = '' AND potongan.type <> 'discount_item'), 0) ELSE 0 END`;

const LINE_NET_SQL = 'MAX(0, oi.subtotal - oi.discount_amount)';

/**
 * The sold lines of the orders that the condition finds, each with what is left of it after its share of the order's
 * discounts: `bagian`. Begins a statement, which goes on with what it wants to know of `baris`. What is asked of the
 * order stands there too, under its name.
 */
export function lineSalesCte(condition: string, ofOrder: Readonly<Record<string, string>> = {}): string {
  const asked = Object.entries(ofOrder).map(([name, value]) => `, ${value} AS ${name}`);
  const brought = Object.keys(ofOrder).map((name) => `, nota.${name}`);
  return `WITH nota AS MATERIALIZED (
      SELECT nota.*, CASE WHEN potongan > 0 THEN (SELECT SUM(${LINE_NET_SQL}) FROM order_items AS oi
        WHERE oi.order_id = nota.id AND oi.cancelled = 0) END AS neto
      FROM (SELECT orders.id${asked.join('')}, ${ORDER_DISCOUNT_SQL} AS potongan FROM orders WHERE ${condition}) AS nota),
    baris AS (
      SELECT oi.id, oi.order_id, oi.menu_item_id, oi.name, oi.satuan, oi.quantity, oi.hpp_snapshot,
        oi.is_taxable, oi.is_service_charged${brought.join('')},
        CASE WHEN nota.neto > 0 THEN MAX(0, ${LINE_NET_SQL} - ROUND(1.0 * nota.potongan * ${LINE_NET_SQL} / nota.neto))
          ELSE ${LINE_NET_SQL} END AS bagian
      FROM nota CROSS JOIN order_items AS oi ON oi.order_id = nota.id AND oi.cancelled = 0)`;
}
