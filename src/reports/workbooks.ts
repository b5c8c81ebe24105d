/*
 * Builds the sheets of a report, a summary followed by tables, and passes them on to be saved as a
 * workbook or as one text. Both exports go through buildSheets, which settles the cashier filter
 * and refuses too many bills before it calls the builder for that kind. A builder takes each part
 * from the central answer in the query where it is present and computes it on the device
 * otherwise. Tables are described by maps from column name to a function of the row, and their
 * cells are worked out only when the sheet is read.
 */
import { getFirst } from '@/db/background';
import type { Sheet, SheetRow } from '@/lib/csv';
import { isPaymentKind, paymentKindLabel, paymentMethodLabel } from '@/lib/money/payment-methods';
import { orderTypeLabel } from '@/lib/order/kasir';
import { wibDaysOf } from '@/lib/report-period';
import type { SavedFile } from '@/services/device/backup-folder';
import {
  BATAS_NOTA_BERKAS,
  BATAS_NOTA_EXCEL,
  type CentralExport,
  type ExportFormat,
  type WorkbookKind,
} from './central-order-rows';
import { readSales } from './counted-sales';
import { exportFileName, requireOutlet, SOURCE_LABELS } from './export-names';
import { localOrderItemRows, localOrderRows, type ItemExportRow, type OrderExportRow } from './order-rows';
import { readOutletTerms } from './outlet-terms';
import { localProfitReport, marginPercent } from './profit';
import { sumOf } from './read-in-pieces';
import { refundRows, type RefundRow } from './refunds';
import { localSalesReport, UNKNOWN_CASHIER, type SalesQuery } from './sales';
import { exportSheetsCsv, exportSheetsXlsx } from './save-workbook';
import { localServiceChargeReport, localTaxReport, returnedTaxText } from './taxes';

export interface ExportQuery extends SalesQuery {
  /** Where the screen's report is the central server's. */
  pusat?: CentralExport;
}

/** The report on the screen as a workbook, with every bill behind it. Returns where the device keeps it. */
export async function exportReportXlsx(
  kind: WorkbookKind,
  query: ExportQuery,
  userId: string,
): Promise<SavedFile | null> {
  return exportSheetsXlsx(await buildSheets(kind, query, 'excel'), reportExportName(kind, query), userId);
}

/** The same sheets in one text, which may hold more bills. */
export async function exportReportCsv(
  kind: WorkbookKind,
  query: ExportQuery,
  userId: string,
): Promise<SavedFile | null> {
  return exportSheetsCsv(await buildSheets(kind, query, 'csv'), reportExportName(kind, query), userId);
}

/**
 * Function declarations are hoisted, so the builders can be named here before they appear. The
 * column constants they use are set by the time an export is asked for.
 */
const REPORT_WORKBOOKS: Readonly<
  Record<WorkbookKind, (query: ExportQuery, format: ExportFormat) => Promise<Sheet[]>>
> = {
  penjualan: buildSalesWorkbook,
  profit: buildProfitWorkbook,
  pajak: buildTaxWorkbook,
  service: buildServiceChargeWorkbook,
};

async function buildSheets(kind: WorkbookKind, query: ExportQuery, format: ExportFormat): Promise<Sheet[]> {
  requireOutlet(query.outletId);
  // Only the sales follow the chosen cashier.
  const asked = kind === 'penjualan' ? query : { ...query, kasirId: null };
  await checkExportRowLimit(asked, format);
  // The format goes along because the tax workbook holds a row that the text must not have.
  return REPORT_WORKBOOKS[kind](asked, format);
}

function reportExportName(kind: WorkbookKind, query: ExportQuery): string {
  // Of the four base names only this one depends on the cashier.
  const sales = query.kasirId ? 'penjualan_per_kasir' : 'penjualan';
  const kinds = { penjualan: sales, profit: 'profit', pajak: 'pajak', service: 'service_charge' };
  return exportFileName(kinds[kind], query);
}

