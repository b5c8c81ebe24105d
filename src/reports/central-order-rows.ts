import { query } from '@/db/background';
import {
  parseOrderRowsReport,
  parseProfitReport,
  parseSalesReport,
  parseServiceChargeReport,
  parseTaxReport,
  type CentralOrderRows,
} from './central-answers';
import type { ProfitReport } from './profit';
import {
  exportSourceOf,
  fetchReportDetail,
  type CentralQuestion,
  type ReportAnswer,
  type ReportPath,
} from './report-source';
import type { SalesReport } from './sales';
import type { ServiceChargeReport, TaxReport } from './taxes';

export type ExportFormat = 'excel' | 'csv';
export type WorkbookKind = 'penjualan' | 'profit' | 'pajak' | 'service';

/** What the central server has said of one report. */
export interface CentralExport {
  penjualan?: SalesReport;
  profit?: ProfitReport;
  pajak?: TaxReport;
  service?: ServiceChargeReport;
  rincian: CentralOrderRows;
  /** How many bills there are, where the list isn't whole. */
  jumlahNota?: number;
}

/** Bills in one file. */
export const BATAS_NOTA_EXCEL = 3000;
export const BATAS_NOTA_BERKAS = 20_000;

const NUMBERS_AT_ONCE = 1000;
const REPORTS: Readonly<Record<WorkbookKind, [path: ReportPath, parse: (data: unknown) => object]>> = {
  penjualan: ['sales-detail', parseSalesReport],
  profit: ['profit-detail', parseProfitReport],
  pajak: ['tax-detail', parseTaxReport],
  service: ['service', parseServiceChargeReport],
};

/**
 * What a file needs when the report on the screen is the central server's: the report and its bills, both asked for
 * now, since other tablets go on selling. Nothing for a report of this tablet, which has the bills itself.
 */
export async function fetchCentralExport(
  kind: WorkbookKind,
  answer: ReportAnswer<unknown> | undefined,
  {
    kasirId,
    bentuk,
    ...question
  }: Omit<CentralQuestion, 'jalur' | 'saringan'> & { kasirId?: string | null; bentuk: ExportFormat },
): Promise<CentralExport | undefined> {
  if (exportSourceOf(answer)?.sumber !== 'pusat') return undefined;
  const ask = (jalur: ReportPath, own: Record<string, string> = {}) =>
    fetchReportDetail({
      ...question,
      jalur,
      saringan: { ...(kasirId ? { kasir_id: kasirId } : {}), ...own },
    });
  const [path, parse] = REPORTS[kind];
  const [report, rows] = await Promise.all([
    // The screen has the best products; the file has all.
    ask(path, kind === 'profit' ? { semua_produk: '1' } : {}),
    ask('order-rows', { batas: String(bentuk === 'excel' ? BATAS_NOTA_EXCEL : BATAS_NOTA_BERKAS) }),
  ]);
  const rincian = parseOrderRowsReport(rows);
  return {
    [kind]: parse(report),
    rincian: await withReceiptNumbers(rincian),
    ...(rincian.terpotong
      ? { jumlahNota: parseSalesReport(await ask('sales-detail')).total_transactions }
      : {}),
  };
}

/** The server counts bills in its own way, but people look for what stands on the receipt. */
async function withReceiptNumbers(rows: CentralOrderRows): Promise<CentralOrderRows> {
  const printed = new Map<string, string>();
  for (let at = 0; at < rows.nota.length; at += NUMBERS_AT_ONCE) {
    const ids = rows.nota.slice(at, at + NUMBERS_AT_ONCE).map(({ id }) => id);
    const found = await query<{ id: string; nomor: string }>(
      `SELECT id, local_order_number AS nomor FROM orders WHERE id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(ids)],
    );
    for (const { id, nomor } of found) printed.set(id, nomor);
  }
  const numbers = new Map(rows.nota.map(({ id, nomor }) => [nomor, printed.get(id) || nomor]));
  const renamed = <Row extends { nomor: string }>(row: Row): Row => ({
    ...row,
    nomor: numbers.get(row.nomor) ?? row.nomor,
  });
  return { ...rows, nota: rows.nota.map(renamed), barang: rows.barang.map(renamed) };
}
