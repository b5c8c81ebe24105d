import type { BatchStatement } from '@/db/database';

/** Whether somebody has said here that the order `nota` is that of others than the guests `pesan`. */
export const IS_OTHERS_SQL = `EXISTS (SELECT 1 FROM nota_tamu_lain WHERE order_id = nota.id AND reservation_id = pesan.id)`;

/** Notes whose order it isn't: nobody is asked about them again, and it gets nothing of their deposit. */
export function othersBillStatements(
  orderId: string,
  reservationIds: readonly string[] = [],
): BatchStatement[] {
  return reservationIds.map((id) => ({
    statement: 'INSERT OR IGNORE INTO nota_tamu_lain (order_id, reservation_id) VALUES (?, ?)',
    values: [orderId, id],
  }));
}

/** What leaves a bill for one of its own is whose that was. */
export function othersBillDividedStatement(orderId: string, newOrderId: string): BatchStatement {
  return {
    statement: `INSERT OR IGNORE INTO nota_tamu_lain (order_id, reservation_id)
      SELECT ?, reservation_id FROM nota_tamu_lain WHERE order_id = ?`,
    values: [newOrderId, orderId],
  };
}
