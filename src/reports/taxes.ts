/*
 * Adds up the tax and the service charge on a period's orders, by day and in total, and the tax on
 * those that were refunded. The database groups the orders by day and by the rate stored with
 * them, and a group without a stored rate takes the outlet's own terms. The distinct rates then
 * decide whether the report names one rate or is marked as mixed. The rate is taken off the rows
 * before they are joined into days.
 */
import { formatRupiah } from '@/lib/money/money';
import { readSales, wibDaySql, type ReportQuery } from './counted-sales';
import { readOutletTerms } from './outlet-terms';
import { addUp, sumOf } from './read-in-pieces';

export interface TaxReport {
  daily_tax: { date: string; transaction_count: number; tax_amount: number }[];
  total_tax: number;
  /** In percent; 0 where several rates applied. */
  tax_rate: number;
  /** "mixed" where several tariffs applied. */
  tax_type: string;
  mixed_rates: boolean;
}

export async function localTaxReport(query: ReportQuery): Promise<TaxReport> {
  const [rows, outlet] = await Promise.all([
    readSales<{
      date: string;
      type: string | null;
      rate: number | null;
      transaction_count: number;
      tax_amount: number;
    }>(
      query,
      (
        sale,
      ) => `SELECT ${wibDaySql('created_at')} AS date, tax_type_snapshot AS type, tax_rate_snapshot AS rate,
          COUNT(*) AS transaction_count, COALESCE(SUM(tax_amount), 0) AS tax_amount
        FROM orders WHERE ${sale} GROUP BY 1, 2, 3 ORDER BY 1`,
    ),
    readOutletTerms(query.outletId),
  ]);
  // Keyed by text because a Map compares objects by identity, so equal tariffs would count as
  // different ones. Nulls are filled in first: a row without a snapshot and a row of "pb1 10" are
  // one tariff at an outlet whose terms are pb1 and 10.
  const tariffs = new Map(
    rows.map((row) => {
      const tariff = { type: row.type ?? outlet.tax_type, rate: row.rate ?? outlet.tax_rate };
      return [`${tariff.type} ${tariff.rate}`, tariff];
    }),
  );
  // Without any sales the map is empty, and the outlet's own terms are reported.
  const [tariff = { type: outlet.tax_type, rate: outlet.tax_rate }] = tariffs.values();
  const mixed = tariffs.size > 1;
  const days = rows.map(({ type: _type, rate: _rate, ...day }) => day);
  return {
    daily_tax: addUp(days, 'date'),
    total_tax: sumOf(rows, (row) => row.tax_amount),
    tax_rate: mixed ? 0 : tariff.rate,
    tax_type: mixed ? 'mixed' : tariff.type,
    mixed_rates: mixed,
  };
}

/**
 * Says how much of a report's tax the guests have got back, if any: the reports count it still, as the day's own. The
 * central server's don't tell the amount.
 */
export async function returnedTaxText(query: ReportQuery, source: 'pusat' | 'lokal'): Promise<string | null> {
  const tax = source === 'pusat' ? null : await localReturnedTax(query);
  // Only 0 means that nothing was returned. A null is an unknown amount and still gives the text,
  // just without a sum.
  if (tax === 0) return null;
  return `Termasuk pajak ${tax === null ? '' : `${formatRupiah(tax)} `}dari nota yang diretur`;
}

/** What of the tax on these sales went back to guests. */
export async function localReturnedTax(query: ReportQuery): Promise<number> {
  // SUM over no refunds is NULL; COALESCE makes it the 0 on which returnedTaxText stays silent.
  const rows = await readSales<{ pajak: number }>(
    query,
    (sale) => `SELECT COALESCE(SUM(r.tax_amount), 0) AS pajak
      FROM orders CROSS JOIN refunds AS r ON r.order_id = orders.id WHERE ${sale}`,
  );
  return sumOf(rows, (row) => row.pajak);
}

export interface ServiceChargeReport {
  daily_sc: { date: string; transaction_count: number; amount: number }[];
  total_amount: number;
  /** In percent; 0 where several rates applied. */
  sc_rate: number;
  mixed_rates: boolean;
}

export async function localServiceChargeReport(query: ReportQuery): Promise<ServiceChargeReport> {
  const [rows, outlet] = await Promise.all([
    readSales<{ date: string; rate: number | null; transaction_count: number; amount: number }>(
      query,
      (sale) => `SELECT ${wibDaySql('created_at')} AS date, service_charge_rate_snapshot AS rate,
          COUNT(*) AS transaction_count, COALESCE(SUM(service_charge_amount), 0) AS amount
        FROM orders WHERE ${sale} GROUP BY 1, 2 ORDER BY 1`,
    ),
    readOutletTerms(query.outletId),
  ]);
  // A Set keeps the order of first appearance, so whatever follows the first rate means that
  // several applied. At an outlet with 5, the rates 5, null and 5 leave others empty and report 5;
  // the rates 5 and 10 leave 10 there and report 0 as mixed.
  const [rate = outlet.service_charge_rate, ...others] = new Set(
    rows.map((row) => row.rate ?? outlet.service_charge_rate),
  );
  const mixed = others.length > 0;
  const days = rows.map(({ rate: _rate, ...day }) => day);
  return {
    daily_sc: addUp(days, 'date'),
    total_amount: sumOf(rows, (row) => row.amount),
    sc_rate: mixed ? 0 : rate,
    mixed_rates: mixed,
  };
}
