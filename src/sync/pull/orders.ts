import { query, runBatch } from '@/db/background';
import type { BatchStatement, SqlValue } from '@/db/database';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import refundedOrders from '@/db/migrations/036-refunded-orders.sql?raw';
import { SETTLED_STATUS_SQL, statusList } from '@/db/order-status';
import { UNPAID_STATUSES } from '@/lib/order/order-values';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { DECIDED_BY_OWNER } from './decisions';
import { PAID_OTHERWISE_TEXT } from '@/sync/ground/pending-texts';
import type { PulledRow } from '@/sync/ground/statement';
import { buildParentConditions, type CheckedTransactions } from './transaction-parents';
import type { TransactionTable } from './transaction-tables';
import { buildUpsert, ifClean } from '@/sync/ground/upsert';

const UNPAID = statusList([...UNPAID_STATUSES, 'cancelled']);
const CALLED_OFF = ['void', 'voided', 'cancelled', 'refunded'];
export const CALLED_OFF_SQL = statusList(CALLED_OFF);

export interface SkippedOrders {
  /** Orders whose local copy stands. */
  all: Set<string>;
  /** Paid here and known as such to nobody else: they are sent again. */
  disputed: string[];
}

/** The server's copy knows nothing of the money that was taken or given back here, and its owner hasn't decided so. */
export const isDisputed = (
  order: string,
  copy: { status: string; receipt: string },
) => `(${order}.${SETTLED_STATUS_SQL}
  AND (${copy.status} IN ${UNPAID} OR IFNULL(${copy.receipt} <> ${order}.struk_kode, FALSE)
    OR ${order}.status IN ${CALLED_OFF_SQL} AND ${copy.status} = 'paid')
  AND COALESCE(${order}.push_alasan, '') NOT LIKE '${DECIDED_BY_OWNER}%')`;

/** Receipts and lists need a number. */
export function withOrderNumber(order: PulledRow): PulledRow {
  if (order.local_order_number) return order;
  const number = textOf(order.server_order_number) || `SRV-${textOf(order.id).slice(0, 8).toUpperCase()}`;
  return { ...order, local_order_number: number };
}

export async function findPulledOrdersToSkip(orders: readonly PulledRow[]): Promise<SkippedOrders> {
  if (orders.length === 0) return { all: new Set(), disputed: [] };
  const stored = await query<{ id: string; is_dirty: number }>(
    `SELECT o.id, COALESCE(o.is_dirty, 0) AS is_dirty
     FROM json_each(?) AS tarikan CROSS JOIN orders AS o ON o.id = json_extract(tarikan.value, '$[0]')
     WHERE o.is_dirty = 1 OR ${isDisputed('o', {
       status: "json_extract(tarikan.value, '$[1]')",
       receipt: "json_extract(tarikan.value, '$[2]')",
     })}`,
    [JSON.stringify(orders.map(({ id, status, struk_kode }) => [id, status, struk_kode ?? null]))],
  );
  const disputed = stored.filter(({ is_dirty }) => is_dirty === 0).map(({ id }) => id);
  if (disputed.length > 0) {
    console.info('[sync] nota lunas di perangkat ini masih terbuka di pusat, dikirim ulang', disputed);
  }
  return { all: new Set(stored.map(({ id }) => id)), disputed };
}

/**
 * Each time counts, so that a dispute with the server ends on the list of refused orders, not in a circle. It may have
 * taken the money for older than what others have changed since, and would do so again.
 */
export function resendStatements({ disputed }: SkippedOrders): BatchStatement[] {
  return disputed.map((id) => ({
    statement: `UPDATE orders SET is_dirty = 1, push_gagal = push_gagal + 1, push_alasan = ?, updated_at = ?
      WHERE id = ? AND ${ifClean('orders')} AND ${SETTLED_STATUS_SQL}`,
    values: [PAID_OTHERWISE_TEXT, serverNowIso(), id],
  }));
}

