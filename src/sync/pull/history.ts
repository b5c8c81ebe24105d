import { query, runBatch } from '@/db/background';
import { isiBagianTarikan } from '@/db/pembayaran-nota';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { parseStoredTime } from '@/lib/time';
import { isSettled } from '@/sync/bills/bill-copy';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledRow, PulledTables, PullStatement } from '@/sync/ground/statement';
import type { SyncProgress } from '@/sync/push/push.service';
import { applyAhead } from './apply';
import { runInBoundedBatches } from './bounded-batches';
import type { PullCursor } from './cursor';
import { findExistingIds } from './existing';
import { listsIn, readBills, readNext, readWaitingRows, rowsIn, type Waiting } from './long-answer';
import { judgeOldBills } from './old-bills';
import { newsAmong } from './news';
import { compareReturned, settledHere } from './returned';
import { TRANSACTION_TABLES, type TransactionTable } from './transaction-tables';
import { transactionStatements } from './transactions';

const DAY_MS = 24 * 60 * 60_000;
/** What happened on two tablets at once is looked for in the news of two days. */
const NEWS_DAYS = 3;

export interface Known {
  isOld: (time: unknown) => boolean;
  /** Whose stock somebody has counted or moved here: earlier movements that come from elsewhere may matter to that. */
  materials: ReadonlySet<unknown>;
}

/** By table, which rows nobody has to judge any more: what they tell is over. */
const IS_OVER: Partial<Record<TransactionTable, (row: PulledRow, known: Known) => boolean>> = {
  shifts: ({ status, closed_at }, { isOld }) => status === 'closed' && isOld(closed_at),
  cash_mutations: ({ created_at }, { isOld }) => isOld(created_at),
  orders: (order, { isOld }) => isSettled(order) && isOld(order.created_at),
  loyalty_point_logs: ({ created_at }, { isOld }) => isOld(created_at),
  stock_mutations: ({ created_at }, { isOld }) => isOld(created_at),
};

/**
 * Years of a business come in one answer. Its menu and people come in first, then all that is over, in small batches of
 * whole bills: what this tablet has never had comes in, and what it has sent itself says nothing new. Old bills that have
 * changed since are judged some at a time. Returns what is left, an answer like any other, and how many rows have come.
 * Switched off in the middle, it goes on from where it was.
 */
export async function bringInHistory(
  outletId: string,
  answer: PulledRow,
  cursor: PullCursor,
  onProgress?: SyncProgress,
): Promise<{ rest: PulledRow; count: number }> {
  // The figures of the stock wait for their movements, and the cursor for the end.
  const { outlet_stocks, server_time, ...masters } = answer;
  let { recordsPulled: count } = await applyAhead(outletId, masters, cursor, onProgress);
  const known = await readKnown();
  for (const table of TRANSACTION_TABLES) {
    if (!IS_OVER[table]) continue;
    const plan = table === 'orders' ? planBills : planRows;
    // While some are written, the next ones are got ready.
    let writing = Promise.resolve(0);
    for (
      let some = await readNext(table, 0);
      some.length > 0;
      some = await readNext(table, some.at(-1)!.nomor)
    ) {
      const write = await plan(some, table, known, cursor);
      count += await writing;
      writing = write();
      writing.catch(() => undefined);
      onProgress?.('orders', 'Nota & transaksi', count);
    }
    count += await writing;
  }
  count += await judgeOldBills(outletId, cursor, known.isOld);
  const { outlet } = answer;
  return { rest: { outlet, outlet_stocks, ...(await readWaitingRows()), server_time }, count };
}

async function readKnown(): Promise<Known> {
  const since = Date.parse(serverNowIso()) - NEWS_DAYS * DAY_MS;
  // By each material, not by all movements that wait to be sent.
  const counted = await query<{ material_id: string }>(
    `SELECT material_id FROM hitungan_stok
     UNION SELECT id FROM inventory_materials AS bahan
       WHERE EXISTS (SELECT 1 FROM stock_mutations WHERE material_id = bahan.id AND is_dirty = 1)`,
  );
  return {
    isOld: (time) => parseStoredTime(textOf(time)).getTime() < since,
    materials: new Set(counted.map(({ material_id }) => material_id)),
  };
}

