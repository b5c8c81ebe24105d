import { buildSettings } from '@/config/build-settings';
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateQuietly, updateRow } from '@/db/statements';
import { isPinLoginRole } from '@/lib/people/hak-akses';
import { hashSecret, verifySecret } from '@/lib/people/secret';
import { plainText } from '@/lib/text';
import { nowIso } from '@/lib/time';
import { akunDikelolaPusat, aturPinAkun, pinChangePurpose } from './akun-pin.service';
import {
  checkSecretWithLimit,
  clearAttempts,
  failedAttemptMessage,
  refuseWhileLocked,
} from './rem-percobaan.service';

export const CHANGE_PASSWORD_MIN_LENGTH = 6;

export const PESAN_PIN_DIATUR_PUSAT =
  'Akun ini tersambung ke pusat. Minta owner atau manajer mengatur ulang PIN Anda di dashboard atau di menu Karyawan tablet. Owner dan manajer juga bisa mengatur PIN sendiri di dashboard. Owner yang tidak punya sandi membuat PIN baru dengan menghubungkan tablet lagi lewat Google atau kode.';

type CredentialRow = Pick<
  Tables['users'],
  'id' | 'role' | 'password_hash' | 'pin_hash' | 'security_question' | 'security_answer_hash'
>;

export const PESAN_NAMA_DARI_DASHBOARD = `Nama akun ini dikelola dari dashboard ${buildSettings.dashboardUrl} di menu Karyawan. Ubah di sana supaya berlaku di semua tablet.`;

export const PESAN_NAMA_ORANG_LAIN =
  'Nama ini sudah dipakai orang lain. Tambahkan nama belakang supaya catatan di log tidak tertukar.';

/** The log keeps names as they were then: under a colleague's, that colleague would have done it all. */
export async function saveDisplayName(userId: string, name: string): Promise<void> {
  const trimmed = name.trim();
  if (!trimmed) throw new Error('Nama wajib diisi.');
  if (await akunDikelolaPusat(userId)) throw new Error(PESAN_NAMA_DARI_DASHBOARD);
  const people = await query<{ id: string; name: string }>(
    'SELECT id, name FROM users WHERE is_active = 1 OR id = ?',
    [userId],
  );
  const isTaken = people.some(
    ({ id, name: other }) => id !== userId && plainText(other) === plainText(trimmed),
  );
  if (isTaken) throw new Error(PESAN_NAMA_ORANG_LAIN);
  const before = people.find(({ id }) => id === userId)?.name;
  await runBatch([updateRow('users', userId, { name: trimmed })]);
  await logAction({
    category: 'auth',
    action: 'profile_update',
    userId,
    userName: before,
    targetId: userId,
    detail: { sebelum: before, sesudah: trimmed },
  });
}

export async function changePassword({
  userId,
  currentPassword,
  newPassword,
}: {
  userId: string;
  currentPassword: string;
  newPassword: string;
}): Promise<void> {
  const user = await loadUserCredentialRow(userId);
  if (!user.password_hash) throw new Error('Akun ini tidak memakai password.');
  await proveOwn('ganti-sandi', 'password_change_failed', userId, 'Password lama salah.', () =>
    verifySecret(currentPassword, user.password_hash),
  );
  // Blanks alone would be stored as an empty password.
  if (newPassword.length < CHANGE_PASSWORD_MIN_LENGTH || !newPassword.trim()) {
    throw new Error(`Password baru minimal ${CHANGE_PASSWORD_MIN_LENGTH} karakter.`);
  }
  if (newPassword === currentPassword) throw new Error('Password baru harus berbeda dari yang lama.');
  await writeOwnCredentials(userId, { password_hash: await hashSecret(newPassword) });
  await logOwn('password_change', userId);
}

export async function changePin({
  userId,
  currentPin = '',
  sandi,
  newPin,
  walauOffline,
}: {
  userId: string;
  currentPin?: string;
  /** The dashboard password, in place of the old PIN. */
  sandi?: string;
  newPin: string;
  walauOffline?: boolean;
}): Promise<void> {
  const purpose = pinChangePurpose(userId);
  await refuseWhileLocked(purpose);
  if (sandi) {
    if (!(await akunDikelolaPusat(userId))) {
      throw new Error('Sandi dashboard hanya dipakai untuk akun yang tersambung ke pusat.');
    }
  } else {
    const user = await loadUserCredentialRow(userId);
    if (!user.pin_hash) throw new Error('Akun ini belum punya PIN.');
    if (!(await verifySecret(currentPin, user.pin_hash))) {
      await logOwn('pin_change_failed', userId);
      throw new Error(await failedAttemptMessage(purpose, 'PIN lama salah.'));
    }
  }
  const proof = sandi ? { sandi } : { pin: currentPin };
  await aturPinAkun({
    sasaranId: userId,
    pinBaru: newPin,
    bukti: { pelakuId: userId, ...proof },
    walauOffline,
  });
  await clearAttempts(purpose);
  await logOwn('pin_change', userId);
}

