/*
 * Reckons a profit and loss statement for one outlet and period, and lays out its sales part as
 * labelled lines. Order sums, discounts, refunds and expenses are read side by side, then added up
 * over the pieces in which they arrive. Refunds count in the period in which they were given,
 * whenever the sale was. The lines are made from the finished report alone, so they can be drawn
 * from a report that was reckoned elsewhere.
 */
import { query as readForReports } from '@/db/background';
import { wibDaysOf } from '@/lib/report-period';
import { sumExpenses } from '@/services/cash/expense.service';
import { readSales, type ReportQuery } from './counted-sales';
import { localDiscountReport, type DiscountSource } from './discounts';
import { readOutletTerms } from './outlet-terms';
import { sumOf } from './read-in-pieces';
import { ORDER_COGS_SQL, refundTotalsByDate } from './refunds';

export interface ProfitLossReport {
  /** Before every discount. */
  gross_revenue: number;
  /**
   * These three come from the discount report, split by source; the loyalty discount and the total
   * come from the orders' own columns.
   */
  total_discount_promo: number;
  total_discount_voucher: number;
  total_discount_manual: number;
  total_discount_loyalty: number;
  total_discount: number;
  /** What the cashiers received. */
  net_revenue: number;
  /** Without tax, delivery fee and what was given back. */
  business_revenue: number;
  delivery_fee: number;
  service_charge: number;
  tax: number;
  /** Inside the prices, or added to them. */
  service_charge_included: number;
  service_charge_added: number;
  tax_included: number;
  tax_added: number;
  rounding: number;
  hpp: number;
  refund_revenue: number;
  refund_hpp: number;
  gross_profit: number;
  /** The same as the gross profit. */
  net_profit: number;
  operating_expense: number;
  net_profit_after_expense: number;
  transaction_count: number;
}

/**
 * Each key becomes a column name and each value the SQL that is summed under it, so a new figure
 * needs just one entry here. A CASE without a match gives NULL, which SUM passes over.
 * ORDER_COGS_SQL refers to the row of orders, which is why the query must not give that table
 * another name. Summing 1 counts the orders.
 */
const SUMS = {
  gross_revenue: 'subtotal',
  discount: 'discount_amount',
  total_discount_loyalty: 'loyalty_discount_amount',
  net_revenue: 'total',
  delivery_fee: 'delivery_fee',
  service_charge: 'service_charge_amount',
  tax: 'tax_amount',
  service_charge_included:
    "CASE WHEN COALESCE(price_mode_snapshot, ?5) = 'include' THEN service_charge_amount END",
  tax_included: "CASE WHEN COALESCE(price_mode_snapshot, ?5) = 'include' THEN tax_amount END",
  rounding: 'rounding_amount',
  hpp: ORDER_COGS_SQL,
  transaction_count: '1',
} as const;
type Sums = Record<keyof typeof SUMS, number>;

/** From what the guests were billed to what the business has earned. */
export async function localProfitLoss(query: ReportQuery): Promise<ProfitLossReport> {
  // Has to be known before the sales are read: it is bound as ?5, for orders without a price mode
  // of their own.
  const { price_mode } = await readOutletTerms(query.outletId);
  // SUM over no rows is NULL, so a piece of the period without sales would otherwise bring nulls
  // into the totals.
  const columns = Object.entries(SUMS).map(([name, value]) => `COALESCE(SUM(${value}), 0) AS ${name}`);
  const [pieces, discounts, refunds, expense] = await Promise.all([
    readSales<Sums>(query, (sale) => `SELECT ${columns.join(', ')} FROM orders WHERE ${sale}`, price_mode),
    localDiscountReport(query),
    refundTotalsByDate(query),
    sumExpenses(query.outletId, ...wibDaysOf(query), readForReports),
  ]);
  // There is a row of sums for each piece of the period, not one for the whole.
  const total = (name: keyof Sums) => sumOf(pieces, (piece) => piece[name]);
  // A source without discounts gives 0.
  const given = (source: DiscountSource) =>
    sumOf(
      discounts.filter(({ sumber }) => sumber === source),
      (row) => row.total_diskon,
    );
  const refundRevenue = sumOf(refunds, (day) => day.pendapatan);
  const refundHpp = sumOf(refunds, (day) => day.hpp);
  // Service charge and rounding stay in. Of 120500 received, with 10500 tax, 10000 delivery fee
  // and 20000 given back, 80000 is left.
  const business = total('net_revenue') - total('tax') - total('delivery_fee') - refundRevenue;
  // Returned goods give their cost back: 40000 sold less 8000 returned leaves 32000, and with
  // 80000 of income a gross profit of 48000.
  const hpp = total('hpp') - refundHpp;
  // Tax and service are each split in two: what was added to the prices is the whole less what was
  // inside them.
  return {
    gross_revenue: total('gross_revenue'),
    total_discount_promo: given('promo'),
    total_discount_voucher: given('voucher'),
    total_discount_manual: given('manual'),
    total_discount_loyalty: total('total_discount_loyalty'),
    total_discount: total('discount') + total('total_discount_loyalty'),
    net_revenue: total('net_revenue'),
    business_revenue: business,
    delivery_fee: total('delivery_fee'),
    service_charge: total('service_charge'),
    tax: total('tax'),
    service_charge_included: total('service_charge_included'),
    service_charge_added: total('service_charge') - total('service_charge_included'),
    tax_included: total('tax_included'),
    tax_added: total('tax') - total('tax_included'),
    rounding: total('rounding'),
    hpp,
    refund_revenue: refundRevenue,
    refund_hpp: refundHpp,
    gross_profit: business - hpp,
    net_profit: business - hpp,
    operating_expense: expense,
    net_profit_after_expense: business - hpp - expense,
    transaction_count: total('transaction_count'),
  };
}

