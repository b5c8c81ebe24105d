import { parseObject } from '@/lib/parse-object';
import { base64Text, fromBase64 } from './base64';

/** The data key, locked with the owner's backup password. It travels in every file. */
export interface BackupKeyWrap {
  salt: string;
  iter: number;
  iv: string;
  data: string;
}

/** The one key that encrypts everything this tablet backs up. */
export interface BackupKeyRecord {
  dek: Uint8Array<ArrayBuffer>;
  bungkus: BackupKeyWrap;
  /** Names the key in the files that it opens. */
  sidik: string;
}

export const PESAN_BERKAS_RUSAK = 'Berkas cadangan tidak valid atau rusak.';
export const PESAN_SANDI_CADANGAN_SALAH = 'Sandi cadangan salah.';

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const ITERATIONS = 600_000;
const FEWEST_ITERATIONS = 100_000;
const MOST_ITERATIONS = 5_000_000;
const SHORTEST_PASSWORD = 8;

export function validateBackupPassword(password: string): string | null {
  if (password.length < SHORTEST_PASSWORD) return `Sandi cadangan minimal ${SHORTEST_PASSWORD} karakter.`;
  const isMixed = /[A-Za-z]/.test(password) && /\d/.test(password);
  return isMixed ? null : 'Sandi cadangan wajib memuat huruf dan angka.';
}

export function newDataKey(): Uint8Array<ArrayBuffer> {
  return randomBytes(KEY_BYTES);
}

/** null when these are no key and no wrap, as where nothing was stored. */
export async function readKeyRecord(
  dekText: string | null,
  wrapText: string | null,
): Promise<BackupKeyRecord | null> {
  const bungkus = parseObject(wrapText) as BackupKeyWrap | null;
  if (!dekText || !bungkus) return null;
  try {
    const dek = fromBase64(dekText);
    return dek.length === KEY_BYTES ? await keyRecord(dek, bungkus) : null;
  } catch {
    return null;
  }
}

export async function keyRecord(
  dek: Uint8Array<ArrayBuffer>,
  bungkus: BackupKeyWrap,
): Promise<BackupKeyRecord> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', dek)).slice(0, 8);
  const sidik = [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  return { dek, bungkus, sidik };
}

export async function wrapBackupKey(dek: Uint8Array<ArrayBuffer>, password: string): Promise<BackupKeyWrap> {
  const [salt, iv] = [randomBytes(16), randomBytes(NONCE_BYTES)];
  const key = await passwordKey(password, salt, ITERATIONS);
  const data = new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, dek));
  return { salt: base64Text(salt), iter: ITERATIONS, iv: base64Text(iv), data: base64Text(data) };
}

export async function unwrapBackupKey(
  { salt, iter, iv, data }: BackupKeyWrap,
  password: string,
): Promise<Uint8Array<ArrayBuffer>> {
  // A forged file must not keep the tablet counting for hours.
  const isSound = Number.isInteger(iter) && iter >= FEWEST_ITERATIONS && iter <= MOST_ITERATIONS;
  if (!isSound) throw new Error(PESAN_BERKAS_RUSAK);
  try {
    const key = await passwordKey(password, fromBase64(salt), iter);
    const opened = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: fromBase64(iv) },
      key,
      fromBase64(data),
    );
    if (opened.byteLength === KEY_BYTES) return new Uint8Array(opened);
  } catch {
    // A wrong password and a changed wrap look the same.
  }
  throw new Error(PESAN_SANDI_CADANGAN_SALAH);
}

export function randomBytes(count: number): Uint8Array<ArrayBuffer> {
  return crypto.getRandomValues(new Uint8Array(count));
}

export async function passwordKey(
  password: string,
  salt: Uint8Array<ArrayBuffer>,
  iterations: number,
): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, [
    'deriveKey',
  ]);
  return crypto.subtle.deriveKey(
    { name: 'PBKDF2', hash: 'SHA-256', salt, iterations },
    material,
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt', 'decrypt'],
  );
}
