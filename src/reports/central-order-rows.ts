import { parseOrderRowsReport, type CentralOrderRows } from './central-answers';
import { exportSourceOf, fetchReportDetail, type CentralQuestion, type ReportAnswer } from './report-source';

export type ExportFormat = 'excel' | 'csv';

/** Bills in one file. */
export const BATAS_NOTA_EXCEL = 3000;
export const BATAS_NOTA_BERKAS = 20_000;

/**
 * What a file needs beside a report of the central server: its bills. Nothing for a report of this tablet, which has
 * the bills itself.
 */
export async function attachCentralOrderRows<Base extends object>(
  answer: ReportAnswer<unknown> | undefined,
  {
    kasirId,
    bentuk,
    ...question
  }: Omit<CentralQuestion, 'jalur' | 'saringan'> & { kasirId?: string | null; bentuk: ExportFormat },
  base: Base,
): Promise<(Base & { rincian: CentralOrderRows }) | undefined> {
  if (exportSourceOf(answer)?.sumber !== 'pusat') return undefined;
  const batas = String(bentuk === 'excel' ? BATAS_NOTA_EXCEL : BATAS_NOTA_BERKAS);
  const saringan = { ...(kasirId ? { kasir_id: kasirId } : {}), batas };
  const rows = await fetchReportDetail({ ...question, jalur: 'order-rows', saringan });
  return { ...base, rincian: parseOrderRowsReport(rows) };
}
