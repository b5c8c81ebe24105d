import { queryOptions } from '@tanstack/react-query';
import { readOutlet } from '@/db/current-outlet';
import { getFirst, query, runBatch, type Query } from '@/db/database';
import { logAction } from '@/db/audit';
import { writeChecked, type CheckedChange } from '@/db/checked-change';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { committed } from '@/lib/committed';
import { newRelatedId } from '@/lib/derived-id';
import { isOverReservation, type ReservationStatus } from '@/lib/floor/reservation';
import { isPastArrivalGrace } from '@/lib/floor/reservation-times';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import { roundRupiah } from '@/lib/money/order-totals';
import type { Approval } from '@/lib/people/approval';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';
import { readPeople } from '@/services/accounts/rights/person';
import { assertMayManageReservations, maySetReservations } from '@/services/accounts/rights/reservations';
import { listOpenOrders, type UnpaidOrderRow } from '@/services/order/lists/open-orders';
import { billOfGuestsStatement, GUESTS_SQL, ofTonight } from '@/services/order/ground/deposit';
import {
  BILL_STATE_SQL,
  IS_BOOKED_SQL,
  OPEN_BILL_SQL,
  SITS_WITHOUT_BILL_SQL,
  type GuestBillState,
} from '@/services/order/ground/guest-bill';
import { othersBillStatements } from '@/services/order/ground/others-bills';
import { seatedHereStatement } from '@/services/order/ground/possible-guests';
import {
  approverOfDeposit,
  callOffStatement,
  decisionDetails,
  depositInUse,
  mayDecideDeposits,
  putIntoDrawer,
  readDepositDrawer,
  readDepositFacts,
  readReason,
  refundFromDrawer,
  reservationChanged,
  tellReservation,
  type DepositDecisionInput,
  type DepositDrawer,
  type DepositFacts,
} from './deposit-decision';

export const PESAN_RESERVASI_ADA_DP =
  'Reservasi ini sudah menerima DP. Batalkan dari halaman Reservasi supaya DP-nya diputuskan dikembalikan atau hangus.';
export const PESAN_RESERVASI_SELESAI = 'Reservasi ini sudah selesai dan tidak bisa diubah lagi.';
export const PESAN_TIDAK_DATANG_BELUM_BOLEH =
  'Tamu baru bisa ditandai tidak datang sesudah jam datang dan masa tenggangnya lewat.';
export const PESAN_RESERVASI_SUDAH_DUDUK =
  'Tamu reservasi ini sudah duduk dan DP-nya dipakai di notanya. Reservasinya tidak bisa dibatalkan lagi.';
const NOT_FOUND = 'Reservasi tidak ditemukan.';
const CASH_NEEDS_SHIFT =
  'DP tunai butuh shift yang sedang terbuka di outlet ini — buka laci dulu, atau catat DP-nya sebagai transfer/QRIS.';

export type ReservationRow = Tables['dining_reservations'];
/** With what became of their order, for guests who have sat down. */
export type ListedReservation = ReservationRow & { bill: GuestBillState | null };
const LISTED_SQL = `pesan.*, CASE pesan.status WHEN 'seated' THEN ${BILL_STATE_SQL} END AS bill`;

interface ReservationDetails {
  tableId: string | null;
  customerName: string;
  customerPhone: string | null;
  partySize: number;
  reservationDate: string;
  arrivalTime: string;
  gracePeriodMinutes: number;
  notes: string | null;
  depositAmount: number;
  depositMethod: DebtPaymentMethod | null;
}

export type TableReservationInput = Partial<ReservationDetails> &
  Pick<ReservationDetails, 'customerName' | 'reservationDate' | 'arrivalTime'> & {
    outletId: string;
    createdBy: string;
  };

export interface ReservationListQuery {
  outletId: string;
  from: string;
  to: string;
  status?: ReservationStatus | null;
  search?: string;
  limit?: number;
  offset?: number;
}

export const tableReservationsQuery = (filter: ReservationListQuery) =>
  queryOptions({
    queryKey: ['reservations', filter],
    queryFn: () => listTableReservations(filter),
  });