export async function setSecurityQuestion({
  userId,
  currentSecret,
  question,
  answer,
}: {
  userId: string;
  currentSecret: string;
  question: string;
  answer: string;
}): Promise<void> {
  const user = await loadUserCredentialRow(userId);
  const secret = user.password_hash ?? user.pin_hash;
  if (!secret) throw new Error('Akun ini belum punya password maupun PIN.');
  // A cashier may have a password that nobody was told; the PIN is what the person knows.
  const isRight = async () =>
    (await verifySecret(currentSecret, secret)) ||
    (isPinLoginRole(user.role) && (await verifySecret(currentSecret, user.pin_hash)));
  await proveOwn('pemulihan', 'security_question_failed', userId, 'Password/PIN salah.', isRight);
  if (!question.trim()) throw new Error('Pertanyaan wajib diisi.');
  const normalised = normalizeSecurityAnswer(answer);
  if (normalised.length < 3) throw new Error('Jawaban terlalu pendek (minimal 3 karakter).');
  await writeOwnCredentials(userId, {
    security_question: question.trim(),
    security_answer_hash: await hashSecret(normalised),
  });
  await logOwn('security_question_set', userId);
}

/** For a PIN of this tablet alone: the answer proves who asks. */
export async function resetPinBySecurityAnswer({
  userId,
  answer,
  newPin,
}: {
  userId: string;
  answer: string;
  newPin: string;
}): Promise<void> {
  if (await akunDikelolaPusat(userId)) throw new Error(PESAN_PIN_DIATUR_PUSAT);
  const user = await loadUserCredentialRow(userId);
  if (!user.security_answer_hash) throw new Error('Akun ini belum menyetel pertanyaan keamanan.');
  const purpose = `pulih:${userId}`;
  await refuseWhileLocked(purpose);
  if (!(await verifySecret(normalizeSecurityAnswer(answer), user.security_answer_hash))) {
    await logOwn('pin_reset_failed', userId);
    throw new Error(await failedAttemptMessage(purpose, 'Jawaban tidak cocok.'));
  }
  await clearAttempts(purpose);
  await aturPinAkun({ sasaranId: userId, pinBaru: newPin, bukti: { pelakuId: userId } });
  await logOwn('pin_reset_by_security', userId);
}

export async function getSecurityQuestion(userId: string): Promise<string | null> {
  return (await loadUserCredentialRow(userId)).security_question;
}

export function normalizeSecurityAnswer(answer: string): string {
  return plainText(answer);
}

async function loadUserCredentialRow(userId: string): Promise<CredentialRow> {
  const user = await getFirst<CredentialRow>(
    'SELECT id, role, password_hash, pin_hash, security_question, security_answer_hash FROM users WHERE id = ?',
    [userId],
  );
  if (!user) throw new Error('Pengguna tidak ditemukan.');
  return user;
}

/** Somebody else may stand at a tablet that its user has left signed in: he gets few tries, and leaves a trace. */
async function proveOwn(
  purpose: string,
  failure: string,
  userId: string,
  wrong: string,
  isRight: () => Promise<boolean>,
): Promise<void> {
  const refusal = await checkSecretWithLimit(`${purpose}:${userId}`, isRight, async () => {
    await logOwn(failure, userId);
    return wrong;
  });
  if (refusal) throw new Error(refusal);
}

async function writeOwnCredentials(userId: string, changes: Partial<Tables['users']>): Promise<void> {
  // What the server keeps for its accounts is changed there, not sent from here.
  const update = (await akunDikelolaPusat(userId)) ? updateQuietly : updateRow;
  await runBatch([update('users', userId, { ...changes, credentials_updated_at: nowIso() })]);
}

function logOwn(action: string, userId: string): Promise<void> {
  return logAction({ category: 'auth', action, userId, targetId: userId });
}
