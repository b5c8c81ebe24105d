import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { SETTLED_STATUS_SQL } from '@/db/order-status';
import { textOf } from '@/lib/parse-object';
import { isWithin, nowIso } from '@/lib/time';
import type { RefusedBills } from '@/sync/bills/join-pulled-bills';
import type { PulledTables } from '@/sync/ground/statement';
import { unitKey } from '@/sync/ground/whole-units';
import type { HeldPullRow } from './held-rows';
import { entryStatement, pendingPullBackoffMs, removalOf } from './pending';
import type { PullFacts } from './pull-facts';
import { ORDER_CHILD_TABLES } from './transaction-tables';

/** A bill as the server has sent it, which it does only once: it couldn't be joined with what stands here. */
export interface HeldBill {
  id: string;
  rows: PulledTables;
  failures: number;
  /** The bill was paid here since, or comes anew: what was sent then counts no more. */
  isOver: boolean;
  /** It is tried again now. */
  isDue: boolean;
}

const KIND = 'nota';
const unitOf = (id: string) => unitKey({ table: 'orders', id });

export async function readHeldBills({ orders = [] }: PulledTables, retryAll: boolean): Promise<HeldBill[]> {
  const stored = await query<{
    id: string;
    isi: string;
    terakhir: string;
    gagal: number;
    isSettled: number | null;
  }>(
    `SELECT baris AS id, pernyataan AS isi, terakhir, gagal,
       (SELECT ${SETTLED_STATUS_SQL} FROM orders WHERE id = baris) AS isSettled
     FROM tarikan_tertunda WHERE pernyataan GLOB '{"jenis":"${KIND}"*'`,
  );
  const news = new Set(orders.map(({ id }) => id));
  return stored.map(({ id, isi, terakhir, gagal, isSettled }) => {
    const rests = isWithin(Date.now(), Date.parse(terakhir), pendingPullBackoffMs(gagal));
    const isOver = news.has(id) || isSettled !== 0;
    const { isi: rows } = JSON.parse(isi) as { isi: PulledTables };
    return {
      id,
      rows,
      failures: gagal,
      isOver,
      isDue: !isOver && (retryAll || !rests),
    };
  });
}

/** The lists, with those of these bills whose turn it is. */
export function withRowsOf(bills: readonly HeldBill[], lists: PulledTables): PulledTables {
  const due = bills.filter(({ isDue }) => isDue);
  if (due.length === 0) return lists;
  const added = ['orders', ...ORDER_CHILD_TABLES].map((table) => [
    table,
    [...(lists[table] ?? []), ...due.flatMap(({ rows }) => rows[table] ?? [])],
  ]);
  return { ...lists, ...(Object.fromEntries(added) as PulledTables) };
}

/** Keeps those that slipped this time, and forgets those that have come in. */
export function heldBillStatements({ heldBills, lists }: PullFacts, refused: RefusedBills): BatchStatement[] {
  const done = heldBills.filter(({ id, isOver, isDue }) => (isOver || isDue) && !refused.has(id));
  const failures = new Map(heldBills.map((bill) => [bill.id, bill.failures]));
  return [
    ...removalOf(done.map(({ id }) => unitOf(id))),
    ...[...refused].map(([id, pesan]) =>
      entryStatement(unitOf(id), {
        tabel: 'orders',
        baris: id,
        content: { jenis: KIND, isi: rowsOf(id, lists) },
        gagal: (failures.get(id) ?? 0) + 1,
        pesan,
      }),
    ),
  ];
}

/** Of what can't come in, the bills: they stand on the list until they have been joined. */
export function withHeldBills(
  held: readonly HeldPullRow[],
  { bills, held: before }: PullFacts,
  refused: RefusedBills,
): HeldPullRow[] {
  const now = nowIso();
  const others = held.filter(({ tabel, baris }) => tabel !== 'orders' || !bills.joined.has(baris));
  const added = [...refused].map(([id, pesan]): HeldPullRow => {
    const unit = unitOf(id);
    const pertama = before.find((row) => row.unit === unit)?.pertama ?? now;
    return { unit, tabel: 'orders', baris: id, sidik: '', pesan, pertama, terakhir: now };
  });
  return [...others, ...added];
}

function rowsOf(orderId: string, lists: PulledTables): PulledTables {
  const ofOrder = (table: string) => (lists[table] ?? []).filter(({ order_id }) => order_id === orderId);
  const order_items = ofOrder('order_items');
  const lines = new Set(order_items.map(({ id }) => textOf(id)));
  const ofLines = (table: string) =>
    (lists[table] ?? []).filter(({ order_item_id }) => lines.has(textOf(order_item_id)));
  return {
    orders: (lists.orders ?? []).filter(({ id }) => id === orderId),
    order_items,
    order_item_modifiers: ofLines('order_item_modifiers'),
    order_item_components: ofLines('order_item_components'),
    order_discounts: ofOrder('order_discounts'),
  };
}