/** The list is that of `today`, which comes from `useBusinessDate`. */
export const todayReservationsQuery = (outletId: string, today: string) =>
  queryOptions({
    queryKey: ['reservations-today', outletId, today],
    queryFn: () => listTodayTableReservations(outletId),
  });

/** Books a table, or only a time. Returns the reservation's id. */
export async function createTableReservation(input: TableReservationInput): Promise<string> {
  const { outletId, createdBy: userId, customerName, reservationDate, arrivalTime } = input;
  const id = newId();
  const { shiftId } = await writeChecked(
    (read) => readBooking(read, userId, outletId),
    (facts) => book(facts, id, input),
  );
  log('reservation_create', userId, id, { customerName, reservationDate, arrivalTime });
  const deposit = { amount: input.depositAmount ?? 0, note: `DP reservasi: ${customerName.trim()}` };
  const { depositMethod = null } = input;
  tellReservation({ id, outlet_id: outletId, deposit_method: depositMethod }, userId, {
    ...deposit,
    reason: 'dp_tunai',
    shiftId,
  });
  return id;
}

/** Changes what is given, whatever has become of the reservation; a deposit that was received stays as it is. */
export async function updateTableReservation(
  id: string,
  patch: Partial<ReservationDetails>,
  userId: string,
): Promise<void> {
  if (!hasChanges(patch)) return;
  // The whole row is sent: it should hold what others have changed of it.
  await hearNewsFirst();
  const { reservation, received, shiftId } = await writeChecked(
    (read) => readReservation(read, id, userId),
    (facts) => change(facts, patch, userId),
  );
  log('reservation_update', userId, id, { ...patch });
  const note = `DP reservasi: ${patch.customerName?.trim() ?? reservation.customer_name}`;
  const { depositMethod: deposit_method = reservation.deposit_method } = patch;
  const money = { amount: received, reason: 'dp_tunai', note, shiftId } as const;
  tellReservation({ ...reservation, deposit_method }, userId, money);
}

export async function listTableReservations({
  outletId,
  from,
  to,
  status,
  search = '',
  limit = 100,
  offset = 0,
}: ReservationListQuery): Promise<{ rows: ListedReservation[]; total: number }> {
  const matching = `FROM dining_reservations AS pesan
    WHERE outlet_id = ? AND jenis IN ('meja', '') AND reservation_date BETWEEN ? AND ?
      AND (? IS NULL OR status = ?)
      AND (? = '' OR customer_name LIKE '%' || ? || '%' OR customer_phone LIKE '%' || ? || '%')`;
  const text = search.trim();
  const values = [outletId, from, to, status ?? null, status ?? null, text, text, text];
  const [rows, counted] = await Promise.all([
    query<ListedReservation>(
      `SELECT ${LISTED_SQL} ${matching} ORDER BY reservation_date, arrival_time, id LIMIT ? OFFSET ?`,
      [...values, limit, offset],
    ),
    getFirst<{ total: number }>(`SELECT COUNT(*) AS total ${matching}`, values),
  ]);
  return { rows, total: counted?.total ?? 0 };
}

/** Whoever was booked for just before midnight may still come. */
export function listTodayTableReservations(outletId: string): Promise<ListedReservation[]> {
  return query(
    `SELECT ${LISTED_SQL} FROM ${GUESTS_SQL}
       AND (pesan.status IN ('confirmed', 'seated') OR pesan.reservation_date = ?)
     ORDER BY pesan.reservation_date, pesan.arrival_time, pesan.id`,
    [...ofTonight(outletId), todayWib()],
  );
}

/** Guests whose bills are paid have left. */
export async function completeReservationsOf(orderId: string, userId: string): Promise<void> {
  const guests = await query<{ id: string }>(
    `SELECT id FROM dining_reservations AS pesan
     WHERE (order_id = ? OR id = (SELECT reservation_id FROM orders WHERE id = ?))
       AND jenis <> 'pesanan' AND status IN ('confirmed', 'seated') AND ${BILL_STATE_SQL} = 'paid'`,
    [orderId, orderId],
  );
  for (const { id } of guests) await setReservationStatus(id, 'completed', userId);
}

