import { query, runBatch } from '@/db/background';
import { inFamilySql } from '@/db/families';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { familyOf } from '@/lib/derived-id';
import { isUnpaid } from '@/sync/bills/bill-copy';
import { applyAhead } from './apply';
import type { PullCursor } from './cursor';
import { forgetWaitingStatement, listsIn, readBills, readNext, rowsIn, type Waiting } from './long-answer';

/**
 * Of a long answer: bills that are over here and there, but don't stand here as the server tells them, or were called off.
 * There may be years of them. Each is judged in full, as one of any answer; what it means for others is looked for once
 * the rest has come, too. Gives how many rows they were.
 */
export async function judgeOldBills(
  outletId: string,
  cursor: PullCursor,
  isOld: (time: unknown) => boolean,
): Promise<number> {
  let count = 0;
  let some = await readNext('orders', 0);
  while (some.length > 0) {
    const after = some.at(-1)!.nomor;
    const over = some.filter((one) =>
      rowsIn(one).every((order) => isOld(order.created_at) && !isUnpaid(order)),
    );
    const bills = await readBills(await withoutOpen(over));
    for (let divided = await findDivided(bills); divided.length > 0; divided = await findDivided(bills)) {
      for (const id of divided) bills.delete(id);
    }
    const waiting = [...bills.values()].flat();
    if (waiting.length > 0) {
      await applyAhead(outletId, listsIn(waiting), cursor);
      // Else nobody would ask again for what these have left open.
      await runBatch([cursor.passedStatement(), forgetWaitingStatement(waiting)]);
      count += waiting.length;
    }
    some = await readNext('orders', after);
  }
  return count;
}

/** What somebody still changes here is judged beside all other news. */
async function withoutOpen(orders: readonly Waiting[]): Promise<readonly Waiting[]> {
  const open = await query<{ id: string }>(
    `SELECT id FROM orders WHERE id IN (SELECT value FROM json_each(?)) AND (is_dirty = 1 OR ${UNPAID_STATUS_SQL})`,
    [JSON.stringify(orders.map(({ baris }) => baris))],
  );
  const ids = new Set(open.map(({ id }) => id));
  return orders.filter(({ baris }) => !ids.has(baris!));
}

/** Those of which portions stand on another bill that still waits: nobody could say where they are before that has come. */
async function findDivided(bills: ReadonlyMap<string, readonly Waiting[]>): Promise<string[]> {
  const ofBills = await query<{ id: string; nota: string }>(
    'SELECT id, order_id AS nota FROM order_items WHERE order_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify([...bills.keys()])],
  );
  const dishes = [...bills].flatMap(([nota, rows]) =>
    rows.filter(({ tabel }) => tabel === 'order_items').map(({ baris }) => ({ id: baris!, nota })),
  );
  const places = [...ofBills, ...dishes].map(({ id, nota }) => [familyOf(id), nota]);
  const divided = await query<{ nota: string }>(
    `SELECT DISTINCT value ->> 1 AS nota FROM json_each(?) CROSS JOIN tarikan_datang AS datang
     ON ${inFamilySql('datang.baris', 'value ->> 0')}
     WHERE +datang.tabel = 'order_items' AND datang.induk <> value ->> 1
       AND datang.induk NOT IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(places), JSON.stringify([...bills.keys()])],
  );
  return divided.map(({ nota }) => nota);
}