/** Refuses what would be too much for one file, before anything is built. */
export async function checkExportRowLimit(query: ExportQuery, format: ExportFormat): Promise<void> {
  const { rincian, jumlahNota } = query.pusat ?? {};
  // The server's own count comes first, as a list that was cut is shorter than the range. Orders
  // on the device are counted only when the server gave neither. A count of 0 is kept, since ??
  // passes over null and undefined only.
  const count = jumlahNota ?? rincian?.nota.length ?? (await countSales(query));
  const limit = format === 'excel' ? BATAS_NOTA_EXCEL : BATAS_NOTA_BERKAS;
  // A cut list is refused at any count, because bills would be missing from the file. A count
  // equal to the limit still passes.
  if (!rincian?.terpotong && count <= limit) return;
  // The Indonesian locale groups with dots, so 3001 reads 3.001 in the message.
  const [bills, most] = [count, limit].map((value) => value.toLocaleString('id-ID'));
  const holder = format === 'excel' ? 'Excel' : 'Satu berkas';
  // Suggests CSV only where it would accept the range: at 3,001 bills, but not at 20,001.
  const other = format === 'excel' && count <= BATAS_NOTA_BERKAS ? ' atau pakai CSV' : '';
  throw new Error(
    `Rentang ini berisi ${rincian?.terpotong ? `lebih dari ${most}` : bills} nota. ${holder} memuat paling banyak ${most} nota. Persempit rentangnya${other}.`,
  );
}

/**
 * The period may be read in several pieces, each with a count of its own, so the counts have to be
 * added.
 */
async function countSales(query: SalesQuery): Promise<number> {
  const pieces = await readSales<{ jumlah: number }>(
    query,
    (sale) => `SELECT COUNT(*) AS jumlah FROM orders WHERE ${sale}`,
  );
  return sumOf(pieces, (piece) => piece.jumlah);
}

async function buildSalesWorkbook(query: ExportQuery): Promise<Sheet[]> {
  // Each ?? starts its local query only if the central answer lacks that part. What has to be read
  // is read at the same time.
  const [header, report, bills, items] = await Promise.all([
    reportHeaderRows(query),
    query.pusat?.penjualan ?? localSalesReport(query),
    query.pusat?.rincian.nota ?? localOrderRows(query),
    query.pusat?.rincian.barang ?? localOrderItemRows(query),
  ]);
  // Each kind of payment gets a line with its total and no name, followed by a line for each named
  // method within it. Cash of 50,000 split into names of 30,000 and 20,000 makes three lines that
  // add up to 100,000, so the whole column must not be summed.
  const methods = report.rincian_metode.flatMap(({ label, total, nota, rincian }) => [
    { label, nama: '', nota, total },
    ...rincian.map((named) => ({ label, ...named })),
  ]);
  return [
    summary(header, {
      'Total Penjualan (Rp)': report.total_revenue,
      'Jumlah Transaksi': report.total_transactions,
      'Rata-rata per Transaksi (Rp)': Math.round(report.avg_order_value),
      'Catatan 1':
        'Pada nota yang harganya termasuk pajak dan service, kedua angka itu sudah ada di dalam subtotal.',
      'Catatan 2':
        'Nota yang diretur tetap tercatat sebagai penjualan. Nilai returnya ada di kolom Sudah Diretur.',
    }),
    table('Per Hari', report.daily_sales, {
      Tanggal: (day) => day.date,
      'Penjualan (Rp)': (day) => day.revenue,
      'Jumlah Transaksi': (day) => day.transaction_count,
      'Rata-rata (Rp)': (day) => Math.round(day.avg_value),
    }),
    table('Per Metode Bayar', methods, {
      Metode: (row) => row.label,
      'Nama Metode': (row) => row.nama,
      'Jumlah Nota': (row) => row.nota,
      'Total (Rp)': (row) => row.total,
    }),
    table('Per Nota', bills, {
      ...BILL_COLUMNS,
      Kasir: (bill) => bill.kasir,
      'Jenis Pesanan': (bill) => orderTypeLabel(bill.order_type),
      Meja: (bill) => bill.meja,
      Pelanggan: (bill) => bill.pelanggan,
      'Harga Khusus': (bill) => bill.price_level,
      'Subtotal (Rp)': (bill) => bill.subtotal,
      'Diskon (Rp)': (bill) => bill.diskon,
      'Diskon Member (Rp)': (bill) => bill.diskon_loyalty,
      'Service (Rp)': (bill) => bill.service,
      'Pajak (Rp)': (bill) => bill.pajak,
      'Pembulatan (Rp)': (bill) => bill.pembulatan,
      'Ongkos Kirim (Rp)': (bill) => bill.ongkir,
      'Total (Rp)': (bill) => bill.total,
      'Metode Bayar': paymentMethodText,
      'Harga Termasuk Pajak dan Service': priceIncludesText,
      'DP Terpakai (Rp)': (bill) => bill.dp,
      'Sudah Diretur (Rp)': (bill) => bill.retur,
    }),
    table('Per Barang di Nota', items, {
      ...BILL_COLUMNS,
      Produk: (item) => item.nama,
      Varian: (item) => item.varian,
      Kategori: (item) => item.kategori,
      Merek: (item) => item.merek,
      Jumlah: (item) => item.qty,
      'Harga Satuan (Rp)': (item) => item.harga,
      'Subtotal (Rp)': (item) => item.subtotal,
      'Diskon Barang (Rp)': (item) => item.diskon,
      Catatan: (item) => item.catatan,
      Satuan: (item) => item.satuan,
    }),
  ];
}

