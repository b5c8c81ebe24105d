import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import { parseObject, recordOf } from '@/lib/parse-object';
import { buffersIn, callsTo } from '@/platform/worker-calls';
import { loadPulledColumns, type PulledColumns } from '@/sync/ground/pulled-columns';
import { spellAsHere } from '@/sync/ground/spelling';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { ORDER_CHILD_TABLES, type TransactionTable } from './transaction-tables';
import { AnswerReader, type RowsText } from './answer-reader';
import type { ReaderOperation } from './answer.worker';

/** Most answers are shorter, and read at once. Tests have only such ones, and set another limit. */
const mostBytes = () => Number(import.meta.env.VITE_LONG_ANSWER_BYTES ?? 2_000_000);
/** What is read and stored in one go: nobody at the counter waits for more. */
const BYTES_AT_ONCE = 100_000;

/** Which answer it is: another one doesn't go on from here. */
export interface Question {
  outletId: string;
  /** The cursor that it was asked with. */
  place: string;
}

type Piece = Uint8Array<ArrayBuffer>;

/** All that the server says. Of a long answer, the rows that it sends only once wait in the database. */
export interface Received {
  reply: PulledRow;
  isLong: boolean;
}

/** Null if it can't be read. Nothing of a long answer is taken in before it has come whole. */
export async function receiveAnswer(
  pieces: AsyncIterable<Piece>,
  question: Question,
): Promise<Received | null> {
  const coming = pieces[Symbol.asyncIterator]();
  const begin: Piece[] = [];
  let size = 0;
  try {
    for (let next = await coming.next(); !next.done; next = await coming.next()) {
      begin.push(next.value);
      size += next.value.length;
      if (size <= mostBytes()) continue;
      const rest = await storeAnswer(begin, coming, question);
      return rest === null ? null : { reply: recordOf(JSON.parse(rest)), isLong: true };
    }
  } finally {
    // On a full disk, the rest needn't come.
    await coming.return?.();
  }
  const reply = parseObject(new TextDecoder().decode(joined(begin)));
  if (!reply) return null;
  spellAsHere(await loadPulledColumns(), reply);
  return { reply, isLong: false };
}

/** All but the waiting rows, if an answer waits that has come whole. */
export async function readWaitingAnswer({ outletId, place }: Question): Promise<PulledRow | null> {
  const [rest] = await query<{ isi: string }>(
    "SELECT isi FROM tarikan_datang WHERE tabel = '' AND baris = ? AND induk = ?",
    [outletId, place],
  );
  return rest ? recordOf(JSON.parse(rest.isi)) : null;
}

/** A row of a bill, or some rows of any other table. */
export interface Waiting {
  nomor: number;
  tabel: string;
  /** Of a bill's row. */
  baris: string | null;
  isi: string;
}

export const rowsIn = ({ isi }: Waiting) => [JSON.parse(isi) as PulledRow | PulledRow[]].flat();

/** So many bills, or one piece of another table. */
const BILLS_AT_ONCE = 100;

export function readNext(table: TransactionTable, after: number): Promise<Waiting[]> {
  return query(
    `SELECT * FROM tarikan_datang WHERE tabel = ? AND nomor > ? ORDER BY nomor
     LIMIT ${table === 'orders' ? BILLS_AT_ONCE : 1}`,
    [table, after],
  );
}

/** By their ids, these orders with all that belongs to them. */
export async function readBills(orders: readonly Waiting[]): Promise<Map<string, Waiting[]>> {
  const bills = new Map(orders.map((order) => [order.baris!, [order]]));
  const under = (parents: Iterable<string>, tables: readonly string[]) =>
    query<Waiting & { induk: string }>(
      `SELECT * FROM tarikan_datang
       WHERE induk IN (SELECT value FROM json_each(?)) AND +tabel IN (SELECT value FROM json_each(?))`,
      [JSON.stringify([...parents]), JSON.stringify(tables)],
    );
  const orderOfLine = new Map<string, string>();
  for (const row of await under(bills.keys(), ['order_items', 'order_discounts'])) {
    bills.get(row.induk)!.push(row);
    if (row.tabel === 'order_items') orderOfLine.set(row.baris!, row.induk);
  }
  for (const row of await under(orderOfLine.keys(), ['order_item_modifiers', 'order_item_components'])) {
    bills.get(orderOfLine.get(row.induk)!)!.push(row);
  }
  return bills;
}

