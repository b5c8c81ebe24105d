import type { Obstacle } from '@/db/checked-change';
import { getFirst, query, type BatchStatement, type Query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { isOverReservation } from '@/lib/floor/reservation';
import type { OrderType } from '@/lib/order/order-values';
import { positiveOrZero } from '@/lib/money/order-totals';
import { serverNowIso } from '@/lib/server-clock';
import { todayWib, wibDate } from '@/lib/time';
import { HAVE_NOT_ORDERED_SQL, IS_PAID_SQL, OPEN_BILL_SQL } from './guest-bill';
import type { OrderRow } from './order-row';

/** The bill that carries the deposit of the reservation `pesan`: the one paid with it, else the unpaid one. */
export const DEPOSIT_CARRIER_SQL = `COALESCE(
  (SELECT nota.id FROM orders AS nota WHERE (nota.reservation_id = pesan.id OR nota.id = pesan.order_id)
     AND nota.${IS_PAID_SQL} AND nota.deposit_amount > nota.dp_saldo
   ORDER BY nota.id IS pesan.order_id DESC, nota.created_at, nota.id LIMIT 1),
  ${OPEN_BILL_SQL})`;

/**
 * What the guests of the unpaid order `o` have paid beforehand. Its own row may know less, or more: another tablet
 * may have seated them or given them their money back. What came from a member's balance stays.
 */
export const COUNTED_DEPOSIT_SQL = `(COALESCE(
    CASE WHEN EXISTS (SELECT 1 FROM dining_reservations WHERE id = o.reservation_id) THEN o.dp_saldo
      ELSE o.deposit_amount END, 0)
  + COALESCE((SELECT SUM(pesan.deposit_amount) FROM dining_reservations AS pesan
      WHERE (pesan.id = o.reservation_id OR pesan.order_id = o.id)
        AND pesan.dp_nasib IS NULL AND ${DEPOSIT_CARRIER_SQL} IS o.id), 0))`;

/**
 * Whether guests have booked the unpaid order `o` or paid for some of it: such a bill is paid as it stands, since with
 * fewer dishes it may cost less than was paid before. Where two tablets have served the same guests, only the bill that
 * carries their deposit is one.
 */
export const HAS_DEPOSIT_SQL = `(${COUNTED_DEPOSIT_SQL} > 0 OR (o.reservation_id <> '' AND NOT EXISTS (
    SELECT 1 FROM dining_reservations AS pesan WHERE pesan.id = o.reservation_id AND ${DEPOSIT_CARRIER_SQL} IS NOT o.id)))`;

export interface DepositRequest {
  /** Null as long as nobody has said whose order it is. */
  reservationId: string | null;
  /** Whose order it isn't, as somebody has said. */
  strangersTo?: readonly string[];
  orderType: OrderType;
  tableId: string | null;
  outletId: string;
  /** Whoever has booked may sit elsewhere. */
  customerName?: string | null;
  /** The order being paid, which may already carry the deposit. */
  exceptOrderId?: string | null;
}

export interface ReservationDeposit {
  /** Whose bill it is. */
  reservationId: string | null;
  /** Theirs, as they have booked; empty where nobody has. */
  name: string;
  dp: number;
  /** Whether the order itself has to name them: its deposit or its dishes are theirs alone. */
  isBound: boolean;
  /** They have a bill already, or have left. */
  isServed: boolean;
}

type Reservation = Tables['dining_reservations'];

/** The guests of a new order and the deposit that it takes over; a deposit counts once. */
export async function resolveReservationDeposit(
  request: DepositRequest,
  read: Query = query,
): Promise<ReservationDeposit> {
  const reservationId = request.reservationId ?? (await seatedGuests(read, request));
  const [reservation] = await read<Reservation & { carrier: string | null }>(
    `SELECT pesan.*, ${DEPOSIT_CARRIER_SQL} AS carrier FROM dining_reservations AS pesan WHERE pesan.id = ?`,
    [reservationId],
  );
  if (reservation?.outlet_id !== request.outletId) {
    return { reservationId: request.reservationId, name: '', dp: 0, isBound: false, isServed: false };
  }
  const { deposit_amount, dp_nasib, carrier, jenis, status, customer_name: name } = reservation;
  const isBilled = Boolean(carrier) && carrier !== request.exceptOrderId;
  const isFree = !isCalledOff(reservation) && !dp_nasib && !isBilled;
  const dp = isFree ? Math.max(0, Number(deposit_amount) || 0) : 0;
  const isServed = isBilled || isOverReservation(status);
  return { reservationId, name, dp, isBound: dp > 0 || jenis === 'pesanan', isServed };
}

/** Another order has taken the deposit that this one was checked with, or the guests were given it back. */
export function depositTaken(reservationId: string | null, orderId: string): Obstacle {
  return {
    condition: `EXISTS (SELECT 1 FROM dining_reservations AS pesan WHERE pesan.id = ?
      AND (pesan.status IN ('cancelled', 'no_show') OR pesan.dp_nasib IS NOT NULL
        OR COALESCE(${DEPOSIT_CARRIER_SQL}, ?) <> ?))`,
    values: [reservationId, orderId, orderId],
  };
}

/** Says whose bill an order is: they sit where it stands. Guests who have one already keep it. */
export function billOfGuestsStatement(reservationId: string, orderId: string): BatchStatement {
  return {
    statement: `UPDATE dining_reservations AS pesan SET order_id = ?, updated_at = ?,
        table_id = COALESCE((SELECT table_id FROM orders WHERE id = ?), table_id),
        status = CASE status WHEN 'confirmed' THEN 'seated' ELSE status END, is_dirty = 1
      WHERE id = ? AND jenis <> 'pesanan' AND status NOT IN ('cancelled', 'no_show')
        AND COALESCE(${DEPOSIT_CARRIER_SQL}, ?) = ?`,
    values: [orderId, serverNowIso(), orderId, reservationId, orderId, orderId],
  };
}

/** Guests stay with their bill when its dishes join another. */
export function guestsJoinStatement(orderId: string, targetId: string): BatchStatement {
  return {
    statement: `UPDATE dining_reservations SET order_id = ?, updated_at = ?, is_dirty = 1
      WHERE order_id = ? AND jenis <> 'pesanan'`,
    values: [targetId, serverNowIso(), orderId],
  };
}

/** Guests move with their bill: whoever comes to their old table is another. */
export function guestsMoveStatement(orderId: string, tableId: string): BatchStatement {
  return {
    statement: `UPDATE dining_reservations SET table_id = ?, updated_at = ?, is_dirty = 1
      WHERE (order_id = ? OR id = (SELECT reservation_id FROM orders WHERE id = ?))
        AND jenis <> 'pesanan' AND status IN ('seated', 'completed') AND table_id IS NOT ?`,
    values: [tableId, serverNowIso(), orderId, orderId, tableId],
  };
}

/** So long after midnight, guests of the evening before still sit there. */
const NIGHT_MS = 6 * 60 * 60_000;

/** Whether the deposit of the guests `pesan` is still theirs, and no bill carries it. */
export const FREE_DEPOSIT_SQL = `(pesan.deposit_amount > 0 AND pesan.dp_nasib IS NULL AND ${DEPOSIT_CARRIER_SQL} IS NULL)`;
/** The same of guests who have come. */
export const WAITING_DEPOSIT_SQL = `(pesan.status IN ('seated', 'completed') AND ${FREE_DEPOSIT_SQL})`;
/** Whether the guests `pesan` have come, and a bill may still be theirs, or have their deposit. */
export const AWAIT_BILL_SQL = `(${HAVE_NOT_ORDERED_SQL} OR ${WAITING_DEPOSIT_SQL})`;

/** The reservations `pesan` of today, and of the evening that isn't over; bound with `ofTonight`. */
export const GUESTS_SQL = `dining_reservations AS pesan WHERE pesan.outlet_id = ?
  AND pesan.jenis IN ('meja', '') AND pesan.reservation_date IN (?, ?)`;
export const ofTonight = (outletId: string) => [
  outletId,
  todayWib(),
  wibDate(new Date(Date.now() - NIGHT_MS)),
];

/**
 * A new order at a table is for those who have sat down there and have no bill yet. Beside a bill that may be theirs,
 * or by the name of others who wait for theirs, only people know.
 */
async function seatedGuests(
  read: Query,
  { orderType, tableId, outletId, strangersTo = [], customerName = '' }: DepositRequest,
): Promise<string | null> {
  if (orderType !== 'dine_in' || !tableId) return null;
  const tonight = ofTonight(outletId);
  const seated = await read<{ id: string }>(
    `SELECT pesan.id FROM ${GUESTS_SQL} AND pesan.table_id = ? AND ${HAVE_NOT_ORDERED_SQL}
       AND NOT EXISTS (SELECT 1 FROM orders AS nota WHERE nota.table_id = pesan.table_id AND nota.${UNPAID_STATUS_SQL})
       AND NOT EXISTS (SELECT 1 FROM ${GUESTS_SQL} AND pesan.table_id IS NOT ?
         AND pesan.customer_name = NULLIF(TRIM(?), '') COLLATE NOCASE AND ${AWAIT_BILL_SQL})
     LIMIT 2`,
    [...tonight, tableId, ...tonight, tableId, customerName],
  );
  const [guests, others] = seated;
  return guests && !others && !strangersTo.includes(guests.id) ? guests.id : null;
}

export function isCalledOff({ status }: { status: string | null }): boolean {
  return status === 'cancelled' || status === 'no_show';
}

/** What was paid of the order beforehand, and how much of it from the member's balance. */
export async function readOrderDeposit(
  orderId: string,
): Promise<{ dp: number; dpSaldo: number; /** Counted before, and gone elsewhere since. */ hilang: number }> {
  const order = await getFirst<Pick<OrderRow, 'deposit_amount' | 'dp_saldo'> & { stored: number | null }>(
    `SELECT dp_saldo, deposit_amount AS stored, CASE WHEN ${UNPAID_STATUS_SQL} THEN ${COUNTED_DEPOSIT_SQL} ELSE deposit_amount END AS deposit_amount
     FROM orders AS o WHERE id = ?`,
    [orderId],
  );
  const dp = positiveOrZero(order?.deposit_amount);
  return {
    dp,
    dpSaldo: positiveOrZero(order?.dp_saldo),
    hilang: positiveOrZero(positiveOrZero(order?.stored) - dp),
  };
}
