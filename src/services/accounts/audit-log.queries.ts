import { keepPreviousData, queryOptions } from '@tanstack/react-query';
import { isHistoryPerShift, listAuditUsers, readAuditPage, type AuditRequest } from './audit-log.service';

export const auditPageQuery = (request: AuditRequest & { page: number }) =>
  queryOptions({
    queryKey: ['audit-log', request],
    queryFn: () => readAuditPage(request),
    // New entries come in all the time; the old page stays until the next one is read.
    staleTime: 0,
    placeholderData: keepPreviousData,
  });

export const auditUsersQuery = queryOptions({
  queryKey: ['audit-log-users'],
  queryFn: listAuditUsers,
  staleTime: 0,
});

export const historyPerShiftQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['riwayat-per-shift', outletId],
    queryFn: () => isHistoryPerShift(outletId),
    refetchInterval: 15_000,
    staleTime: 0,
    gcTime: 0,
  });
