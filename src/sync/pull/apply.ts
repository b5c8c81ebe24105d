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
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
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
import type { PullCursor } from './cursor';
import { clearCashMutationRejections, reconciliationDecisionStatements } from './decisions';
import { keepsClosedPlaces, openDrawerStatements } from './floor';
import {
  HELD_ROWS_KEY,
  heldRowIdsByTable,
  HOLD_SUMMARY_KEY,
  mergePullRejections,
  readPullRejections,
  selectStillRejectedUnits,
  type HeldPullRow,
  type RefusedUnit,
} from './held-rows';
import { hasKeptSums } from './kept-sums';
import { masterStatements } from './masters';
import { noticeStatements } from './notices';
import { applyPendingPulls, coverageOf, pendingPullStatements, rowsDirtyLocally } from './pending';
import { unitAt, type PulledRow, type PulledTables, type PullStatement } from './statement';
import { sweepRowsGoneAtServer, type Sweep } from './sweep';
import { findRowsMissingHardParents } from './transaction-parents';
import { PLAIN_GUARD_TABLES, TRANSACTION_TABLE_SET } from './transaction-tables';
import { transactionStatements } from './transactions';
import { gotMastersStatement } from './whole-masters';

export interface AppliedPull {
  recordsPulled: number;
  disapu: number;
  /** Rows that couldn't come in, those of earlier pulls included. */
  ditahan: number;
  dilepas: number;
}

/** After a batch that had to be given up, the search for the rows that fail rests. */
const SLOW_PATH_PAUSE_MS = 600_000;

/** The first pull since the app started tries everything again, whatever was refused before. */
let pulledSinceStart = false;
let slowPathOffUntil = 0;
let schema: Promise<{ foreignKeys: ForeignKey[]; references: ChildReferenceMap }> | undefined;

