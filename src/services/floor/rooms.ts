import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import type { PlanTable } from '@/lib/floor/table-status';
import { groupBy } from '@/lib/group-by';
import { kunciBill } from '@/lib/order/open-bill';
import { sumOfBills, type BillDue } from '@/lib/order/unpaid-orders';
import { todayWib } from '@/lib/time';
import { SITS_WITHOUT_BILL_SQL } from '@/services/order/ground/deposit';
import { listOpenOrders, type UnpaidOrderRow } from '@/services/order/bill/made-portions';
import {
  daftarMejaPilihan,
  RESERVED_TABLES_SQL,
  type ChoosableTable,
  type RoomWithTables,
} from './tables.service';

type Reservation = Tables['dining_reservations'];

export interface FloorTable extends ChoosableTable, PlanTable {
  /** A booking for later doesn't make it `reserved`: until then others may sit there. */
  status: ChoosableTable['status'];
  room_name: string;
  /** The guests of today's reservation who sit here, with an unpaid bill or before they have one. */
  reservasi_duduk: Reservation | null;
  /** Of today: whose guests are still to come. */
  reservasi_berikut: Reservation | null;
  reservasi_menunggu: Reservation[];
  open_order: UnpaidOrderRow | null;
  jumlah_bill: number;
  /** What all its bills come to. */
  tagihan: Required<BillDue> & { total: number };
}

export interface FloorRoom extends RoomWithTables {
  meja: FloorTable[];
  ornamen: Tables['denah_ornamen'][];
}

/** The plan shows reservations of `today`, which comes from `useBusinessDate`. */
export const floorPlanQuery = (outletId: string, today: string) =>
  queryOptions({
    queryKey: ['rooms-tables', outletId, today],
    queryFn: () => listRoomsWithTables(outletId),
  });

export const availableTablesQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['available-tables', outletId],
    queryFn: () => listAvailableTables(outletId),
  });

/** The outlet's rooms with all that happens at their tables now. */
export async function listRoomsWithTables(outletId: string): Promise<FloorRoom[]> {
  const [rooms, orders, reservations, ornaments] = await Promise.all([
    daftarMejaPilihan(outletId),
    listOpenOrders(outletId),
    query<Reservation & { tanpa_bill: number }>(
      `SELECT pesan.*, ${SITS_WITHOUT_BILL_SQL} AS tanpa_bill FROM ${RESERVED_TABLES_SQL}
       AND pesan.status IN ('confirmed', 'seated') ORDER BY pesan.arrival_time, pesan.id`,
      [outletId, todayWib()],
    ),
    query<Tables['denah_ornamen']>('SELECT * FROM denah_ornamen ORDER BY urutan, id'),
  ]);
  const ordersAt = groupBy(orders, (order) => order.table_id);
  const reservationsAt = groupBy(reservations, (reservation) => reservation.table_id);
  const ornamentsOf = groupBy(ornaments, (ornament) => ornament.room_id);
  return rooms.map((room) => ({
    ...room,
    meja: room.meja.map((table) => {
      const unpaid = ordersAt.get(table.id) ?? [];
      const reserved = reservationsAt.get(table.id) ?? [];
      // Whoever has a bill has come, also where nobody has noted it.
      const isBilled = (guests: Reservation) =>
        unpaid.some((order) => order.reservation_id === guests.id || order.id === guests.order_id);
      const waiting = reserved.filter((guests) => guests.status === 'confirmed' && !isBilled(guests));
      const free = table.disisihkan ? 'reserved' : 'available';
      return {
        ...table,
        status: table.status === 'occupied' ? 'occupied' : free,
        room_name: room.name,
        reservasi_duduk: reserved.find((guests) => guests.tanpa_bill === 1 || isBilled(guests)) ?? null,
        reservasi_berikut: waiting[0] ?? null,
        reservasi_menunggu: waiting,
        open_order: unpaid.find(({ id }) => id === table.current_order_id) ?? null,
        jumlah_bill: new Set(unpaid.map(kunciBill)).size,
        tagihan: sumOfBills(unpaid),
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
     WHERE meja.is_active = 1 AND meja.status <> 'reserved'
       AND NOT EXISTS (SELECT 1 FROM orders WHERE table_id = meja.id AND orders.${UNPAID_STATUS_SQL})
       AND NOT EXISTS (SELECT 1 FROM ${RESERVED_TABLES_SQL} AND pesan.table_id = meja.id AND ${SITS_WITHOUT_BILL_SQL})
     ORDER BY ruang.sort_order, meja.table_number`,
    [outletId, outletId, todayWib()],
  );
}
