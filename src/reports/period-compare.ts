/*
 * Sets a period's revenue, number of bills and discounts beside those of the stretch just before
 * it. The earlier period is worked out from the length of the given one, and the same reader then
 * runs for both at once.
 */
import { REVENUE_SUM_SQL } from '@/db/pembayaran-nota';
import { wibDaysOf, type Period } from '@/lib/report-period';
import { readSales, type ReportQuery } from './counted-sales';
import { sumOf } from './read-in-pieces';
import { average } from './sales';

export interface PeriodFigures {
  revenue: number;
  transaction_count: number;
  avg_order: number;
  total_discount: number;
}

export interface PeriodCompare {
  current: PeriodFigures;
  previous: PeriodFigures;
  periodLabel: string;
  previousLabel: string;
}

/** The period beside the one just before it, which is as long. */
export async function localPeriodCompare(query: ReportQuery): Promise<PeriodCompare> {
  // Both ends belong to the period. One from 00:00:00.000 to 23:59:59.999 lasts 86.399.999 ms; the
  // earlier one ends 1 ms before it and so starts exactly 24 hours before it. A time that can't be
  // parsed makes `toISOString` throw.
  const [from, to] = [query.from, query.to].map((time) => Date.parse(time)) as [number, number];
  const before = {
    ...query,
    from: new Date(from - 1 - (to - from)).toISOString(),
    to: new Date(from - 1).toISOString(),
  };
  const [current, previous] = await Promise.all([query, before].map(readFigures));
  return {
    current: current!,
    previous: previous!,
    periodLabel: labelOf(query),
    previousLabel: labelOf(before),
  };
}

async function readFigures(query: ReportQuery): Promise<PeriodFigures> {
  const pieces = await readSales<Omit<PeriodFigures, 'avg_order'>>(
    query,
    (sale) => `SELECT ${REVENUE_SUM_SQL} AS revenue, COUNT(*) AS transaction_count, COALESCE(
        SUM(discount_amount + loyalty_discount_amount), 0) AS total_discount
      FROM orders WHERE ${sale}`,
  );
  // The average is taken from the sums, not from the pieces: 1 bill of 100 and 3 of 20 give 160 /
  // 4 = 40, not 60.
  const revenue = sumOf(pieces, (piece) => piece.revenue);
  const count = sumOf(pieces, (piece) => piece.transaction_count);
  return {
    revenue,
    transaction_count: count,
    avg_order: average(revenue, count),
    total_discount: sumOf(pieces, (piece) => piece.total_discount),
  };
}

function labelOf(period: Period): string {
  return wibDaysOf(period).join(' – ');
}
