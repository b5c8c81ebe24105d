import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { orderOfUnit, unitHeadOf } from '@/sync/ground/whole-units';
import { newsAmong } from './news';
import { reconcilePulledOrderChildren } from './order-children';

/**
 * A tablet that has sent years of sales gets all of them back. The server may have given them numbers, times and other
 * accounts meanwhile; these say what has become of a bill that is over.
 */
const FATE: Readonly<Record<string, readonly string[]>> = {
  orders: ['status', 'refunded_at', 'struk_kode', 'subtotal', 'total'],
  order_items: ['order_id', 'quantity', 'unit_price', 'cancelled', 'cancel_reason'],
  order_discounts: ['order_id', 'order_item_id', 'amount'],
};

export interface Returned {
  /** The orders of which something has become of them elsewhere, or that are still to be sent. */
  changed: ReadonlySet<string | undefined>;
  /** Those of the others whose dishes and discounts don't stand here just as the server has them. */
  differing: ReadonlySet<string | undefined>;
}

/** Bills that stand here already, as they have come from the server. */
export async function compareReturned(bills: PulledTables): Promise<Returned> {
  const { orders: _, ...contents } = bills;
  const fates = Object.entries(bills).map(([table, rows = []]) => [
    table,
    rows.map((row) => only(['id', 'order_item_id', ...(FATE[table] ?? [])], row)),
  ]);
  const changed = await headsOfNews(Object.fromEntries(fates) as PulledTables, bills);
  const gone = await reconcilePulledOrderChildren(bills, new Set());
  return {
    changed: new Set([...changed, ...gone.map(({ unit }) => orderOfUnit(unit!))]),
    differing: await headsOfNews(contents, bills),
  };
}

/** Rows that stand here, and of which nothing is still to be sent. */
export async function settledHere(table: string, rows: readonly PulledRow[]): Promise<PulledRow[]> {
  const news = await newsAmong(
    await loadPulledColumns(),
    table,
    rows.map(({ id }) => ({ id })),
  );
  const ids = new Set(news.map(({ id }) => id));
  return rows.filter(({ id }) => !ids.has(id));
}

async function headsOfNews(lists: PulledTables, { order_items }: PulledTables) {
  const columns = await loadPulledColumns();
  const orderOfLine = new Map(order_items?.map(({ id, order_id }) => [id, order_id]));
  const heads = new Set<string | undefined>();
  for (const [table, rows = []] of Object.entries(lists)) {
    for (const row of await newsAmong(columns, table, rows)) {
      heads.add(unitHeadOf(table, row, orderOfLine)?.id);
    }
  }
  return heads;
}

const only = (columns: readonly string[], row: PulledRow): PulledRow =>
  Object.fromEntries(columns.filter((column) => column in row).map((column) => [column, row[column]]));
