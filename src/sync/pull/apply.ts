import { runBatch } from '@/db/background';
import { GalatBatchBertahan, type BatchStatement } from '@/db/database';
import {
  buildChildReferenceMap,
  readForeignKeys,
  type ChildReferenceMap,
  type ForeignKey,
} from '@/db/foreign-keys';
import { isiBagianTarikan } from '@/db/pembayaran-nota';
import { settingStatement } from '@/db/settings';
import { count, totalOf } from '@/lib/counts';
import { recordOf, textOf } from '@/lib/parse-object';
import { technicalTextOf } from '@/lib/message-of';
import { nowIso } from '@/lib/time';
import {
  buildHeldEmailMap,
  HELD_EMAILS_KEY,
  readHeldEmails,
  userIdsWithoutEmail,
  type ReleasedEmail,
} from '@/services/accounts/email-akun';
import { loadPulledColumns } from '@/sync/pulled-columns';
import { storePendingDevicesStatements } from '@/sync/push/pending-money';
import type { SyncProgress } from '@/sync/push/push.service';
import { runInBoundedBatches } from './bounded-batches';
import { findCrowdedOutDishes, tellOfCrowdedOutDishes } from './crowded-out-dishes';
import type { PullCursor } from './cursor';
import { clearCashMutationRejections, reconciliationDecisionStatements } from './decisions';
import { keepsClosedPlaces, openDrawerStatements } from './floor';
import {
  HELD_ROWS_KEY,
  heldRowIdsByTable,
  HOLD_SUMMARY_KEY,
  isWithin,
  mergePullRejections,
  readPullHoldStatus,
  selectStillRejectedUnits,
  type HeldPullRow,
  type RefusedUnit,
} from './held-rows';
import { explainLocalRejection } from './held-rows-texts';
import { keptSumsStatement, withKeptSums } from './kept-sums';
import { masterStatements } from './masters';
import { noticeStatements } from './notices';
import { applyPendingPulls, coverageOf, pendingPullStatements, rowsDirtyLocally } from './pending';
import { conflictKeyOf, unitAt, type PulledRow, type PulledTables, type PullStatement } from './statement';
import { sweepRowsGoneAtServer, type Sweep } from './sweep';
import { findRowsMissingHardParents } from './transaction-parents';
import { PLAIN_GUARD_TABLES, TRANSACTION_TABLE_SET } from './transaction-tables';
import { transactionStatements } from './transactions';
import { gotSomeMastersStatements, gotWholeMastersStatement } from './whole-masters';

export interface AppliedPull {
  recordsPulled: number;
  disapu: number;
  /** Rows that couldn't come in, those of earlier pulls included. */
  ditahan: number;
  dilepas: number;
}

/** What the server was asked for. */
export interface PullQuestion {
  cursor: PullCursor;
  /** All lists of master data, also those that haven't changed. */
  wantsWhole: boolean;
}

export const PESAN_TARIKAN_GAGAL = 'Data dari pusat belum bisa diterapkan';
/** After a batch that had to be given up, the search for the rows that fail rests. */
const SLOW_PATH_PAUSE_MS = 600_000;

/** The first pull since the app started tries everything again, whatever was refused before. */
let pulledSinceStart = false;
let slowPathOffSince = 0;
let schema: Schema | undefined;

interface Schema {
  foreignKeys: ForeignKey[];
  references: ChildReferenceMap;
}

