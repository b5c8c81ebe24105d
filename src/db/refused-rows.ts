/** After so many refusals by the server a row is no longer sent, until somebody queues it again. */
export const BATAS_TOLAK = 3;

/** Whether the row of this table has come that far. An order counts its refusals itself. */
export const isGivenUp = (table: string, row = table, key = 'id') => `EXISTS (SELECT 1 FROM tolakan_baris
  WHERE tabel = '${table}' AND baris_id = ${row}.${key} AND gagal >= ${BATAS_TOLAK})`;

/**
 * Whether the row names an order that has come that far. It waits with its order: the server might know another
 * payment of the same bill, and would take the refund, the debt or the points for that one.
 */
export const isOfGivenUpOrder = (row: string) => `EXISTS (SELECT 1 FROM orders
  WHERE id = ${row}.order_id AND is_dirty = 1 AND push_gagal >= ${BATAS_TOLAK})`;