async function buildProfitWorkbook(query: ExportQuery): Promise<Sheet[]> {
  const [header, report, bills, refunds] = await Promise.all([
    reportHeaderRows(query),
    query.pusat?.profit ?? localProfitReport({ ...query, semuaProduk: true }),
    query.pusat?.rincian.nota ?? localOrderRows(query),
    query.pusat?.rincian.retur ?? refundRows(query),
  ]);
  // The report's totals are net of refunds, while Per Nota shows each bill as it was sold. With
  // bills worth 1,000,000 and refunds of 100,000, the summary says 900,000 and the sheet Retur
  // explains the difference. That sheet is left out when there are no refunds. A margin that is
  // null becomes an empty cell, so it can't be mistaken for 0%.
  return [
    summary(header, {
      'Pendapatan Usaha (Rp)': report.total_revenue,
      'HPP (Rp)': report.total_hpp,
      'Retur yang sudah dikurangkan dari pendapatan (Rp)': report.retur_pendapatan,
      'HPP barang retur yang sudah dikurangkan (Rp)': report.retur_hpp,
      'Laba Kotor (Rp)': report.total_gross_profit,
      'Margin (%)': report.avg_margin_pct ?? '',
      'Catatan 1': 'Pendapatan usaha adalah total nota tanpa pajak dan ongkos kirim.',
      'Catatan 2':
        'Penjualan produk di lembar Per Produk tidak memuat service dan pembulatan. Jumlahnya bisa berbeda dari pendapatan usaha.',
      'Catatan 3':
        'Lembar Per Produk sudah dikurangi barang yang diretur pada tanggal returnya, sama dengan Laba Rugi.',
    }),
    table('Per Hari', report.daily_profit, {
      Tanggal: (day) => day.date,
      'Pendapatan Usaha (Rp)': (day) => day.revenue,
      'HPP (Rp)': (day) => day.hpp,
      'Laba Kotor (Rp)': (day) => day.gross_profit,
      'Margin (%)': (day) => day.margin_pct ?? '',
    }),
    table('Per Produk', report.top_items, {
      Produk: (item) => item.name,
      Kategori: (item) => item.kategori,
      Merek: (item) => item.merek,
      'Jumlah Terjual': (item) => item.qty,
      'Penjualan Produk (Rp)': (item) => item.revenue,
      'HPP (Rp)': (item) => item.hpp,
      'Laba Kotor (Rp)': (item) => item.gross_profit,
      'Margin (%)': (item) => item.margin_pct ?? '',
      Satuan: (item) => item.satuan,
    }),
    table('Per Nota', bills, {
      ...BILL_COLUMNS,
      Kasir: (bill) => bill.kasir,
      'Jenis Pesanan': (bill) => orderTypeLabel(bill.order_type),
      'Total Nota (Rp)': (bill) => bill.total,
      'Pajak (Rp)': (bill) => bill.pajak,
      'Ongkos Kirim (Rp)': (bill) => bill.ongkir,
      'Pendapatan Usaha (Rp)': (bill) => bill.pendapatan_usaha,
      'HPP (Rp)': (bill) => bill.hpp,
      'Laba Kotor (Rp)': (bill) => bill.pendapatan_usaha - bill.hpp,
      'Margin (%)': ({ pendapatan_usaha: worth, hpp }) => marginPercent(worth, worth - hpp) ?? '',
    }),
    ...(refunds.length > 0 ? [table('Retur', refunds, REFUND_COLUMNS)] : []),
  ];
}