/** Writes one answer of the server, and notes what couldn't be written before the cursor moves on. */
export async function applyPullAnswer(
  outletId: string,
  answer: PulledRow,
  { cursor, wantsWhole }: PullQuestion,
  onProgress?: SyncProgress,
): Promise<AppliedPull> {
  const tables = tablesOf(answer);
  // Without a place everything comes anew.
  const lists = cursor.place === '' ? tables : await withKeptSums(tables);
  const columns = await loadPulledColumns();
  const { foreignKeys, references } = (schema ??= await readSchema());
  const before = await readPullHoldStatus();
  const held = before?.ditolak ?? [];
  const retryAll = !pulledSinceStart;
  const leftOutOf = (statements: readonly PullStatement[]) =>
    selectStillRejectedUnits(statements, held, Date.now(), retryAll, TRANSACTION_TABLE_SET);

  // First: what the owner has refused no longer protects a row, nor what belongs to it. And what the owner has
  // settled by hand waits no longer: the server's copy of it may come with the decision, and only once.
  await runBatch([
    ...(await noticeStatements(cursor, answer)),
    ...reconciliationDecisionStatements(answer.keputusan_tertahan),
  ]);
  const sweep = await sweepRowsGoneAtServer(completeOf(tables, answer), {
    columns,
    references,
    heldTables: new Set(held.filter(({ unit }) => unit.startsWith('sapu:')).map(({ tabel }) => tabel)),
  });
  keepHeldRows(sweep, leftOutOf(sweep.statements));
  const outlet = answer.outlet ? recordOf(answer.outlet) : undefined;
  const masters = await masterStatements(
    lists,
    outlet,
    { outletId, columns, foreignKeys, references, toBeDeleted: sweep.toBeDeleted },
    onProgress,
  );
  const transactions = await transactionStatements(lists, columns, {
    mastersPresent: new Map(
      [...masters.checked.diterima].map(([table, rows]) => [
        table,
        new Set(rows.map(({ id }) => textOf(id))),
      ]),
    ),
    toBeDeleted: sweep.toBeDeleted,
    held: heldRowIdsByTable(masters.statements, held),
  });
  onProgress?.('orders', 'Nota & transaksi', transactions.statements.length);
  onProgress?.('sapu', 'Data lama yang sudah dihapus pusat', sweep.total);

  const { checked } = transactions;
  // Master data that didn't come again is as it was.
  const unchanged = (counts: Record<string, number> = {}) =>
    Object.fromEntries(
      Object.entries(counts).filter(([table]) => !(table in tables) && !TRANSACTION_TABLE_SET.has(table)),
    );
  const summary = {
    pada: nowIso(),
    ditahan: sumOf(unchanged(before?.ditahan), masters.checked.ditahan, checked.dilewati),
    dilepas: sumOf(unchanged(before?.dilepas), masters.checked.dilepas),
    tanpaEmail: tables.users ? masters.dilepas.length : (before?.tanpaEmail ?? 0),
  };
  const all: PullStatement[] = [
    ...sweep.statements,
    ...masters.statements,
    ...transactions.statements,
    settingStatement(HOLD_SUMMARY_KEY, JSON.stringify(summary)),
    ...openDrawerStatements(outletId, answer.laci_terbuka),
    ...storePendingDevicesStatements(answer.perangkat_tertunda),
    ...clearCashMutationRejections(tables.users ?? [], tables.shifts ?? []),
  ];
  const leftOut = leftOutOf(all);
  const executed = all.filter(({ unit }) => unit === undefined || !leftOut.has(unit));
  const books = { all, executed, leftOut, wasSent: (table: string) => table in tables };
  const crowdedOut = await findCrowdedOutDishes(tables);
  const refused = await write(executed, { ...books, held });
  await tellOfCrowdedOutDishes(crowdedOut);
  const { ditahan, dilepas } = masters.checked;
  const skipped = totalOf(checked.dilewati);
  noteCounts(`${skipped} baris dilewati karena induknya tidak ada di perangkat ini`, checked.dilewati);
  noteCounts('tarikan menahan baris yang induknya tidak ada', sumOf(ditahan, checked.dilewati), dilepas);
  noteCounts('data yang sudah tidak ada di pusat dibersihkan', sweep.dihapus, sweep.dinonaktifkan);

  const missing = await findRowsMissingHardParents(checked);
  const accepted = new Map(
    [...checked.diterima].map(([table, rows]) => [
      table,
      rows.filter((row) => !missing.get(table)?.includes(row)),
    ]),
  );
  await runBatch(
    pendingPullStatements({
      statements: all,
      leftOut,
      refused,
      entries: transactions.entries,
      withoutParent: [...checked.dilewatiBaris, ...missing],
      accepted,
      withoutReference: checked.menyusul,
      unsentHere: await rowsDirtyLocally(accepted, PLAIN_GUARD_TABLES),
    }),
  );
  const nowHeld = mergePullRejections({ ...books, refused }, held, TRANSACTION_TABLE_SET, nowIso());
  const isMaster = ({ tabel }: HeldPullRow) => !TRANSACTION_TABLE_SET.has(tabel);
  const isComplete =
    totalOf(masters.checked.ditahan) === 0 && !nowHeld.some(isMaster) && !(await keepsClosedPlaces(tables));
  await runBatch([
    ...(nowHeld.length + held.length > 0 ? [settingStatement(HELD_ROWS_KEY, JSON.stringify(nowHeld))] : []),
    ...(tables.users ? [await heldEmailsStatement(masters.dilepas)] : []),
    ...(wantsWhole && tables.menu_items
      ? [gotWholeMastersStatement(isComplete)]
      : gotSomeMastersStatements(isComplete)),
    await keptSumsStatement(lists),
  ]);
  if (refused.length > 0) {
    console.warn('[sync] baris pusat ditolak basis data perangkat dan ditahan', refused);
  }
  if (shouldHoldTransactionCursor(executed, refused, held)) {
    console.info('[sync] kursor transaksi ditahan satu putaran karena ada baris master yang baru ditolak');
    cursor.hold();
  }
  await cursor.passOver(tables.orders ?? [], checked.indukBelumAda);
  const hasOlder = transactions.entries.some(({ jenis }) => jenis === 'pernyataan');
  if (hasOlder) await applyPendingPulls(coverageOf(all, new Map()), retryAll);
  // The orders come only once. At the app's start, all are looked through: it may have died at this very place.
  await isiBagianTarikan(
    retryAll || hasOlder ? undefined : (accepted.get('orders') ?? []).map(({ id }) => textOf(id)),
  );
  await cursor.moveTo(answer.server_time);
  return {
    recordsPulled: new Set(all.flatMap(({ isi }) => (isi && !Array.isArray(isi) ? [isi] : []))).size,
    disapu: sweep.total,
    ditahan: totalOf(summary.ditahan) + nowHeld.length,
    dilepas: totalOf(summary.dilepas),
  };
}

