/*
 * Tells what discounts cost in three ways: by source and type, by promotion over the whole period,
 * and by promotion for each day. The rows come from readSales or readInPieces, are joined by addUp
 * on the columns that tell them apart, and are sorted after that, when the sums are final.
 */
import { promoUsageReport, type PromoUsage } from '@/services/customers/promo.service';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import { addUp, justBefore, readInPieces } from './read-in-pieces';

export type DiscountSource = 'promo' | 'voucher' | 'manual' | 'loyalty';

export interface DiscountRow {
  /**
   * Together with tipe this is the key of a row.
   */
  sumber: DiscountSource;
  tipe: string;
  /** Bills. */
  jumlah: number;
  total_diskon: number;
}

/** What was given away, and why; the largest first. */
export async function localDiscountReport(query: ReportQuery): Promise<DiscountRow[]> {
  // Three parts are stacked: the recorded discounts, the rest that they leave unexplained, and
  // loyalty from its own column. A bill with a discount_amount of 10,000 and recorded discounts of
  // 7,000 adds 3,000 as a promo. A discount with both a voucher and a promotion counts as a
  // voucher. Two discounts of one source and type on a bill count that bill once.
  const rows = await readSales<DiscountRow>(
    query,
    (sale) => `WITH nota AS MATERIALIZED (
        SELECT id, discount_amount, loyalty_discount_amount FROM orders WHERE ${sale})
      SELECT sumber, tipe, COUNT(DISTINCT id) AS jumlah, SUM(nilai) AS total_diskon FROM (
        SELECT nota.id, d.amount AS nilai, d.type AS tipe, CASE WHEN d.voucher_id IS NOT NULL THEN 'voucher'
          WHEN d.promotion_id IS NOT NULL THEN 'promo' ELSE 'manual' END AS sumber
        FROM nota CROSS JOIN order_discounts AS d ON d.order_id = nota.id
        -- What an order's discounts don't explain, as orders from elsewhere come. Less than a rupiah is rounding.
        UNION ALL SELECT id, sisa, 'discount_item', 'promo' FROM (
          SELECT id, discount_amount - COALESCE((SELECT SUM(amount) FROM order_discounts WHERE order_id = nota.id), 0) AS sisa
          FROM nota WHERE discount_amount >= 1)
        WHERE sisa >= 1
        UNION ALL SELECT id, loyalty_discount_amount, 'discount_loyalty', 'loyalty' FROM nota
        WHERE loyalty_discount_amount > 0)
      GROUP BY 1, 2`,
  );
  // A bill with both a voucher and a manual discount stands in two rows, so jumlah summed over the
  // rows can exceed the number of bills.
  return addUp(rows, 'sumber', 'tipe').toSorted((a, b) => b.total_diskon - a.total_diskon);
}

/** What each promotion gave away in the whole period, the largest first. */
export async function localPromoReport({ outletId, ...period }: ReportQuery): Promise<PromoUsage[]> {
  // A piece ends before its upper bound, and justBefore turns that into a last moment to pass on.
  const rows = await readInPieces(period, (read, from, before) =>
    promoUsageReport(from, justBefore(before), outletId, read),
  );
  return addUp(rows, 'promotion_id').toSorted((a, b) => b.total_discount_amount - a.total_discount_amount);
}

export interface PromoUsageRow {
  tanggal: string;
  nama_promo: string | null;
  tipe_promo: string | null;
  /** Bills. */
  jumlah_pemakaian: number;
  total_diskon: number;
}

/** The uses of each promotion, day by day; what was given by hand stands together without a name. */
export async function localPromoUsage(query: ReportQuery): Promise<PromoUsageRow[]> {
  // Grouped by the promotion's id, so that two of the same name stay apart. The left join keeps
  // discounts without a promotion, with null for name and type.
  const rows = await readSales<PromoUsageRow & { promotion_id: string | null }>(
    query,
    (sale) => `SELECT ${wibDaySql('orders.created_at')} AS tanggal, d.promotion_id, p.name AS nama_promo,
        p.type AS tipe_promo, COUNT(DISTINCT d.order_id) AS jumlah_pemakaian, SUM(d.amount) AS total_diskon
      FROM orders CROSS JOIN order_discounts AS d ON d.order_id = orders.id
      LEFT JOIN promotions AS p ON p.id = d.promotion_id WHERE ${sale} GROUP BY 1, 2`,
  );
  // The id is dropped only after the rows are joined and sorted, because joining needs it.
  return addUp(rows, 'tanggal', 'promotion_id')
    .toSorted((a, b) => a.tanggal.localeCompare(b.tanggal) || b.total_diskon - a.total_diskon)
    .map(({ promotion_id: _id, ...row }) => row);
}
