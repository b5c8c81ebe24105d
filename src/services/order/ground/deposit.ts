import type { Obstacle } from '@/db/checked-change';
import { getFirst, query, type BatchStatement, type Query } from '@/db/database';
import { SETTLED_STATUS_SQL, statusList, UNPAID_STATUS_SQL } from '@/db/order-status';
import { deleteSettingStatement, settingUpsertStatement } from '@/db/settings';
import { updateRow } from '@/db/statements';
import type { Tables } from '@/db/rows';
import { isOverReservation } from '@/lib/floor/reservation';
import { UNPAID_STATUSES, type OrderType } from '@/lib/order/order-values';
import { positiveOrZero } from '@/lib/money/order-totals';
import { serverNowIso } from '@/lib/server-clock';
import { todayWib, wibDate } from '@/lib/time';
import type { OrderRow } from './order-row';

const IS_PAID_SQL = `status NOT IN ${statusList([...UNPAID_STATUSES, 'cancelled', 'voided', 'void'])}`;

/**
 * The bill that carries the deposit of the reservation `pesan`; null while it is free. All tablets choose alike: the
 * one paid with it, else the one that the reservation names, which may not have arrived here, else the oldest.
 */
export const DEPOSIT_CARRIER_SQL = `COALESCE(
  (SELECT nota.id FROM orders AS nota WHERE (nota.reservation_id = pesan.id OR nota.id = pesan.order_id)
     AND nota.${IS_PAID_SQL} AND nota.deposit_amount > nota.dp_saldo
   ORDER BY nota.id IS pesan.order_id DESC, nota.created_at, nota.id LIMIT 1),
  (SELECT pesan.order_id WHERE pesan.order_id <> ''
     AND NOT EXISTS (SELECT 1 FROM orders AS nota WHERE nota.id = pesan.order_id AND NOT nota.${UNPAID_STATUS_SQL})),
  (SELECT nota.id FROM orders AS nota WHERE nota.reservation_id = pesan.id AND nota.${UNPAID_STATUS_SQL}
   ORDER BY nota.created_at, nota.id LIMIT 1))`;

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

/** Nobody has ever opened a bill for the guests of the reservation `pesan`. */
const NEVER_BILLED_SQL = `(COALESCE(pesan.order_id, '') = ''
  AND NOT EXISTS (SELECT 1 FROM orders WHERE reservation_id = pesan.id))`;
/** Whether the guests of the reservation `pesan` have sat down, and no bill of theirs is here. */
export const SITS_WITHOUT_BILL_SQL = `(pesan.status = 'seated'
  AND NOT EXISTS (SELECT 1 FROM orders WHERE reservation_id = pesan.id OR id = pesan.order_id))`;

/** Instead of a reservation: whoever has ordered isn't who sits at the table without a bill. */
export const OTHER_GUESTS = '';

