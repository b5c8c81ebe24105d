/*
 * Turns reports into files: workbooks for shifts, promos, profit and loss and price levels, and a
 * CSV for promos as well. Each export takes the query, perhaps the report that is already on the
 * screen, and who saves it. A report that was handed over can be used as it is; otherwise the
 * figures are read on the tablet. The rows then get their column names and go to the saving
 * functions, whose result is passed on.
 */
import { toCsv } from '@/lib/csv';
import { roundRupiah } from '@/lib/money/order-totals';
import { wibDaysOf } from '@/lib/report-period';
import type { PromoUsage } from '@/services/customers/promo.service';
import type { SavedFile } from '@/services/device/backup-folder';
import type { ReportQuery } from './counted-sales';
import { localPromoUsage } from './discounts';
import { exportFileName, requireOutlet, SOURCE_LABELS } from './export-names';
import { localPriceLevelReport, type PriceLevelRow } from './price-levels';
import { localProfitLoss, profitLossRows, type ProfitLossReport } from './profit-loss';
import { exportSheetsXlsx, saveCsvToDocuments } from './save-workbook';
import { localShiftReport, type ShiftReportRow } from './shifts';
import { returnedTaxText } from './taxes';

/** The report on the screen, as `exportSourceOf` hands it over. */
interface Given<Report> {
  data: Report;
  /**
   * 'pusat' is the server and 'lokal' the tablet. It decides the source label, and for shifts and
   * promos also whether the handed-over data is used at all.
   */
  sumber: 'pusat' | 'lokal';
}
type Saved = Promise<SavedFile | null>;

export async function exportShiftReport(
  query: ReportQuery & { userId?: string | null },
  given: Given<ShiftReportRow[]> | undefined,
  savedBy: string,
): Saved {
  requireOutlet(query.outletId);
  const isCentral = given?.sumber === 'pusat';
  // Only the server's shifts are taken from the screen; local ones are read anew.
  const shifts: ShiftReportRow[] = isCentral ? given.data : await localShiftReport(query);
  // What a shift has no value for yet, such as the closing time and counted cash of an open one,
  // becomes an empty cell and not a zero, which would look like a count. The last column depends
  // on the source: the server's rows name where they come from, local ones give their number of
  // transactions, which they are relied upon to have.
  const baris = shifts.map((shift) => ({
    'Shift ID': shift.shift_id,
    'Dibuka Oleh': shift.user_name ?? '',
    'Waktu Buka': shift.opened_at,
    'Waktu Tutup': shift.closed_at ?? '',
    'Kas Awal (Rp)': shift.opening_cash,
    'Kas Akhir (Rp)': shift.closing_cash_actual ?? '',
    'Kas Seharusnya (Rp)': shift.closing_cash_expected ?? '',
    'Selisih (Rp)': shift.cash_difference ?? '',
    'Total Penjualan (Rp)': shift.sales_total,
    ...(isCentral
      ? { 'Sumber Data': SOURCE_LABELS.pusat }
      : { 'Jumlah Transaksi': shift.transaction_count! }),
  }));
  return exportSheetsXlsx([{ nama: 'Laporan Shift', baris }], exportFileName('shift', query), savedBy);
}

export async function exportPromoCsv(
  query: ReportQuery,
  given: Given<PromoUsage[]> | undefined,
  savedBy: string,
): Saved {
  const rows = await promoUsageRows(query, given);
  // The CSV gets rounded discounts, whereas the workbook gets them as they were reckoned.
  const whole = rows.map((row) => ({ ...row, total_diskon: roundRupiah(row.total_diskon) }));
  const text = toCsv(whole, ['tanggal', 'nama_promo', 'tipe_promo', 'jumlah_pemakaian', 'total_diskon']);
  // The ending is added here for a CSV; the workbook exports pass the bare name.
  return saveCsvToDocuments(text, `${exportFileName('promo', query)}.csv`, savedBy);
}

export async function exportPromoXlsx(
  query: ReportQuery,
  given: Given<PromoUsage[]> | undefined,
  savedBy: string,
): Saved {
  const baris = (await promoUsageRows(query, given)).map((row) => ({
    Tanggal: row.tanggal,
    'Nama Promo': row.nama_promo,
    'Tipe Promo': row.tipe_promo,
    'Jumlah Pemakaian': row.jumlah_pemakaian,
    'Total Diskon (Rp)': row.total_diskon,
  }));
  return exportSheetsXlsx([{ nama: 'Laporan Promo', baris }], exportFileName('promo', query), savedBy);
}

