import { useReport, type ReportOptions } from '@/components/use-report';
import type { ReportTabProps } from './ReportScreen';

/** The report of a tab, for the screen's period. */
export function useTabReport<Report>(
  { period, outletId }: Pick<ReportTabProps, 'period' | 'outletId'>,
  options: Omit<ReportOptions<Report>, 'outletId' | 'dari' | 'sampai'>,
) {
  return useReport<Report>({ ...options, outletId, dari: period.from, sampai: period.to });
}