async function heldEmailsStatement(released: readonly ReleasedEmail[]): Promise<BatchStatement> {
  const emails = buildHeldEmailMap(released, await readHeldEmails(), await userIdsWithoutEmail());
  return settingStatement(HELD_EMAILS_KEY, JSON.stringify(emails));
}

/** For whoever looks into what a tablet lacks. */
function noteCounts(text: string, ...counts: Record<string, number>[]): void {
  if (counts.some((rows) => totalOf(rows) > 0)) console.info(`[sync] ${text}`, ...counts);
}

interface Books {
  all: readonly PullStatement[];
  executed: readonly PullStatement[];
  leftOut: ReadonlySet<string>;
  wasSent: (table: string) => boolean;
  held: readonly HeldPullRow[];
}

async function write(executed: readonly PullStatement[], books: Books): Promise<RefusedUnit[]> {
  try {
    const refused = await runInBoundedBatches(
      executed,
      isWithin(Date.now(), slowPathOffSince, SLOW_PATH_PAUSE_MS),
    );
    pulledSinceStart = true;
    return refused;
  } catch (error) {
    if (error instanceof GalatBatchBertahan) {
      slowPathOffSince = Date.now();
      pulledSinceStart = true;
      const held = mergePullRejections(
        { ...books, refused: error.ditolak },
        books.held,
        TRANSACTION_TABLE_SET,
        nowIso(),
        true,
      );
      await runBatch([settingStatement(HELD_ROWS_KEY, JSON.stringify(held))]).catch(() => undefined);
    }
    const reason = technicalTextOf(error);
    if (!/constraint failed/i.test(reason)) throw error;
    throw new Error(`${PESAN_TARIKAN_GAGAL}: ${explainLocalRejection(reason)}`, { cause: error });
  }
}

/** An order whose lines name a refused product would miss them for good. */
function shouldHoldTransactionCursor(
  executed: readonly PullStatement[],
  refused: readonly RefusedUnit[],
  held: readonly HeldPullRow[],
): boolean {
  const units = new Set(refused.map(({ unit }) => unit));
  const known = new Set(held.map(({ unit }) => unit));
  const failed = executed.filter((statement, index) => units.has(unitAt(statement, index)));
  const isTransaction = ({ tabel }: PullStatement) => TRANSACTION_TABLE_SET.has(tabel ?? '');
  return (
    failed.some(isTransaction) &&
    failed.some(
      (statement) =>
        !isTransaction(statement) &&
        statement.baris &&
        statement.unit &&
        !statement.unit.startsWith('sapu') &&
        !known.has(statement.unit),
    )
  );
}

/** Rows whose removal is put off still stand as parents. */
function keepHeldRows(sweep: Sweep, leftOut: ReadonlySet<string>): void {
  for (const unit of leftOut) {
    const [, table, id] = /^sapu:([^:]+):(.+)$/.exec(unit) ?? [];
    if (table && id) sweep.toBeDeleted.get(table)?.delete(id);
  }
}

async function readSchema(): Promise<Schema> {
  return { foreignKeys: await readForeignKeys(), references: await buildChildReferenceMap() };
}

/** The lists of the answer. A row without its key would come in anew with each pull. */
function tablesOf(answer: PulledRow): PulledTables {
  const lists = Object.entries(answer).filter((entry): entry is [string, unknown[]] =>
    Array.isArray(entry[1]),
  );
  const isWhole = (table: string) => (row: PulledRow) =>
    conflictKeyOf(table).every((column) => textOf(row[column]));
  return Object.fromEntries(lists.map(([table, rows]) => [table, rows.map(recordOf).filter(isWhole(table))]));
}

/** The lists that tell what is gone: a row without its key may be any. */
function completeOf(tables: PulledTables, answer: PulledRow): PulledTables {
  const isComplete = ([table, rows]: [string, unknown]) =>
    (rows as unknown[]).length === (answer[table] as unknown[]).length;
  return Object.fromEntries(Object.entries(tables).filter(isComplete));
}

function sumOf(...counts: Record<string, number>[]): Record<string, number> {
  const sum: Record<string, number> = {};
  for (const [table, by] of counts.flatMap(Object.entries)) count(sum, table, by);
  return sum;
}
