import { query, runBatch } from '@/db/background';
import { isiBagianTarikan } from '@/db/pembayaran-nota';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { parseStoredTime } from '@/lib/time';
import { isSettled } from '@/sync/bills/bill-copy';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledRow, PulledTables, PullStatement } from '@/sync/ground/statement';
import type { SyncProgress } from '@/sync/push/push.service';
import { applyMasters } from './apply';
import { runInBoundedBatches } from './bounded-batches';
import type { PullCursor } from './cursor';
import { findExistingIds } from './existing';
import { readNext, readUnder, readWaitingRows, rowsIn, type Waiting } from './long-answer';
import { TRANSACTION_TABLES, type TransactionTable } from './transaction-tables';
import { transactionStatements } from './transactions';

const DAY_MS = 24 * 60 * 60_000;
/** What happened on two tablets at once is looked for in the news of two days. */
const NEWS_DAYS = 3;

interface Known {
  isOld: (time: unknown) => boolean;
  /** Whose stock somebody has counted or moved here: earlier movements may matter to that. */
  materials: ReadonlySet<unknown>;
}

/** By table, which rows nobody has to judge any more: what they tell is over. */
const IS_OVER: Partial<Record<TransactionTable, (row: PulledRow, known: Known) => boolean>> = {
  shifts: ({ status, closed_at }, { isOld }) => status === 'closed' && isOld(closed_at),
  cash_mutations: ({ created_at }, { isOld }) => isOld(created_at),
  orders: (order, { isOld }) => isSettled(order) && isOld(order.created_at),
  loyalty_point_logs: ({ created_at }, { isOld }) => isOld(created_at),
  stock_mutations: ({ created_at, material_id }, { isOld, materials }) =>
    isOld(created_at) && !materials.has(material_id),
};

/**
 * Years of a business come in one answer. Its menu and people come in first, then all that is over and that this tablet
 * has never had, in small batches of whole bills. Returns what is left, an answer like any other, and how many rows have
 * come: whatever couldn't come in by this way is judged there. Switched off in the middle, it goes on from where it was.
 */
export async function bringInHistory(
  outletId: string,
  answer: PulledRow,
  cursor: PullCursor,
  onProgress?: SyncProgress,
): Promise<{ rest: PulledRow; count: number }> {
  // The figures of the stock wait for their movements, and the cursor for the end.
  const { outlet_stocks, server_time, ...masters } = answer;
  let { recordsPulled: count } = await applyMasters(outletId, masters, cursor, onProgress);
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
      const write = await plan(some, table, known);
      count += await writing;
      writing = write();
      writing.catch(() => undefined);
      onProgress?.('orders', 'Nota & transaksi', count);
    }
    count += await writing;
  }
  const { outlet } = answer;
  return { rest: { outlet, outlet_stocks, ...(await readWaitingRows()), server_time }, count };
}

async function readKnown(): Promise<Known> {
  const since = Date.parse(serverNowIso()) - NEWS_DAYS * DAY_MS;
  const counted = await query<{ material_id: string }>(
    `SELECT material_id FROM hitungan_stok
     UNION SELECT material_id FROM stock_mutations WHERE is_dirty = 1 AND material_id IS NOT NULL`,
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
) => Promise<() => Promise<number>>;

/** Each with all that belongs to it. */
const planBills: Plan = async (orders, table, known) => {
  const news = await findNews(table, orders.flatMap(rowsIn), known);
  const ids = new Set(news.map(({ id }) => textOf(id)));
  const waiting = [...orders.filter(({ baris }) => ids.has(baris!)), ...(await readUnder([...ids]))];
  const ofTables = groupBy(waiting, ({ tabel }) => tabel);
  const lists = Object.fromEntries([...ofTables].map(([name, some]) => [name, some.flatMap(rowsIn)]));
  const statements = await statementsOf(lists, ids);
  return async () => {
    await runInBoundedBatches(statements);
    await isiBagianTarikan([...ids]);
    await runBatch(
      [...ofTables].map(([name, some]) => ({
        statement: `DELETE FROM tarikan_datang WHERE nomor IN (SELECT value FROM json_each(?))
          AND EXISTS (SELECT 1 FROM ${name} WHERE id = tarikan_datang.baris)`,
        values: [JSON.stringify(some.map(({ nomor }) => nomor))],
      })),
    );
    return waiting.length;
  };
};

const planRows: Plan = async ([some], table, known) => {
  const { nomor } = some!;
  const rows = rowsIn(some!);
  const news = await findNews(table, rows, known);
  const statements = await statementsOf({ [table]: news });
  return async () => {
    await runInBoundedBatches(statements);
    const here = await findExistingIds(table, idsOf(news));
    const left = rows.filter(({ id }) => !here.has(textOf(id)));
    await runBatch([
      left.length > 0
        ? {
            statement: 'UPDATE tarikan_datang SET isi = ?2 WHERE nomor = ?1',
            values: [nomor, JSON.stringify(left)],
          }
        : { statement: 'DELETE FROM tarikan_datang WHERE nomor = ?', values: [nomor] },
    ]);
    return here.size;
  };
};

const idsOf = (rows: readonly PulledRow[]) => rows.map(({ id }) => textOf(id));

/** Those that are over, and that this tablet has never had. */
async function findNews(
  table: TransactionTable,
  rows: readonly PulledRow[],
  known: Known,
): Promise<PulledRow[]> {
  const over = rows.filter((row) => IS_OVER[table]!(row, known));
  const here = await findExistingIds(table, idsOf(over));
  return over.filter(({ id }) => !here.has(textOf(id)));
}

async function statementsOf(
  lists: PulledTables,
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
  // What names something that isn't here yet comes in beside the rest.
  const incomplete = new Set([...checked.menyusul.values()].flat().map(({ id }) => id));
  return statements.filter(({ baris }) => !baris || !incomplete.has(baris));
}
