import { query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { OrderType } from '@/lib/order/order-values';

export interface ParkedOrder {
  id: string;
  local_order_number: string;
  order_type: OrderType;
  customer_name: string | null;
  customer_phone: string | null;
  total: number;
  created_at: string;
  item_count: number;
}

/** Unpaid bills that aren't the current bill of a table. */
export function listParkedOrders(outletId: string): Promise<ParkedOrder[]> {
  return query<ParkedOrder>(
    `SELECT id, local_order_number, order_type, customer_name, customer_phone, total, created_at,
       (SELECT COUNT(*) FROM order_items
        WHERE order_id = orders.id AND COALESCE(cancelled, 0) = 0) AS item_count
     FROM orders
     WHERE outlet_id = ? AND ${UNPAID_STATUS_SQL} AND NOT (
       order_type = 'dine_in' AND table_id IS NOT NULL AND id = COALESCE(
         (SELECT kini.id FROM dining_tables JOIN orders AS kini ON kini.id = dining_tables.current_order_id
          WHERE dining_tables.id = orders.table_id AND kini.${UNPAID_STATUS_SQL}),
         (SELECT awal.id FROM orders AS awal WHERE awal.table_id = orders.table_id
            AND awal.${UNPAID_STATUS_SQL} ORDER BY awal.created_at, awal.id LIMIT 1)))
     ORDER BY created_at DESC`,
    [outletId],
  );
}
