import { queryOptions } from '@tanstack/react-query';
import { findOpenAttendance, listAttendance, summarizeAttendance } from './absensi.service';

export const openAttendanceQuery = (outletId: string, userId: string) =>
  queryOptions({
    queryKey: ['attendance-open', outletId, userId],
    queryFn: () => findOpenAttendance(outletId, userId),
    enabled: Boolean(outletId && userId),
  });

export const attendanceSummaryQuery = (outletId: string, from: string, to: string) =>
  queryOptions({
    queryKey: ['attendance-summary', outletId, from, to],
    queryFn: () => summarizeAttendance(outletId, from, to),
    enabled: Boolean(outletId),
  });

export const attendanceListQuery = (outletId: string, from: string, to: string) =>
  queryOptions({
    queryKey: ['attendance-list', outletId, from, to],
    queryFn: () => listAttendance(outletId, from, to),
    enabled: Boolean(outletId),
  });