/** Gives what writes them, and tells how many have come. */
type Plan = (
  waiting: readonly Waiting[],
  table: TransactionTable,
  known: Known,
  cursor: PullCursor,
) => Promise<() => Promise<number>>;

/** Each with all that belongs to it. */
const planBills: Plan = async (orders, table, known, cursor) => {
  const over = orders.filter((one) => rowsIn(one).every((row) => IS_OVER[table]!(row, known)));
  const bills = await readBills(over);
  const here = await findExistingIds(table, [...bills.keys()]);
  const returned = [...bills].flatMap(([id, bill]) => (here.has(id) ? bill : []));
  const { changed, differing } = await compareReturned(listsIn(returned));
  for (const id of changed) bills.delete(id!);
  const unknown = new Set([...bills.keys()].filter((id) => !here.has(id)));
  // Of most that come back, only the order itself says more than what stands here.
  const written = [...bills].flatMap(([id, bill]) =>
    unknown.has(id) || differing.has(id) ? bill : bill.slice(0, 1),
  );
  const statements = await statementsOf(listsIn(written), cursor, unknown);
  const waiting = [...bills.values()].flat();
  return async () => {
    await runInBoundedBatches(statements);
    await isiBagianTarikan([...bills.keys()]);
    await runBatch([
      cursor.passedStatement(),
      ...Object.keys(listsIn(waiting)).map((name) => ({
        statement: `DELETE FROM tarikan_datang WHERE tabel = ? AND nomor IN (SELECT value FROM json_each(?))
          AND EXISTS (SELECT 1 FROM ${name} WHERE id = tarikan_datang.baris)`,
        values: [name, JSON.stringify(waiting.map(({ nomor }) => nomor))],
      })),
    ]);
    return waiting.length;
  };
};

const planRows: Plan = async ([some], table, known, cursor) => {
  const { nomor } = some!;
  const rows = rowsIn(some!);
  const over = rows.filter((row) => IS_OVER[table]!(row, known));
  const here = await findExistingIds(table, idsOf(over));
  const returned = await settledHere(table, over);
  const differing = await newsAmong(await loadPulledColumns(), table, returned);
  const news = over.filter(
    ({ id, material_id }) => !here.has(textOf(id)) && !known.materials.has(material_id),
  );
  const statements = await statementsOf({ [table]: [...differing, ...news] }, cursor);
  return async () => {
    const refused = new Set((await runInBoundedBatches(statements)).map(({ unit }) => unit));
    const written = statements.filter(({ unit }) => !refused.has(unit!)).map(({ baris }) => baris);
    const arrived = await findExistingIds(
      table,
      written.flatMap((id) => id ?? []),
    );
    for (const row of returned) if (!differing.includes(row)) arrived.add(textOf(row.id));
    const left = rows.filter(({ id }) => !arrived.has(textOf(id)));
    await runBatch([
      cursor.passedStatement(),
      left.length > 0
        ? {
            statement: 'UPDATE tarikan_datang SET isi = ?2 WHERE nomor = ?1',
            values: [nomor, JSON.stringify(left)],
          }
        : { statement: 'DELETE FROM tarikan_datang WHERE nomor = ?', values: [nomor] },
    ]);
    return rows.length - left.length;
  };
};

const idsOf = (rows: readonly PulledRow[]) => rows.map(({ id }) => textOf(id));

async function statementsOf(
  lists: PulledTables,
  cursor: PullCursor,
  orders: ReadonlySet<string> = new Set(),
): Promise<PullStatement[]> {
  const nothing = { mastersPresent: new Map(), toBeDeleted: new Map(), held: new Map() };
  const bills = { joined: new Set<string>(), unknown: orders };
  const { statements, checked } = await transactionStatements(
    lists,
    await loadPulledColumns(),
    nothing,
    bills,
  );
  // A sale comes in without a member whom the server tells of later, and is asked for again then.
  await cursor.passOver([], checked.indukBelumAda);
  // What names something that isn't here yet comes in beside the rest.
  const incomplete = new Set([...checked.menyusul.values()].flat().map(({ id }) => id));
  return statements.filter(({ baris }) => !baris || !incomplete.has(baris));
}
