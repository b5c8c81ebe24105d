import type { Obstacle } from '@/db/checked-change';
import { query, type Query } from '@/db/database';
import { UNDONE_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import type { OrderType } from '@/lib/order/order-values';
import { todayWib, wibDate } from '@/lib/time';

export interface DepositRequest {
  reservationId: string | null;
  orderType: OrderType;
  tableId: string | null;
  outletId: string;
  /** The order being paid, which may already carry the deposit. */
  exceptOrderId?: string | null;
}

export interface ReservationDeposit {
  reservationId: string | null;
  dp: number;
}

/** An order that was undone leaves its deposit to the next. */
const TAKEN_SQL = `EXISTS (SELECT 1 FROM orders
  WHERE reservation_id = ? AND id IS NOT ? AND deposit_amount > 0 AND NOT ${UNDONE_STATUS_SQL})`;

/** The reservation of a new order and the deposit that it takes over; a deposit counts once. */
export async function resolveReservationDeposit(
  request: DepositRequest,
  read: Query = query,
): Promise<ReservationDeposit> {
  const found = request.reservationId ? null : await seatedReservation(read, request);
  const reservationId = request.reservationId ?? found;
  if (!reservationId) return { reservationId: null, dp: 0 };
  const [reservation] = await read<Tables['dining_reservations']>(
    'SELECT * FROM dining_reservations WHERE id = ?',
    [reservationId],
  );
  if (!reservation || reservation.outlet_id !== request.outletId) {
    return { reservationId: request.reservationId, dp: 0 };
  }
  const deposit = reservation.deposit_amount ?? 0;
  const free =
    Number.isFinite(deposit) &&
    deposit > 0 &&
    !isCalledOff(reservation) &&
    !(await isDepositTaken(read, reservation, request.exceptOrderId ?? null));
  return { reservationId, dp: free ? deposit : 0 };
}

/** Another order has taken the deposit that this one was checked with, or the guests were given it back. */
export function depositTaken(reservationId: string | null, orderId: string): Obstacle {
  return {
    condition: `${TAKEN_SQL} OR EXISTS (
      SELECT 1 FROM dining_reservations WHERE id = ? AND status IN ('cancelled', 'no_show'))`,
    values: [reservationId, orderId, reservationId],
  };
}

/** The deposit of a stored bill was given back, or kept, since the bill was read. */
export function depositDecided(reservationId: string | null): Obstacle {
  const condition = 'EXISTS (SELECT 1 FROM dining_reservations WHERE id = ? AND dp_nasib IS NOT NULL)';
  return { condition, values: [reservationId] };
}

/** So long after midnight, guests of the evening before still sit there. */
const NIGHT_MS = 6 * 60 * 60_000;

/** Of guests who sit at this table now, or whose bill there was undone. */
async function seatedReservation(
  read: Query,
  { orderType, tableId, outletId }: DepositRequest,
): Promise<string | null> {
  if (orderType !== 'dine_in' || !tableId) return null;
  const seated = await read<{ id: string }>(
    `SELECT id FROM dining_reservations AS pesan
     WHERE table_id = ? AND outlet_id = ? AND reservation_date IN (?, ?) AND deposit_amount > 0
       AND (status = 'seated' OR status = 'completed' AND (
         SELECT MIN(${UNDONE_STATUS_SQL}) FROM orders WHERE reservation_id = pesan.id))
     LIMIT 2`,
    [tableId, outletId, todayWib(), wibDate(new Date(Date.now() - NIGHT_MS))],
  );
  return seated.length === 1 ? (seated[0]?.id ?? null) : null;
}

async function isDepositTaken(
  read: Query,
  { id, order_id }: Tables['dining_reservations'],
  exceptOrderId: string | null,
): Promise<boolean> {
  const taker = order_id && order_id !== exceptOrderId ? order_id : null;
  // An order that this tablet hasn't received yet has taken the deposit all the same.
  const [taken] = await read(
    `SELECT 1 WHERE ${TAKEN_SQL}
       OR ? IS NOT NULL AND NOT EXISTS (SELECT 1 FROM orders WHERE id = ? AND ${UNDONE_STATUS_SQL})`,
    [id, exceptOrderId, taker, taker],
  );
  return taken !== undefined;
}

export function isCalledOff({ status }: { status: string | null }): boolean {
  return status === 'cancelled' || status === 'no_show';
}
