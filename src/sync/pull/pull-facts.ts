import { query } from '@/db/background';
import {
  buildChildReferenceMap,
  readForeignKeys,
  type ChildReferenceMap,
  type ForeignKey,
} from '@/db/foreign-keys';
import { recordOf, textOf } from '@/lib/parse-object';
import { findPulledBills, type PulledBills } from '@/sync/bills/pulled-bills';
import { loadPulledColumns, type PulledColumns } from '@/sync/ground/pulled-columns';
import type { PullCursor } from './cursor';
import { readHeldBills, withRowsOf, type HeldBill } from './held-bills';
import { readPullHoldStatus, type HeldPullRow, type PullHoldStatus } from './held-rows';
import { withKeptSums } from './kept-sums';
import { conflictKeyOf, type PulledRow, type PulledTables } from '@/sync/ground/statement';
import { divideUnfinished } from './unfinished-orders';
import { isFirstPullSinceStart } from './write-plan';

/** What the server was asked for. */
export interface PullQuestion {
  cursor: PullCursor;
  /** All lists of master data, also those that haven't changed. */
  wantsWhole: boolean;
}

interface Schema {
  foreignKeys: ForeignKey[];
  references: ChildReferenceMap;
}

/** One answer of the server, and what this tablet knows before it takes anything from it. */
export interface PullFacts extends PullQuestion, Schema {
  outletId: string;
  answer: PulledRow;
  isLastPart: boolean;
  /** The lists of the answer, without rows that have no key, and with the bills that had waited for their turn. */
  tables: PulledTables;
  /** Orders that wait for the last part. */
  unfinished: PulledTables;
  /** Of those, the lists that differ from what came last. */
  lists: PulledTables;
  columns: PulledColumns;
  /** What the pull before couldn't take in. */
  before: PullHoldStatus | null;
  held: readonly HeldPullRow[];
  bills: PulledBills;
  heldBills: readonly HeldBill[];
  /** Whatever was refused or waits is tried again. */
  retryAll: boolean;
}

let schema: Schema | undefined;

export async function readPullFacts(
  outletId: string,
  answer: PulledRow,
  { cursor, wantsWhole }: PullQuestion,
): Promise<PullFacts> {
  const sent = tablesOf(answer);
  const retryAll = isFirstPullSinceStart();
  const isLastPart = answer.masih_ada !== true;
  const heldBills = await readHeldBills(sent, { retryAll, isLastPart });
  const { finished, unfinished } = isLastPart
    ? { finished: sent, unfinished: {} }
    : await divideUnfinished(sent);
  const tables = withRowsOf(heldBills, finished);
  // Without a place everything comes anew.
  const lists = cursor.place === '' ? tables : await withKeptSums(tables, !answer.outlet);
  const columns = await loadPulledColumns();
  const { foreignKeys, references } = (schema ??= await readSchema());
  const before = await readPullHoldStatus(query);
  return {
    outletId,
    answer,
    isLastPart,
    cursor,
    wantsWhole,
    tables,
    unfinished,
    lists,
    columns,
    foreignKeys,
    references,
    before,
    held: before?.ditolak ?? [],
    bills: await findPulledBills(lists),
    heldBills,
    retryAll,
  };
}

/** The lists that tell what is gone: a row without its key may be any. */
export function completeLists({ tables, answer }: PullFacts): PulledTables {
  const isComplete = ([table, rows]: [string, unknown]) =>
    (rows as unknown[]).length === (answer[table] as unknown[] | undefined)?.length;
  return Object.fromEntries(Object.entries(tables).filter(isComplete));
}

async function readSchema(): Promise<Schema> {
  return { foreignKeys: await readForeignKeys(), references: await buildChildReferenceMap() };
}

/** A row without its key would come in anew with each pull. */
function tablesOf(answer: PulledRow): PulledTables {
  const lists = Object.entries(answer).filter((entry): entry is [string, unknown[]] =>
    Array.isArray(entry[1]),
  );
  const isWhole = (table: string) => (row: PulledRow) =>
    conflictKeyOf(table).every((column) => textOf(row[column]));
  return Object.fromEntries(lists.map(([table, rows]) => [table, rows.map(recordOf).filter(isWhole(table))]));
}
