import { query, type BatchStatement, type Query } from '@/db/database';
import { HELD_HERE_SQL, SETTLED_STATUS_SQL } from '@/db/order-status';
import { updateRow, upsertQuietly } from '@/db/statements';
import { serverNowIso, toServerTime } from '@/lib/server-clock';
import { wibDate, wibTimeHm } from '@/lib/time';
import {
  AWAIT_BILL_SQL,
  FREE_DEPOSIT_SQL,
  GUESTS_SQL,
  ofTonight,
  resolveReservationDeposit,
  WAITING_DEPOSIT_SQL,
  type DepositRequest,
} from './deposit';
import { HAVE_NOT_ORDERED_SQL, IS_BOOKED_SQL } from './guest-bill';
import { IS_OTHERS_SQL } from './others-bills';

/** Guests whose bill a table's may be. */
export interface PossibleGuests {
  id: string;
  customer_name: string;
  deposit_amount: number;
}

/**
 * Guests who sit at the bill's table without one, or at one that it has left, or whose deposit was set free there or
 * goes by the bill's name: only people know whether it is theirs. Whoever has just sat down comes first. Where their
 * table was taken, nobody may have noted that they have come.
 */
export async function findPossibleGuests(
  bill: DepositRequest & { orderId: string | null },
): Promise<PossibleGuests[]> {
  const { orderId, orderType, tableId, outletId, strangersTo = [], customerName = '' } = bill;
  if (orderType !== 'dine_in' || !tableId) return [];
  // Guests of other tables may have joined them.
  const isKnown = orderId
    ? (
        await query(
          `SELECT 1 FROM dining_reservations
           WHERE order_id = ? AND table_id = ? AND status IN ('seated', 'completed') OR id = (SELECT reservation_id FROM orders WHERE id = ?)`,
          [orderId, tableId, orderId],
        )
      ).length > 0
    : (await resolveReservationDeposit(bill)).reservationId !== null;
  if (isKnown) return [];
  return query<PossibleGuests>(
    `WITH bill(id, table_id, name, expected) AS (VALUES (?, ?, NULLIF(TRIM(?), ''), ?))
     SELECT pesan.id, pesan.customer_name, pesan.deposit_amount FROM bill, ${GUESTS_SQL}
       AND pesan.id NOT IN (SELECT value FROM json_each(?)
         UNION SELECT reservation_id FROM nota_tamu_lain WHERE order_id = bill.id)
       AND (pesan.customer_name = bill.name COLLATE NOCASE AND (${AWAIT_BILL_SQL}
           OR pesan.status = 'confirmed' AND ${FREE_DEPOSIT_SQL}
             AND pesan.reservation_date || pesan.arrival_time <= bill.expected)
         OR CASE WHEN ${HAVE_NOT_ORDERED_SQL}
           THEN pesan.table_id = bill.table_id
             OR EXISTS (SELECT 1 FROM orders AS nota WHERE nota.id = bill.id AND ${MAY_BE_THEIRS_SQL})
           ELSE pesan.table_id IN (SELECT bill.table_id UNION SELECT table_id FROM meja_lama WHERE order_id = bill.id)
             AND ${WAITING_DEPOSIT_SQL} END)
     ORDER BY pesan.customer_name = bill.name COLLATE NOCASE DESC, ${HAVE_NOT_ORDERED_SQL} DESC, pesan.deposit_amount > 0 DESC, pesan.id`,
    [orderId, tableId, customerName, expectedBy(), ...ofTonight(outletId), JSON.stringify(strangersTo)],
  );
}

/** So long before their time, booked guests may come. */
const EARLY_MS = 60 * 60_000;

function expectedBy(): string {
  const time = new Date(Date.now() + EARLY_MS);
  return wibDate(time) + wibTimeHm(time);
}

/** The same for a saved bill, where it stands now. */
export async function findGuestsOfBill(orderId: string): Promise<PossibleGuests[]> {
  const [bill] = await query<Omit<DepositRequest, 'reservationId'>>(
    `SELECT order_type AS orderType, table_id AS tableId, outlet_id AS outletId, customer_name AS customerName
     FROM orders WHERE id = ?`,
    [orderId],
  );
  return bill ? findPossibleGuests({ ...bill, orderId, reservationId: null }) : [];
}

/** Notes when guests have sat down, as far as this tablet has seated them. */
export function seatedHereStatement(reservationId: string): BatchStatement {
  return upsertQuietly(
    'tamu_duduk',
    { reservation_id: reservationId, pada: serverNowIso() },
    'reservation_id',
  );
}

/**
 * Guests have left who were served at their table after they had sat down, and paid before whoever took the money heard
 * that they sit there: nobody could say whose bill it is.
 */
export async function guestsWhoLeftStatements(read: Query): Promise<BatchStatement[]> {
  const paid = await read<PaidBeside>(
    `SELECT pesan.id, pesan.updated_at AS heardAt, ${SEATED_AT_SQL} AS seatedAt,
       nota.id AS orderId, nota.created_at AS orderedAt, ${HELD_HERE_SQL} AS isPaidHere,
       (SELECT created_at FROM inventory_postings WHERE order_id = nota.id AND kind = 'deduct') AS paidAt
     FROM dining_reservations AS pesan CROSS JOIN orders AS nota
     WHERE ${HAVE_NOT_ORDERED_SQL} AND nota.created_at > ? AND nota.${SETTLED_STATUS_SQL}
       AND ${MAY_BE_THEIRS_SQL} AND NOT ${IS_BOOKED_SQL} AND NOT ${IS_OTHERS_SQL} ORDER BY nota.created_at DESC`,
    [new Date(Date.now() - EVENING_MS).toISOString()],
  );
  const left = new Map(paid.filter(isOfSeated).map(({ id, orderId }) => [id, orderId]));
  return [...left].map(([id, orderId]) =>
    updateRow('dining_reservations', id, { order_id: orderId, status: 'completed' }),
  );
}

/** What was paid at the table of seated guests, and is nobody's yet. */
interface PaidBeside {
  id: string;
  seatedAt: string;
  /** Before that, no other tablet knew that they sit there. */
  heardAt: string;
  orderId: string;
  orderedAt: string;
  isPaidHere: number;
  /** By this tablet's clock; null for what the server has sold by itself. */
  paidAt: string | null;
}

/** Each tablet tells it of what it was paid itself, and of what others can't have known. */
function isOfSeated({ seatedAt, heardAt, orderedAt, isPaidHere, paidAt }: PaidBeside): boolean {
  if (isPaidHere) return (paidAt ? toServerTime(paidAt) : orderedAt) > seatedAt;
  return orderedAt > seatedAt && orderedAt < heardAt;
}

/** So long, guests may sit at their table. */
const EVENING_MS = 12 * 60 * 60_000;

const SEATED_AT_SQL = `COALESCE((SELECT pada FROM tamu_duduk WHERE reservation_id = pesan.id), pesan.updated_at, '')`;

/** Whether the order `nota` has stood at the table of the seated guests `pesan` since they sat down there. */
const MAY_BE_THEIRS_SQL = `(nota.table_id = pesan.table_id OR EXISTS (SELECT 1 FROM meja_lama
  WHERE order_id = nota.id AND table_id = pesan.table_id AND pada > ${SEATED_AT_SQL}))`;
