import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { isiBagianTarikan } from '@/db/pembayaran-nota';
import { settingUpsertStatement } from '@/db/settings';
import { totalOf } from '@/lib/counts';
import { textOf } from '@/lib/parse-object';
import {
  buildHeldEmailMap,
  HELD_EMAILS_KEY,
  readHeldEmails,
  userIdsWithoutEmail,
  type ReleasedEmail,
} from '@/services/accounts/email-akun';
import { rowsOfApprovedPeopleStatements } from '@/sync/push/approved-people';
import { salesOfApprovedStatements } from '@/sync/push/approved-dishes';
import type { SyncProgress } from '@/sync/push/push.service';
import { guestsWhoLeftStatements } from '@/services/order/ground/possible-guests';
import { tellLostDeposits } from '@/sync/crossed/lost-deposits';
import { backToGameStatements } from '@/sync/bills/back-to-game';
import { correctNotices } from '@/sync/bills/correct-notices';
import { joinPulledBills, type RefusedBills } from '@/sync/bills/join-pulled-bills';
import { noteLeftOutDishes } from '@/sync/bills/pulled-bills';
import { joinPulledRows } from '@/sync/rows/join-pulled-rows';
import { tellOutpaidDishes } from '@/sync/bills/outpaid-bills';
import { keepPaidLines, noteMovedPaidLines } from '@/sync/bills/paid-lines';
import { followPassedDishes, noteUnpaidDishes } from '@/sync/bills/passed-dishes';
import { tellCrossedMoney } from '@/sync/crossed/money';
import { giveWayAfterRestore, hasStaleMarks } from './after-restore';
import type { PullCursor } from './cursor';
import { findExistingIds } from './existing';
import { takeOutDoubledReturns } from '@/sync/crossed/returned-goods';
import { giveBackPoints } from '@/sync/crossed/returned-points';
import { settleCrossedChanges } from '@/sync/crossed/halves';
import { reconciliationDecisionStatements } from './decisions';
import { reopenPlacesWithGuests } from './floor';
import { heldBillStatements, withHeldBills } from './held-bills';
import { HELD_ROWS_KEY, type HeldPullRow, type RefusedUnit } from './held-rows';
import { keptDebtsStatements } from './kept-debts';
import { noticeStatements } from './notices';
import { applyPendingPulls, coverageOf, pendingPullStatements, rowsDirtyLocally } from './pending';
import { planPull, type PullPlan } from './plan';
import { readPullFacts, type PullFacts } from './pull-facts';
import { newsAmong } from './news';
import { unitAt, type PulledRow, type PulledTables, type PullStatement } from '@/sync/ground/statement';
import {
  checkPulledParents,
  findRowsMissingHardParents,
  hasLostTwins,
  type CheckedTransactions,
} from './transaction-parents';
import { PLAIN_GUARD_TABLES, TRANSACTION_TABLE_SET, type TransactionTable } from './transaction-tables';
import { discountsLeftBehindStatements, discountsOfKnownLines } from './order-children';
import { keepRefundedSales, withOrderNumber } from './orders';
import { forgetRefusedPayments } from './refused-payments';
import { heldAfter, writePlan } from './write-plan';

export interface AppliedPull {
  recordsPulled: number;
  disapu: number;
  /** Rows that couldn't come in, those of earlier pulls included. */
  ditahan: number;
  dilepas: number;
}

type AcceptedRows = ReadonlyMap<TransactionTable, readonly PulledRow[]>;

/** What has come in, and what this database refuses. */
interface WrittenAnswer {
  refused: readonly RefusedUnit[];
  bills: Awaited<ReturnType<typeof joinBills>>;
}

/**
 * Writes one answer of the server, and notes what couldn't be written before the cursor moves on. What may become of a
 * row stands in the README beside this file. The tablet may be switched off at any moment: the next answer brings all of
 * this one again, so what each step finds must still be there then, or be noted before it goes.
 */
export async function applyPullAnswer(
  outletId: string,
  answer: PulledRow,
  cursor: PullCursor,
  onProgress?: SyncProgress,
): Promise<AppliedPull> {
  const facts = await readPullFacts(outletId, answer, cursor);
  const plan = await look(facts, onProgress);
  const arriving = await findArriving(facts);
  const written = await write(facts, plan);
  await follow(facts, arriving);
  return keepBooks(facts, plan, written);
}

/** Of a long answer, what comes ahead of its news: what all of it means for money and guests can't be told before these. */
export async function applyAhead(
  outletId: string,
  part: PulledRow,
  cursor: PullCursor,
  onProgress?: SyncProgress,
): Promise<AppliedPull> {
  const facts = await readPullFacts(outletId, part, cursor);
  const plan = await look(facts, onProgress);
  return keepBooks(facts, plan, await write(facts, plan));
}

