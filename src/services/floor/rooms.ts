import { queryOptions } from '@tanstack/react-query';
import { bacaSerentak, query } from '@/db/database';
import { IS_BILL_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import type { PlanTable } from '@/lib/floor/table-status';
import { groupBy } from '@/lib/group-by';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { OPEN_BILL_SQL, SITS_WITHOUT_BILL_SQL } from '@/services/order/ground/guest-bill';
import { readOpenBills } from '@/services/bills/open-bills';
import type { OrderRow } from '@/services/order/ground/order-row';
import {
  daftarMejaPilihan,
  RESERVED_TABLES_SQL,
  reservedNow,
  type ChoosableTable,
  type RoomWithTables,
} from './tables.service';

type Reservation = Tables['dining_reservations'];

export interface FloorTable extends ChoosableTable, PlanTable {
  /** A booking for later doesn't make it `reserved`: until then others may sit there. */
  status: ChoosableTable['status'];
  room_name: string;
  /** The guests of a reservation who sit here, with an unpaid bill or before they have one. */
  reservasi_duduk: Reservation | null;
  /** Of today: whose guests are still to come. */
  reservasi_berikut: Reservation | null;
  reservasi_menunggu: Reservation[];
  open_order: OrderRow | null;
  /** Each with all that its guests pay in one go, that of `open_order` first. */
  tagihan: OpenBillCard[];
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
  const [rooms, { orders, bills }, reservations, ornaments] = await Promise.all([
    daftarMejaPilihan(outletId),
    bacaSerentak(async (read) => ({
      orders: await read<OrderRow>(
        `SELECT o.* FROM orders AS o WHERE o.outlet_id = ? AND o.${UNPAID_STATUS_SQL} AND ${IS_BILL_SQL}`,
        [outletId],
      ),
      bills: await readOpenBills(read, outletId, true),
    })),
    query<Reservation & { bill: string | null; tanpa_bill: number }>(
      `SELECT pesan.*, ${OPEN_BILL_SQL} AS bill, ${SITS_WITHOUT_BILL_SQL} AS tanpa_bill FROM ${RESERVED_TABLES_SQL}
       AND pesan.status IN ('confirmed', 'seated') ORDER BY pesan.arrival_time, pesan.id`,
      reservedNow(outletId),
    ),
    query<Tables['denah_ornamen']>('SELECT * FROM denah_ornamen ORDER BY urutan, id'),
  ]);
  const billOf = new Map(bills.flatMap((bill) => bill.orderIds.map((id) => [id, bill] as const)));
  const ordersAt = groupBy(orders, (order) => order.table_id);
  const reservationsAt = groupBy(reservations, (reservation) => reservation.table_id);
  const ornamentsOf = groupBy(ornaments, (ornament) => ornament.room_id);
  return rooms.map((room) => ({
    ...room,
    meja: room.meja.map((table) => {
      const unpaid = ordersAt.get(table.id) ?? [];
      const reserved = reservationsAt.get(table.id) ?? [];
      // Whoever has a bill has come, also where nobody has noted it.
      const waiting = reserved.filter(({ status, bill }) => status === 'confirmed' && bill === null);
      // Another of their bills may be to take along.
      const isServed = (guests: { id: string; bill: string | null }) =>
        unpaid.some((order) => order.id === guests.bill || order.reservation_id === guests.id);
      const shown = unpaid.find(({ id }) => id === table.current_order_id) ?? null;
      const free = table.disisihkan ? 'reserved' : 'available';
      return {
        ...table,
        status: table.status === 'occupied' ? 'occupied' : free,
        room_name: room.name,
        reservasi_duduk: reserved.find((guests) => guests.tanpa_bill === 1 || isServed(guests)) ?? null,
        reservasi_berikut: waiting[0] ?? null,
        reservasi_menunggu: waiting,
        open_order: shown,
        tagihan: [...new Set([...(shown ? [shown] : []), ...unpaid].map(({ id }) => billOf.get(id)!))],
      };
    }),
    ornamen: ornamentsOf.get(room.id) ?? [],
  }));
}

/** The tables that can be reserved, with the names of their rooms. */
export async function listAvailableTables(
  outletId: string,
): Promise<(ChoosableTable & { room_name: string })[]> {
  return (await daftarMejaPilihan(outletId)).flatMap(({ name, meja }) =>
    meja
      .filter(({ status, disisihkan }) => status !== 'occupied' && !disisihkan)
      .map((table) => ({ ...table, room_name: name })),
  );
}
