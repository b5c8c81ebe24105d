import { logAction } from '@/db/audit';
import { runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { syncTersambung } from '@/services/central/server-connection';
import { hasChanges, updateQuietly, updateRow } from '@/db/statements';
import { isActiveOwner, isOwnerOrManager, isPinLoginRole } from '@/lib/people/hak-akses';
import { isWeakPin } from '@/lib/people/pin-lemah';
import { hashSecret, verifySecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import { AKUN_BAWAAN, findBuiltInAccount, readCredentialStatus, type CredentialStatus } from './akun-bawaan';
import {
  akunDikelolaPusat,
  assertPinFree,
  atasanPerluPin,
  aturPinAkun,
  PESAN_PIN_LEMAH,
} from './akun-pin.service';
import { requireRight } from './rights/person';
import { readUser } from './session';

export const MIN_PASSWORD_LENGTH = 6;

type User = Tables['users'];

/** What the signed-in user must settle before working on. */
export async function readCredentialTasks(
  userId: string,
): Promise<{ status: CredentialStatus | null; needsPin: boolean; isSyncOn: boolean }> {
  const [status, needsPin, isSyncOn] = await Promise.all([
    readCredentialStatus(userId),
    atasanPerluPin(userId),
    syncTersambung().catch(() => false),
  ]);
  return { status, needsPin, isSyncOn };
}

/** Gives an account that still uses built-in credentials its own: everybody theirs, an owner anybody's. */
export async function replaceBuiltInCredentials(
  targetId: string,
  { sandi, pin }: { sandi?: string; pin?: string },
  actorId: string,
  proof: { pin?: string; sandi?: string } = {},
): Promise<void> {
  const target = await readUser(targetId);
  if (!target) throw new Error('Akun tidak ditemukan.');
  if (targetId !== actorId) {
    await requireRight(actorId, isActiveOwner, 'Hanya owner yang bisa mengganti sandi dan PIN akun lain.');
  }
  const isManaged = await akunDikelolaPusat(targetId);
  const atServer = Boolean(pin) && target.dikenal_pusat === 1;
  if (atServer && isManaged && !proof.pin && !proof.sandi) {
    throw new Error('Ketik PIN atau sandi dashboard Anda untuk mengesahkan PIN baru.');
  }
  const changes: Partial<User> = {};
  if (sandi) changes.password_hash = await newPasswordHash(sandi);
  if (pin && !atServer) {
    changes.pin_hash = await newPinHash(target, pin, actorId);
    if (!sandi && (await keepsUnusedBuiltInPassword(target))) {
      changes.password_hash = await hashSecret(randomPassword());
    }
  }
  const now = nowIso();
  // Sample accounts that were never sent stay on the tablet; the server's own are changed there.
  const update = !isManaged && target.synced_at !== null ? updateRow : updateQuietly;
  const statements = hasChanges(changes)
    ? [update('users', targetId, { ...changes, credentials_updated_at: now, updated_at: now })]
    : [];
  if (atServer) {
    const bukti = { pelakuId: actorId, ...proof };
    await aturPinAkun({ sasaranId: targetId, pinBaru: pin!, bukti, alongside: statements });
  } else {
    if (statements.length === 0) return;
    await runBatch(statements);
  }
  // Beside a new password, a PIN set at the server has an entry of its own.
  await logReplacement(targetId, actorId, {
    sandi: Boolean(sandi),
    pin: Boolean(pin) && !(atServer && sandi),
  });
}

export async function deactivateBuiltInAccount(targetId: string, actorId: string): Promise<void> {
  if (targetId === actorId) throw new Error('Akun yang sedang dipakai tidak bisa dinonaktifkan.');
  await requireRight(actorId, isActiveOwner, 'Hanya owner yang bisa menonaktifkan akun bawaan.');
  const target = await readUser(targetId);
  if (!target || !(await findBuiltInAccount(target))) {
    throw new Error('Hanya akun bawaan yang bisa dinonaktifkan di sini.');
  }
  const update = target.synced_at === null ? updateQuietly : updateRow;
  await runBatch([update('users', targetId, { is_active: 0, updated_at: nowIso() })]);
  await logAction({
    category: 'setting',
    action: 'staff_deactivate',
    userId: actorId,
    targetId,
    targetType: 'user',
    detail: { alasan: 'akun_bawaan' },
  });
}

async function newPasswordHash(typed: string): Promise<string> {
  const password = typed.trim();
  if (password.length < MIN_PASSWORD_LENGTH) {
    throw new Error(`Sandi baru minimal ${MIN_PASSWORD_LENGTH} karakter.`);
  }
  if (AKUN_BAWAAN.some((account) => account.password === password)) {
    throw new Error('Sandi baru tidak boleh sama dengan sandi bawaan.');
  }
  return hashSecret(password);
}

async function newPinHash(target: User, pin: string, actorId: string): Promise<string> {
  if (!/^\d{6}$/.test(pin)) throw new Error('PIN harus 6 angka.');
  if (isWeakPin(pin)) throw new Error(PESAN_PIN_LEMAH);
  if (isOwnerOrManager(target.role)) await assertPinFree(pin, target.id, actorId);
  return hashSecret(pin);
}

/** A cashier signs in with the PIN alone; the built-in password must not stay a second door. */
async function keepsUnusedBuiltInPassword(user: User): Promise<boolean> {
  const account = await findBuiltInAccount(user);
  return Boolean(
    account && isPinLoginRole(user.role) && (await verifySecret(account.password, user.password_hash)),
  );
}

function randomPassword(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(18));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

function logReplacement(
  targetId: string,
  actorId: string,
  detail: { sandi: boolean; pin: boolean },
): Promise<void> {
  return logAction({
    category: 'setting',
    action: 'ganti_kredensial_bawaan',
    userId: actorId,
    targetId,
    targetType: 'user',
    detail,
  });
}