/**
 * Amounts carry their sign, so deductions are already negative. Lines of the kind 'rinci' are
 * contained in the total below them and mustn't be added a second time.
 */
export interface ProfitLossLine {
  label: string;
  nilai: number;
  /** A sum, a part of one, the result, or something that stands outside the sum. */
  jenis: 'jumlah' | 'rinci' | 'hasil' | 'info';
  /**
   * Tells the lines apart without relying on their labels.
   */
  kunci:
    | 'kotor'
    | 'promo'
    | 'voucher'
    | 'manual'
    | 'loyalty'
    | 'diskon'
    | 'service'
    | 'pembulatan'
    | 'pajak_termasuk'
    | 'retur'
    | 'bersih'
    | 'service_termasuk'
    | 'pajak'
    | 'ongkir';
}

/** The way from the gross sales to the income, line by line, as screens and workbooks show it. */
export function profitLossRows(report: ProfitLossReport): ProfitLossLine[] {
  // The last, optional element says whether a line is shown. Tax inside the prices is deducted
  // within the sum, tax on top of them stands outside it. With 10500 included and none added, only
  // 'pajak_termasuk' appears; with both at zero, only 'pajak' does; an outlet that changed its
  // price mode during the period can have both. Service charge follows the same pattern. The
  // result is taken from the report, not added up from the lines.
  const lines: [ProfitLossLine['kunci'], ProfitLossLine['jenis'], string, number, boolean?][] = [
    ['kotor', 'jumlah', 'Penjualan Kotor (subtotal)', report.gross_revenue],
    ['promo', 'rinci', '  Diskon Promo', -report.total_discount_promo],
    ['voucher', 'rinci', '  Diskon Voucher', -report.total_discount_voucher],
    ['manual', 'rinci', '  Diskon Manual', -report.total_discount_manual],
    ['loyalty', 'rinci', '  Diskon Loyalty Member', -report.total_discount_loyalty],
    ['diskon', 'jumlah', '  Total Diskon', -report.total_discount],
    [
      'service',
      'jumlah',
      'Service Charge (pendapatan jasa)',
      report.service_charge_added,
      report.service_charge_added !== 0 || report.service_charge_included === 0,
    ],
    ['pembulatan', 'jumlah', 'Pembulatan (+untung / −rugi)', report.rounding],
    [
      'pajak_termasuk',
      'jumlah',
      'Pajak PPN (sudah termasuk di penjualan kotor, dikeluarkan)',
      -report.tax_included,
      report.tax_included !== 0,
    ],
    [
      'retur',
      'jumlah',
      'Retur Penjualan (tanpa pajak dan ongkir)',
      -report.refund_revenue,
      report.refund_revenue !== 0,
    ],
    ['bersih', 'hasil', 'Penjualan Bersih ex-Pajak (Pendapatan Usaha)', report.business_revenue],
    [
      'service_termasuk',
      'info',
      'Service Charge (sudah termasuk di penjualan kotor)',
      report.service_charge_included,
      report.service_charge_included !== 0,
    ],
    [
      'pajak',
      'info',
      'Pajak PPN (titipan, bukan laba)',
      report.tax_added,
      report.tax_added !== 0 || report.tax_included === 0,
    ],
    ['ongkir', 'info', 'Ongkos Kirim (bukan penjualan)', report.delivery_fee],
  ];
  // A line without the flag counts as shown. Negating a zero gives -0, and adding 0 turns that
  // into a plain 0.
  return lines
    .filter(([, , , , isShown = true]) => isShown)
    .map(([kunci, jenis, label, nilai]) => ({ label, nilai: nilai + 0, jenis, kunci }));
}
