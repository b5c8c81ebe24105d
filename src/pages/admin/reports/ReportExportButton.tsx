import { parseProfitReport } from '@/reports/central-answers';
import { attachCentralOrderRows } from '@/reports/central-order-rows';
import { fetchReportDetail, type ReportAnswer } from '@/reports/report-source';
import type { ExportQuery, WorkbookKind } from '@/reports/workbooks';
import { useAuthStore } from '@/stores/auth.store';
import { ExportButton } from './ExportButton';

/** Saves the report on the screen with every bill behind it, from where its figures came. */
export function ReportExportButton({
  kind,
  answer,
  query,
  own,
}: {
  kind: WorkbookKind;
  answer: ReportAnswer<unknown> | undefined;
  query: Omit<ExportQuery, 'pusat'>;
  /** Under which name the report itself goes along; it is read anew where there is none. */
  own?: Exclude<WorkbookKind, 'profit'>;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  return (
    <ExportButton
      disabled={!answer}
      save={async (format) => {
        const { outletId, from: dari, to: sampai, kasirId } = query;
        const pusat = await attachCentralOrderRows(
          answer,
          { outletId, userId, dari, sampai, kasirId, bentuk: format },
          own ? { [own]: answer!.data } : {},
        );
        if (pusat && kind === 'profit') {
          // The screen has the best products; the file has all.
          const question = { jalur: 'profit-detail', outletId, userId, dari, sampai } as const;
          const detail = await fetchReportDetail({ ...question, saringan: { semua_produk: '1' } });
          Object.assign(pusat, { profit: parseProfitReport(detail) });
        }
        const { exportReportCsv, exportReportXlsx } = await import('@/reports/workbooks');
        const save = format === 'csv' ? exportReportCsv : exportReportXlsx;
        return save(kind, { ...query, pusat }, userId);
      }}
    />
  );
}
