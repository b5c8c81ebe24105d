import { query, type Query } from '@/db/database';
import { IS_RENT_LINE_SQL, NOT_YET_MADE_SQL } from '@/db/order-status';
import type { SplitLine } from '@/lib/money/bill-split';

/** The bill's lines, with what decides whether each can be taken apart. */
export async function bacaBarisPisah(orderId: string, read: Query = query): Promise<SplitLine[]> {
  type Row = Omit<SplitLine, 'promo' | 'paket' | 'berpotongan' | 'sewa' | 'bertahap' | 'menunggu'> &
    Record<'promo' | 'paket' | 'berpotongan' | 'sewa' | 'bertahap' | 'menunggu', number>;
  const rows = await read<Row>(
    `SELECT oi.id, oi.name, oi.variant_name, oi.quantity, oi.subtotal,
       oi.discount_amount,
       oi.added_by_promo IS NOT NULL AS promo,
       EXISTS (SELECT 1 FROM order_item_components WHERE order_item_id = oi.id) AS paket,
       EXISTS (SELECT 1 FROM order_discounts WHERE order_item_id = oi.id) AS berpotongan,
       ${IS_RENT_LINE_SQL} AS sewa,
       (oi.status NOT IN ('ready', 'served') AND oi.jumlah_dibuat > 0) AS bertahap,
       MIN(MAX(oi.jumlah_dibuat, 0), oi.quantity) AS dibuat,
       MIN(MAX(oi.jumlah_diantar, 0), oi.quantity) AS diantar,
       ${NOT_YET_MADE_SQL} AS menunggu
     FROM order_items AS oi
     WHERE oi.order_id = ? AND oi.cancelled = 0 ORDER BY oi.rowid`,
    [orderId],
  );
  return rows.map((row) => ({
    ...row,
    promo: row.promo === 1,
    paket: row.paket === 1,
    berpotongan: row.berpotongan === 1,
    sewa: row.sewa === 1,
    bertahap: row.bertahap === 1,
    menunggu: row.menunggu === 1,
  }));
}
