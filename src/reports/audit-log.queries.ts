import { keepPreviousData, queryOptions } from '@tanstack/react-query';
import { isHistoryPerShift, readAuditPage, type AuditRequest } from './audit-log';

export const auditPageQuery = (request: AuditRequest & { page: number }) =>
  queryOptions({
    queryKey: ['audit-log', request],
    queryFn: () => readAuditPage(request),
    // The old page stays until the next one is read.
    placeholderData: keepPreviousData,
  });

export const historyPerShiftQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['riwayat-per-shift', outletId],
    queryFn: () => isHistoryPerShift(outletId),
  });
