/*
 * Sums up deliveries by partner. Sales, refunds and the partners themselves are read side by side;
 * refunds come as negative rows of the same shape as sales, so that addUp can net both under one
 * partner_id. Names and percentages are joined in memory afterwards, and the commission is
 * reckoned from the net sum.
 */
import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/background';
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import type { Tables } from '@/db/rows';
import { readSales } from './counted-sales';
import { addUp, readInPieces } from './read-in-pieces';
import { PAID_ORDER_REFUNDS_SQL } from './refunds';

interface PartnerSums {
  /** None for deliveries without a partner. */
  partner_id: string | null;
  /**
   * Refund rows bring 0, so a delivery that was given back in full still counts as one.
   */
  order_count: number;
  /** Less what was given back in the period, whenever it was sold, as in the profit reports. */
  gross_sales: number;
  /** Likewise. */
  delivery_fee_total: number;
  /**
   * The unpaid part of open receivables.
   */
  cod_outstanding: number;
}

export interface DeliveryPartnerPerformance extends PartnerSums {
  partner_name: string;
  commission_pct: number;
  /** By today's percentage: no order stores what the partner kept. */
  estimated_commission: number;
}

export const partnerPerformanceQuery = (outletId: string, from: string, to: string) =>
  queryOptions({
    queryKey: ['delivery-performance', outletId, from, to],
    // The key above holds the same three arguments, so another outlet or period gets its own cache
    // entry.
    queryFn: () => deliveryPartnerReport(outletId, from, to),
  });

const PARTNER_SQL = 'orders.delivery_partner_id AS partner_id';

/** What each partner has brought to guests, and keeps of it. */
export async function deliveryPartnerReport(
  outletId: string,
  from: string,
  to: string,
): Promise<DeliveryPartnerPerformance[]> {
  // Receivables are summed in a subquery, since a join would repeat an order's total and fee for
  // each of its receivables. A partner with refunds but no sales in the period still gets a row,
  // with no orders and a negative sum.
  const [sold, returned, partners] = await Promise.all([
    readSales<PartnerSums>(
      { outletId, from, to },
      (sale) => `SELECT ${PARTNER_SQL}, COUNT(*) AS order_count, ${REVENUE_SUM_SQL} AS gross_sales,
          COALESCE(SUM(delivery_fee), 0) AS delivery_fee_total,
          COALESCE(SUM((SELECT SUM(amount - paid_amount) FROM receivables
            WHERE order_id = orders.id AND status = 'open')), 0) AS cod_outstanding
        FROM orders WHERE ${sale} AND order_type = 'delivery' GROUP BY 1`,
    ),
    readInPieces<PartnerSums>({ from, to }, (read, first, before) =>
      read(
        `SELECT ${PARTNER_SQL}, 0 AS order_count, -SUM(r.amount) AS gross_sales,
           -SUM(r.delivery_fee) AS delivery_fee_total, 0 AS cod_outstanding
         FROM ${PAID_ORDER_REFUNDS_SQL} AND orders.order_type = 'delivery' GROUP BY 1`,
        [outletId, first, before],
      ),
    ),
    query<Pick<Tables['delivery_partners'], 'id' | 'name' | 'commission_pct'>>(
      'SELECT id, name, commission_pct FROM delivery_partners',
    ),
  ]);
  return addUp([...sold, ...returned], 'partner_id')
    .map((sums) => {
      // Deliveries without a partner find none here, and take the fallback name and 0 percent.
      const partner = partners.find(({ id }) => id === sums.partner_id);
      const percent = partner?.commission_pct ?? 0;
      return {
        ...sums,
        partner_name: partner?.name ?? '(tanpa mitra)',
        commission_pct: percent,
        estimated_commission: (sums.gross_sales * percent) / 100,
      };
    })
    .toSorted((a, b) => b.gross_sales - a.gross_sales);
}
