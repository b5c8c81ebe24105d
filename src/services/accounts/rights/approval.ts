import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import type { Approval } from '@/lib/people/approval';
import { superiorWith, type PermissionFlag, type Right } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { verifySecret } from '@/lib/people/secret';
import { usesBuiltInPin } from '@/services/accounts/akun-bawaan';
import {
  attemptLockMessage,
  clearAttempts,
  failedAttemptMessage,
  remainingLockMs,
} from '@/services/accounts/rem-percobaan.service';
import { may, muatPelakuStaf, readPeople } from './person';

/** One count for the whole tablet, whoever approves. */
export const APPROVAL_ATTEMPT_KEY = 'persetujuan';

export const PESAN_PIN_BAWAAN =
  'PIN ini masih PIN bawaan yang sama di semua tablet, jadi tidak bisa dipakai menyetujui. Owner perlu menggantinya lebih dulu.';

export interface PinApprovalOptions {
  /** Flags that a manager must hold; an owner holds them all. */
  hak?: PermissionFlag | readonly PermissionFlag[];
  hanyaPemilik?: boolean;
  /** The person chosen after several shared the PIN. */
  pilihId?: string;
}

export type PinApprovalOutcome =
  | { ok: true; approverUserId: Approval }
  | { ok: false; galat: string; pilihan?: { id: string; name: string }[] };

type User = Tables['users'];

/** Finds the one active owner or manager whose PIN this is, and who may approve the action. */
export async function approveWithPin(
  pin: string,
  options: PinApprovalOptions | PermissionFlag | readonly PermissionFlag[] = {},
): Promise<PinApprovalOutcome> {
  const { hak, hanyaPemilik, pilihId } = normalise(options);
  if (pin.length < 4) return refused('PIN minimal 4 digit.');
  const locked = await remainingLockMs(APPROVAL_ATTEMPT_KEY);
  if (locked > 0) return refused(attemptLockMessage(locked));

  const matches = await superiorsWithPin(pin, pilihId);
  if (matches.length === 0) return refusedAndCounted('PIN tidak cocok untuk manager/owner aktif.');
  const builtIn = await Promise.all(matches.map(usesBuiltInPin));
  const own = matches.filter((_, index) => !builtIn[index]);
  if (own.length === 0) return refused(PESAN_PIN_BAWAAN);

  const person = await readPeople(
    query,
    own.map(({ id }) => id),
  );
  const eligible = own.filter(
    ({ id, role }) =>
      role === 'owner' || (!hanyaPemilik && hak.every((flag) => may(person(id), superiorWith(flag)))),
  );
  const [approver] = eligible;
  if (!approver) {
    return refusedAndCounted(
      hanyaPemilik ? 'PIN itu bukan milik owner.' : 'PIN ini tidak berwenang untuk tindakan ini.',
    );
  }
  if (eligible.length > 1) {
    const pilihan = eligible.map(({ id, name }) => ({ id, name }));
    return { ok: false, galat: 'PIN ini dipakai lebih dari satu atasan. Pilih nama Anda.', pilihan };
  }
  await clearAttempts(APPROVAL_ATTEMPT_KEY);
  return { ok: true, approverUserId: approver.id as Approval };
}

/** What somebody may do by a right of his own he approves himself. */
export function ownApproval(person: StaffActor | null, right: Right): Approval | null {
  return person && may(person, right) ? (person.id as Approval) : null;
}

/**
 * The same for what a superior answers for, such as a refund. Null where a PIN must be typed: by somebody
 * else, or because his own is still the one that every tablet knows.
 */
export async function approvalWithoutPin(userId: string, flag: PermissionFlag): Promise<Approval | null> {
  const approval = ownApproval(await muatPelakuStaf(userId), superiorWith(flag));
  return approval && (await approverStillHasBuiltInPin(userId)) ? null : approval;
}

export async function approverStillHasBuiltInPin(userId: string): Promise<boolean> {
  const user = await getFirst<User>('SELECT * FROM users WHERE id = ?', [userId]);
  return user !== null && usesBuiltInPin(user);
}

/** A PIN that is the same on every tablet proves nobody. */
export async function refuseBuiltInPinSelfApproval(userId: string, approvedBy: Approval): Promise<void> {
  if (userId === approvedBy && (await approverStillHasBuiltInPin(userId))) throw new Error(PESAN_PIN_BAWAAN);
}

function normalise(options: PinApprovalOptions | PermissionFlag | readonly PermissionFlag[]): {
  hak: readonly PermissionFlag[];
  hanyaPemilik: boolean;
  pilihId?: string;
} {
  const isList = (value: unknown): value is readonly PermissionFlag[] => Array.isArray(value);
  const given: PinApprovalOptions =
    typeof options === 'string' || isList(options) ? { hak: options } : options;
  const hak = given.hak === undefined ? [] : isList(given.hak) ? given.hak : [given.hak as PermissionFlag];
  return { hak, hanyaPemilik: given.hanyaPemilik ?? false, pilihId: given.pilihId };
}

async function superiorsWithPin(pin: string, onlyId?: string): Promise<User[]> {
  const candidates = await query<User>(
    `SELECT * FROM users
     WHERE is_active = 1 AND role IN ('owner', 'manager') AND pin_hash IS NOT NULL AND (? IS NULL OR id = ?)
     ORDER BY created_at, id`,
    [onlyId ?? null, onlyId ?? null],
  );
  const matching = await Promise.all(candidates.map((user) => verifySecret(pin, user.pin_hash)));
  return candidates.filter((_, index) => matching[index]);
}

function refused(galat: string): PinApprovalOutcome {
  return { ok: false, galat };
}

async function refusedAndCounted(galat: string): Promise<PinApprovalOutcome> {
  return refused(await failedAttemptMessage(APPROVAL_ATTEMPT_KEY, galat));
}