async function buildTaxWorkbook(query: ExportQuery, format: ExportFormat): Promise<Sheet[]> {
  const [header, report, bills, returnedTax] = await Promise.all([
    reportHeaderRows(query),
    query.pusat?.pajak ?? localTaxReport(query),
    query.pusat?.rincian.nota ?? localOrderRows(query),
    // Programs that read the text know its rows.
    format === 'excel' ? returnedTaxText(query, query.pusat ? 'pusat' : 'lokal') : null,
  ]);
  // Mixed rates have to be asked about first: the local report gives type "mixed" and rate 0 for
  // them, which would read as a real tariff of 0%. The number of transactions is the length of the
  // bill list, which holds because checkExportRowLimit has already refused a cut one. The notice
  // about returned tax becomes the name of a last row with an empty value; without a notice the
  // spread adds nothing.
  return [
    summary(header, {
      'Total Pajak (Rp)': report.total_tax,
      'Jenis dan Tarif Pajak': report.mixed_rates
        ? DIFFERENT_RATES
        : `${taxTypeText(report.tax_type)} ${report.tax_rate}%`,
      'Jumlah Transaksi': bills.length,
      ...(returnedTax ? { [returnedTax]: '' } : {}),
    }),
    table('Per Hari', report.daily_tax, {
      Tanggal: (day) => day.date,
      'Jumlah Transaksi': (day) => day.transaction_count,
      'Pajak (Rp)': (day) => day.tax_amount,
    }),
    table('Per Nota', bills, {
      ...CHARGED_COLUMNS,
      'Service (Rp)': (bill) => bill.service,
      'Jenis Pajak': (bill) => taxTypeText(bill.jenis_pajak),
      'Tarif Pajak (%)': (bill) => bill.tarif_pajak,
      'Harga Termasuk Pajak': priceIncludesText,
      'Pajak (Rp)': (bill) => bill.pajak,
      'Total Nota (Rp)': (bill) => bill.total,
      'Sudah Diretur (Rp)': (bill) => bill.retur,
    }),
  ];
}

async function buildServiceChargeWorkbook(query: ExportQuery): Promise<Sheet[]> {
  const [header, report, bills] = await Promise.all([
    reportHeaderRows(query),
    query.pusat?.service ?? localServiceChargeReport(query),
    query.pusat?.rincian.nota ?? localOrderRows(query),
  ]);
  // As with tax, a rate of 0 can stand for several rates, so mixed_rates decides what is written.
  return [
    summary(header, {
      'Total Service Charge (Rp)': report.total_amount,
      'Tarif Service': report.mixed_rates ? DIFFERENT_RATES : `${report.sc_rate}%`,
      'Jumlah Transaksi': bills.length,
    }),
    table('Per Hari', report.daily_sc, {
      Tanggal: (day) => day.date,
      'Jumlah Transaksi': (day) => day.transaction_count,
      'Service Charge (Rp)': (day) => day.amount,
    }),
    table('Per Nota', bills, {
      ...CHARGED_COLUMNS,
      'Tarif Service (%)': (bill) => bill.tarif_service,
      'Harga Termasuk Service': priceIncludesText,
      'Service Charge (Rp)': (bill) => bill.service,
      'Total Nota (Rp)': (bill) => bill.total,
    }),
  ];
}

/**
 * The order of the names is the order of the columns. Object.entries keeps it for names like
 * these, but would move a name that is a whole number to the front.
 */
type Columns<Row> = Readonly<Record<string, (row: Row) => string | number>>;

/**
 * Refers to a sheet by its name, so it has to change together with the "Per Nota" tables of the
 * tax and service workbooks.
 */
const DIFFERENT_RATES = 'Berbeda antarnota, lihat lembar Per Nota';

/**
 * Limited to the three fields that bills and items share, so that both kinds of table can begin
 * with these columns.
 */
const BILL_COLUMNS: Columns<Pick<OrderExportRow | ItemExportRow, 'nomor' | 'tanggal' | 'jam'>> = {
  'No. Nota': (bill) => bill.nomor,
  Tanggal: (bill) => bill.tanggal,
  Jam: (bill) => bill.jam,
};

/**
 * Shared by the tax and service sheets. Both discounts are put into one column here: 5,000 and a
 * member's 2,000 show as 7,000, whereas the sales sheet keeps them apart.
 */
