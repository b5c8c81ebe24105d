/*
 * Saves a report as CSV or workbook, first asking fetchCentralExport for its part and then handing
 * the result to the writer for the chosen format.
 */
import { fetchCentralExport, type WorkbookKind } from '@/reports/central-order-rows';
import type { ReportAnswer } from '@/reports/report-source';
import type { ExportQuery } from '@/reports/workbooks';
import { useAuthStore } from '@/stores/auth.store';
import { ExportButton } from './ExportButton';

/** Saves the report on the screen with every bill behind it, from where its figures came. */
export function ReportExportButton({
  kind,
  answer,
  query,
}: {
  /**
   * Passed on to both the central request and the writer, so the two concern the same report.
   */
  kind: WorkbookKind;
  answer: ReportAnswer<unknown> | undefined;
  query: Omit<ExportQuery, 'pusat'>;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  return (
    <ExportButton
      disabled={!answer}
      save={async (format) => {
        // Renamed to the field names the central question uses; the writer below still gets the
        // query with its own names.
        const { outletId, from: dari, to: sampai, kasirId } = query;
        const question = { outletId, userId, dari, sampai, kasirId, bentuk: format };
        // Must finish before the writer is called, since its result travels in the query as pusat.
        const pusat = await fetchCentralExport(kind, answer, question);
        const { exportReportCsv, exportReportXlsx } = await import('@/reports/workbooks');
        const save = format === 'csv' ? exportReportCsv : exportReportXlsx;
        return save(kind, { ...query, pusat }, userId);
      }}
    />
  );
}
