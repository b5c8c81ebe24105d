import type { Business } from '#test/central-server/business';
import { childrenOf, isSettled } from '#test/central-server/sync/orders';
import type { Row } from '#test/central-server/sync/records';
import { textOf } from '@/sync/server-values';
import type { Counters } from './simulation';

/** Everything that must be true once all have been in touch again. */
export function findFaults(business: Business, counters: readonly Counters[]): string[] {
  return [
    ...missingPayments(business, counters),
    ...counters.flatMap((counter) => [...differingBills(business, counter), ...unsentRows(counter)]),
  ];
}

function missingPayments({ sync }: Business, counters: readonly Counters[]): string[] {
  return counters.flatMap(({ cashier, tablet }) =>
    cashier.payments
      .filter(({ orderId }) => {
        const stored = sync.records.find('orders', orderId);
        return !(stored && isSettled(stored.data)) && !isListed(tablet.database, orderId);
      })
      .map(({ orderId, total }) => `${cashier.device.code}: payment ${orderId} of ${total} is lost`),
  );
}

type Rows = Counters['tablet']['database'];

function isListed(database: Rows, orderId: string): boolean {
  return (
    database.selectValue('SELECT 1 FROM orders WHERE id = ? AND is_dirty = 1 AND push_gagal >= 3', [
      orderId,
    ]) === 1
  );
}

function differingBills({ sync }: Business, { cashier, tablet }: Counters): string[] {
  const { database } = tablet;
  const local = new Map(
    database.selectObjects('SELECT * FROM orders').map((order): [string, Row] => [textOf(order.id), order]),
  );
  const ids = new Set([...local.keys(), ...sync.records.table('orders').keys()]);
  return [...ids].flatMap((id) => {
    if (isListed(database, id)) return [];
    const lines = database.selectObjects('SELECT * FROM order_items WHERE order_id = ?', [id]);
    const known = childrenOf(sync.records, 'order_items', id).map(({ data }) => data);
    const here = summary(local.get(id), lines);
    const there = summary(sync.records.find('orders', id)?.data, known);
    return here === there
      ? []
      : [`${cashier.device.code}: bill ${id} differs\n    here  ${here}\n    there ${there}`];
  });
}

function summary(order: Row | undefined, lines: readonly Row[]): string {
  if (!order) return 'missing';
  const live = lines
    .filter(({ cancelled }) => !cancelled)
    .map(({ id, quantity, subtotal }) => `${String(id).slice(0, 4)}:${String(quantity)}=${String(subtotal)}`)
    .sort();
  return `${String(order.status)} ${String(order.total)} ${order.refunded_at ? 'refunded ' : ''}[${live.join(' ')}]`;
}

/** What waits to be sent for ever, and stands on no list. */
function unsentRows({ cashier, tablet }: Counters): string[] {
  const { database } = tablet;
  const tables = database.selectValues(
    `SELECT m.name FROM sqlite_schema AS m, pragma_table_info(m.name) AS k
     WHERE m.type = 'table' AND k.name = 'is_dirty'`,
  ) as string[];
  return tables.flatMap((table) => {
    const listed =
      LISTED[table] ?? `SELECT baris_id FROM tolakan_baris WHERE tabel = '${table}' AND gagal >= 3`;
    const key = table === 'user_permissions' ? 'user_id' : table === 'item_modifiers' ? 'item_id' : 'id';
    const count = Number(
      database.selectValue(`SELECT COUNT(*) FROM ${table} WHERE is_dirty = 1 AND ${key} NOT IN (${listed})`),
    );
    return count > 0 ? [`${cashier.device.code}: ${count} rows of ${table} wait for ever`] : [];
  });
}

const LISTED_ORDERS = 'SELECT id FROM orders WHERE is_dirty = 1 AND push_gagal >= 3';
const LISTED_LINES = `SELECT id FROM order_items WHERE order_id IN (${LISTED_ORDERS})`;
/** An order stands on its list with everything that belongs to it. */
const LISTED: Readonly<Record<string, string>> = {
  orders: LISTED_ORDERS,
  order_items: LISTED_LINES,
  order_discounts: `SELECT id FROM order_discounts WHERE order_id IN (${LISTED_ORDERS})`,
  order_item_modifiers: `SELECT id FROM order_item_modifiers WHERE order_item_id IN (${LISTED_LINES})`,
  order_item_components: `SELECT id FROM order_item_components WHERE order_item_id IN (${LISTED_LINES})`,
};
