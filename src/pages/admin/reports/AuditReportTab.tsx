import { AuditLogPage } from '@/pages/admin/AuditLogPage';
import type { ReportTabProps } from './ReportScreen';

/** The audit log with its own dates, below the reports' tabs. */
export const AuditReportTab = ({ head }: ReportTabProps) => <AuditLogPage head={head.tabs} />;
