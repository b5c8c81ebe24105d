import type { OrderType } from '@/lib/order/order-values';
import { queryOptions } from '@tanstack/react-query';
import { getFirst, query } from '@/db/database';
import { IS_BILL_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { updateQuietly } from '@/db/statements';
import { committed } from '@/lib/committed';
import { byTableNumber } from '@/lib/floor/table-order';
import type { TableStatus } from '@/lib/floor/table-status';
import { groupBy } from '@/lib/group-by';
import { todayWib } from '@/lib/time';
import { notaSatuTagihan } from '@/services/bills/bill-orders';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { leadBill, moveBill, readPlace } from '@/services/order/bill/bill-place';
import { GUESTS_SQL, ofTonight } from '@/services/order/ground/deposit';
import { SITS_WITHOUT_BILL_SQL } from '@/services/order/ground/guest-bill';
import { readStoredBill } from '@/services/order/ground/stored-bill';
import { changeOrder } from '@/services/order/bill/change-order';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { assertOrderHeldHere, isHeldElsewhere } from '@/services/order/ground/order-holder';

export type ChoosableTable = Tables['dining_tables'] & {
  /** `reserved` also while somebody has booked it for later today. */
  status: TableStatus;
  /** The central server keeps it free, without saying for whom. */
  disisihkan: number;
};
export type RoomWithTables = Tables['dining_rooms'] & { meja: ChoosableTable[] };

export const activeTableCountQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['jumlah-meja', outletId],
    queryFn: () => jumlahMejaAktif(outletId),
  });

export const diningTableQuery = (tableId: string | null) =>
  queryOptions({
    queryKey: ['table', tableId],
    queryFn: () => getFirst<Tables['dining_tables']>('SELECT * FROM dining_tables WHERE id = ?', [tableId]),
    enabled: tableId !== null,
  });

export async function readTableNumber(tableId: string): Promise<string> {
  const table = await getFirst<Pick<Tables['dining_tables'], 'table_number'>>(
    'SELECT table_number FROM dining_tables WHERE id = ?',
    [tableId],
  );
  return table?.table_number ?? '';
}

/** Where the guests of a bill sit. Rooms may number their tables alike. */
export const tableOfOrderQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['meja-nota', orderId],
    queryFn: async () =>
      (await getFirst<Pick<OrderRow, 'table_id'>>('SELECT table_id FROM orders WHERE id = ?', [orderId]))
        ?.table_id ?? null,
  });

export async function jumlahMejaAktif(outletId: string): Promise<number> {
  const row = await getFirst<{ jumlah: number }>(
    `SELECT COUNT(*) AS jumlah FROM dining_tables AS meja
     JOIN dining_rooms AS ruang ON ruang.id = meja.room_id AND ruang.is_active = 1 AND ruang.outlet_id = ?
     WHERE meja.is_active = 1`,
    [outletId],
  );
  return row?.jumlah ?? 0;
}

export const choosableTablesQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['meja-pilihan', outletId],
    queryFn: () => daftarMejaPilihan(outletId),
  });

/** Today's reservations `pesan`, and guests who have sat there since last night; bound with `reservedNow`. */
export const RESERVED_TABLES_SQL = `${GUESTS_SQL} AND (pesan.status = 'seated' OR pesan.reservation_date = ?)`;
export const reservedNow = (outletId: string) => [...ofTonight(outletId), todayWib()];

