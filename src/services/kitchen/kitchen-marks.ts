import { query, runBatch, type BatchStatement, type SqlValue } from '@/db/database';
import { marks } from '@/db/statements';
import { serverNowIso } from '@/lib/server-clock';
import { picuSinkronSegera } from '@/lib/sync-request';

/**
 * What the kitchen tells of its work. It holds no order, so nothing here asks who does. Each mark is one
 * batch that counts in SQL: neither a second tap nor a stale screen can undo what another one has told.
 */

/** The whole line is made and waits to be carried out. */
export function markLineReady(...lineIds: string[]): Promise<void> {
  return write(
    lineIds.map((id) =>
      lineStatement(
        id,
        `status = 'ready', ready_at = COALESCE(NULLIF(ready_at, ''), ?)`,
        [serverNowIso()],
        'pending',
      ),
    ),
    lineIds,
  );
}

/** The whole line is with the guest. */
export function markLineServed(...lineIds: string[]): Promise<void> {
  return write(
    lineIds.map((id) => lineStatement(id, `status = 'served'`, [])),
    lineIds,
  );
}

/** Without a kitchen display nobody tells of the carrying: what is made counts as served. */
export function tandaiSudahDibuat(lineId: string, isServed: boolean): Promise<void> {
  return isServed ? markLineServed(lineId) : markLineReady(lineId);
}

/** So many more portions are made, and with `isServed` with the guest as well. What has a unit is made whole. */
export async function markItemsMade(lineId: string, count: number, isServed: boolean): Promise<void> {
  if (!(count > 0)) throw new Error('Jumlah yang sudah jadi harus lebih dari nol.');
  await assertAllExist([lineId]);
  const made = `MIN(quantity, MAX(jumlah_dibuat, 0) + ?)`;
  const isWhole = `(satuan IS NOT NULL OR ${made} >= quantity)`;
  const reached = `CASE WHEN ${isWhole} THEN quantity ELSE ${made} END`;
  const portions = [count, count];
  await write(
    [
      lineStatement(
        lineId,
        `jumlah_dibuat = ${reached}
         ${isServed ? `, jumlah_diantar = ${reached}` : ''},
         status = CASE WHEN ${isWhole} THEN '${isServed ? 'served' : 'ready'}' ELSE status END
         ${isServed ? '' : `, ready_at = CASE WHEN ${isWhole} THEN COALESCE(NULLIF(ready_at, ''), ?) ELSE ready_at END`}`,
        [...portions, ...(isServed ? portions : []), count, ...(isServed ? [] : [count, serverNowIso()])],
        'pending',
      ),
    ],
    [lineId],
  );
}

/** What is made of the lines is with the guest now. */
export async function markItemDelivered(...lineIds: string[]): Promise<void> {
  await assertAllExist(lineIds);
  const made = 'MIN(quantity, MAX(jumlah_dibuat, 0))';
  const isWhole = `(status = 'ready' OR ${made} >= quantity)`;
  await write(
    lineIds.map((id) =>
      lineStatement(
        id,
        `status = CASE WHEN ${isWhole} THEN 'served' ELSE status END,
         jumlah_diantar = CASE WHEN ${isWhole} THEN jumlah_diantar ELSE ${made} END`,
        [],
      ),
    ),
    lineIds,
  );
}

/** What was served stays served, and what was called off isn't made. */
function lineStatement(id: string, changes: string, values: SqlValue[], from?: 'pending'): BatchStatement {
  const done = from === 'pending' ? `('ready', 'served')` : `('served')`;
  return {
    statement: `UPDATE order_items SET ${changes}, is_dirty = 1
      WHERE id = ? AND cancelled = 0 AND status NOT IN ${done}`,
    values: [...values, id],
  };
}

/** By then, what was sent at nearly the same moment has arrived as well. */
export const secondLook = { afterMs: 4000 };
let nextLook: ReturnType<typeof setTimeout> | undefined;

/**
 * Another tablet may send the bill without having heard of the mark: the dish is due there until this one hears of that
 * and says it again, and the other one hears of it with the second look.
 */
function lookAgain(times = 2): void {
  clearTimeout(nextLook);
  nextLook = setTimeout(() => {
    picuSinkronSegera();
    if (times > 1) lookAgain(times - 1);
  }, secondLook.afterMs);
}

/** Lines travel to the central server with their order. */
async function write(lines: BatchStatement[], ids: string[]): Promise<void> {
  if (ids.length === 0) return;
  await runBatch([
    ...lines,
    {
      statement: `UPDATE orders SET is_dirty = 1 WHERE id IN
        (SELECT order_id FROM order_items WHERE id IN (${marks(ids)}) AND is_dirty = 1)`,
      values: ids,
    },
  ]);
  lookAgain();
}

async function assertAllExist(lineIds: readonly string[]): Promise<void> {
  const found = await query(`SELECT 1 FROM order_items WHERE id IN (${marks(lineIds)})`, lineIds);
  if (found.length < new Set(lineIds).size) throw new Error('Menu tidak ditemukan.');
}
