import type { BatchStatement } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import type { PulledColumns } from '@/sync/pulled-columns';
import { orderUnitKey, reconcilePulledOrderChildren } from './order-children';
import {
  buildPulledOrderChildUpsert,
  buildPulledOrderUpsert,
  buildPulledShiftUpsert,
  calledOffDebtsStatements,
  findPulledOrdersToSkip,
  resendStatements,
  withOrderNumber,
  type SkippedOrders,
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
} from './statement';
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
import { buildUpsert, ifCleanOrGivenUp } from './upsert';

export interface PulledTransactions {
  statements: PullStatement[];
  checked: CheckedTransactions;
  skipped: SkippedOrders;
  entries: PendingPullEntry[];
}

/** What has changed since the last pull, with what has been waiting here for a parent. */
export async function transactionStatements(
  answer: PulledTables,
  columns: PulledColumns,
  knowledge: Omit<ParentKnowledge, 'ordersToSkip'>,
): Promise<PulledTransactions> {
  const orders = (answer.orders ?? []).map(withOrderNumber);
  const skipped = await findPulledOrdersToSkip(orders);
  const entries = await prunePendingPullsAwaitingPush(await listPendingPulls());
  const waiting = mergePendingRowsIntoPull(entries, answer);
  const changed = Object.fromEntries(
    TRANSACTION_TABLES.map((table) => [
      table,
      [...(table === 'orders' ? orders : (answer[table] ?? [])), ...(waiting[table] ?? [])],
    ]),
  );
  const checked = await checkPulledParents(changed, { ...knowledge, ordersToSkip: skipped.all });
  const orderOfLine = new Map(changed.order_items!.map((line) => [textOf(line.id), textOf(line.order_id)]));
  const written = TRANSACTION_TABLES.flatMap((table) =>
    (checked.diterima.get(table) ?? []).map((row) =>
      statementOf(table, row, { columns, checked, orderOfLine }),
    ),
  );
  const shifts = written.filter(({ tabel }) => tabel === 'shifts');
  const others = written.filter(({ tabel }) => tabel !== 'shifts');
  const removed = await reconcilePulledOrderChildren({ ...answer, orders }, skipped.all);
  return {
    statements: [
      ...resendStatements(skipped),
      ...shifts,
      // An order with all that belongs to it is one unit, written in one go.
      ...[...groupBy([...removed, ...others], ({ unit }) => unit)].flatMap(([, unit]) => unit),
      ...calledOffDebtsStatements(checked.diterima.get('orders'), checked.diterima.get('receivables')),
    ],
    checked,
    skipped,
    entries,
  };
}

interface RowFacts {
  columns: PulledColumns;
  checked: CheckedTransactions;
  orderOfLine: ReadonlyMap<string, string>;
}

function statementOf(table: TransactionTable, row: PulledRow, facts: RowFacts): PullStatement {
  const { columns, checked } = facts;
  const unit = bundleKeyOfPulledRow(table, row, facts.orderOfLine);
  let built: BatchStatement;
  if (table === 'orders') built = buildPulledOrderUpsert(columns, row, checked);
  else if (table === 'shifts') built = buildPulledShiftUpsert(columns, row, checked);
  else if ((ORDER_CHILD_TABLES as readonly string[]).includes(table)) {
    const order = orderIdOf(table, row, facts.orderOfLine);
    built = buildPulledOrderChildUpsert(columns, table, row, order, checked);
  } else {
    built = buildUpsert(columns, table, row, {
      ...buildParentConditions(checked.syaratInduk.get(row)),
      updateCondition: PLAIN_GUARD_TABLES.has(table) ? ifCleanOrGivenUp(table) : undefined,
    });
  }
  const judged = checked.syaratInduk.get(row)?.map(({ kolom }) => kolom);
  const tagged = tagPullStatement(built, table, row, unit);
  return judged ? { ...tagged, isi: { ...row, '#rujukan_dinilai': judged } } : tagged;
}

const HEADS: Partial<Record<TransactionTable, [kind: string, column: string]>> = {
  purchase_orders: ['pembelian', 'id'],
  purchase_order_items: ['pembelian', 'purchase_order_id'],
  productions: ['produksi', 'id'],
  production_items: ['produksi', 'production_id'],
  stock_transfers: ['transfer', 'id'],
  stock_transfer_items: ['transfer', 'transfer_id'],
};

function bundleKeyOfPulledRow(
  table: TransactionTable,
  row: PulledRow,
  orderOfLine: ReadonlyMap<string, string>,
): string {
  const order = orderIdOf(table, row, orderOfLine);
  if (order) return orderUnitKey(order);
  const [kind, column] = HEADS[table] ?? [];
  const head = column && textOf(row[column]);
  return head ? `${kind}:${head}` : pulledRowUnitKey(table, row);
}

function orderIdOf(
  table: TransactionTable,
  row: PulledRow,
  orderOfLine: ReadonlyMap<string, string>,
): string | null {
  if (table === 'orders') return textOf(row.id) || null;
  if (table === 'order_items' || table === 'order_discounts') return textOf(row.order_id) || null;
  const isLineChild = table === 'order_item_modifiers' || table === 'order_item_components';
  return (isLineChild && orderOfLine.get(textOf(row.order_item_id))) || null;
}
