import { listShifts, type ListedShift } from '@/services/cash/listed-shifts';
import type { ReportQuery } from './counted-sales';
import { justBefore, readInPieces } from './read-in-pieces';

/** The central server doesn't count a drawer's sales. */
export type ShiftReportRow = Omit<ListedShift, 'transaction_count'> & { transaction_count?: number };

/** The drawers opened in the period, the newest first, each with all that was sold into it. */
export async function localShiftReport({
  outletId,
  userId,
  ...period
}: ReportQuery & { userId?: string | null }): Promise<ListedShift[]> {
  const shifts = await readInPieces<ListedShift>(period, (read, fromIso, before) =>
    listShifts({ outletId, fromIso, toIso: justBefore(before), userId }, read),
  );
  return shifts.toSorted((a, b) => (a.opened_at < b.opened_at ? 1 : -1));
}