/** What would change, and what nobody could tell any more once it has. */
async function look(facts: PullFacts, onProgress?: SyncProgress): Promise<PullPlan> {
  await followDecisions(facts);
  await giveWayAfterRestore(facts.tables);
  const plan = await planPull(facts, onProgress);
  await noteLeftOutDishes(facts.lists);
  await noteUnpaidDishes(facts.tables);
  await noteMovedPaidLines(facts.lists);
  return plan;
}

async function write(facts: PullFacts, plan: PullPlan): Promise<WrittenAnswer> {
  const refused = await writePlan(plan);
  await keepPaidLines();
  await tellOutpaidDishes(facts.tables);
  const bills = await joinBills(facts);
  await joinPulledRows(facts.tables);
  await runBatch([
    ...discountsLeftBehindStatements(facts.tables),
    ...(await guestsWhoLeftStatements(query)),
    ...(await backToGameStatements(facts.tables)),
  ]);
  return { refused, bills };
}

/**
 * What others have done, however long ago. What stands in a first answer, or in the first one after a backup was restored,
 * they have put right; and what this tablet has sent itself comes back. A drawer that nobody here has known was counted
 * where it stands: of a till that sends its years, what was taken out of it comes after the drawer and its sales.
 */
async function findArriving({ tables, columns, cursor }: PullFacts): Promise<PulledTables> {
  if (cursor.place === '' || (await hasStaleMarks())) return {};
  const { orders = [], shifts = [] } = tables;
  const named = [...shifts.map(({ id }) => id), ...orders.map(({ shift_id }) => shift_id)];
  const known = await findExistingIds('shifts', [...new Set(named.map(textOf))]);
  const sales = orders
    .filter(({ shift_id }) => known.has(textOf(shift_id)))
    .map(({ id, status, shift_id }) => ({ id, status, shift_id }));
  const drawers = shifts.filter(({ id }) => known.has(textOf(id))).map(({ id, status }) => ({ id, status }));
  return {
    ...tables,
    orders: await newsAmong(columns, 'orders', sales),
    shifts: await newsAmong(columns, 'shifts', drawers),
  };
}

/** What all that stands here by now means for money, goods and guests. */
async function follow({ tables }: PullFacts, arriving: PulledTables): Promise<void> {
  await keepRefundedSales();
  await tellLostDeposits();
  await followPassedDishes(tables);
  await correctNotices();
  await forgetRefusedPayments();
  await takeOutDoubledReturns(tables);
  await giveBackPoints(tables);
  await settleCrossedChanges();
  await tellCrossedMoney(tables, arriving);
}

/** What couldn't come in waits here, and the next answer begins after this one. */
async function keepBooks(
  facts: PullFacts,
  plan: PullPlan,
  { refused, bills }: WrittenAnswer,
): Promise<AppliedPull> {
  const { cursor, answer, tables } = facts;
  tellCounts(plan);
  const accepted = await keepWhatWaits(plan, refused);
  const held = await rememberHeldRows(plan, facts, refused, bills.refused);
  if (shouldHoldCursor(plan.executed, refused, facts.held)) {
    console.info('[sync] kursor transaksi ditahan satu putaran karena ada baris master yang baru ditolak');
    cursor.hold();
  }
  if (await hasLostTwins(plan.transactions.checked)) cursor.hold();
  await cursor.passOver(tables.orders ?? [], plan.transactions.checked.indukBelumAda);
  await cursor.passOver([], bills.indukBelumAda);
  await bringInOlderRows(plan, facts, [
    ...(accepted.get('orders') ?? []).map(({ id }) => textOf(id)),
    ...facts.bills.joined,
  ]);
  await cursor.moveTo(answer.server_time);
  return {
    recordsPulled: new Set(plan.all.flatMap(({ isi }) => (isi && !Array.isArray(isi) ? [isi] : []))).size,
    disapu: plan.sweep.total,
    ditahan: totalOf(plan.withoutParent) + held.length,
    dilepas: totalOf(plan.released),
  };
}

/**
 * First: what the owner has refused no longer protects a row, nor what belongs to it. And what the owner has settled
 * by hand waits no longer: the server's copy of it may come with the decision, and only once.
 */
async function followDecisions({ cursor, answer, tables }: PullFacts): Promise<void> {
  await runBatch([
    ...(await salesOfApprovedStatements(tables)),
    ...(await rowsOfApprovedPeopleStatements(tables)),
    ...(await noticeStatements(cursor, answer)),
    ...reconciliationDecisionStatements(answer.keputusan_tertahan),
  ]);
}

