/*
 * Reckons the sales report from the tablet's own orders and lists the cashiers who can be chosen
 * for it. Day rows and payment rows are read side by side, joined by key, and then go through
 * salesReportOf, which derives totals, averages and payment groups from them. That step does no
 * reading itself, so it also serves rows summed elsewhere.
 */
import { queryOptions } from '@tanstack/react-query';
import { query as read } from '@/db/background';
import { ORDER_SHIFT_OWNER_SQL } from '@/db/order-shift-owner';
import {
  groupPaymentBreakdown,
  paymentGroupsSql,
  REVENUE_SUM_SQL,
  type PaymentBreakdown,
  type PaymentGroupRow,
} from '@/db/pembayaran-nota';
import { marks } from '@/db/statements';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import { addUp, sumOf } from './read-in-pieces';

export interface SalesQuery extends ReportQuery {
  /** Only what went into this person's drawers. */
  kasirId?: string | null;
}

export interface SalesReport {
  /** Days without a sale are left out. */
  daily_sales: { date: string; revenue: number; transaction_count: number; avg_value: number }[];
  total_revenue: number;
  total_transactions: number;
  avg_order_value: number;
  by_payment_method: Record<string, number>;
  rincian_metode: PaymentBreakdown[];
}

/** What was sold, on the day of the sale, also where the money was given back later. */
export async function localSalesReport(query: SalesQuery): Promise<SalesReport> {
  const [days, payments] = await Promise.all([
    readSales<{ date: string; revenue: number; transaction_count: number }>(
      query,
      (sale) => `SELECT ${wibDaySql('created_at')} AS date, ${REVENUE_SUM_SQL} AS revenue,
          COUNT(*) AS transaction_count
        FROM orders WHERE ${sale} GROUP BY 1 ORDER BY 1`,
    ),
    readSales<PaymentGroupRow>(query, paymentGroupsSql),
  ]);
  // Days are joined by date before the averages are taken, since an average can't be added up
  // afterwards.
  return salesReportOf(addUp(days, 'date'), payments);
}

/** The averages and groups follow from the rows, whoever has summed them. */
export function salesReportOf(
  days: readonly Omit<SalesReport['daily_sales'][number], 'avg_value'>[],
  payments: readonly PaymentGroupRow[],
): SalesReport {
  // The overall average comes from these two sums and not from the daily averages: 100,000 in 2
  // sales and 50,000 in 3 give 150,000 / 5 = 30,000, while the mean of the two days would be about
  // 33,333.
  const revenue = sumOf(days, (day) => day.revenue);
  const count = sumOf(days, (day) => day.transaction_count);
  // Payments without a kind go under "unknown". Equal kinds must be joined here, because
  // Object.fromEntries would keep only the last of them.
  const byKind = addUp(
    payments.map(({ jenis, total }) => ({ jenis: jenis ?? 'unknown', total })),
    'jenis',
  );
  return {
    daily_sales: days.map((day) => ({ ...day, avg_value: average(day.revenue, day.transaction_count) })),
    total_revenue: revenue,
    total_transactions: count,
    avg_order_value: average(revenue, count),
    by_payment_method: Object.fromEntries(byKind.map(({ jenis, total }) => [jenis, total])),
    rincian_metode: groupPaymentBreakdown(payments),
  };
}

/**
 * A period without sales gives 0 instead of NaN.
 */
export function average(sum: number, count: number): number {
  return count > 0 ? sum / count : 0;
}

export const UNKNOWN_CASHIER = 'Kasir tidak dikenal';

export interface ReportCashier {
  id: string;
  nama: string;
}

/** Whose drawers took money in the period. */
export const reportCashiersQuery = (query: ReportQuery) =>
  queryOptions({ queryKey: ['report-cashiers', query], queryFn: () => listReportCashiers(query) });

export async function listReportCashiers(query: ReportQuery): Promise<ReportCashier[]> {
  // The inner DISTINCT shrinks the orders to their different shift and user combinations, so the
  // owner is worked out once for each of those and not for each order.
  const rows = await readSales<{ id: string | null }>(
    query,
    (sale) => `SELECT DISTINCT ${ORDER_SHIFT_OWNER_SQL} AS id
      FROM (SELECT DISTINCT shift_id, shift_id_asal, user_id FROM orders WHERE ${sale}) AS orders`,
  );
  // An owner that is null or empty drops out here, and the Set removes repeated ids.
  const ids = [...new Set(rows.flatMap(({ id }) => id || []))];
  const people = await read<{ id: string; name: string }>(
    `SELECT id, name FROM users WHERE id IN (${marks(ids)})`,
    ids,
  );
  const names = new Map(people.map(({ id, name }) => [id, name]));
  // Starts from the ids and not from the users found, so a cashier without a user row stays in the
  // list under the substitute name. The order ignores case and accents.
  return ids
    .map((id) => ({ id, nama: names.get(id) ?? UNKNOWN_CASHIER }))
    .toSorted((a, b) => a.nama.localeCompare(b.nama, 'id-ID', { sensitivity: 'base' }));
}
