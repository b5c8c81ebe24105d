import type { BatchStatement } from '@/db/database';
import { isGivenUp } from '@/db/refused-rows';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import type { PulledBills } from '@/sync/bills/pulled-bills';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { hasUnsentMembers, isUnitTable, unitHeadOf, unitKey } from '@/sync/ground/whole-units';
import { progressStatements, resendProgressStatements } from '@/sync/ground/kitchen-progress';
import { discountsOfKnownLines, reconcilePulledOrderChildren } from './order-children';
import { drawersClosedElsewhere } from './closed-drawers';
import {
  buildPulledOrderChildUpsert,
  buildPulledOrderUpsert,
  buildPulledShiftUpsert,
  calledOffDebtsStatements,
  findPulledOrdersToSkip,
  resendStatements,
  withOrderNumber,
} from './orders';
import {
  listPendingPulls,
  mergePendingRowsIntoPull,
  prunePendingPullsAwaitingPush,
  type PendingPullEntry,
} from './pending';
import {
  pulledRowUnitKey,
  tagPullStatement,
  type PulledRow,
  type PulledTables,
  type PullStatement,
} from '@/sync/ground/statement';
import {
  buildParentConditions,
  checkPulledParents,
  type CheckedTransactions,
  type ParentKnowledge,
} from './transaction-parents';
import {
  ORDER_CHILD_TABLES,
  PLAIN_GUARD_TABLES,
  TRANSACTION_TABLES,
  type TransactionTable,
} from './transaction-tables';
import { buildUpsert, ifCleanOrGivenUp } from '@/sync/ground/upsert';

export interface PulledTransactions {
  statements: PullStatement[];
  checked: CheckedTransactions;
  entries: PendingPullEntry[];
}

/** What has changed since the last pull, with what has been waiting here for a parent. */
export async function transactionStatements(
  sent: PulledTables,
  columns: PulledColumns,
  knowledge: Omit<ParentKnowledge, 'ordersToSkip'>,
  { joined, unknown }: Pick<PulledBills, 'joined' | 'unknown'>,
): Promise<PulledTransactions> {
  const answer: PulledTables = { ...sent, order_discounts: discountsOfKnownLines(sent) };
  const orders = (answer.orders ?? []).map(withOrderNumber);
  const known = orders.filter(({ id }) => !unknown.has(textOf(id)));
  const skipped = await findPulledOrdersToSkip(known.filter(({ id }) => !joined.has(textOf(id))));
  const toSkip = new Set([...skipped.all, ...joined]);
  const entries = await prunePendingPullsAwaitingPush(await listPendingPulls());
  const waiting = mergePendingRowsIntoPull(entries, answer);
  const changed = Object.fromEntries(
    TRANSACTION_TABLES.map((table) => [
      table,
      [...(table === 'orders' ? orders : (answer[table] ?? [])), ...(waiting[table] ?? [])],
    ]),
  );
  const checked = await checkPulledParents(changed, { ...knowledge, ordersToSkip: toSkip });
  const orderOfLine = new Map(changed.order_items!.map((line) => [textOf(line.id), textOf(line.order_id)]));
  const written = TRANSACTION_TABLES.flatMap((table) =>
    (checked.diterima.get(table) ?? []).map((row) =>
      statementOf(table, row, { columns, checked, orderOfLine }),
    ),
  );
  const shifts = written.filter(({ tabel }) => tabel === 'shifts');
  const others = written.filter(({ tabel }) => tabel !== 'shifts');
  const unsentProgress = await resendProgressStatements(
    checked.diterima.get('orders'),
    checked.diterima.get('order_items'),
  );
  const removed = await reconcilePulledOrderChildren({ ...answer, orders: known }, toSkip);
  return {
    statements: [
      ...resendStatements(skipped),
      ...arrivedInstalmentsStatements(checked.diterima.get('receivable_payments')),
      ...drawersClosedElsewhere(checked.diterima.get('shifts')),
      ...shifts,
      // An order with all that belongs to it is one unit, written in one go.
      ...[...groupBy([...removed, ...others, ...unsentProgress], ({ unit }) => unit)].flatMap(
        ([, unit]) => unit,
      ),
      ...progressStatements(answer.order_items, skipped.all),
      ...calledOffDebtsStatements(
        checked.diterima.get('orders'),
        checked.diterima.get('receivables'),
        joined,
      ),
    ],
    checked,
    entries,
  };
}

/** What was given up here has reached the server all the same: the sum of its debt has it already. */
function arrivedInstalmentsStatements(instalments: readonly PulledRow[] = []): BatchStatement[] {
  if (instalments.length === 0) return [];
  return [
    {
      statement: `UPDATE receivable_payments SET is_dirty = 0 WHERE is_dirty = 1
        AND id IN (SELECT value FROM json_each(?)) AND ${isGivenUp('receivable_payments', 'receivable_payments')}`,
      values: [JSON.stringify(instalments.map(({ id }) => id))],
    },
  ];
}

interface RowFacts {
  columns: PulledColumns;
  checked: CheckedTransactions;
  orderOfLine: ReadonlyMap<string, string>;
}

function statementOf(table: TransactionTable, row: PulledRow, facts: RowFacts): PullStatement {
  const { columns, checked } = facts;
  const head = unitHeadOf(table, row, facts.orderOfLine);
  const unit = head ? unitKey(head) : pulledRowUnitKey(table, row);
  let built: BatchStatement;
  if (table === 'orders') built = buildPulledOrderUpsert(columns, row, checked);
  else if (table === 'shifts') built = buildPulledShiftUpsert(columns, row, checked);
  else if ((ORDER_CHILD_TABLES as readonly string[]).includes(table)) {
    built = buildPulledOrderChildUpsert(columns, table, row, head?.id ?? null, checked);
  } else {
    built = buildUpsert(columns, table, row, {
      ...buildParentConditions(checked.syaratInduk.get(row)),
      updateCondition: guardOf(table),
    });
  }
  const judged = checked.syaratInduk.get(row)?.map(({ kolom }) => kolom);
  const tagged = tagPullStatement(built, table, row, unit);
  return judged ? { ...tagged, isi: { ...row, '#rujukan_dinilai': judged } } : tagged;
}

/** Of a unit that was given up, some rows may be here alone: the server's head without them would be half of it. */
function guardOf(table: TransactionTable): string | undefined {
  if (!PLAIN_GUARD_TABLES.has(table)) return undefined;
  const guard = ifCleanOrGivenUp(table);
  return isUnitTable(table) ? `${guard} AND NOT ${hasUnsentMembers(table)}` : guard;
}