const CHARGED_COLUMNS: Columns<OrderExportRow> = {
  ...BILL_COLUMNS,
  'Jenis Pesanan': (bill) => orderTypeLabel(bill.order_type),
  'Subtotal (Rp)': (bill) => bill.subtotal,
  'Diskon (Rp)': (bill) => bill.diskon + bill.diskon_loyalty,
};

const REFUND_COLUMNS: Columns<RefundRow> = {
  'Tanggal Retur': (refund) => refund.date,
  'No. Nota': (refund) => refund.nota,
  // Whatever isn't 'sebagian' is written as a full refund.
  Jenis: (refund) => (refund.jenis === 'sebagian' ? 'Sebagian' : 'Penuh'),
  'Pendapatan Usaha Dikurangkan (Rp)': (refund) => refund.pendapatan,
  'HPP Dikurangkan (Rp)': (refund) => refund.hpp,
};

/** What the file covers, and where its figures come from. */
async function reportHeaderRows(query: ExportQuery): Promise<Record<string, string>> {
  // buildSheets clears kasirId for all but the sales, so only a sales file for one cashier gets
  // the row Kasir. If the user isn't found, the row stays and holds the label for an unknown
  // cashier.
  const { kasirId, outletId } = query;
  const [outlet, cashier] = await Promise.all([
    readOutletTerms(outletId),
    kasirId ? getFirst<{ name: string }>('SELECT name FROM users WHERE id = ?', [kasirId]) : null,
  ]);
  const [from, to] = wibDaysOf(query);
  return {
    Outlet: outlet.name,
    'Dari tanggal': from,
    'Sampai tanggal': to,
    'Sumber data': SOURCE_LABELS[query.pusat ? 'pusat' : 'lokal'],
    ...(kasirId ? { Kasir: cashier?.name ?? UNKNOWN_CASHIER } : {}),
  };
}

/**
 * Parts are listed one below the other and not merged, so a name used in two of them gives two
 * rows. The variable names Keterangan and Nilai become the column names of the sheet.
 */
function summary(...parts: readonly Readonly<Record<string, string | number>>[]): Sheet {
  const rows = parts.flatMap((part) => Object.entries(part));
  return { nama: 'Ringkasan', baris: rows.map(([Keterangan, Nilai]) => ({ Keterangan, Nilai })) };
}

/** A sheet's rows are made when they are written: thousands at once would hold up the screen. */
function table<Row>(nama: string, rows: readonly Row[], columns: Columns<Row>): Sheet {
  // The given rows are kept by reference until the sheet is read, so they must not be changed in
  // between.
  const cells = Object.entries(columns);
  const rowOf = (row: Row): SheetRow =>
    Object.fromEntries(cells.map(([name, valueOf]) => [name, valueOf(row)]));
  return {
    nama,
    baris: {
      // Each loop over baris calls this again and starts from the first row, so a sheet can be
      // read more than once. A single generator object would be used up after one pass. Every pass
      // computes the cells anew.
      *[Symbol.iterator]() {
        for (const row of rows) yield rowOf(row);
      },
    },
  };
}

/**
 * The name is added only where it says more than the label. Label and name "Tunai" give just
 * "Tunai", while "split" with the name "Tunai 10000 + QRIS 5000" gives "split - Tunai 10000 + QRIS
 * 5000". A missing or empty name leaves the label alone.
 */
function paymentMethodText({ metode, nama_metode: name }: OrderExportRow): string {
  const label = paymentKindText(metode);
  return name && name !== label ? `${label} - ${name}` : label;
}

/** As in sums of money, where only the balance is written otherwise. */
function paymentKindText(kind: string): string {
  if (kind === 'saldo') return paymentMethodLabel(kind);
  // A kind that isn't recognised is written as it was stored, so the cell still tells how the bill
  // was paid.
  return isPaymentKind(kind) ? paymentKindLabel(kind) : kind;
}

/**
 * Any mode other than 'include' counts as not included. The columns for tax, for service and for
 * both together all use this, since a bill has one mode for the two charges.
 */
function priceIncludesText({ mode_harga: mode }: OrderExportRow): string {
  return mode === 'include' ? 'Ya' : 'Tidak';
}

/**
 * A type without an entry here is written as it stands, so a new one shows up in the file under
 * its stored name.
 */
function taxTypeText(type: string): string {
  return { pb1: 'PB1', ppn: 'PPN' }[type] ?? type;
}
