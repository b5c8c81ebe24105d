import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import { TOOK_QRIS_SQL } from '@/db/pembayaran-nota';
import { BATAS_TOLAK, IS_GIVEN_UP_ORDER } from '@/db/refused-rows';
import { insertQuietly } from '@/db/statements';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { isWithin, nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { loadPulledColumns, type PulledColumns } from '@/sync/ground/pulled-columns';
import { keyColumnOf } from '@/sync/ground/synced-tables';

const LONGEST_REASON = 300;

/** A little less than from one run to the next. Some runs follow each other within a second. */
export const refusalPace = { ms: 50_000 };
let countedAt = 0;
let step = 1;

/** Before each sending: a reason that passes may last a minute, and mustn't use up all tries of a row by then. */
export function paceRefusals(now = Date.now()): void {
  step = isWithin(now, countedAt, refusalPace.ms) ? 0 : 1;
}

/** After a sending that the server has refused something of. */
export function noteCountedRefusals(now = Date.now()): void {
  if (step === 1) countedAt = now;
}

export interface FailedOrder {
  id: string;
  nomor: string;
  pembeli: string | null;
  total: number;
  waktu: string;
  alasan: string | null;
  gagal: number;
  isByQris: number;
}

export interface FailedRow {
  tabel: string;
  baris_id: string;
  gagal: number;
  alasan: string | null;
  terakhir: string;
}

/**
 * Counts one refusal of a row; `atOnce` gives it up without further tries. It isn't the row's own fault while the
 * order that it hangs on, a debt or its instalment for instance, hasn't been taken: both go again together.
 */
export function recordRowRejection(
  table: string,
  rowId: string,
  reason: string,
  atOnce = false,
  { order_id, receivable_id }: Record<string, unknown> = {},
): BatchStatement {
  const first = atOnce ? BATAS_TOLAK : step;
  return {
    statement: `INSERT INTO tolakan_baris (tabel, baris_id, gagal, alasan, terakhir)
      SELECT ?, ?, ?, ?, ? WHERE ${atOnce} OR NOT EXISTS (SELECT 1 FROM orders
        WHERE is_dirty = 1 AND id IN (?, (SELECT order_id FROM receivables WHERE id = ?)))
      ON CONFLICT (tabel, baris_id) DO UPDATE SET gagal = MAX(gagal + ${step}, excluded.gagal),
        alasan = excluded.alasan, terakhir = excluded.terakhir`,
    values: [
      table,
      rowId,
      first,
      reason.slice(0, LONGEST_REASON),
      // Compared with when the row was changed.
      serverNowIso(),
      textOf(order_id),
      textOf(receivable_id),
    ],
  };
}

/** The server has taken the row, or settled it by a copy of its own; or somebody wants it sent again. */
export function forgetRejectionStatement(table: string, rowId: string): BatchStatement {
  return { statement: 'DELETE FROM tolakan_baris WHERE tabel = ? AND baris_id = ?', values: [table, rowId] };
}

/** One update, so that the order's version rises by one: the owner's decisions rely on it. */
export function orderRejectionStatement(orderId: string, reason: string, atOnce: boolean): BatchStatement {
  return {
    statement: `UPDATE orders SET push_gagal = MAX(push_gagal + ${step}, ?), push_alasan = ?
      WHERE id = ?`,
    values: [atOnce ? BATAS_TOLAK : 0, reason.slice(0, LONGEST_REASON), orderId],
  };
}

/** The server holds a newer copy, which the next pull brings. */
export function staleOrderStatement(orderId: string, version: number, reason: string): BatchStatement {
  return {
    statement: `UPDATE orders SET push_alasan = ?,
        is_dirty = CASE WHEN versi_lokal = ? THEN 0 ELSE is_dirty END
      WHERE id = ?`,
    values: [reason.slice(0, LONGEST_REASON), version, orderId],
  };
}

export function rejectionLogStatement(table: string, rowId: string, reason: string): BatchStatement {
  const now = nowIso();
  return insertQuietly('sync_log', {
    id: newId(),
    direction: 'push',
    status: 'rejected',
    records_pushed: 0,
    error_message: `${table}/${rowId}: ${reason}`.slice(0, 500),
    started_at: now,
    finished_at: now,
  });
}

/** Orders that the server has refused too often to go on. */
export function listFailedPushOrders(outletId: string): Promise<FailedOrder[]> {
  return query(
    `SELECT id, local_order_number AS nomor, customer_name AS pembeli, total, created_at AS waktu, push_alasan AS alasan,
       push_gagal AS gagal, status = 'paid' AND ${TOOK_QRIS_SQL} AS isByQris
     FROM orders WHERE outlet_id = ? AND is_dirty = 1 AND ${IS_GIVEN_UP_ORDER}
     ORDER BY created_at DESC`,
    [outletId],
  );
}

export async function listFailedPushRows(read: Query = query): Promise<FailedRow[]> {
  try {
    return await read(
      `SELECT tabel, baris_id, gagal, alasan, terakhir FROM tolakan_baris
       WHERE gagal >= ${BATAS_TOLAK} ORDER BY terakhir DESC`,
    );
  } catch {
    return [];
  }
}

export async function requeueFailedRows(): Promise<number> {
  // Settings don't go again: the central server's own have taken their place.
  const rows = (await listFailedPushRows()).filter(({ tabel }) => tabel !== 'outlets');
  await runBatch(requeueStatements(rows, await loadPulledColumns()));
  return rows.length;
}

/** Each row goes once more, under a new version: the server might repeat its answer to the old one. */
export function requeueStatements(
  rows: readonly Pick<FailedRow, 'tabel' | 'baris_id'>[],
  columns: PulledColumns,
): BatchStatement[] {
  return rows.flatMap(({ tabel, baris_id }) => [
    forgetRejectionStatement(tabel, baris_id),
    ...(columns.get(tabel)?.has('versi_lokal')
      ? [
          {
            // A refused room or table is marked by -1, and without it a new one again.
            statement: `UPDATE ${tabel} SET is_dirty = MAX(is_dirty, 0)
              WHERE ${keyColumnOf(tabel)} = ? AND is_dirty IN (1, -1)`,
            values: [baris_id],
          },
        ]
      : []),
  ]);
}

export async function requeueFailedOrders(outletId: string): Promise<number> {
  const orders = await listFailedPushOrders(outletId);
  if (orders.length === 0) return 0;
  await runBatch([
    {
      statement: `UPDATE orders SET push_gagal = 0 WHERE outlet_id = ? AND push_gagal >= ${BATAS_TOLAK}`,
      values: [outletId],
    },
  ]);
  return orders.length;
}
