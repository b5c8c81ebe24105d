/*
 * Gives the analysis tabs a common layout: QueryView handles the reading, and the report then goes
 * to the render functions of the tab.
 */
import type { ReactNode } from 'react';
import { QueryView, type Reading } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { EmptyState } from '@/components/ui/StateMessage';
import type { Period } from '@/lib/report-period';
import type { ReportAnswer } from '@/reports/report-source';

export interface AnalysisProps {
  outletId: string;
  period: Period;
}

export const NOTHING = 'Tidak ada data pada periode ini.';

/** The figures, where they come from, and what explains them. */
export function Analysis<Report>({
  report,
  outletId,
  isEmpty,
  figures,
  children,
}: {
  report: Reading<ReportAnswer<Report> | undefined>;
  outletId: string;
  /**
   * Without this test a report is never treated as empty, and figures and children must cope with
   * one that holds nothing.
   */
  isEmpty?: (report: Report) => boolean;
  figures: (report: Report) => ReactNode;
  children: (report: Report) => ReactNode;
}) {
  // Built once for both branches, so an empty period also tells where its answer came from.
  const source = <ReportSourceBanner hasil={report.data} outletId={outletId} />;
  return (
    <QueryView query={report}>
      {({ data }) =>
        isEmpty?.(data) ? (
          <>
            {source}
            <EmptyState message={NOTHING} />
          </>
        ) : (
          <>
            {figures(data)}
            {source}
            <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 lebar:grid-cols-2">
              {children(data)}
            </div>
          </>
        )
      }
    </QueryView>
  );
}