/** The tables to choose from, each with what it is doing now. */
export async function daftarMejaPilihan(outletId: string): Promise<RoomWithTables[]> {
  const reserved = reservedNow(outletId);
  const [rooms, tables] = await Promise.all([
    query<Tables['dining_rooms']>(
      'SELECT * FROM dining_rooms WHERE is_active = 1 AND outlet_id = ? ORDER BY sort_order',
      [outletId],
    ),
    query<ChoosableTable>(
      `SELECT meja.*, bill.id AS current_order_id, meja.status = 'reserved' AS disisihkan,
         CASE WHEN bill.id IS NOT NULL OR meja.id IN
             (SELECT pesan.table_id FROM ${RESERVED_TABLES_SQL} AND ${SITS_WITHOUT_BILL_SQL}) THEN 'occupied'
           WHEN meja.status = 'reserved' OR meja.id IN
             (SELECT pesan.table_id FROM ${RESERVED_TABLES_SQL} AND pesan.status = 'confirmed') THEN 'reserved'
           ELSE 'available' END AS status
       FROM dining_tables AS meja
       LEFT JOIN orders AS bill ON bill.id = (SELECT o.id FROM orders AS o WHERE o.table_id = meja.id
         AND o.${UNPAID_STATUS_SQL} AND ${IS_BILL_SQL}
         ORDER BY o.id IS meja.current_order_id DESC, o.created_at, o.id LIMIT 1)
       WHERE meja.is_active = 1`,
      [...reserved, ...reserved],
    ),
  ]);
  const byRoom = groupBy(tables.toSorted(byTableNumber), (table) => table.room_id);
  return rooms.map((room) => ({ ...room, meja: byRoom.get(room.id) ?? [] }));
}

/**
 * Moves an unpaid bill to the order type and table that the cashier has chosen for it; false where it stays. The
 * counter moves it with its dishes, in `updateOpenOrder`.
 */
export async function sesuaikanMejaNota(
  orderId: string,
  orderType: OrderType,
  tableId: string | null,
  userId: string,
): Promise<boolean> {
  // What the kitchen knows of the order is where its guests have sat until now.
  await adoptOrderForKitchen(orderId).catch(() => undefined);
  const hasMoved = await changeOrder(
    orderId,
    async (read) => {
      const [order] = await read<OrderRow>('SELECT * FROM orders WHERE id = ?', [orderId]);
      const [place, isElsewhere] = await Promise.all([
        readPlace(read, orderId, tableId),
        isHeldElsewhere(read, orderId),
      ]);
      return { order, place, isElsewhere };
    },
    ({ order, place, isElsewhere }) => {
      if (!order || !belumLunas(order.status)) return { statements: null, result: false };
      const { statements } = moveBill(place, order, { orderType, tableId }, userId);
      const moves = statements.length > 0;
      if (moves) assertOrderHeldHere({ isElsewhere });
      return { statements: moves ? statements : null, result: moves };
    },
  );
  if (hasMoved) committed({ kind: 'moved', orderId, userId });
  return hasMoved;
}

/** Moves an unpaid bill to another table, where others may sit already; the table shows who came last. */
export async function moveOpenOrder(orderId: string, tableId: string, userId: string): Promise<void> {
  const ids = [orderId, ...(await ordersBeside(orderId))];
  const wanted = { orderType: 'dine_in', tableId } as const;
  for (const id of ids) await adoptOrderForKitchen(id).catch(() => undefined);
  await changeOrder(
    ids,
    async (read) =>
      Promise.all(
        ids.map(async (id) => ({
          bill: await readStoredBill(read, id),
          place: await readPlace(read, id, tableId),
        })),
      ),
    (orders) => {
      const statements = orders.flatMap(({ bill, place }) => {
        const isLost = !belumLunas(bill.order.status) || bill.isElsewhere;
        if (isLost && bill.order.id !== orderId) return [];
        if (!belumLunas(bill.order.status)) throw new Error('Bill ini sudah dibayar atau dibatalkan.');
        assertOrderHeldHere(bill);
        return leadBill({ ...place, isTaken: false }, bill.order, wanted, userId).statements;
      });
      if (statements.length === 0) return { statements: null, result: undefined };
      const shown = updateQuietly('dining_tables', tableId, { current_order_id: orderId });
      return { statements: [...statements, shown], result: undefined };
    },
  );
  for (const id of ids) committed({ kind: 'moved', orderId: id, userId });
}

/** What the guests of an order have at their table besides it, such as by phone, and couldn't become one with it. */
async function ordersBeside(orderId: string): Promise<string[]> {
  const orders = await notaSatuTagihan(orderId);
  const table = orders.find(({ id }) => id === orderId)?.table_id;
  return orders.flatMap(({ id, table_id }) => (id !== orderId && table && table_id === table ? [id] : []));
}
