/*
 * Counts an outlet's voided and cancelled orders and its refunds, with the money in them. One
 * statement brings the three together, grouped by status and reason, for each piece of the period.
 * The pieces are then added up twice, by status and by reason, and the totals come from the status
 * rows.
 */
import type { ReportQuery } from './counted-sales';
import { addUp, readInPieces, sumOf } from './read-in-pieces';

export type LossStatus = 'voided' | 'cancelled' | 'refunded';

export interface ReturnsReport {
  byStatus: { status: LossStatus; cnt: number; nominal: number }[];
  byReason: { reason: string; cnt: number; nominal: number }[];
  totalNominal: number;
  totalCount: number;
}

/** What was called off or given back, and why. */
export async function localReturnsReport({ outletId, ...period }: ReportQuery): Promise<ReturnsReport> {
  // A piece includes its start and leaves out its end, so a row on the border counts once. A
  // voided bill of 100.000 with a deposit of 30.000 counts for 70.000; a deposit above the total
  // brings it to 0, not below.
  const rows = await readInPieces<{ status: LossStatus; reason: string; cnt: number; nominal: number }>(
    period,
    (read, from, before) =>
      read(
        // A cancelled bill without an amount was merged into another one. A deposit that was used came from elsewhere.
        `SELECT status, COALESCE(NULLIF(TRIM(reason), ''), '(tanpa alasan)') AS reason, COUNT(*) AS cnt,
           SUM(nilai) AS nominal
         FROM (
           SELECT status, void_reason AS reason, total - CASE status WHEN 'voided'
             THEN MIN(MAX(deposit_amount, 0), total) ELSE 0 END AS nilai
           FROM orders WHERE outlet_id = ?1 AND created_at >= ?2 AND created_at < ?3
             AND (+status = 'voided' OR +status = 'cancelled' AND total <> 0)
           UNION ALL
           SELECT 'refunded', reason, amount FROM refunds
           WHERE outlet_id = ?1 AND refund_at >= ?2 AND refund_at < ?3)
         GROUP BY 1, 2`,
        [outletId, from, before],
      ),
  );
  const byStatus = addUp(
    rows.map(({ reason: _reason, ...row }) => row),
    'status',
  ).toSorted((a, b) => ORDER.indexOf(a.status) - ORDER.indexOf(b.status));
  // Refunds stay apart from orders with the same reason: two voids, one cancellation and one
  // refund give a row of 3 and a row of 1.
  const reasons = rows.map(({ status, ...row }) => ({ ...row, isRefund: status === 'refunded' }));
  return {
    byStatus,
    byReason: addUp(reasons, 'reason', 'isRefund')
      .toSorted((a, b) => b.cnt - a.cnt)
      .map(({ isRefund: _isRefund, ...row }) => row),
    totalNominal: sumOf(byStatus, (row) => row.nominal),
    totalCount: sumOf(byStatus, (row) => row.cnt),
  };
}

const ORDER: readonly LossStatus[] = ['cancelled', 'voided', 'refunded'];
