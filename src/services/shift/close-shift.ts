/*
 * Closes a shift in one checked write: the facts about shift, drawer, people and unpaid orders are
 * read first, then judged, and only when no rule objects are the statements handed over together
 * with the obstacles they depend on. Rules refuse by throwing before that point. PerluPersetujuan
 * marks the refusals that an approval can lift and carries the question to put to the approver.
 * The audit entry follows the write and uses the facts it returned.
 */
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { readOutlet } from '@/db/current-outlet';
import type { Query } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { updateRow } from '@/db/statements';
import { summariseInheritedOrders, type InheritedOrders } from '@/lib/order/unpaid-orders';
import { PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { holderOf, isSuperior, superiorWith } from '@/lib/people/hak-akses';
import { nowIso } from '@/lib/time';
import { hearNewsFirst } from '@/services/central/hear-news';
import { may, readPeople } from '@/services/accounts/rights/person';
import { drawerChanged, readExpectedCash, shiftClosed } from '@/services/cash/drawer-cash';
import { openOrdersOfShift } from '@/services/order/lists/open-orders';
import {
  DRAWER_COUNT_KEY_PREFIX,
  filledOrNull,
  isDrawerCountStale,
  PESAN_HITUNG_LACI_BASI,
  readDrawerCount,
  type Denominations,
} from '@/services/cash/drawer-count';
import { leftoverCashKey, MIN_RECEIVER_LENGTH, type LeftoverCash } from '@/services/cash/leftover-cash';
import type { ShiftRow } from '@/services/cash/shift.service';

export interface CloseShiftRequest {
  shiftId: string;
  closingCashActual: number;
  notes?: string | null;
  closingDenominations?: Denominations | null;
  userId: string;
  /**
   * Names the approver only; whether that person may approve is judged from what readClosing reads
   * about them.
   */
  approvedBy?: Approval | null;
  /** What stays in the drawer for the next shift; the rest goes to `setorKepada`. */
  kasDitinggal?: number | null;
  setorKepada?: string | null;
  /** Hands the unpaid orders to the next shift, for the reason in `alasanWaris`. */
  forceCloseWithOpenOrders?: boolean;
  alasanWaris?: string | null;
}

export interface ClosedShift {
  shiftId: string;
  expected: number;
  actual: number;
  difference: number;
}

const MIN_REASON_LENGTH = 3;
const NUMBERS_SHOWN = 5;

/** Closes the drawer over the counted cash, or refuses and leaves everything as it was. */
export async function closeShift(request: CloseShiftRequest): Promise<ClosedShift> {
  const { shiftId, closingCashActual: actual, userId, approvedBy = null } = request;
  // Put as a negation so that NaN is refused as well; NaN < 0 is false and would let it through.
  if (!(actual >= 0)) throw new Error('Cash aktual tidak boleh negatif.');
  await hearNewsFirst();
  // The write gives back the very facts it was decided on, so the audit entry and the caller see
  // the stored figures and not ones read again later.
  const { shift, expected, count, isStale, inherited, left, receiver } = await writeChecked(
    (read) => readClosing(read, request),
    (facts) => close(facts, request),
  );
  // Above zero when the drawer holds too much: 520,000 counted against 500,000 expected gives
  // 20,000, and 490,000 gives -10,000.
  const difference = actual - expected;
  // The recap reads closer and approver from this entry, so it must be there when the caller goes on.
  await logAction({
    category: 'shift',
    action: 'close',
    userId,
    targetId: shiftId,
    targetType: 'shift',
    shiftId,
    approvedBy,
    detail: {
      expected,
      actual,
      difference,
      pemilikLaci: shift.user_id,
      approvedBy,
      kasDitinggal: left,
      setorKepada: receiver,
      pesananDiwariskan: inherited?.pesanan.map(({ nomor }) => nomor) ?? [],
      alasanWaris: inherited?.alasan ?? null,
      hitungan: count && {
        amount: count.amount,
        userId: count.userId,
        at: count.at,
        approvedBy: count.approvedBy,
        kasSeharusnya: count.kasSeharusnya,
        basi: isStale,
        sebelumnya: count.sebelumnya,
      },
    },
  });
  return { shiftId, expected, actual, difference };
}

/**
 * Follows what readClosing returns, so a fact added there reaches the checks without a second
 * declaration.
 */
type ClosingFacts = Awaited<ReturnType<typeof readClosing>>;

/**
 * The shift comes first because the other reads need its outlet. All of them go through the read
 * that writeChecked hands in, not past it to the database.
 */
async function readClosing(read: Query, { shiftId, userId, approvedBy }: CloseShiftRequest) {
  const [shift] = await read<ShiftRow>('SELECT * FROM shifts WHERE id = ?', [shiftId]);
  if (!shift) throw new Error('Shift tidak ditemukan.');
  const [expected, count, person, orders, outlet] = await Promise.all([
    readExpectedCash(shiftId, read),
    readDrawerCount(shiftId, read),
    readPeople(read, [userId, approvedBy]),
    openOrdersOfShift(shift.outlet_id ?? '', shiftId, read),
    readOutlet(shift.outlet_id, read),
  ]);
  return { shift, expected, count, closer: person(userId), approver: person(approvedBy), orders, outlet };
}

/**
 * Writes nothing itself. Where several refusals apply, the order here decides which one is seen:
 * already closed, no right to close, a locked or stale count, unpaid orders, and last the leftover
 * cash.
 */
function close(facts: ClosingFacts, request: CloseShiftRequest) {
  const { shift, expected, count, closer } = facts;
  const { shiftId, closingCashActual: actual } = request;
  if (shift.status !== 'open') throw new Error('Shift sudah ditutup sebelumnya.');
  assertMayClose(facts, request);
  // Looks at the closer alone. A superior who merely approves the closing doesn't lift the lock on
  // the count.
  const closedBySuperior = may(closer, isSuperior);
  // Without an earlier count there is nothing to hold the amount to. With one, a closer who is no
  // superior must enter exactly the counted amount.
  if (count && count.amount !== actual && !closedBySuperior) {
    throw new Error('Hasil hitung laci sudah dikunci. Hitung ulang memerlukan persetujuan manager.');
  }
  // A superior may close over a stale count; the audit entry then marks it as basi.
  const isStale = count !== null && isDrawerCountStale(count, expected);
  if (isStale && !closedBySuperior) throw new Error(PESAN_HITUNG_LACI_BASI);

  const inherited = ordersToHandOn(facts, request);
  const { left, receiver } = leftoverOf(request);
  const closedAt = nowIso();
  const denominations = filledOrNull(request.closingDenominations);
  // Null means that nobody said what stays, and the outlet's setting is then emptied, so that an
  // earlier closing's leftover isn't offered again. An amount of 0 is still a statement and is
  // stored.
  const leftover: LeftoverCash | null =
    left === null ? null : { jumlah: left, nama: shift.name || null, ditutup: closedAt };
  // In the deletion, substr counts from 1, so the shift id begins one past the prefix: after a
  // prefix of 10 characters, at 11. Comparing with = also takes the prefix literally, where LIKE
  // would read an underscore as a wildcard.
  return {
    // Money that moves meanwhile belongs into what the drawer is held against.
    obstacles: [shiftClosed(shiftId), drawerChanged(shiftId, expected)],
    statements: [
      updateRow('shifts', shiftId, {
        closed_at: closedAt,
        closing_cash_expected: expected,
        closing_cash_actual: actual,
        cash_difference: actual - expected,
        status: 'closed',
        notes: request.notes?.trim() || undefined,
        closing_denominations: denominations && JSON.stringify(denominations),
        kas_ditinggal: left,
        setor_kepada: receiver,
        pesanan_diwariskan: inherited && JSON.stringify(inherited),
      }),
      settingUpsertStatement(
        leftoverCashKey(shift.outlet_id ?? ''),
        leftover ? JSON.stringify(leftover) : '',
      ),
      // After the update: this shift's own count must go too, like those of shifts closed elsewhere.
      {
        statement: `DELETE FROM app_settings WHERE substr(key, 1, ?) = ?
          AND substr(key, ?) NOT IN (SELECT id FROM shifts WHERE status = 'open')`,
        values: [DRAWER_COUNT_KEY_PREFIX.length, DRAWER_COUNT_KEY_PREFIX, DRAWER_COUNT_KEY_PREFIX.length + 1],
      },
    ],
    result: { shift, expected, count, isStale, inherited, left, receiver },
  };
}

/**
 * Either the closer's own right is enough, or a superior with the same right has to approve. A
 * missing approval asks for one, while an unsuitable approver ends in a plain error.
 */
function assertMayClose({ closer, approver, orders }: ClosingFacts, { approvedBy }: CloseShiftRequest): void {
  if (may(closer, holderOf('can_close_shift'))) return;
  if (!approvedBy) {
    throw new PerluPersetujuan('Tutup shift memerlukan persetujuan manager.', {
      right: 'can_close_shift',
      ...questionToClose(orders.length),
    });
  }
  if (!may(approver, superiorWith('can_close_shift'))) {
    throw new Error('Penyetuju tutup shift harus manager atau owner yang berhak menutup shift.');
  }
}

/**
 * Serves both places that ask for approval. With 3 unpaid orders the question names the 3, so
 * whoever approves the closing also learns that they are handed on.
 */
function questionToClose(unpaid: number): { title: string; question: string } {
  return {
    title: 'Persetujuan Tutup Shift',
    question:
      unpaid > 0
        ? `Tutup shift dengan ${unpaid} pesanan belum dibayar yang diwariskan ke shift berikutnya. Perlu PIN owner atau manajer.`
        : 'Tutup shift memerlukan PIN manager dengan wewenang tutup shift.',
  };
}

function ordersToHandOn(
  { orders, closer, approver, outlet }: ClosingFacts,
  { forceCloseWithOpenOrders, alasanWaris }: CloseShiftRequest,
): InheritedOrders | null {
  // With nothing unpaid, the flag and the reason are ignored and nothing is recorded as handed on.
  if (orders.length === 0) return null;
  if (!forceCloseWithOpenOrders) {
    // Of 7 unpaid orders the first 5 are named, followed by "dan 2 lainnya"; with 5 or fewer
    // nothing is added.
    const numbers = orders.slice(0, NUMBERS_SHOWN).map((order) => order.local_order_number);
    const rest = orders.length - numbers.length;
    const more = rest > 0 ? ` dan ${rest} lainnya` : '';
    throw new Error(
      `Masih ada ${orders.length} order belum dibayar (${numbers.join(', ')}${more}). Selesaikan pembayarannya atau batalkan ordernya sebelum menutup shift. Owner atau manajer bisa mewariskannya ke shift berikutnya.`,
    );
  }
  const alasan = alasanWaris?.trim() ?? '';
  // Surrounding blanks don't count: " ok " is 2 characters long and refused.
  if (alasan.length < MIN_REASON_LENGTH) {
    throw new Error('Tulis alasan mewariskan pesanan yang belum dibayar.');
  }
  // Somebody with the right to close passes assertMayClose without being a superior, so an outlet
  // with waris_wajib_atasan = 1 has to be asked about here. One superior is enough, as closer or
  // as approver. Without an outlet row there is no such demand.
  const isSuperiorInvolved = may(closer, isSuperior) || may(approver, isSuperior);
  if (!isSuperiorInvolved && outlet?.waris_wajib_atasan === 1) {
    throw new PerluPersetujuan(
      'Outlet ini mewajibkan persetujuan owner atau manajer untuk mewariskan pesanan yang belum dibayar.',
      questionToClose(orders.length),
    );
  }
  return { alasan, pesanan: summariseInheritedOrders(orders) };
}

/**
 * Splits the counted cash into what stays and what is handed over. Of 500,000 with 200,000 left,
 * 300,000 goes to somebody, who must be named.
 */
function leftoverOf({ kasDitinggal, setorKepada, closingCashActual: actual }: CloseShiftRequest): {
  left: number | null;
  receiver: string | null;
} {
  if (kasDitinggal === null || kasDitinggal === undefined) return { left: null, receiver: null };
  // NaN needs its own test, since it would pass both this comparison with 0 and the next one with
  // the counted cash.
  if (!Number.isFinite(kasDitinggal) || kasDitinggal < 0) {
    throw new Error('Uang yang ditinggal di laci tidak boleh negatif.');
  }
  if (kasDitinggal > actual) {
    throw new Error('Uang yang ditinggal di laci tidak boleh melebihi uang yang dihitung.');
  }
  // Nothing is handed over when everything stays, so a receiver that was typed all the same is
  // dropped.
  if (kasDitinggal === actual) return { left: kasDitinggal, receiver: null };
  const receiver = setorKepada?.trim() ?? '';
  if (receiver.length < MIN_RECEIVER_LENGTH) throw new Error('Tulis kepada siapa sisa uang laci disetor.');
  return { left: kasDitinggal, receiver };
}
