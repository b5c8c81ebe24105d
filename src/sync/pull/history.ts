import { query, runBatch } from '@/db/background';
import { SETTLED_STATUS_SQL } from '@/db/order-status';
import { isiBagianTarikan } from '@/db/pembayaran-nota';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import type { SyncProgress } from '@/sync/push/push.service';
import { applyMasters } from './apply';
import { runInBoundedBatches } from './bounded-batches';
import type { PullCursor } from './cursor';
import { readWaitingRows } from './long-answer';
import { TRANSACTION_TABLES, type TransactionTable } from './transaction-tables';
import { transactionStatements } from './transactions';

const DAY_MS = 24 * 60 * 60_000;
/** What happened on two tablets at once is looked for in the news of two days. */
const NEWS_DAYS = 3;

const column = (name: string) => `datang.isi ->> '${name}'`;
const isOld = (time: string) => `datetime(${column(time)}) < datetime(?3)`;
const IS_OLD = isOld('created_at');

/** By table, the rows that nobody has to judge any more: what they tell is over, and this tablet has no part in it. */
const HISTORY: Partial<Record<TransactionTable, string>> = {
  shifts: `${column('status')} = 'closed' AND ${isOld('closed_at')}`,
  orders: `${IS_OLD} AND (SELECT ${SETTLED_STATUS_SQL} FROM (SELECT ${column('status')} AS status))`,
  cash_mutations: IS_OLD,
  stock_mutations: `${IS_OLD} AND ${column('material_id')} NOT IN (SELECT material_id FROM hitungan_stok
    UNION SELECT material_id FROM stock_mutations WHERE is_dirty = 1 AND material_id IS NOT NULL)`,
  loyalty_point_logs: IS_OLD,
};
/** Of orders, fewer: each has its dishes. */
const ROWS_AT_ONCE = 1000;
const ORDERS_AT_ONCE = 200;

interface Waiting {
  nomor: number;
  tabel: TransactionTable;
  baris: string;
  isi: string;
}

/**
 * Years of a business come in one answer. Its menu and people come in first, then all that is over, bill by bill and in
 * small batches. Returns what is left, an answer like any other, and how many rows have come: whatever couldn't come in by
 * this way is judged there. Switched off in the middle, it goes on from where it was.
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
  for (const table of TRANSACTION_TABLES) {
    if (!(table in HISTORY)) continue;
    for (
      let rows = await readNext(table, 0);
      rows.length > 0;
      rows = await readNext(table, rows.at(-1)!.nomor)
    ) {
      count += await bringIn(table === 'orders' ? [...rows, ...(await readDishes(rows))] : rows);
      onProgress?.('orders', 'Nota & transaksi', count);
    }
  }
  const { outlet } = answer;
  return { rest: { outlet, outlet_stocks, ...(await readWaitingRows()), server_time }, count };
}

function readNext(table: TransactionTable, after: number): Promise<Waiting[]> {
  return query(
    `SELECT nomor, tabel, baris, isi FROM tarikan_datang AS datang WHERE tabel = ?1 AND nomor > ?2
       AND ${HISTORY[table]!} AND NOT EXISTS (SELECT 1 FROM ${table} WHERE id = datang.baris)
     ORDER BY nomor LIMIT ${table === 'orders' ? ORDERS_AT_ONCE : ROWS_AT_ONCE}`,
    [table, after, new Date(Date.parse(serverNowIso()) - NEWS_DAYS * DAY_MS).toISOString()],
  );
}

async function readDishes(orders: readonly Waiting[]): Promise<Waiting[]> {
  const under = (parents: readonly Waiting[], ...tables: TransactionTable[]) =>
    query<Waiting>(
      `SELECT nomor, tabel, baris, isi FROM tarikan_datang
       WHERE induk IN (SELECT value FROM json_each(?)) AND +tabel IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(parents.map(({ baris }) => baris)), JSON.stringify(tables)],
    );
  const ofOrders = await under(orders, 'order_items', 'order_discounts');
  const dishes = ofOrders.filter(({ tabel }) => tabel === 'order_items');
  return [...ofOrders, ...(await under(dishes, 'order_item_modifiers', 'order_item_components'))];
}

async function bringIn(waiting: readonly Waiting[]): Promise<number> {
  const lists: Record<string, PulledRow[]> = {};
  for (const { tabel, isi } of waiting) (lists[tabel] ??= []).push(JSON.parse(isi) as PulledRow);
  const orders = (lists.orders ?? []).map(({ id }) => textOf(id));
  const { statements, checked } = await transactionStatements(
    lists satisfies PulledTables,
    await loadPulledColumns(),
    { mastersPresent: new Map(), toBeDeleted: new Map(), held: new Map() },
    { joined: new Set(), unknown: new Set(orders) },
  );
  await runInBoundedBatches(statements);
  if (orders.length > 0) await isiBagianTarikan(orders);
  // What came without something that it names is written once more, beside the rest.
  const incomplete = new Set([...checked.menyusul.values()].flat().map(({ id }) => id));
  const done = waiting.filter(({ baris }) => !incomplete.has(baris));
  await runBatch(
    Object.keys(lists).map((table) => ({
      statement: `DELETE FROM tarikan_datang WHERE nomor IN (SELECT value FROM json_each(?))
        AND EXISTS (SELECT 1 FROM ${table} WHERE id = tarikan_datang.baris)`,
      values: [JSON.stringify(done.filter(({ tabel }) => tabel === table).map(({ nomor }) => nomor))],
    })),
  );
  return done.length;
}
