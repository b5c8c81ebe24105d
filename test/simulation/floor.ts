import { textOf } from '@/lib/parse-object';
import type { Row } from '#test/central-server/sync/records';
import type { Cashier } from './cashier';

const HOUR = 60;
/** So many hours after midnight, guests of the evening before still sit there. */
const NIGHT = 6;

/** Tables whose colour, guests or next booking on the floor plan aren't what bills and reservations say. */
export async function misreadTables({ tablet, counter, world }: Cashier): Promise<string[]> {
  const { app, database } = tablet;
  const rooms = await app.listRoomsWithTables(counter.outlet.id);
  const now = world.time.now + tablet.clockError;
  const wibOf = (time: number) => new Date(time + 7 * HOUR * 60_000).toISOString();
  const wib = wibOf(now);
  const today = wib.slice(0, 10);
  const tonight = wibOf(now - NIGHT * HOUR * 60_000).slice(0, 10);
  const minute = clock(wib.slice(11));
  // The guests may have taken off all that they had ordered.
  const orders = database.selectObjects(
    `SELECT *, EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id AND cancelled = 0) AS dishes FROM orders`,
  );
  const reserved = database
    .selectObjects("SELECT * FROM dining_reservations WHERE jenis = 'meja' ORDER BY arrival_time, id")
    .filter(({ outlet_id }) => outlet_id === counter.outlet.id)
    .filter(
      ({ reservation_date: date, status }) => date === today || (date === tonight && status === 'seated'),
    );
  return rooms.flatMap(({ meja }) =>
    meja.flatMap((table) => {
      const here = reserved.filter((row) => row.table_id === table.id);
      const unpaid = orders.filter((row) => row.table_id === table.id && isUnpaid(row));
      const sitting = here.find((row) => sitsThere(row, unpaid, orders));
      const next = here.find((row) => row.status === 'confirmed' && !hasBill(row, unpaid));
      const isTaken = unpaid.some(hasSomething) || sitting !== undefined;
      const colour = isTaken ? 'terisi' : colourOf(next, minute);
      const expected = [colour, textOf(sitting?.id), textOf(next?.id)].join();
      const { kode } = app.floorTableStatusOf(table, now);
      const shown = [kode, table.reservasi_duduk?.id, table.reservasi_berikut?.id].join();
      return shown === expected ? [] : [`table ${table.table_number} shows ${shown}, and is ${expected}`];
    }),
  );
}

/** With their own bill, or before anybody has opened one. */
function sitsThere(guests: Row, unpaid: readonly Row[], orders: readonly Row[]): boolean {
  const { id, order_id, status } = guests;
  if (status !== 'confirmed' && status !== 'seated') return false;
  if (hasBill(guests, unpaid)) return true;
  if (status === 'confirmed') return false;
  return !orders.some((order) => order.reservation_id === id || order.id === order_id);
}

function hasBill({ id, order_id }: Row, unpaid: readonly Row[]): boolean {
  return unpaid.some((order) => order.reservation_id === id || order.id === order_id);
}

function colourOf(next: Row | undefined, minute: number): string {
  if (!next) return 'kosong';
  const ahead = clock(textOf(next.arrival_time)) - minute;
  if (ahead > HOUR) return 'nanti';
  return ahead < -Number(next.grace_period_minutes) ? 'telat' : 'dipesan';
}

const clock = (text: string) => Number(text.slice(0, 2)) * HOUR + Number(text.slice(3, 5));
const hasSomething = ({ dishes, deposit_amount, tagihan_tamu_id, arena_sesi_id }: Row) =>
  [dishes, deposit_amount, tagihan_tamu_id, arena_sesi_id].some(Boolean);
const isUnpaid = ({ status }: Row) => status === 'open' || status === 'ready';
