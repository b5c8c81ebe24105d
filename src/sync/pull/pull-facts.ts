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
import { withKeptDebts } from './kept-debts';
import { conflictKeyOf, type PulledRow, type PulledTables } from '@/sync/ground/statement';
import { isFirstPullSinceStart } from './write-plan';

interface Schema {
  foreignKeys: ForeignKey[];
  references: ChildReferenceMap;
}

/** One answer of the server, and what this tablet knows before it takes anything from it. */
export interface PullFacts extends Schema {
  outletId: string;
  answer: PulledRow;
  cursor: PullCursor;
  /** The lists of the answer, without rows that have no key, and with the bills that are tried again. */
  tables: PulledTables;
  /** The same with the debts whose sum had come too soon. */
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
  cursor: PullCursor,
): Promise<PullFacts> {
  const sent = tablesOf(answer);
  const retryAll = isFirstPullSinceStart();
  const heldBills = await readHeldBills(sent, retryAll);
  const tables = withRowsOf(heldBills, sent);
  // Without a place everything comes anew.
  const lists = cursor.place === '' ? tables : await withKeptDebts(tables);
  const columns = await loadPulledColumns();
  const { foreignKeys, references } = (schema ??= await readSchema());
  const before = await readPullHoldStatus(query);
  return {
    outletId,
    answer,
    cursor,
    tables,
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
