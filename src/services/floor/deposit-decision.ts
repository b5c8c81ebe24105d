import type { Obstacle } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import { UNDONE_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { DepositFate } from '@/lib/floor/reservation';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import { formatRupiah } from '@/lib/money/money';
import { roundRupiah } from '@/lib/money/order-totals';
import { PerluPersetujuan, type Approval, type WantedApproval } from '@/lib/people/approval';
import { isSuperior } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { serverNowIso } from '@/lib/server-clock';
import { approverStillHasBuiltInPin, ownApproval } from '@/services/accounts/rights/approval';
import { pembatalanNotaPerluPin } from '@/services/accounts/rights/order-approval';
import { may, readPeople, userMay } from '@/services/accounts/rights/person';
import {
  assertWithinDrawerCash,
  drawerTooEmpty,
  readExpectedCash,
  shiftClosed,
  wayToMoreCash,
} from '@/services/cash/drawer-cash';
import { movementStatement } from '@/services/cash/drawer-movement';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';

export const PESAN_KEPUTUSAN_DP_BUTUH_ATASAN = 'Keputusan atas DP butuh persetujuan owner atau manajer.';
export const PESAN_REFUND_DP_BUTUH_SHIFT =
  'Mengembalikan DP tunai butuh shift yang sedang terbuka di outlet ini. Buka shift dulu.';

export const MIN_REASON_LENGTH = 3;

export interface DepositDecisionInput {
  reservationId: string;
  userId: string;
  approvedBy: Approval | null;
  /** Null where there is no deposit to decide on. */
  nasib: DepositFate | null;
  alasan: string;
}

type Reservation = Tables['dining_reservations'];

interface DrawerChange {
  obstacles: readonly Obstacle[];
  statements: readonly BatchStatement[];
}
const NO_CASH: DrawerChange = { obstacles: [], statements: [] };

/** What a decision on a deposit depends on, beside the reservation itself. */
export interface DepositFacts {
  person: StaffActor | null;
  approver: StaffActor | null;
  drawer: DepositDrawer;
  /** Its cash has left a drawer already, perhaps another tablet's. */
  isPaidBack: boolean;
  /** A bill that nobody has called off counts it. */
  isUsed: boolean;
}

/** Where the cash of a deposit goes in and out. */
export interface DepositDrawer {
  shiftId: string | null;
  /** Whoever handles the money holds the drawer himself. */
  isOwn: boolean;
  expected: number;
}

/** Whether somebody else has to agree to what becomes of a deposit, or to the end of the bill made for it. */
export async function dpDecisionNeedsApproval(
  userId: string,
  dp: number,
  orderId: string | null = null,
): Promise<boolean> {
  if (orderId && (await pembatalanNotaPerluPin(userId, orderId))) return true;
  return dp > 0 && !(await mayDecideDeposits(userId));
}

/** A superior answers for it himself, unless his PIN is still the one that every tablet knows. */
export async function mayDecideDeposits(userId: string): Promise<boolean> {
  return (await userMay(userId, isSuperior)) && !(await approverStillHasBuiltInPin(userId));
}

/** The drawer of whoever handles the money; the outlet's newest only where he has none. */
export async function readDepositDrawer(
  read: Query,
  userId: string,
  outletId: string | null,
): Promise<DepositDrawer> {
  const own = await getOpenShiftOfUser(userId, outletId ?? '', read);
  const [newest] = own
    ? [own]
    : await read<{ id: string }>(
        "SELECT id FROM shifts WHERE outlet_id = ? AND status = 'open' ORDER BY opened_at DESC LIMIT 1",
        [outletId],
      );
  const shiftId = newest?.id ?? null;
  return { shiftId, isOwn: own !== null, expected: await readExpectedCash(shiftId, read) };
}

export async function readDepositFacts(
  read: Query,
  { reservationId, userId, approvedBy }: DepositDecisionInput,
  outletId: string | null,
): Promise<DepositFacts> {
  const used = depositInUse(reservationId);
  const [people, drawer, paidBack, users] = await Promise.all([
    readPeople(read, [userId, approvedBy]),
    readDepositDrawer(read, userId, outletId),
    read('SELECT 1 FROM cash_mutations WHERE id = ?', [derivedId(reservationId, REFUND_PREFIX)]),
    read(`SELECT 1 WHERE ${used.condition}`, used.values),
  ]);
  return {
    person: people(userId),
    approver: people(approvedBy),
    drawer,
    isPaidBack: paidBack.length > 0,
    isUsed: users.length > 0,
  };
}

export function readReason(typed: string): string {
  const reason = typed.trim();
  if (Array.from(reason).length < MIN_REASON_LENGTH) throw new Error('Tulis alasan paling sedikit 3 huruf.');
  return reason;
}

/** Who answers for the decision. Refuses while a superior still has to. */
export function approverOfDeposit(
  { person, approver }: DepositFacts,
  { userId, approvedBy, nasib }: DepositDecisionInput,
  isTrusted: boolean,
  wanted: WantedApproval,
): Approval {
  if (nasib !== 'dikembalikan' && nasib !== 'hangus')
    throw new Error('Pilih DP dikembalikan atau DP hangus.');
  const own = isTrusted ? ownApproval(person, isSuperior) : null;
  if (own) return own;
  if (approvedBy && approvedBy !== userId && may(approver, isSuperior)) return approvedBy;
  throw new PerluPersetujuan(PESAN_KEPUTUSAN_DP_BUTUH_ATASAN, wanted);
}

/** The rows that the PIN pad shows of a decision. */
export function decisionDetails(
  kind: 'Reservasi' | 'Pesanan',
  { customer_name, deposit_amount }: Reservation,
  { nasib, alasan }: DepositDecisionInput,
  orderNumber: string | null = null,
): [label: string, value: string][] {
  const dp = roundRupiah(deposit_amount);
  const rows: [label: string, value: string | null][] = [
    [kind, customer_name],
    ['DP', dp > 0 ? formatRupiah(dp) : null],
    ['Keputusan', dp > 0 ? (nasib === 'hangus' ? 'DP hangus' : 'DP dikembalikan') : null],
    ['Nota ikut batal', orderNumber],
    ['Alasan', alasan.trim()],
  ];
  return rows.flatMap(([label, value]) => (value === null ? [] : [[label, value]]));
}

/** Takes the cash of a deposit that is given back out of the drawer; nothing for other ways to pay. */
export function refundFromDrawer(
  { drawer, isPaidBack }: DepositFacts,
  { id, jenis, customer_name: name, deposit_amount, deposit_method }: Reservation,
  { nasib, userId }: DepositDecisionInput,
): DrawerChange {
  const amount = roundRupiah(deposit_amount);
  if (nasib !== 'dikembalikan' || amount <= 0) return NO_CASH;
  if (isPaidBack) throw new Error('DP ini sudah dikembalikan. Jangan serahkan uang lagi.');
  if (deposit_method !== 'cash') return NO_CASH;
  const { shiftId, expected } = drawer;
  if (!shiftId) throw new Error(PESAN_REFUND_DP_BUTUH_SHIFT);
  assertWithinDrawerCash(expected, amount, 'Pengembalian DP', wayToRefund(drawer, jenis === 'pesanan'));
  const description = `Pengembalian DP: ${name}`;
  return {
    obstacles: [shiftClosed(shiftId), drawerTooEmpty(shiftId, amount)],
    statements: [
      movementStatement(dpRefundMutationId(id), shiftId, {
        type: 'cash_out',
        amount,
        description,
        userId,
        kind: DP_REFUND_MUTATION_KIND,
      }),
    ],
  };
}

/**
 * What was typed too high was never in the drawer, which may have been closed since: put on record there, it can go out
 * again. Only pre-orders can be entered anew with their deposit.
 */
function wayToRefund({ isOwn }: DepositDrawer, isPreOrder: boolean): string {
  if (!isPreOrder) return wayToMoreCash(isOwn);
  const record = isOwn ? 'Catat Cash In lewat Mutasi Kas' : 'Minta pemegang laci mencatat Cash In';
  return `DP salah ketik? ${record} sebesar selisihnya dengan uang yang diterima, beri keterangan, batalkan lagi, lalu catat ulang pesanannya.`;
}

/** Ends the reservation with what was decided about its deposit. */
export function callOffStatement(
  { id }: Reservation,
  decided: { nasib: DepositFate | null; userId: string; approvedBy: Approval | null; reason: string },
): BatchStatement {
  const now = serverNowIso();
  return updateRow('dining_reservations', id, {
    status: 'cancelled',
    dp_nasib: decided.nasib,
    dp_selesai_pada: decided.nasib && now,
    dp_selesai_oleh: decided.nasib && decided.userId,
    dp_disetujui_oleh: decided.approvedBy,
    dp_alasan: decided.reason || null,
    updated_at: now,
  });
}

/** Puts the cash of a new deposit into the drawer; nothing for other ways to pay. */
export function putIntoDrawer(
  { shiftId }: DepositDrawer,
  deposit: {
    id: string;
    amount: number;
    method: DebtPaymentMethod | null;
    description: string;
    userId: string;
    kind?: string;
  },
  refusal: string,
): DrawerChange {
  const { id, method, ...movement } = deposit;
  if (movement.amount <= 0 || method !== 'cash') return NO_CASH;
  if (!shiftId) throw new Error(refusal);
  return {
    obstacles: [shiftClosed(shiftId)],
    statements: [movementStatement(id, shiftId, { type: 'cash_in', ...movement })],
  };
}

/** Tells of a reservation once: the drawer hears of it where money came or went. */
export function tellReservation(
  { id, outlet_id, deposit_method }: Pick<Reservation, 'id' | 'outlet_id' | 'deposit_method'>,
  userId: string,
  money: { amount: number; reason: 'dp_tunai' | 'dp_kembali'; note: string; shiftId: string | null } | null,
): void {
  if (!money || money.amount <= 0) return committed({ kind: 'reservation', reservationId: id, userId });
  const { amount, ...cash } = money;
  const method = deposit_method ?? 'cash';
  committed({ kind: 'cash', userId, outletId: outlet_id ?? '', ...cash, money: [{ method, amount }] });
}

/** Somebody else has decided about the reservation since it was read. */
export function reservationChanged(reservation: Reservation): Obstacle {
  const { id, status, order_id, deposit_amount, deposit_method, dp_nasib } = reservation;
  return {
    condition: `NOT EXISTS (SELECT 1 FROM dining_reservations WHERE id = ? AND status IS ? AND order_id IS ?
      AND deposit_amount IS ? AND deposit_method IS ? AND dp_nasib IS ?)`,
    values: [id, status, order_id, deposit_amount, deposit_method, dp_nasib],
  };
}

/** A bill that nobody has called off uses the deposit. */
export function depositInUse(reservationId: string): Obstacle {
  const condition = `EXISTS (SELECT 1 FROM orders WHERE NOT ${UNDONE_STATUS_SQL}
    AND (reservation_id = ? OR id = (SELECT order_id FROM dining_reservations WHERE id = ?)))`;
  return { condition, values: [reservationId, reservationId] };
}

export const DP_MUTATION_KIND = 'dp';
export const DP_REFUND_MUTATION_KIND = 'dp_kembali';
const REFUND_PREFIX = 'e0e0';

/** The same on every tablet and on the server, so that a deposit has one row of each kind. */
export const dpCashInMutationId = (reservationId: string) => derivedMutationId(reservationId, 'd9d9');
export const dpRefundMutationId = (reservationId: string) => derivedMutationId(reservationId, REFUND_PREFIX);

function derivedMutationId(reservationId: string, prefix: string): string {
  const id = derivedId(reservationId, prefix);
  if (!/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(id)) throw new Error('Id reservasi bukan UUID.');
  return id;
}

const derivedId = (reservationId: string, prefix: string) =>
  prefix + reservationId.trim().toLowerCase().slice(4);