export interface DepositRequest {
  /** Null as long as nobody has said whose order it is. */
  reservationId: string | null;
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

const SEATED = 'tamu_duduk:';
const SEATED_GUESTS_SQL = `pesan.jenis <> 'pesanan' AND pesan.status = 'seated' AND ${NEVER_BILLED_SQL}`;

/** Whether no bill carries the deposit of the guests `pesan`, who have come. */
const WAITING_DEPOSIT_SQL = `(pesan.status IN ('seated', 'completed') AND pesan.deposit_amount > 0
  AND pesan.dp_nasib IS NULL AND ${DEPOSIT_CARRIER_SQL} IS NULL)`;

/** The newest order that people see here, for `seatedHereStatement`: what comes while they seat guests is news. */
export async function lastSeenOrder(): Promise<number> {
  const [last] = await query<{ seen: number }>('SELECT COALESCE(MAX(rowid), 0) AS seen FROM orders');
  return last!.seen;
}

/** Notes which orders this tablet knew when it seated the guests: whoever is served there later is them. */
export function seatedHereStatement(reservationId: string, lastSeen: number): BatchStatement {
  return settingUpsertStatement(SEATED + reservationId, String(lastSeen));
}

/** Where others have seated guests, they knew no order that this tablet had still to send when it heard of that. */
function seatedElsewhereStatement(reservationId: string): BatchStatement {
  return {
    statement: `INSERT INTO app_settings (key, value) SELECT ?, COALESCE(
      (SELECT MIN(rowid) - 1 FROM orders WHERE is_dirty = 1 AND synced_at IS NULL), (SELECT MAX(rowid) FROM orders), 0)`,
    values: [SEATED + reservationId],
  };
}

/**
 * Whether the order `nota` may be that of the seated guests `pesan`: a tablet that hadn't heard of them has served
 * somebody at their table, and may have moved them since.
 */
const SERVED_UNHEARD_SQL = `(nota.reservation_id IS NULL
  AND nota.rowid > (SELECT CAST(value AS INTEGER) FROM app_settings WHERE key = '${SEATED}' || pesan.id)
  AND (nota.table_id = pesan.table_id
    OR EXISTS (SELECT 1 FROM meja_lama WHERE order_id = nota.id AND table_id = pesan.table_id))
  AND NOT EXISTS (SELECT 1 FROM dining_reservations WHERE order_id = nota.id))`;

/**
 * Another tablet may have served seated guests and taken their money before it heard that they sit there. Whoever sees
 * it says so: they have left.
 */
export async function guestsWhoLeftStatements(read: Query): Promise<BatchStatement[]> {
  const over = await read<{ key: string }>(
    `SELECT key FROM app_settings WHERE key GLOB '${SEATED}*' AND NOT EXISTS (
       SELECT 1 FROM dining_reservations AS pesan
       WHERE pesan.id = substr(key, ${SEATED.length + 1}) AND ${SEATED_GUESTS_SQL})`,
  );
  const heard = await read<{ id: string }>(
    `SELECT id FROM dining_reservations AS pesan WHERE ${SEATED_GUESTS_SQL}
       AND NOT EXISTS (SELECT 1 FROM app_settings WHERE key = '${SEATED}' || pesan.id)`,
  );
  const left = await read<{ id: string; orderId: string }>(
    `SELECT pesan.id, MIN(nota.id) AS orderId FROM dining_reservations AS pesan CROSS JOIN orders AS nota
     WHERE ${SEATED_GUESTS_SQL} AND nota.${SETTLED_STATUS_SQL} AND ${SERVED_UNHEARD_SQL} GROUP BY pesan.id`,
  );
  return [
    ...over.map(({ key }) => deleteSettingStatement(key)),
    ...heard.map(({ id }) => seatedElsewhereStatement(id)),
    ...left.map(({ id, orderId }) =>
      updateRow('dining_reservations', id, { order_id: orderId, status: 'completed' }),
    ),
  ];
}

/** Who has just been served at the table is none of the guests who sit there without a bill. */
export function othersServedStatement(tableId: string | null): BatchStatement {
  return {
    statement: `UPDATE app_settings SET value = (SELECT MAX(rowid) FROM orders) WHERE key IN (
      SELECT '${SEATED}' || pesan.id FROM dining_reservations AS pesan WHERE pesan.table_id = ? AND ${SEATED_GUESTS_SQL})`,
    values: [tableId],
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

/** Guests whose bill a table's may be. */
export interface PossibleGuests {
  id: string;
  customer_name: string;
  deposit_amount: number;
}

/**
 * Guests who sit at the bill's table without one, or at one that it has left, or whose deposit was set free there or
 * goes by the bill's name: only people know whether it is theirs. Whoever has just sat down comes first.
 */
export async function findPossibleGuests(
  bill: DepositRequest & { orderId: string | null },
): Promise<PossibleGuests[]> {
  const { orderId, orderType, tableId, outletId, customerName = '' } = bill;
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
    `WITH bill(id, table_id, name) AS (VALUES (?, ?, NULLIF(TRIM(?), '')))
     SELECT pesan.id, pesan.customer_name, pesan.deposit_amount FROM bill, ${GUESTS_SQL}
       AND (pesan.customer_name = bill.name COLLATE NOCASE AND ${WAITING_DEPOSIT_SQL}
         OR CASE WHEN ${SEATED_GUESTS_SQL}
           THEN pesan.table_id = bill.table_id
             OR EXISTS (SELECT 1 FROM orders AS nota WHERE nota.id = bill.id AND ${SERVED_UNHEARD_SQL})
           ELSE pesan.table_id IN (SELECT bill.table_id UNION SELECT table_id FROM meja_lama WHERE order_id = bill.id)
             AND ${WAITING_DEPOSIT_SQL} END)
     ORDER BY pesan.customer_name = bill.name COLLATE NOCASE DESC, ${SEATED_GUESTS_SQL} DESC, pesan.deposit_amount > 0 DESC, pesan.id`,
    [orderId, tableId, customerName, ...ofTonight(outletId)],
  );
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

/** So long after midnight, guests of the evening before still sit there. */
const NIGHT_MS = 6 * 60 * 60_000;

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
  { orderType, tableId, outletId, customerName = '' }: DepositRequest,
): Promise<string | null> {
  if (orderType !== 'dine_in' || !tableId) return null;
  const tonight = ofTonight(outletId);
  const seated = await read<{ id: string }>(
    `SELECT pesan.id FROM ${GUESTS_SQL} AND pesan.table_id = ? AND pesan.status = 'seated' AND ${NEVER_BILLED_SQL}
       AND NOT EXISTS (SELECT 1 FROM orders AS nota WHERE nota.table_id = pesan.table_id AND nota.${UNPAID_STATUS_SQL})
       AND NOT EXISTS (SELECT 1 FROM ${GUESTS_SQL} AND pesan.table_id IS NOT ?
         AND pesan.customer_name = NULLIF(TRIM(?), '') COLLATE NOCASE AND ${WAITING_DEPOSIT_SQL})
     LIMIT 2`,
    [...tonight, tableId, ...tonight, tableId, customerName],
  );
  return seated.length === 1 ? seated[0]!.id : null;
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
