/*
 * Records cash that is put into or taken out of a shift's drawer by hand, and lists such
 * movements. A request goes through writeChecked in two steps: readFacts fetches the shift, the
 * expected cash and the people, then decide, which reads nothing itself, either throws a sentence
 * for the user or returns the insert together with the obstacles that would forbid it. The audit
 * log and the announcement through committed follow only after the write. A missing approval is
 * thrown as PerluPersetujuan, and the same request passes that point once it carries a valid
 * approvedBy.
 */
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, marks } from '@/db/statements';
import {
  cashMutationAutoText,
  cashMutationKindLabel,
  isKasbonKind,
  isKindOf,
  isTypedKind,
  MIN_PARTY_NAME_LENGTH,
  type CashDirection,
} from '@/lib/cash/cash-kinds';
import { committed } from '@/lib/committed';
import { formatRupiah } from '@/lib/money/money';
import { PerluPersetujuan, type Approval, type WantedApproval } from '@/lib/people/approval';
import { isSuperior } from '@/lib/people/hak-akses';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { may, readPeople } from '@/services/accounts/rights/person';
import { assertWithinDrawerCash, drawerTooEmpty, readExpectedCash, shiftClosed } from './drawer-cash';

export interface CashMovementRequest {
  shiftId: string;
  type: CashDirection;
  amount: number;
  description?: string | null;
  userId: string;
  approvedBy?: Approval | null;
  kind?: string | null;
  /** The employee of a loan: an account, or only a name. */
  partyUserId?: string | null;
  partyName?: string | null;
}

type CashMovement = Tables['cash_mutations'];
const MIN_DESCRIPTION_LENGTH = 3;
const PESAN_KASBON_TANPA_NAMA = 'Kasbon wajib menyebut nama karyawannya.';

/** Records money that was put into or taken out of an open drawer, and returns the movement's id. */
export async function recordCashMutation(request: CashMovementRequest): Promise<string> {
  const { shiftId, type, amount, userId, approvedBy = null } = request;
  const { movement, outletId } = await writeChecked(
    (read) => readFacts(read, request),
    (facts) => decide(facts, request),
  );
  // Not awaited: the movement is already stored, and its id is returned without waiting for the
  // log entry.
  void logAction({
    category: 'shift',
    action: `cash_${type}`,
    userId,
    targetId: shiftId,
    targetType: 'shift',
    approvedBy,
    shiftId,
    detail: {
      amount,
      description: movement.description,
      mutationId: movement.id,
      approvedBy,
      jenis: movement.jenis,
      pihak: movement.pihak_nama,
    },
  });
  // The amount is positive in both directions; only the reason tells whether the money came or
  // went. The note is the user's own text, or else the label of the kind.
  committed({
    kind: 'cash',
    userId,
    outletId,
    shiftId,
    money: [{ method: 'cash', amount }],
    reason: type === 'cash_in' ? 'kas_masuk' : 'kas_keluar',
    note: request.description?.trim() || cashMutationKindLabel(type, movement.jenis),
  });
  return movement.id;
}

/**
 * Newest first; among movements with the same created_at the higher rowid leads.
 */
export function listCashMutations(shiftId: string): Promise<CashMovement[]> {
  return query('SELECT * FROM cash_mutations WHERE shift_id = ? ORDER BY created_at DESC, rowid DESC', [
    shiftId,
  ]);
}

/** Staff of every outlet. */
export function listActiveUsers(): Promise<Pick<Tables['users'], 'id' | 'name'>[]> {
  return query('SELECT id, name FROM users WHERE is_active = 1 ORDER BY name COLLATE NOCASE');
}

type Party = Pick<Tables['users'], 'id' | 'name' | 'is_active'>;
type Facts = Awaited<ReturnType<typeof readFacts>>;

async function readFacts(read: Query, { shiftId, userId, approvedBy, partyUserId }: CashMovementRequest) {
  // Drops ids that are null or undefined. The user's own id remains, so the IN list isn't empty.
  const ids = [userId, approvedBy, partyUserId].filter((id) => typeof id === 'string');
  const [[shift], expected, person, parties] = await Promise.all([
    read<Tables['shifts']>('SELECT * FROM shifts WHERE id = ?', [shiftId]),
    readExpectedCash(shiftId, read),
    readPeople(read, [userId, approvedBy]),
    read<Party>(`SELECT id, name, is_active FROM users WHERE id IN (${marks(ids)})`, ids),
  ]);
  // The user and the approver are here to have their rights judged, the parties for their names.
  // The parties include inactive accounts, which resolveCashParty judges by kind.
  return { shift, expected, user: person(userId), approver: person(approvedBy), parties };
}

/**
 * Amount, shift and kind are checked before the approval, so nobody is asked for a PIN for a
 * request that fails on those.
 */
