import type { ComponentType } from 'react';
import type { ReportTab } from '@/reports/report-tabs';
import type { ReportTabProps } from './ReportScreen';
import { ProfitReportTab } from './ProfitReportTab';
import { SalesReportTab } from './SalesReportTab';
import { ServiceChargeReportTab } from './ServiceChargeReportTab';
import { TaxReportTab } from './TaxReportTab';

interface ListedTab {
  id: ReportTab;
  label: string;
  Content: ComponentType<ReportTabProps>;
}

/** In the order in which they stand. */
export const REPORT_TABS: readonly ListedTab[] = [
  { id: 'sales', label: 'Penjualan', Content: SalesReportTab },
  { id: 'profit', label: 'Profit & HPP', Content: ProfitReportTab },
  { id: 'tax', label: 'Pajak', Content: TaxReportTab },
  { id: 'service', label: 'Service', Content: ServiceChargeReportTab },
];

/** What remains for whoever sees only their own history. */
export const LOCKED_REPORT_TABS: readonly ReportTab[] = ['sales', 'shift'];
