import { getFirst, query, type Query } from '@/db/database';
import { IS_BILL_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import type { OrderType } from '@/lib/order/order-values';
import { parseInheritedOrders, type BillDue } from '@/lib/order/unpaid-orders';
import { listDrawersHere, listOpenDrawers } from '@/services/cash/open-drawers.service';
import { withAmountsDue } from '@/services/order/bill/amounts-due';
import type { OrderRow } from '@/services/order/ground/order-row';

export type UnpaidOrderRow = OrderRow &
  BillDue & {
    table_number: string | null;
    /** An earlier shift left it. */
    warisan: number;
    /** What is still to be paid; the stored total may be of other charges, and knows no deposit. */
    total: number;
  };

export async function listOpenOrders(outletId: string, read: Query = query): Promise<UnpaidOrderRow[]> {
  return withAmountsDue(await readOpenOrders(outletId, read), outletId, read);
}

/** Those that earlier shifts have left: usually none, however full the house is, and only they are priced. */
export async function listInheritedOrders(outletId: string, read: Query = query): Promise<UnpaidOrderRow[]> {
  const orders = await readOpenOrders(outletId, read);
  return withAmountsDue(
    orders.filter(({ warisan }) => warisan === 1),
    outletId,
    read,
  );
}

async function readOpenOrders(outletId: string, read: Query): Promise<UnpaidOrderRow[]> {
  const orders = await read<UnpaidOrderRow>(
    `SELECT o.*, meja.table_number, COALESCE(asal.status = 'closed', 0) AS warisan
     FROM orders AS o
     LEFT JOIN dining_tables AS meja ON meja.id = o.table_id
     LEFT JOIN shifts AS asal ON asal.id = COALESCE(o.shift_id, o.shift_id_asal)
     WHERE o.outlet_id = ? AND o.${UNPAID_STATUS_SQL} AND ${IS_BILL_SQL} ORDER BY o.created_at`,
    [outletId],
  );
  return withHandedOn(orders, outletId, read);
}

/** What waiters have saved, and what came from the server, belongs to no drawer that tells by itself who left it. */
async function withHandedOn(
  orders: UnpaidOrderRow[],
  outletId: string,
  read: Query,
): Promise<UnpaidOrderRow[]> {
  const drawerOf = (order: UnpaidOrderRow) => order.shift_id || order.shift_id_asal;
  const unclear = orders.filter(({ warisan }) => warisan === 0);
  if (unclear.length === 0) return orders;
  const [drawers, closed] = await Promise.all([
    listOpenDrawers(outletId, read),
    read<{ pesanan_diwariskan: string }>(
      `SELECT pesanan_diwariskan FROM shifts
       WHERE outlet_id = ? AND status = 'closed' AND pesanan_diwariskan <> ''
         AND closed_at >= COALESCE(DATE(?, '-1 day'), '')`,
      [outletId, unclear[0]!.created_at],
    ),
  ]);
  const open = new Set(drawers.map(({ id }) => id));
  const handedOn = new Set(
    closed.flatMap((shift) =>
      parseInheritedOrders(shift.pesanan_diwariskan).pesanan.map(({ nomor }) => nomor),
    ),
  );
  return orders.map((order) => {
    const isLeft = handedOn.has(order.local_order_number) && !open.has(drawerOf(order) ?? '');
    return isLeft ? { ...order, warisan: 1 } : order;
  });
}

/**
 * What the shift answers for when it closes: all that no other open drawer does, on this tablet or another. A bill that
 * belongs to no drawer, as waiters save them, is left to the last one here.
 */
export async function openOrdersOfShift(
  outletId: string,
  shiftId: string,
  read?: Query,
): Promise<UnpaidOrderRow[]> {
  const [orders, drawers, here] = await Promise.all([
    listOpenOrders(outletId, read),
    listOpenDrawers(outletId, read),
    listDrawersHere(outletId, read),
  ]);
  const others = new Set(drawers.map(({ id }) => id).filter((id) => id !== shiftId));
  const isLast = here.every(({ id }) => id === shiftId);
  return orders.filter((order) => {
    const drawer = order.shift_id || order.shift_id_asal;
    return drawer ? !others.has(drawer) : isLast;
  });
}

export interface ParkedOrder {
  id: string;
  local_order_number: string;
  order_type: OrderType;
  customer_name: string | null;
  customer_phone: string | null;
  total: number;
  created_at: string;
  item_count: number;
}

/** Unpaid bills that aren't the current bill of a table. The app's lists have them all. */
export function listParkedOrders(outletId: string): Promise<ParkedOrder[]> {
  return query<ParkedOrder>(
    `SELECT id, local_order_number, order_type, customer_name, customer_phone, total, created_at,
       (SELECT COUNT(*) FROM order_items
        WHERE order_id = orders.id AND cancelled = 0) AS item_count
     FROM orders
     WHERE outlet_id = ? AND ${UNPAID_STATUS_SQL} AND NOT (
       order_type = 'dine_in' AND table_id IS NOT NULL AND id = COALESCE(
         (SELECT kini.id FROM dining_tables JOIN orders AS kini ON kini.id = dining_tables.current_order_id
          WHERE dining_tables.id = orders.table_id AND kini.${UNPAID_STATUS_SQL}),
         (SELECT awal.id FROM orders AS awal WHERE awal.table_id = orders.table_id
            AND awal.${UNPAID_STATUS_SQL} ORDER BY awal.created_at, awal.id LIMIT 1)))
     ORDER BY created_at DESC`,
    [outletId],
  );
}

/** Lists of tables name the bill of each. */
export async function findOpenOrderForTable(
  tableId: string,
): Promise<{ orderId: string; localOrderNumber: string } | null> {
  return getFirst(
    `SELECT id AS orderId, local_order_number AS localOrderNumber FROM orders
     WHERE table_id = ? AND ${UNPAID_STATUS_SQL} ORDER BY created_at DESC LIMIT 1`,
    [tableId],
  );
}