const IS_STILL_THEIRS = `${ifClean('orders')} AND NOT ${isDisputed('orders', {
  status: 'excluded.status',
  receipt: 'excluded.struk_kode',
})}`;

export function buildPulledOrderUpsert(
  columns: PulledColumns,
  row: PulledRow,
  { syaratInduk }: CheckedTransactions,
): BatchStatement {
  return buildUpsert(columns, 'orders', row, {
    ...buildParentConditions(syaratInduk.get(row)),
    updateCondition: IS_STILL_THEIRS,
  });
}

/** A line comes in with its order, or not at all. */
export function buildPulledOrderChildUpsert(
  columns: PulledColumns,
  table: TransactionTable,
  row: PulledRow,
  orderId: string | null,
  { syaratInduk }: CheckedTransactions,
): BatchStatement {
  const parents = buildParentConditions(syaratInduk.get(row));
  const [clean, value]: [string, SqlValue] = orderId
    ? ['NOT EXISTS (SELECT 1 FROM orders WHERE id = ? AND is_dirty = 1)', orderId]
    : [
        `NOT EXISTS (SELECT 1 FROM order_items AS baris JOIN orders ON orders.id = baris.order_id
           WHERE baris.id = ? AND orders.is_dirty = 1)`,
        textOf(row.order_item_id),
      ];
  const { syarat, nilai = [] } = parents.insertCondition ?? {};
  return buildUpsert(columns, table, row, {
    ...parents,
    insertCondition: { syarat: syarat ? `${clean} AND ${syarat}` : clean, nilai: [value, ...nilai] },
  });
}

/** A drawer that was counted and closed stays closed. */
export function buildPulledShiftUpsert(
  columns: PulledColumns,
  row: PulledRow,
  { syaratInduk }: CheckedTransactions,
): BatchStatement {
  return buildUpsert(columns, 'shifts', row, {
    ...buildParentConditions(syaratInduk.get(row)),
    updateCondition: `${ifClean('shifts')} AND NOT (shifts.status = 'closed' AND excluded.status = 'open')`,
  });
}

/**
 * Nobody owes anything for an order that was called off, whichever of the two has come first. What is still to be joined
 * with the server's copy may only look so.
 */
export function calledOffDebtsStatements(
  orders: readonly PulledRow[] = [],
  debts: readonly PulledRow[] = [],
  joined: ReadonlySet<string> = new Set(),
): BatchStatement[] {
  const calledOff = orders.filter(
    ({ status, refunded_at }) => CALLED_OFF.includes(textOf(status)) || refunded_at,
  );
  const owed = debts.map(({ order_id }) => order_id).filter((id) => !joined.has(textOf(id)));
  const ids = [...calledOff.map(({ id }) => id), ...owed];
  if (ids.length === 0) return [];
  return [
    {
      statement: `DELETE FROM receivables WHERE paid_amount = 0
        AND order_id IN (SELECT value FROM json_each(?))
        AND EXISTS (SELECT 1 FROM orders WHERE id = receivables.order_id
          AND (status IN ${CALLED_OFF_SQL} OR COALESCE(refunded_at, '') <> ''))`,
      values: [JSON.stringify(ids)],
    },
  ];
}

/** What the server calls refunded stays a sale, with a refund of its own: reports would miss it until the next start. */
export async function keepRefundedSales(): Promise<void> {
  const orders = await query<{ id: string }>("SELECT id FROM orders WHERE status = 'refunded'");
  if (orders.length === 0) return;
  const { splitSqlStatements } = await import('@/db/migrations');
  await runBatch([
    ...splitSqlStatements(refundedOrders).map((statement) => ({ statement })),
    // The server knows of them.
    {
      statement: 'UPDATE refunds SET is_dirty = 0 WHERE id IN (SELECT value FROM json_each(?))',
      values: [JSON.stringify(orders.map(({ id }) => `migrated-${id}`))],
    },
  ]);
}