/** What is unpaid at a table, each with whether it is known to be booked guests'. */
export async function listBillsAt(
  tableId: string,
  outletId: string,
): Promise<(UnpaidOrderRow & { isBooked: boolean })[]> {
  const [orders, booked] = await Promise.all([
    listOpenOrders(outletId),
    query<{ id: string }>(
      `SELECT id FROM orders AS nota WHERE ${UNPAID_STATUS_SQL} AND table_id = ? AND ${IS_BOOKED_SQL}`,
      [tableId],
    ),
  ]);
  const ids = new Set(booked.map(({ id }) => id));
  return orders
    .filter(({ table_id }) => table_id === tableId)
    .map((order) => ({ ...order, isBooked: ids.has(order.id) }));
}

/** The unpaid bill of booked guests, which another tablet may have made; null where they have none. */
export async function findBillOfGuests(
  id: string,
): Promise<{ id: string; /** Null as long as the bill isn't here. */ tableId: string | null } | null> {
  const [bill] = await query<{ id: string | null; tableId: string | null }>(
    `SELECT ${OPEN_BILL_SQL} AS id, (SELECT table_id FROM orders WHERE id = ${OPEN_BILL_SQL}) AS tableId
     FROM dining_reservations AS pesan WHERE pesan.id = ?`,
    [id],
  );
  return bill?.id ? { ...bill, id: bill.id } : null;
}

/** Others than these guests who have sat down at a table and have no bill yet. */
export function othersWithoutBillAt(
  tableId: string,
  id: string,
  outletId: string,
): Promise<ReservationRow[]> {
  return query(
    `SELECT pesan.* FROM ${GUESTS_SQL} AND pesan.table_id = ? AND pesan.id <> ? AND ${SITS_WITHOUT_BILL_SQL}`,
    [...ofTonight(outletId), tableId, id],
  );
}

/** Says that an unpaid bill is that of these guests, whose deposit then counts there. */
export async function giveBillToGuests(id: string, orderId: string, userId: string): Promise<void> {
  await runBatch([billOfGuestsStatement(id, orderId)]);
  log('reservation_bill', userId, id, { orderId });
  committed({ kind: 'reservation', reservationId: id, userId });
}

/** Says that an order isn't that of these guests. */
export async function noteOthersBill(orderId: string, reservationIds: readonly string[]): Promise<void> {
  await runBatch(othersBillStatements(orderId, reservationIds));
}

/**
 * Seats the guests, at the given table or where they are booked, or says what else became of them. The order is the
 * bill that they have there already.
 */
export async function setReservationStatus(
  id: string,
  status: ReservationStatus,
  userId: string,
  { tableId, orderId }: { tableId?: string; orderId?: string } = {},
): Promise<void> {
  await hearNewsFirst();
  const reservation = await writeChecked(
    (read) => readReservation(read, id, userId),
    (facts) => {
      const found = checkedStatusChange(status, facts);
      return {
        obstacles: [reservationChanged(found)],
        statements: [
          updateRow('dining_reservations', id, {
            status,
            table_id: tableId,
            // They begin anew after an order that was called off.
            ...(status === 'seated' && found.bill === 'undone' && { order_id: null }),
          }),
          ...(status === 'seated' ? [seatedHereStatement(id)] : []),
          ...(orderId ? [billOfGuestsStatement(id, orderId)] : []),
        ],
        result: found,
      };
    },
  );
  const previousStatus = reservation.status;
  const table = tableId ?? reservation.table_id;
  log(`reservation_${status}`, userId, id, { previousStatus, newStatus: status, tableId: table });
  tellReservation(reservation, userId, null);
}