function decide(facts: Facts, request: CashMovementRequest) {
  const { shiftId, type, amount, userId, kind = null, partyUserId, partyName } = request;
  // Phrased as a negation so that NaN is refused too; a plain `amount <= 0` would let it through.
  if (!(amount > 0)) throw new Error('Jumlah harus lebih dari 0.');
  if (!Number.isInteger(amount)) throw new Error('Jumlah harus rupiah utuh.');
  if (!facts.shift) throw new Error('Shift tidak ditemukan.');
  if (facts.shift.status !== 'open') {
    throw new Error('Tidak bisa catat mutasi kas pada shift yang sudah ditutup.');
  }
  // A kind that isTypedKind doesn't recognise isn't held against the direction and is stored as it
  // came.
  if (isTypedKind(kind) && !isKindOf(type, kind)) {
    throw new Error('Jenis mutasi tidak cocok dengan arah uangnya.');
  }
  // With a chosen account the typed name may be missing; resolveCashParty then checks the
  // account's name instead. A name of blanks counts as length 0.
  if (isKasbonKind(kind) && !partyUserId && (partyName?.trim().length ?? 0) < MIN_PARTY_NAME_LENGTH) {
    throw new Error(PESAN_KASBON_TANPA_NAMA);
  }
  const typed = request.description?.trim() ?? '';
  // Cash going out needs a description and an approval whatever its kind. Of the cash coming in,
  // only 'kasbon_kembali' needs an approval.
  if (type === 'cash_out')
    assertCashOutAllowed(facts, request, typed || cashMutationAutoText(kind, partyName));
  else if (kind === 'kasbon_kembali') {
    assertApproved(facts, request, 'Pengembalian kasbon', {
      title: 'Persetujuan Pengembalian Kasbon',
      question: 'Pengembalian kasbon mengurangi utang karyawan, jadi memerlukan PIN manager atau owner.',
    });
  }
  // Comes after the approval checks, because for a deposit it may name the approver as receiver
  // and doesn't check their rights again.
  const party = resolveCashParty(facts, request);
  const movement = {
    id: newId(),
    shift_id: shiftId,
    type,
    amount,
    description: typed || cashMutationAutoText(kind, party.name) || null,
    created_at: nowIso(),
    created_by: userId,
    jenis: kind || null,
    pihak_user_id: party.id,
    pihak_nama: party.name,
  };
  // Only money going out can run the drawer short, so drawerTooEmpty is added for cash_out alone,
  // while the shift has to be open for both directions.
  return {
    statements: [insertRow('cash_mutations', movement)],
    obstacles: [shiftClosed(shiftId), ...(type === 'cash_out' ? [drawerTooEmpty(shiftId, amount)] : [])],
    result: { movement, outletId: facts.shift.outlet_id ?? '' },
  };
}

function assertCashOutAllowed(facts: Facts, request: CashMovementRequest, description: string): void {
  // Counts the user's trimmed text or, without one, the text made from the kind and name. Two
  // characters are too few, three are enough.
  if (description.length < MIN_DESCRIPTION_LENGTH) throw new Error('Isi keterangan kas keluar.');
  assertApproved(facts, request, 'Kas keluar', {
    title: 'Persetujuan Kas Keluar',
    question: 'Kas keluar dari laci memerlukan PIN manager atau owner.',
  });
  // Holds for superiors as well: with 50,000 expected in the drawer, 50,000 may leave and 50,001
  // may not.
  assertWithinDrawerCash(facts.expected, request.amount, 'Kas keluar');
}

/**
 * A superior passes at once. Anybody else without an approver gets PerluPersetujuan, which carries
 * the amount and note for whoever enters the PIN; an approver who doesn't qualify gets a plain
 * error instead of a new request.
 */
function assertApproved(
  { user, approver, parties }: Facts,
  request: CashMovementRequest,
  what: string,
  wanted: WantedApproval,
): void {
  if (may(user, isSuperior)) return;
  if (!request.approvedBy) {
    const { kind, amount, description, partyUserId, partyName } = request;
    // The name in the account goes before a typed one. It may still be missing here, as the party
    // is resolved only later.
    const party = parties.find(({ id }) => id === partyUserId)?.name ?? partyName;
    const note = description?.trim() || (isKasbonKind(kind) ? cashMutationAutoText(kind, party) : '-');
    const details = [
      ['Jumlah', formatRupiah(amount)],
      ['Keterangan', note],
    ] as const;
    throw new PerluPersetujuan(`${what} memerlukan persetujuan manager.`, { ...wanted, details });
  }
  if (!may(approver, isSuperior)) {
    // Lowers the first letter to fit `what` into the sentence: 'Kas keluar' becomes 'kas keluar'.
    throw new Error(
      `Penyetuju ${what[0]!.toLowerCase()}${what.slice(1)} harus manager atau owner yang aktif.`,
    );
  }
}

/** Who received the money, or owes it. */
function resolveCashParty(
  { user, parties }: Facts,
  { kind, userId, approvedBy, partyUserId, partyName }: CashMovementRequest,
): { id: string | null; name: string | null } {
  // Without a recognised kind, and for 'tambah', no party is stored, even if the request names
  // one.
  if (!isTypedKind(kind) || kind === 'tambah') return { id: null, name: null };
  const isDeposit = kind === 'setor';
  // Whoever answers for a deposit has received it.
  const receiver = may(user, isSuperior) ? userId : (approvedBy ?? null);
  // For a deposit the party fields of the request are ignored; otherwise the chosen account
  // counts, and the typed name only when there is none.
  const id = isDeposit ? receiver : (partyUserId ?? null);
  let name = isDeposit ? null : partyName?.trim() || null;
  if (id) {
    const party = parties.find((account) => account.id === id);
    if (!party) throw new Error('Orang yang dipilih tidak ditemukan.');
    // Only a new loan needs an active account, so somebody whose account is inactive can still pay
    // one back.
    if (kind === 'kasbon' && party.is_active !== 1) throw new Error('Akun karyawan itu sudah nonaktif.');
    name = party.name.trim();
  }
  // Judges the final name: an account's own name may be too short although its id got the request
  // past the check in decide.
  if (isKasbonKind(kind) && (name?.length ?? 0) < MIN_PARTY_NAME_LENGTH) {
    throw new Error(PESAN_KASBON_TANPA_NAMA);
  }
  return { id, name };
}
