import { query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';
import { kunciBill } from '@/lib/order/open-bill';
import { todayWib } from '@/lib/time';
import { listOpenOrders, type UnpaidOrderRow } from '@/services/order/made-portions';
import { daftarMejaPilihan, type ChoosableTable, type RoomWithTables } from './tables.service';

type Reservation = Tables['dining_reservations'];

export interface FloorTable extends ChoosableTable {
  room_name: string;
  /** Of today: whose guests come next or sit there already. */
  upcoming_reservation: Reservation | null;
  /** Of today: whose guests are still to come. */
  reservasi_berikut: Reservation | null;
  open_order: UnpaidOrderRow | null;
  jumlah_bill: number;
  total_bill: number;
}

export interface FloorRoom extends RoomWithTables {
  meja: FloorTable[];
  ornamen: Tables['denah_ornamen'][];
}

/** The outlet's rooms with all that happens at their tables now. */
export async function listRoomsWithTables(outletId: string): Promise<FloorRoom[]> {
  const [rooms, orders, reservations, ornaments] = await Promise.all([
    daftarMejaPilihan(outletId),
    listOpenOrders(outletId),
    query<Reservation>(
      `SELECT * FROM dining_reservations WHERE reservation_date = ? AND status IN ('confirmed', 'seated')
       ORDER BY arrival_time`,
      [todayWib()],
    ),
    query<Tables['denah_ornamen']>('SELECT * FROM denah_ornamen ORDER BY urutan, id'),
  ]);
  const ordersAt = groupBy(orders, (order) => order.table_id);
  const reservationsAt = groupBy(reservations, (reservation) => reservation.table_id);
  const ornamentsOf = groupBy(ornaments, (ornament) => ornament.room_id);
  return rooms.map((room) => ({
    ...room,
    meja: room.meja.map((table) => {
      const seated = ordersAt.get(table.id) ?? [];
      const reserved = reservationsAt.get(table.id) ?? [];
      return {
        ...table,
        room_name: room.name,
        upcoming_reservation: reserved[0] ?? null,
        reservasi_berikut: reserved.find(({ status }) => status === 'confirmed') ?? null,
        open_order: seated.find(({ id }) => id === table.current_order_id) ?? null,
        jumlah_bill: new Set(seated.map(kunciBill)).size,
        total_bill: seated.reduce((sum, { total }) => sum + (total ?? 0), 0),
      };
    }),
    ornamen: ornamentsOf.get(room.id) ?? [],
  }));
}

/** The tables that can be reserved, with the names of their rooms. */
export function listAvailableTables(
  outletId: string,
): Promise<(Tables['dining_tables'] & { room_name: string })[]> {
  return query(
    `SELECT meja.*, ruang.name AS room_name FROM dining_tables AS meja
     JOIN dining_rooms AS ruang ON ruang.id = meja.room_id AND ruang.is_active = 1 AND ruang.outlet_id = ?
     WHERE meja.is_active = 1 AND meja.status = 'available'
       AND NOT EXISTS (SELECT 1 FROM orders WHERE table_id = meja.id AND orders.${UNPAID_STATUS_SQL})
     ORDER BY ruang.sort_order, meja.table_number`,
    [outletId],
  );
}
