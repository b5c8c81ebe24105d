import { refundExTaxSql } from '@/db/pembayaran-nota';
import { wibDaySql, type ReportQuery } from './counted-sales';
import { addUp, readInPieces } from './read-in-pieces';

/** What an order line cost the business when it was sold. A dish's later price changes no past report. */
export const COGS_SNAPSHOT_SQL = 'COALESCE(oi.hpp_snapshot, 0)';

/** What the sold lines of the row of `orders` have cost. */
export const ORDER_COGS_SQL = `COALESCE((SELECT SUM(oi.quantity * ${COGS_SNAPSHOT_SQL}) FROM order_items AS oi
  WHERE oi.order_id = orders.id AND oi.cancelled = 0), 0)`;

/** What the goods have cost that came back with the refund `r` of the row of `orders`. */
export const REFUND_COGS_SQL = `CASE r.jenis WHEN 'sebagian' THEN
  COALESCE((SELECT SUM(ri.quantity * ${COGS_SNAPSHOT_SQL}) FROM refund_items AS ri
    JOIN order_items AS oi ON oi.id = ri.order_item_id WHERE ri.refund_id = r.id), 0)
  ELSE ${ORDER_COGS_SQL} END`;

/** Refunds of sales, which take income back on their own day; takes the outlet, from when and before when. */
export const PAID_ORDER_REFUNDS_SQL = `refunds AS r JOIN orders ON orders.id = r.order_id AND +orders.status = 'paid'
  WHERE r.outlet_id = ?1 AND r.refund_at >= ?2 AND r.refund_at < ?3`;

export interface RefundRow {
  date: string;
  nota: string;
  jenis: string;
  /** Without tax and delivery fee. */
  pendapatan: number;
  hpp: number;
}

export function refundRows({ outletId, ...period }: ReportQuery): Promise<RefundRow[]> {
  return readInPieces(period, (read, from, before) =>
    read(
      `SELECT ${wibDaySql('r.refund_at')} AS date, orders.local_order_number AS nota, r.jenis,
         ${refundExTaxSql()} AS pendapatan, ${REFUND_COGS_SQL} AS hpp
       FROM ${PAID_ORDER_REFUNDS_SQL} ORDER BY r.refund_at`,
      [outletId, from, before],
    ),
  );
}

export async function refundTotalsByDate(
  query: ReportQuery,
): Promise<{ date: string; pendapatan: number; hpp: number }[]> {
  const rows = await refundRows(query);
  return addUp(
    rows.map(({ date, pendapatan, hpp }) => ({ date, pendapatan, hpp })),
    'date',
  );
}