/** By table. */
export function listsIn(waiting: readonly Waiting[]): Record<string, PulledRow[]> {
  const ofTables = groupBy(waiting, ({ tabel }) => tabel);
  return Object.fromEntries([...ofTables].map(([name, some]) => [name, some.flatMap(rowsIn)]));
}

export const forgetWaitingStatement = (waiting: readonly Waiting[]): BatchStatement => ({
  statement: 'DELETE FROM tarikan_datang WHERE nomor IN (SELECT value FROM json_each(?))',
  values: [JSON.stringify(waiting.map(({ nomor }) => nomor))],
});

/** The rows that still wait. */
export async function readWaitingRows(): Promise<PulledTables> {
  return listsIn(await query<Waiting>("SELECT * FROM tarikan_datang WHERE tabel <> '' ORDER BY nomor"));
}

export const forgetWaitingAnswer = () => runBatch([FORGET]);
const FORGET: BatchStatement = { statement: 'DELETE FROM tarikan_datang' };

/** Returns what isn't rows; null if it can't be read. */
async function storeAnswer(
  begin: readonly Piece[],
  coming: AsyncIterator<Piece, unknown>,
  { outletId, place }: Question,
): Promise<string | null> {
  await forgetWaitingAnswer();
  const reader = openReader(await loadPulledColumns());
  let waiting: Piece[] = [];
  // Some rows are read while those before them are stored.
  let storing = Promise.resolve();
  const store = async () => {
    const pieces = waiting;
    waiting = [];
    const [rows] = await Promise.all([reader.read(pieces), storing]);
    storing = runBatch(rows.map(rowsStatement));
    storing.catch(() => undefined);
  };
  try {
    for await (const piece of together(begin, coming)) {
      waiting.push(piece);
      if (waiting.reduce((sum, { length }) => sum + length, 0) >= BYTES_AT_ONCE) await store();
    }
    await store();
    await storing;
    const rest = await reader.end();
    if (rest === null) return null;
    const statement = "INSERT INTO tarikan_datang (tabel, baris, induk, isi) VALUES ('', ?, ?, ?)";
    await runBatch([{ statement, values: [outletId, place, rest] }]);
    return rest;
  } finally {
    reader.close();
  }
}

async function* together(begin: readonly Piece[], coming: AsyncIterator<Piece, unknown>) {
  yield* begin;
  for (let next = await coming.next(); !next.done; next = await coming.next()) yield next.value;
}

/** Beside the screen. Node has no such worker. */
function openReader(columns: PulledColumns) {
  if (typeof Worker === 'undefined') {
    const reader = new AnswerReader(columns);
    return {
      read: async (pieces: readonly Piece[]) => reader.read(pieces),
      end: async () => reader.end(),
      close: () => undefined,
    };
  }
  const worker = new Worker(new URL('./answer.worker.ts', import.meta.url), { type: 'module' });
  const { call, callWith, refuse } = callsTo<ReaderOperation>(worker);
  worker.onerror = () => refuse('Jawaban pusat tidak bisa dibaca. Muat ulang halaman ini lalu coba lagi.');
  void call('begin', columns).catch(() => undefined);
  return {
    read: (pieces: readonly Piece[]) => callWith<RowsText[]>({ transfer: buffersIn(pieces) }, 'read', pieces),
    end: () => call<string | null>('end'),
    close: () => worker.terminate(),
  };
}

/** The rows of bills stand by themselves, to be found with their order. */
const IN_BILLS: ReadonlySet<string> = new Set(['orders', ...ORDER_CHILD_TABLES]);

const rowsStatement = ([table, rows]: RowsText): BatchStatement => ({
  statement: IN_BILLS.has(table)
    ? `INSERT INTO tarikan_datang (tabel, baris, induk, isi)
       SELECT ?, value ->> 'id', COALESCE(value ->> 'order_id', value ->> 'order_item_id'), value
       FROM json_each(CAST(? AS TEXT))`
    : 'INSERT INTO tarikan_datang (tabel, isi) VALUES (?, CAST(? AS TEXT))',
  values: [table, rows],
});

/** Blobs would stay in memory until somebody tidies up. */
function joined(pieces: readonly Piece[]): Piece {
  const all = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  for (const piece of pieces) {
    all.set(piece, end);
    end += piece.length;
  }
  return all;
}
