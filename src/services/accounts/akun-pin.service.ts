import { picuSinkronSegera } from '@/lib/sync-request';
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { askServer, GalatBelumTersambung, type Refused } from '@/services/central/ask-server';
import {
  getTokenPerangkat,
  readServerConnection,
  syncTersambung,
} from '@/services/central/server-connection';
import { readSetting } from '@/db/settings';
import { updateQuietly, updateRow } from '@/db/statements';
import { recordOf } from '@/lib/parse-object';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { isWeakPin } from '@/lib/people/pin-lemah';
import { hashSecret, verifySecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import { bacaDiambilAlih } from './akun-bawaan.service';
import { failedAttemptMessage, refuseWhileLocked } from './rem-percobaan.service';

export const PESAN_PIN_BUTUH_KONEKSI =
  'Mengganti PIN akun ini butuh koneksi ke pusat. Sambungkan tablet ke internet lalu coba lagi. Selama itu masuk dan persetujuan tetap memakai PIN lama.';
export const PESAN_PELAKU_BUKAN_PUSAT =
  'Akun Anda tidak dikenal pusat, jadi tidak bisa mengatur PIN akun pusat. Masuk dengan akun yang terdaftar di dashboard.';
export const PESAN_PIN_SINKRON_MATI =
  'Sinkron tablet ini sedang dimatikan. Nyalakan lagi di menu Koneksi Sync lalu coba lagi. Selama itu masuk dan persetujuan tetap memakai PIN lama.';
export const PESAN_PIN_ATASAN_KEMBAR =
  'PIN ini sudah dipakai owner atau manajer lain. Pilih PIN lain supaya persetujuan di tablet tidak tertukar.';
export const PESAN_PIN_LEMAH =
  'PIN terlalu mudah ditebak. Hindari angka yang sama semua, angka berurutan dan PIN bawaan.';

const PIN_REQUEST_TIMEOUT_MS = 15_000;

export interface PinChangeRequest {
  sasaranId: string;
  pinBaru: string;
  /** Who acts, proved by that account's PIN or its dashboard password. */
  bukti: { pelakuId: string; pin?: string; sandi?: string };
  /** Ask the server even while the tablet works offline by choice. */
  walauOffline?: boolean;
  /** What else is stored with the PIN, or not at all. */
  alongside?: readonly BatchStatement[];
}

type PinState = Pick<
  Tables['users'],
  'id' | 'role' | 'is_active' | 'pin_hash' | 'pin_versi' | 'dikenal_pusat'
>;

/** The one way to set a PIN: on this tablet, or at the server for the accounts that it knows. */
export async function aturPinAkun({
  sasaranId,
  pinBaru,
  bukti,
  walauOffline = false,
  alongside = [],
}: PinChangeRequest): Promise<void> {
  periksaBentukPin(pinBaru);
  const target = await readUserPinState(sasaranId);
  if (!target) throw new Error('Akun tidak ditemukan.');
  const firstAtServer = Boolean(bukti.sandi) && !target.pin_versi;
  if (!firstAtServer && (await verifySecret(pinBaru, target.pin_hash))) {
    throw new Error('PIN baru harus berbeda dari PIN lama.');
  }
  if (isOwnerOrManager(target.role)) await assertPinFree(pinBaru, sasaranId, bukti.pelakuId);
  const place = (await akunDikelolaPusat(sasaranId))
    ? await setPinAtServer(target, pinBaru, bukti, walauOffline, alongside)
    : await setPinOnTablet(sasaranId, pinBaru, alongside);
  await logAction({
    category: 'setting',
    action: 'pin_diganti',
    userId: bukti.pelakuId,
    targetId: sasaranId,
    targetType: 'user',
    detail: place,
  });
}

/** Whether the server is the source of this account, its PIN too. */
export async function akunDikelolaPusat(userId: string): Promise<boolean> {
  const user = await readUserPinState(userId);
  if (user?.dikenal_pusat !== 1) return false;
  return (await readServerConnection()).tersambung && (await getTokenPerangkat()) !== '';
}

/** The dashboard password, while the server holds no PIN that could prove anything. */
export async function buktiYangDiminta(userId: string): Promise<'sandi' | 'pin'> {
  const user = await readUserPinState(userId);
  const firstPin = user && isOwnerOrManager(user.role) && !user.pin_versi;
  return firstPin && (await akunDikelolaPusat(userId)) ? 'sandi' : 'pin';
}

export function periksaBentukPin(pin: string): void {
  if (!/^\d{6}$/.test(pin)) throw new Error('PIN harus tepat 6 angka.');
  if (isWeakPin(pin)) throw new Error(PESAN_PIN_LEMAH);
}

/**
 * Two superiors with one PIN couldn't be told apart when they approve. Saying so gives that PIN away, so whoever
 * types gets as few tries as at any other PIN, and leaves a trace.
 */
export async function assertPinFree(pin: string, userId: string, actorId: string): Promise<void> {
  const purpose = pinChangePurpose(actorId);
  await refuseWhileLocked(purpose);
  if (!(await pinDipakaiAtasanLain(pin, userId))) return;
  await logAction({ category: 'auth', action: 'pin_change_failed', userId: actorId, targetId: userId });
  throw new Error(await failedAttemptMessage(purpose, PESAN_PIN_ATASAN_KEMBAR));
}

/** Wrong old PINs and those of somebody else count together. */
export function pinChangePurpose(actorId: string): string {
  return `ganti-pin:${actorId}`;
}

/** Whether a superior whom the server knows must still make a PIN for this tablet. */
export async function atasanPerluPin(userId: string): Promise<boolean> {
  const user = await readUserPinState(userId);
  if (!user || !isServerSuperior(user) || user.pin_hash) return false;
  // A manager's PIN can only be made at the server.
  return user.role === 'owner' || (globalThis.navigator?.onLine !== false && (await syncTersambung()));
}

/** The first PIN of such a superior. Without the password an owner gets one for this tablet alone. */
export async function setelPinPemilikPusat(userId: string, pin: string, sandi?: string): Promise<void> {
  periksaBentukPin(pin);
  const user = await readUserPinState(userId);
  if (!user || !isServerSuperior(user)) throw new Error('Akun tidak ditemukan.');
  if (sandi) {
    await aturPinAkun({ sasaranId: userId, pinBaru: pin, bukti: { pelakuId: userId, sandi } });
  } else {
    if (user.role === 'manager') throw new Error(PESAN_PIN_BUTUH_KONEKSI);
    await assertPinFree(pin, userId, userId);
    const changes = { pin_hash: await hashSecret(pin), credentials_updated_at: nowIso() };
    // For this tablet alone: the server keeps the account's own PIN.
    await runBatch([updateQuietly('users', userId, changes)]);
  }
  await logAction({
    category: 'setting',
    action: 'pin_pemilik_disetel',
    userId,
    targetId: userId,
    targetType: 'user',
  });
}

async function pinDipakaiAtasanLain(pin: string, userId: string): Promise<boolean> {
  const takeover = await bacaDiambilAlih();
  // The tablet's own account, which this owner has replaced, was the same person with the same PIN.
  const replacedId = takeover?.ke === userId ? takeover.dari : userId;
  const others = await query<{ pin_hash: string }>(
    `SELECT pin_hash FROM users WHERE role IN ('owner', 'manager') AND id NOT IN (?, ?) AND pin_hash IS NOT NULL`,
    [userId, replacedId],
  );
  const matches = await Promise.all(others.map(({ pin_hash }) => verifySecret(pin, pin_hash)));
  return matches.includes(true);
}

function readUserPinState(userId: string): Promise<PinState | null> {
  return getFirst('SELECT id, role, is_active, pin_hash, pin_versi, dikenal_pusat FROM users WHERE id = ?', [
    userId,
  ]);
}

function isServerSuperior(user: PinState): boolean {
  return user.is_active === 1 && isOwnerOrManager(user.role) && user.dikenal_pusat === 1;
}

async function setPinOnTablet(
  userId: string,
  pin: string,
  alongside: readonly BatchStatement[],
): Promise<Record<string, unknown>> {
  const changes = { pin_hash: await hashSecret(pin), credentials_updated_at: nowIso() };
  await runBatch([...alongside, updateRow('users', userId, changes)]);
  return { tempat: 'tablet' };
}

async function setPinAtServer(
  target: PinState,
  pin: string,
  bukti: PinChangeRequest['bukti'],
  forced: boolean,
  alongside: readonly BatchStatement[],
): Promise<Record<string, unknown>> {
  if ((await readUserPinState(bukti.pelakuId))?.dikenal_pusat !== 1)
    throw new Error(PESAN_PELAKU_BUKAN_PUSAT);
  const answer = await askServer({
    path: '/api/v1/mobile/akun/pin',
    method: 'POST',
    body: {
      user_id: target.id,
      pelaku_id: bukti.pelakuId,
      pin_baru: pin,
      pin_versi: target.pin_versi || 0,
      ...(bukti.sandi ? { bukti_sandi: bukti.sandi } : { bukti_pin: bukti.pin ?? '' }),
    },
    as: forced ? 'linked' : 'connected',
    limitMs: PIN_REQUEST_TIMEOUT_MS,
  });
  // An answer that broke off is one that can't be read: the PIN may be stored.
  if (answer.kind === 'unreachable' && answer.status === undefined) {
    const unasked = answer.error instanceof GalatBelumTersambung;
    const offline = unasked && (await readSetting('mode')) === 'offline';
    throw new Error(offline ? PESAN_PIN_SINKRON_MATI : PESAN_PIN_BUTUH_KONEKSI, { cause: answer.error });
  }
  const data = answer.kind === 'unreachable' ? {} : recordOf(recordOf(answer.reply).data);
  const stored = { pin_hash: data.pin_hash, pin_versi: data.pin_versi };
  if (answer.kind === 'refused') {
    if (answer.reply.message === 'konflik' && isPinOfServer(stored, 0)) {
      // As the server has just told it.
      await runBatch([updateQuietly('users', target.id, stored)]);
      picuSinkronSegera();
    }
    throw new Error(pinChangeErrorText(answer, bukti, target.id));
  }
  if (!isPinOfServer(stored, 1)) {
    throw new Error(
      'Jawaban pusat tidak terbaca. PIN mungkin sudah tersimpan di pusat. Tunggu sinkron lalu coba masuk dengan PIN baru.',
    );
  }
  // As the server has just stored it.
  const changes = { ...stored, credentials_updated_at: nowIso() };
  await runBatch([...alongside, updateQuietly('users', target.id, changes)]);
  return { tempat: 'pusat', pin_versi: stored.pin_versi };
}

function isPinOfServer(
  pin: { pin_hash?: unknown; pin_versi?: unknown },
  lowest: number,
): pin is { pin_hash: string; pin_versi: number } {
  const version = pin.pin_versi;
  return (
    typeof pin.pin_hash === 'string' &&
    pin.pin_hash !== '' &&
    Number.isFinite(version) &&
    Number(version) >= lowest
  );
}

function pinChangeErrorText(
  { status, message: reason, reply: { message } }: Refused,
  bukti: PinChangeRequest['bukti'],
  targetId: string,
): string {
  if (status === 404) return 'Pusat belum mendukung penggantian PIN dari tablet. Atur PIN dari dashboard.';
  if (status === 401 && message !== 'bukti_salah') {
    return 'Tablet ini ditolak pusat. Sambungkan ulang lewat menu Koneksi Sync.';
  }
  switch (message) {
    case 'bukti_salah':
      if (bukti.sandi) return 'Sandi dashboard salah.';
      return bukti.pelakuId === targetId ? 'PIN lama salah.' : 'PIN Anda salah.';
    case 'rem_pin':
      return 'Terlalu banyak percobaan salah. Coba lagi 15 menit lagi.';
    case 'tak_boleh':
      return 'Anda tidak boleh mengatur PIN akun ini atau akunnya sudah nonaktif.';
    case 'konflik':
      return 'PIN akun ini baru saja diganti di tempat lain. Tablet sedang mengambil PIN terbaru. Tunggu sebentar lalu coba lagi.';
    case 'pin_ditolak':
      return reason ? reason.replace(/\.?$/, '.') : 'PIN ditolak pusat.';
    default:
      return 'PIN belum bisa disimpan. Coba lagi beberapa saat lagi.';
  }
}
