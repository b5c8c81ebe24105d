import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { IS_UNDONE_SALE_SQL } from '@/db/order-status';
import { updateQuietly, updateRow } from '@/db/statements';

/** What two tablets have each done by halves, or both, is put right alike on all of them. */
export async function settleCrossedChanges(): Promise<void> {
  await runBatch([...(await paidDebtsStatements()), ...(await secondArrivalsStatements())]);
}

/**
 * Each tablet has seen only its own half being paid, or an instalment and that the sale was called off. All of them
 * reckon so, and who gets money back is told by itself.
 */
async function paidDebtsStatements(): Promise<BatchStatement[]> {
  const debts = await query<{ id: string }>(
    `SELECT id FROM receivables WHERE status = 'open' AND paid_amount > 0
       AND (paid_amount >= amount - 1 OR EXISTS (SELECT 1 FROM orders WHERE id = order_id AND ${IS_UNDONE_SALE_SQL}))`,
  );
  return debts.map(({ id }) => updateQuietly('receivables', id, { status: 'settled' }));
}

/** What people read as the beginning goes by the tablet's own clock. */
const began = (attendance: string) => `COALESCE(${attendance}.created_at, ${attendance}.clock_in)`;

/** Whoever has clocked in on two tablets at the same moment is there once. */
async function secondArrivalsStatements(): Promise<BatchStatement[]> {
  const seconds = await query<{ id: string; clock_in: string }>(
    `SELECT id, clock_in FROM attendances AS kedua WHERE clock_out IS NULL AND EXISTS (
       SELECT 1 FROM attendances AS awal
       WHERE awal.outlet_id = kedua.outlet_id AND awal.user_id = kedua.user_id
         AND (${began('awal')}, awal.id) < (${began('kedua')}, kedua.id)
         AND julianday(${began('kedua')}) - julianday(${began('awal')}) <= 5 / 1440.0
         AND (awal.clock_out IS NULL OR awal.clock_out > kedua.clock_in))`,
  );
  return seconds.map(({ id, clock_in }) => updateRow('attendances', id, { clock_out: clock_in }));
}