/** Gives those that this database refuses, and the dishes, tables and people that they name and that aren't here yet. */
async function joinBills({
  bills,
  lists,
  columns,
}: PullFacts): Promise<Pick<CheckedTransactions, 'indukBelumAda'> & { refused: RefusedBills }> {
  const ofBills = (rows: readonly PulledRow[] = [], column = 'id') =>
    rows.filter((row) => bills.joined.has(textOf(row[column])) || bills.arrived.has(textOf(row[column])));
  const order_items = ofBills(lists.order_items, 'order_id');
  const lines = new Set(order_items.map(({ id }) => id));
  const ofLines = (rows: readonly PulledRow[] = []) => rows.filter((row) => lines.has(row.order_item_id));
  const { diterima, indukBelumAda } = await checkPulledParents(
    {
      orders: ofBills(lists.orders).map(withOrderNumber),
      order_items,
      order_item_modifiers: ofLines(lists.order_item_modifiers),
      order_item_components: ofLines(lists.order_item_components),
      order_discounts: ofBills(discountsOfKnownLines(lists), 'order_id'),
    },
    { ordersToSkip: new Set(), mastersPresent: new Map(), toBeDeleted: new Map(), held: new Map() },
  );
  return {
    refused: await joinPulledBills(bills, Object.fromEntries(diterima), columns),
    indukBelumAda,
  };
}

/** The server sends changed rows only once. Returns those that stand here now. */
async function keepWhatWaits(plan: PullPlan, refused: readonly RefusedUnit[]): Promise<AcceptedRows> {
  const { checked, entries } = plan.transactions;
  const missing = await findRowsMissingHardParents(checked);
  const accepted = new Map(
    [...checked.diterima].map(([table, rows]) => [
      table,
      rows.filter((row) => !missing.get(table)?.includes(row)),
    ]),
  );
  await runBatch(
    pendingPullStatements({
      statements: plan.all,
      leftOut: plan.leftOut,
      refused,
      entries,
      withoutParent: [...checked.dilewatiBaris, ...missing],
      accepted,
      withoutReference: checked.menyusul,
      unsentHere: await rowsDirtyLocally(accepted, PLAIN_GUARD_TABLES),
    }),
  );
  return accepted;
}

async function rememberHeldRows(
  plan: PullPlan,
  facts: PullFacts,
  refused: readonly RefusedUnit[],
  refusedBills: RefusedBills,
): Promise<readonly HeldPullRow[]> {
  const held = withHeldBills(heldAfter(plan, facts, refused), facts, refusedBills);
  await reopenPlacesWithGuests();
  await runBatch([
    ...(held.length + facts.held.length > 0
      ? [settingUpsertStatement(HELD_ROWS_KEY, JSON.stringify(held))]
      : []),
    ...(facts.tables.users ? [await heldEmailsStatement(plan.masters.dilepas)] : []),
    ...(await keptDebtsStatements(facts.lists)),
    ...heldBillStatements(facts, refusedBills),
  ]);
  if (refused.length > 0) {
    console.warn('[sync] baris pusat ditolak basis data perangkat dan ditahan', refused);
  }
  return held;
}

async function heldEmailsStatement(released: readonly ReleasedEmail[]): Promise<BatchStatement> {
  const emails = buildHeldEmailMap(released, await readHeldEmails(), await userIdsWithoutEmail());
  return settingUpsertStatement(HELD_EMAILS_KEY, JSON.stringify(emails));
}

/** An order whose lines name a refused product would miss them for good. */
function shouldHoldCursor(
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

/** What had been refused before may fit now. Orders that have come in then get their payments. */
async function bringInOlderRows(
  plan: PullPlan,
  { retryAll }: PullFacts,
  orderIds: readonly string[],
): Promise<void> {
  const hasOlder = plan.transactions.entries.some(({ jenis }) => jenis === 'pernyataan');
  if (hasOlder) await applyPendingPulls(coverageOf(plan.all, new Map()), retryAll);
  // The orders come only once. At the app's start, all are looked through: it may have died at this very place.
  await isiBagianTarikan(retryAll || hasOlder ? undefined : orderIds);
}

/** For whoever looks into what a tablet lacks. */
function tellCounts({ sweep, masters, transactions }: PullPlan): void {
  const tell = (text: string, ...counts: Record<string, number>[]) => {
    if (counts.some((rows) => totalOf(rows) > 0)) console.info(`[sync] ${text}`, ...counts);
  };
  const { dilewati } = transactions.checked;
  const { ditahan, dilepas } = masters.checked;
  tell(`${totalOf(dilewati)} baris dilewati karena induknya tidak ada di perangkat ini`, dilewati);
  tell('tarikan menahan baris yang induknya tidak ada', ditahan, dilewati, dilepas);
  tell('data yang sudah tidak ada di pusat dibersihkan', sweep.dihapus, sweep.dinonaktifkan);
}