/** Calls off a reservation that holds a deposit, which is given back or kept. */
export async function cancelReservationDeposit(input: DepositDecisionInput): Promise<void> {
  const { reservationId: id, userId, nasib } = input;
  await hearNewsFirst();
  const isTrusted = await mayDecideDeposits(userId);
  const { reservation, approvedBy, reason, shiftId } = await writeChecked(
    async (read) => {
      const facts = await readReservation(read, id, userId);
      return { ...facts, deposit: await readDepositFacts(read, input, facts.reservation?.outlet_id ?? null) };
    },
    (facts) => callOff(facts, input, isTrusted),
  );
  const dp = roundRupiah(reservation.deposit_amount);
  const { deposit_method: metodeDp, customer_name: name } = reservation;
  log('reservasi_dp_batal', userId, id, { dp, metodeDp, nasib, alasan: reason }, approvedBy);
  const refund = { amount: dp, reason: 'dp_kembali', note: `Pengembalian DP: ${name}`, shiftId } as const;
  tellReservation(reservation, userId, nasib === 'dikembalikan' ? refund : null);
}

interface Facts {
  person: StaffActor | null;
  outlet: Tables['outlets'] | null;
  drawer: DepositDrawer;
}
type StoredFacts = Facts & { reservation: (ReservationRow & { bill: GuestBillState }) | undefined };

async function readBooking(read: Query, userId: string, outletId: string | null): Promise<Facts> {
  const [people, outlet, drawer] = await Promise.all([
    readPeople(read, [userId]),
    readOutlet(outletId, read),
    readDepositDrawer(read, userId, outletId),
  ]);
  return { person: people(userId), outlet, drawer };
}

async function readReservation(read: Query, id: string, userId: string): Promise<StoredFacts> {
  const [reservation] = await read<ReservationRow & { bill: GuestBillState }>(
    `SELECT *, ${BILL_STATE_SQL} AS bill FROM dining_reservations AS pesan WHERE id = ?`,
    [id],
  );
  return { ...(await readBooking(read, userId, reservation?.outlet_id ?? null)), reservation };
}

function book(
  { person, outlet, drawer }: Facts,
  id: string,
  input: TableReservationInput,
): CheckedChange<DepositDrawer> {
  assertMayManageReservations(person, outlet);
  const { outletId, createdBy: userId, customerName, depositAmount: amount = 0 } = input;
  if (!isDeposit(amount)) throw new Error('Nominal DP tidak valid.');
  const now = nowIso();
  const { depositMethod: method = null } = input;
  const description = `DP reservasi: ${customerName.trim()}`;
  const cash = putIntoDrawer(drawer, { id: newId(), amount, method, description, userId }, CASH_NEEDS_SHIFT);
  return {
    obstacles: cash.obstacles,
    statements: [
      insertRow('dining_reservations', {
        id,
        outlet_id: outletId,
        ...columnsOf({ partySize: 2, gracePeriodMinutes: 15, ...input, depositAmount: amount }),
        status: 'confirmed',
        created_at: now,
        created_by: userId,
      }),
      ...cash.statements,
    ],
    result: drawer,
  };
}

function change(
  { person, outlet, reservation, drawer }: StoredFacts,
  patch: Partial<ReservationDetails>,
  userId: string,
): CheckedChange<{ reservation: ReservationRow; received: number; shiftId: string | null }> {
  if (!reservation) throw new Error(NOT_FOUND);
  assertMayManageReservations(person, outlet);
  assertTable(reservation);
  const stored = reservation.deposit_amount;
  const { depositAmount: amount = stored, depositMethod: method = reservation.deposit_method } = patch;
  if (stored > 0 && amount !== stored) {
    throw new Error('DP yang sudah diterima tidak bisa diubah dari tablet. Ubah dari dasbor.');
  }
  if (!isDeposit(amount)) throw new Error('Nominal deposit tidak valid.');
  const received = amount - stored;
  const description = `DP reservasi: ${patch.customerName?.trim() ?? reservation.customer_name}`;
  // Another tablet may be receiving it, too: by their ids both are known as one deposit's.
  const deposit = { id: newRelatedId(reservation.id), amount: received, method, description, userId };
  const cash = putIntoDrawer(drawer, deposit, CASH_NEEDS_SHIFT);
  return {
    obstacles: [reservationChanged(reservation), ...cash.obstacles],
    statements: [updateRow('dining_reservations', reservation.id, columnsOf(patch)), ...cash.statements],
    result: { reservation, received, shiftId: drawer.shiftId },
  };
}

