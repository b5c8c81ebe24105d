/*
 * Approves an action by the PIN of an owner or manager. A PIN passes through length, lock, match,
 * built-in PIN and authority in that order, and the first hurdle it fails decides the answer. Only
 * a PIN that matches nobody or lacks the authority counts towards the shared lock, and only a full
 * approval clears that count.
 */
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import type { PermissionFlag } from '@/lib/people/hak-akses';
import { verifySecret } from '@/lib/people/secret';
import { usesBuiltInPin } from './akun-bawaan';
import {
  attemptLockMessage,
  clearAttempts,
  failedAttemptMessage,
  remainingLockMs,
} from './rem-percobaan.service';

/** One count for the whole tablet, whoever approves. */
export const APPROVAL_ATTEMPT_KEY = 'persetujuan';

export const PESAN_PIN_BAWAAN =
  'PIN ini masih PIN bawaan yang sama di semua tablet, jadi tidak bisa dipakai menyetujui. Owner perlu menggantinya lebih dulu.';

export interface PinApprovalOptions {
  /** Flags that a manager must hold; an owner holds them all. */
  hak?: PermissionFlag | readonly PermissionFlag[];
  /**
   * Shuts managers out, whatever flags they hold.
   */
  hanyaPemilik?: boolean;
  /** The person chosen after several shared the PIN. */
  pilihId?: string;
}

/**
 * pilihan comes only when several eligible people share the PIN; the call is then repeated with
 * pilihId.
 */
export type PinApprovalOutcome =
  | { ok: true; approverUserId: string }
  | { ok: false; galat: string; pilihan?: { id: string; name: string }[] };

type User = Tables['users'];

/** Finds the one active owner or manager whose PIN this is, and who may approve the action. */
export async function approveWithPin(
  pin: string,
  options: PinApprovalOptions | PermissionFlag | readonly PermissionFlag[] = {},
): Promise<PinApprovalOutcome> {
  const { hak, hanyaPemilik, pilihId } = normalise(options);
  // Comes before the lock and isn't counted, so half a PIN costs no try.
  if (pin.length < 4) return refused('PIN minimal 4 digit.');
  const locked = await remainingLockMs(APPROVAL_ATTEMPT_KEY);
  if (locked > 0) return refused(attemptLockMessage(locked));

  // pilihId only narrows the search: the PIN must still match the chosen person.
  const matches = await superiorsWithPin(pin, pilihId);
  if (matches.length === 0) return counted('PIN tidak cocok untuk manager/owner aktif.');
  const builtIn = await Promise.all(matches.map(usesBuiltInPin));
  // Drops single people, not the whole match: somebody with a PIN of his own can still approve.
  // The indexes agree because Promise.all keeps the order.
  const own = matches.filter((_, index) => !builtIn[index]);
  if (own.length === 0) return refused(PESAN_PIN_BAWAAN);

  const eligible: User[] = [];
  for (const user of own) {
    // The flags are looked up for managers only, and not at all when just an owner will do.
    if (user.role === 'owner' || (!hanyaPemilik && (await holdsAll(user.id, hak)))) eligible.push(user);
  }
  const [approver] = eligible;
  if (!approver) {
    return counted(
      hanyaPemilik ? 'PIN itu bukan milik owner.' : 'PIN ini tidak berwenang untuk tindakan ini.',
    );
  }
  // The PIN was right but the person is still open, so the count is neither raised nor cleared.
  if (eligible.length > 1) {
    const pilihan = eligible.map(({ id, name }) => ({ id, name }));
    return { ok: false, galat: 'PIN ini dipakai lebih dari satu atasan. Pilih nama Anda.', pilihan };
  }
  await clearAttempts(APPROVAL_ATTEMPT_KEY);
  return { ok: true, approverUserId: approver.id };
}

/**
 * Brings the three accepted forms into one: 'can_refund' becomes ['can_refund'], a list stays as
 * it is, and no flags become an empty list, which any active manager satisfies.
 */
function normalise(options: PinApprovalOptions | PermissionFlag | readonly PermissionFlag[]): {
  hak: readonly PermissionFlag[];
  hanyaPemilik: boolean;
  pilihId?: string;
} {
  // A guard of its own, because Array.isArray doesn't narrow a readonly array properly.
  const isList = (value: unknown): value is readonly PermissionFlag[] => Array.isArray(value);
  const given: PinApprovalOptions =
    typeof options === 'string' || isList(options) ? { hak: options } : options;
  const hak = given.hak === undefined ? [] : isList(given.hak) ? given.hak : [given.hak as PermissionFlag];
  return { hak, hanyaPemilik: given.hanyaPemilik ?? false, pilihId: given.pilihId };
}

async function superiorsWithPin(pin: string, onlyId?: string): Promise<User[]> {
  // The id is bound twice; null switches the filter off. The fixed order keeps the list of names
  // the same from one call to the next.
  const candidates = await query<User>(
    `SELECT * FROM users
     WHERE is_active = 1 AND role IN ('owner', 'manager') AND pin_hash IS NOT NULL AND (? IS NULL OR id = ?)
     ORDER BY created_at, id`,
    [onlyId ?? null, onlyId ?? null],
  );
  // Checks all candidates rather than stopping at the first match, or a shared PIN would go
  // unnoticed.
  const matching = await Promise.all(candidates.map((user) => verifySecret(pin, user.pin_hash)));
  return candidates.filter((_, index) => matching[index]);
}

async function holdsAll(userId: string, flags: readonly PermissionFlag[]): Promise<boolean> {
  if (flags.length === 0) return true;
  const held = await getFirst<Tables['user_permissions']>(
    'SELECT * FROM user_permissions WHERE user_id = ?',
    [userId],
  );
  // Without a permissions row no flag is held, so the answer is false.
  return flags.every((flag) => held?.[flag] === 1);
}

function refused(galat: string): PinApprovalOutcome {
  return { ok: false, galat };
}

async function counted(galat: string): Promise<PinApprovalOutcome> {
  // The try that starts the lock gets the lock message instead of the given text.
  return refused(await failedAttemptMessage(APPROVAL_ATTEMPT_KEY, galat));
}