export async function exportProfitLoss(
  query: ReportQuery,
  given: Given<ProfitLossReport> | undefined,
  savedBy: string,
): Saved {
  requireOutlet(query.outletId);
  // Here a report from the screen is used whatever its source. Without one the tablet reckons, and
  // the label below falls back to 'lokal' to match.
  const report = given?.data ?? (await localProfitLoss(query));
  const source = given?.sumber ?? 'lokal';
  const returnedTax = await returnedTaxText(query, source);
  // The second section starts again from the money received and works down: 120500 less 10500 tax,
  // 10000 delivery and 20000 returns is 80000, less 32000 cost is 48000, less 18000 expenses is
  // 30000. The cost of returned goods is shown for information only, as it is already taken off
  // the cost above it. Headings have an empty text for an amount, and so does the note on returned
  // tax, which appears only if there is one.
  const lines: [string, string | number][] = [
    ['Sumber data', SOURCE_LABELS[source]],
    ['── RINCIAN PENJUALAN ──', ''],
    ...profitLossRows(report).map(({ label, nilai }): [string, number] => [label, nilai]),
    ['── LABA BERSIH (P&L) ──', ''],
    ['Uang Diterima Kasir (Net Revenue)', report.net_revenue],
    ['  − Pajak PPN (disetor ke negara)', -report.tax],
    ['  − Ongkos Kirim (diteruskan ke kurir)', -report.delivery_fee],
    ['  − Retur Penjualan (tanpa pajak dan ongkir)', -report.refund_revenue],
    ['  = Pendapatan Usaha', report.business_revenue],
    ['  − HPP (modal produk terjual, sesudah HPP barang retur kembali)', -report.hpp],
    ['    HPP barang retur yang kembali', report.refund_hpp],
    ['  = Laba Kotor Operasional', report.net_profit],
    ['  − Biaya Operasional (sewa, gaji, listrik…)', -report.operating_expense],
    ['Laba Bersih Sesungguhnya', report.net_profit_after_expense],
    ['Jumlah Transaksi', report.transaction_count],
    ...(returnedTax ? [[returnedTax, ''] satisfies [string, string]] : []),
  ];
  // The amounts negated above can be -0, which adding 0 turns into 0. Texts pass unchanged.
  const baris = lines.map(([name, value]) => ({
    Komponen: name,
    'Jumlah (Rp)': typeof value === 'number' ? value + 0 : value,
  }));
  return exportSheetsXlsx([{ nama: 'Neraca P&L', baris }], exportFileName('neraca', query), savedBy);
}

/** What goods have cost is only for those who may see profits. */
export async function exportPriceLevelReport(
  query: ReportQuery,
  withCosts: boolean,
  given: Given<PriceLevelRow[]> | undefined,
  savedBy: string,
): Saved {
  requireOutlet(query.outletId);
  const rows = given?.data ?? (await localPriceLevelReport(query));
  const source = SOURCE_LABELS[given?.sumber ?? 'lokal'];
  // Without the right to see costs, the three columns are left out altogether instead of being
  // blanked. A margin of null, for a row without positive sales, becomes an empty cell.
  const baris = rows.map((row) => ({
    'Harga Khusus': row.price_level_name,
    'Tipe Order': row.order_type,
    Transaksi: row.transaction_count,
    'Gross Revenue (Rp)': row.gross_revenue,
    'Net Revenue / Uang Masuk (Rp)': row.net_revenue,
    'Penjualan Bersih ex-Pajak (Rp)': row.net_sales_ex_tax,
    ...(withCosts
      ? { 'HPP (Rp)': row.hpp, 'Gross Profit (Rp)': row.gross_profit, 'Margin (%)': row.margin_pct ?? '' }
      : {}),
    'Sumber Data': source,
  }));
  return exportSheetsXlsx([{ nama: 'Harga Khusus', baris }], exportFileName('harga_khusus', query), savedBy);
}

/** The server tells of the whole period at once, the tablet of each day. */
async function promoUsageRows(query: ReportQuery, given: Given<PromoUsage[]> | undefined) {
  // Stands here for both promo exports, which don't check the outlet themselves.
  requireOutlet(query.outletId);
  // The server's rows have no day of their own, so they all get the period's days and a note that
  // they cover every device.
  const tanggal = `${wibDaysOf(query).join(' s.d. ')}, pusat semua perangkat`;
  // The server's field names are changed to those of the local rows, so that what follows needs to
  // know only one shape.
  const rows =
    given?.sumber === 'pusat'
      ? given.data.map((row) => ({
          tanggal,
          nama_promo: row.promotion_name,
          tipe_promo: row.promotion_type,
          jumlah_pemakaian: row.usage_count,
          total_diskon: row.total_discount_amount,
        }))
      : await localPromoUsage(query);
  // A name that is null or empty gets the placeholder; for the type only a missing value is
  // replaced.
  return rows.map(({ nama_promo: name, tipe_promo: type, ...row }) => ({
    ...row,
    nama_promo: name || '(tanpa nama)',
    tipe_promo: type ?? '',
  }));
}