/** Writes one answer of the server, and notes what couldn't be written before the cursor moves on. */
export async function applyPullAnswer(
  outletId: string,
  answer: PulledRow,
  cursor: PullCursor,
  onProgress?: SyncProgress,
): Promise<AppliedPull> {
  const tables = tablesOf(answer);
  const columns = await loadPulledColumns();
  schema ??= readSchema();
  const { foreignKeys, references } = await schema;
  const held = await readPullRejections();
  const retryAll = !pulledSinceStart;
  const leftOutOf = (statements: readonly PullStatement[]) =>
    selectStillRejectedUnits(statements, held, Date.now(), retryAll, TRANSACTION_TABLE_SET);

  // First: what the owner has refused no longer protects a row, nor what belongs to it.
  await runBatch(await noticeStatements(cursor.place, answer));
  const sweep = await sweepRowsGoneAtServer(tables, {
    columns,
    references,
    heldTables: new Set(held.filter(({ unit }) => unit.startsWith('sapu:')).map(({ tabel }) => tabel)),
  });
  keepHeldRows(sweep, leftOutOf(sweep.statements));
  const outlet = answer.outlet ? recordOf(answer.outlet) : undefined;
  const masters = await masterStatements(
    tables,
    outlet,
    { outletId, columns, foreignKeys, references, toBeDeleted: sweep.toBeDeleted },
    onProgress,
  );
  const transactions = await transactionStatements(tables, columns, {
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

  const { checked, skipped } = transactions;
  const summary = {
    pada: nowIso(),
    ditahan: sumOf(masters.checked.ditahan, checked.dilewati),
    dilepas: masters.checked.dilepas,
    tanpaEmail: masters.dilepas.length,
  };
  const all: PullStatement[] = [
    ...sweep.statements,
    ...masters.statements,
    ...transactions.statements,
    settingStatement(HOLD_SUMMARY_KEY, JSON.stringify(summary)),
    ...openDrawerStatements(outletId, answer.laci_terbuka),
    ...reconciliationDecisionStatements(answer.keputusan_tertahan),
    ...storePendingDevicesStatements(answer.perangkat_tertunda),
    ...clearCashMutationRejections(tables.users ?? [], tables.shifts ?? []),
  ];
  const leftOut = leftOutOf(all);
  const executed = all.filter(({ unit }) => unit === undefined || !leftOut.has(unit));
  const books = { all, executed, leftOut, wasSent: (table: string) => table in tables };
  const refused = await write(executed, { ...books, held });

  const missing = await findRowsMissingHardParents(checked);
  const accepted = new Map(
    [...checked.diterima].map(([table, rows]) => [
      table,
      rows.filter((row) => !missing.get(table)?.includes(row)),
    ]),
  );
  const withoutParent = new Map(
    [...new Set([...checked.dilewatiBaris.keys(), ...missing.keys()])].map((table) => [
      table,
      [...(checked.dilewatiBaris.get(table) ?? []), ...(missing.get(table) ?? [])],
    ]),
  );
  await runBatch(
    pendingPullStatements({
      statements: all,
      leftOut,
      refused,
      entries: transactions.entries,
      withoutParent,
      accepted,
      withoutReference: checked.menyusul,
      unsentHere: await rowsDirtyLocally(accepted, PLAIN_GUARD_TABLES),
    }),
  );
  const nowHeld = mergePullRejections({ ...books, refused }, held, TRANSACTION_TABLE_SET, nowIso());
  const isMaster = ({ tabel }: HeldPullRow) => !TRANSACTION_TABLE_SET.has(tabel);
  const isWhole =
    totalOf(masters.checked.ditahan) === 0 && !nowHeld.some(isMaster) && !(await keepsClosedPlaces(tables));
  await runBatch([
    ...(nowHeld.length + held.length > 0 ? [settingStatement(HELD_ROWS_KEY, JSON.stringify(nowHeld))] : []),
    ...(tables.users ? [await heldEmailsStatement(masters.dilepas)] : []),
    ...(tables.menu_items ? [gotMastersStatement(isWhole)] : []),
  ]);
  if (refused.length > 0) {
    console.warn('[sync] baris pusat ditolak basis data perangkat dan ditahan', refused);
  }
  if (shouldHoldTransactionCursor(executed, refused, held)) {
    console.info('[sync] kursor transaksi ditahan satu putaran karena ada baris master yang baru ditolak');
    cursor.hold();
  }
  if (await hasKeptSums(tables)) cursor.hold();
  const parked = new Set(skipped.parked);
  cursor.passOver({ parked: skipped.parked, waiting: [...skipped.all].some((id) => !parked.has(id)) });
  await cursor.moveTo(answer.server_time);
  if (transactions.entries.some(({ jenis }) => jenis === 'pernyataan')) {
    await applyPendingPulls(coverageOf(all, new Map()), retryAll);
  }
  if (tables.orders?.some(({ payment_method }) => payment_method === SPLIT_METHOD)) await isiBagianTarikan();
  return {
    recordsPulled: all.filter(({ tabel, baris, isi }) => tabel && baris && isi).length,
    disapu: sweep.total,
    ditahan: totalOf(summary.ditahan) + nowHeld.length,
    dilepas: totalOf(summary.dilepas),
  };
}

async function heldEmailsStatement(released: readonly ReleasedEmail[]): Promise<BatchStatement> {
  const emails = buildHeldEmailMap(released, await readHeldEmails(), await userIdsWithoutEmail());
  return settingStatement(HELD_EMAILS_KEY, JSON.stringify(emails));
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
    const refused = await runInBoundedBatches(executed, Date.now() < slowPathOffUntil);
    pulledSinceStart = true;
    return refused;
  } catch (error) {
    if (error instanceof GalatBatchBertahan) {
      slowPathOffUntil = Date.now() + SLOW_PATH_PAUSE_MS;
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
    throw error;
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

async function readSchema(): Promise<{ foreignKeys: ForeignKey[]; references: ChildReferenceMap }> {
  return { foreignKeys: await readForeignKeys(), references: await buildChildReferenceMap() };
}

/** The lists of the answer; what isn't one says nothing. */
function tablesOf(answer: PulledRow): PulledTables {
  return Object.fromEntries(
    Object.entries(answer)
      .filter(([, value]) => Array.isArray(value))
      .map(([table, value]) => [table, listOf(value)]),
  );
}

function listOf(value: unknown): PulledRow[] {
  return Array.isArray(value) ? value.map(recordOf) : [];
}

function sumOf(...counts: Record<string, number>[]): Record<string, number> {
  const sum: Record<string, number> = {};
  for (const [table, by] of counts.flatMap(Object.entries)) count(sum, table, by);
  return sum;
}
