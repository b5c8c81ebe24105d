import type { OrderType } from '@/lib/order/order-values';
import { queryOptions } from '@tanstack/react-query';
import { getFirst, query } from '@/db/database';
import { auditStatement } from '@/db/audit';
import { refreshTableStatusStatement, UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { groupBy } from '@/lib/group-by';
import { todayWib } from '@/lib/time';
import { changeOrder } from '@/services/order/change-order';
import { belumLunas } from '@/services/order/money-rules';

export type TableStatus = 'available' | 'occupied' | 'reserved';
export type ChoosableTable = Tables['dining_tables'] & { status: TableStatus };
export type RoomWithTables = Tables['dining_rooms'] & { meja: ChoosableTable[] };

export const activeTableCountQuery = (outletId: string) =>
  queryOptions({
    meta: { reads: ['dining_tables', 'dining_rooms'] },
    queryKey: ['jumlah-meja', outletId],
    queryFn: () => jumlahMejaAktif(outletId),
  });

export const diningTableQuery = (tableId: string | null) =>
  queryOptions({
    queryKey: ['table', tableId],
    meta: { reads: ['dining_tables'] },
    queryFn: () => getFirst<Tables['dining_tables']>('SELECT * FROM dining_tables WHERE id = ?', [tableId]),
    enabled: tableId !== null,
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

/** The tables to choose from, each with what it is doing now. */
export async function daftarMejaPilihan(outletId: string): Promise<RoomWithTables[]> {
  const [rooms, tables] = await Promise.all([
    query<Tables['dining_rooms']>(
      'SELECT * FROM dining_rooms WHERE is_active = 1 AND outlet_id = ? ORDER BY sort_order',
      [outletId],
    ),
    query<ChoosableTable>(
      `SELECT meja.*, bill.id AS current_order_id,
         CASE WHEN bill.id IS NOT NULL THEN 'occupied'
           WHEN EXISTS (SELECT 1 FROM dining_reservations AS pesan WHERE pesan.table_id = meja.id
             AND pesan.reservation_date = ? AND pesan.status IN ('confirmed', 'seated')) THEN 'reserved'
           ELSE 'available' END AS status
       FROM dining_tables AS meja
       LEFT JOIN orders AS bill ON bill.id = (SELECT id FROM orders WHERE table_id = meja.id
         AND ${UNPAID_STATUS_SQL} ORDER BY id IS meja.current_order_id DESC, created_at, id LIMIT 1)
       WHERE meja.is_active = 1 ORDER BY meja.table_number`,
      [todayWib()],
    ),
  ]);
  const byRoom = groupBy(tables, (table) => table.room_id);
  return rooms.map((room) => ({ ...room, meja: byRoom.get(room.id) ?? [] }));
}

/** Moves an unpaid bill to the order type and table that the cashier has chosen for it. */
export function sesuaikanMejaNota(
  orderId: string,
  orderType: OrderType,
  tableId: string | null,
  userId: string,
): Promise<boolean> {
  return changeOrder(orderId, async (commit) => {
    const order = await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [orderId]);
    if (!order || !belumLunas(order.status) || order.arena_sesi_id) return false;
    const target = orderType === 'dine_in' ? (tableId ?? order.table_id) : null;
    if (order.order_type === orderType && order.table_id === target) return false;
    // TODO(bills): refuse an order that another device holds
    if (target && target !== order.table_id) await assertTableFree(target, orderId);
    const [dari, ke] = [await tableNumber(order.table_id), await tableNumber(target)];
    await commit([
      updateRow('orders', orderId, {
        order_type: orderType,
        table_id: target,
      }),
      ...(order.table_id && order.table_id !== target
        ? [refreshTableStatusStatement(order.table_id, null)]
        : []),
      ...(target ? [refreshTableStatusStatement(target, null)] : []),
      auditStatement({
        category: 'order',
        action: 'order_move_table',
        userId,
        targetType: 'order',
        targetId: orderId,
        detail: { dari, ke, mode_dari: order.order_type, mode_ke: orderType },
      }),
    ]);
    committed({ kind: 'moved', orderId, userId });
    return true;
  });
}

async function tableNumber(tableId: string | null): Promise<string | null> {
  const table = await getFirst<{ table_number: string }>(
    'SELECT table_number FROM dining_tables WHERE id = ?',
    [tableId],
  );
  return table?.table_number ?? null;
}

async function assertTableFree(tableId: string, orderId: string): Promise<void> {
  const taken = await getFirst<{ nomor: string }>(
    `SELECT meja.table_number AS nomor FROM orders JOIN dining_tables AS meja ON meja.id = orders.table_id
     WHERE orders.table_id = ? AND orders.id <> ? AND orders.${UNPAID_STATUS_SQL}`,
    [tableId, orderId],
  );
  if (taken) throw new Error(`Meja ${taken.nomor} baru saja terisi pesanan lain. Pilih meja lain.`);
}