/** The refusals have their order: whoever may not cancel learns only that. */
function checkedStatusChange(
  status: ReservationStatus,
  { person, outlet, reservation }: StoredFacts,
): NonNullable<StoredFacts['reservation']> {
  if (!reservation) throw new Error(NOT_FOUND);
  if (status === 'cancelled') assertMayManageReservations(person, outlet);
  assertTable(reservation);
  const { status: before, deposit_amount: deposit } = reservation;
  if (status === 'cancelled' && deposit > 0) throw new Error(PESAN_RESERVASI_ADA_DP);
  if (isOverReservation(before) && before !== status) throw new Error(PESAN_RESERVASI_SELESAI);
  if (status === 'no_show' && !isPastArrivalGrace(reservation) && !maySetReservations(person, outlet)) {
    throw new Error(PESAN_TIDAK_DATANG_BELUM_BOLEH);
  }
  return reservation;
}

function callOff(
  { person, outlet, reservation, deposit }: StoredFacts & { deposit: DepositFacts },
  input: DepositDecisionInput,
  isTrusted: boolean,
): CheckedChange<{
  reservation: ReservationRow;
  approvedBy: Approval;
  reason: string;
  shiftId: string | null;
}> {
  if (!reservation) throw new Error(NOT_FOUND);
  assertTable(reservation);
  assertMayManageReservations(person, outlet);
  if (reservation.status === 'cancelled') throw new Error('Reservasi ini sudah dibatalkan.');
  if (reservation.status !== 'confirmed' || deposit.isUsed) throw new Error(PESAN_RESERVASI_SUDAH_DUDUK);
  if (roundRupiah(reservation.deposit_amount) <= 0) {
    throw new Error('Reservasi ini tidak menerima DP. Batalkan dari daftar reservasi.');
  }
  const reason = readReason(input.alasan);
  const approvedBy = approverOfDeposit(deposit, input, isTrusted, {
    title: 'Persetujuan keputusan DP',
    question: 'Masukkan PIN owner atau manajer.',
    details: decisionDetails('Reservasi', reservation, input),
  });
  const cash = refundFromDrawer(deposit, reservation, input);
  return {
    obstacles: [reservationChanged(reservation), depositInUse(reservation.id), ...cash.obstacles],
    statements: [callOffStatement(reservation, { ...input, approvedBy, reason }), ...cash.statements],
    result: { reservation, approvedBy, reason, shiftId: deposit.drawer.shiftId },
  };
}

function columnsOf(details: Partial<ReservationDetails>): Partial<ReservationRow> {
  return {
    table_id: details.tableId,
    customer_name: details.customerName?.trim(),
    customer_phone: details.customerPhone === undefined ? undefined : details.customerPhone?.trim() || null,
    party_size: details.partySize,
    reservation_date: details.reservationDate,
    arrival_time: details.arrivalTime,
    grace_period_minutes: details.gracePeriodMinutes,
    notes: details.notes === undefined ? undefined : details.notes?.trim() || null,
    deposit_amount: details.depositAmount,
    deposit_method: details.depositMethod,
  };
}

/** Dishes that were ordered for another day have their own operations. */
function assertTable({ jenis }: ReservationRow): void {
  if (jenis === 'pesanan') throw new Error(NOT_FOUND);
}

function isDeposit(amount: number): boolean {
  return Number.isFinite(amount) && amount >= 0;
}

function log(
  action: string,
  userId: string,
  targetId: string,
  detail: Record<string, unknown>,
  approvedBy: Approval | null = null,
): void {
  void logAction({
    category: 'order',
    action,
    userId,
    targetId,
    targetType: 'reservation',
    detail,
    approvedBy,
  });
}
