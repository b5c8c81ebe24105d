import { settingUpsertStatement } from '@/db/settings';
import { count } from '@/lib/counts';
import { recordOf, textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { storePendingDevicesStatements } from '@/sync/ground/pending-money';
import type { SyncProgress } from '@/sync/push/push.service';
import { clearCashMutationRejections } from './decisions';
import { doubledRefundStatements } from '@/sync/crossed/doubled-refunds';
import { openDrawerStatements } from './floor';
import { heldRowIdsByTable, HOLD_SUMMARY_KEY, selectStillRejectedUnits } from './held-rows';
import { lateMovementStatements } from './late-movements';
import { masterStatements, type PulledMasters } from './masters';
import { completeLists, type PullFacts } from './pull-facts';
import type { PullStatement } from '@/sync/ground/statement';
import { sweepRowsGoneAtServer, type Sweep } from './sweep';
import { TRANSACTION_TABLE_SET } from './transaction-tables';
import { transactionStatements, type PulledTransactions } from './transactions';

/** Everything that one answer would change here. */
export interface PullPlan {
  sweep: Sweep;
  masters: PulledMasters;
  transactions: PulledTransactions;
  /** Rows that can't come in since their parents are missing, and references that come in empty, by table. */
  withoutParent: Record<string, number>;
  released: Record<string, number>;
  all: readonly PullStatement[];
  /** Units that would only be refused again. */
  leftOut: ReadonlySet<string>;
  executed: readonly PullStatement[];
}

/** Reads only. What the server has no longer goes first, then come master data and what names it. */
export async function planPull(facts: PullFacts, onProgress?: SyncProgress): Promise<PullPlan> {
  const { outletId, answer, tables, lists, columns, held, before } = facts;
  const figuresCame = serverNowIso();
  const sweep = await planSweep(facts);
  const masters = await masterStatements(
    lists,
    answer.outlet ? recordOf(answer.outlet) : undefined,
    { ...facts, toBeDeleted: sweep.toBeDeleted, figuresCame },
    onProgress,
  );
  const transactions = await transactionStatements(
    lists,
    columns,
    {
      mastersPresent: new Map(
        [...masters.checked.diterima].map(([table, rows]) => [
          table,
          new Set(rows.map(({ id }) => textOf(id))),
        ]),
      ),
      toBeDeleted: sweep.toBeDeleted,
      held: heldRowIdsByTable(masters.statements, held),
    },
    facts.bills,
  );
  onProgress?.('orders', 'Nota & transaksi', transactions.statements.length);
  onProgress?.('sapu', 'Data lama yang sudah dihapus pusat', sweep.total);

  // Master data that didn't come again is as it was.
  const unchanged = (counts: Record<string, number> = {}) =>
    Object.fromEntries(
      Object.entries(counts).filter(([table]) => !(table in tables) && !TRANSACTION_TABLE_SET.has(table)),
    );
  const withoutParent = sumOf(
    unchanged(before?.ditahan),
    masters.checked.ditahan,
    transactions.checked.dilewati,
  );
  const released = sumOf(unchanged(before?.dilepas), masters.checked.dilepas);
  const summary = {
    pada: nowIso(),
    ditahan: withoutParent,
    dilepas: released,
    tanpaEmail: tables.users ? masters.dilepas.length : (before?.tanpaEmail ?? 0),
  };
  const isMove = ({ tabel }: PullStatement) => tabel === 'stock_mutations';
  const late = await lateMovementStatements(lists.stock_mutations ?? [], figuresCame);
  const moves = transactions.statements.filter(isMove);
  const all: PullStatement[] = [
    ...sweep.statements,
    ...masters.statements,
    // Should the battery die between them, the stock would move once more with the next pull.
    ...(late.length > 0 ? inOneGo([...late, ...moves]) : moves),
    ...(await doubledRefundStatements(lists.cash_mutations)),
    ...transactions.statements.filter((statement) => !isMove(statement)),
    settingUpsertStatement(HOLD_SUMMARY_KEY, JSON.stringify(summary)),
    ...openDrawerStatements(outletId, answer.laci_terbuka),
    ...storePendingDevicesStatements(answer.perangkat_tertunda),
    ...clearCashMutationRejections(tables.users ?? [], tables.shifts ?? []),
  ];
  const leftOut = leftOutOf(all, facts);
  const executed = all.filter(({ unit }) => unit === undefined || !leftOut.has(unit));
  return { sweep, masters, transactions, withoutParent, released, all, leftOut, executed };
}

function inOneGo(statements: readonly PullStatement[]): PullStatement[] {
  const last = statements.length - 1;
  return statements.map((one, index) => (index < last ? { ...one, bersambung: true } : one));
}

async function planSweep(facts: PullFacts): Promise<Sweep> {
  const sweep = await sweepRowsGoneAtServer(completeLists(facts), {
    columns: facts.columns,
    references: facts.references,
    heldTables: new Set(facts.held.filter(({ unit }) => unit.startsWith('sapu:')).map(({ tabel }) => tabel)),
  });
  // Rows whose removal is left out still stand as parents.
  for (const unit of leftOutOf(sweep.statements, facts)) {
    const [, table, id] = /^sapu:([^:]+):(.+)$/.exec(unit) ?? [];
    if (table && id) sweep.toBeDeleted.get(table)?.delete(id);
  }
  return sweep;
}

function leftOutOf(statements: readonly PullStatement[], { held, retryAll }: PullFacts): Set<string> {
  return selectStillRejectedUnits(statements, held, Date.now(), retryAll, TRANSACTION_TABLE_SET);
}

function sumOf(...counts: Record<string, number>[]): Record<string, number> {
  const sum: Record<string, number> = {};
  for (const [table, by] of counts.flatMap(Object.entries)) count(sum, table, by);
  return sum;
}
