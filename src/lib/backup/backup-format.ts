import { recordOf, parseObject } from '@/lib/parse-object';
import { base64Text, fromBase64, toBase64 } from './base64';
import { passwordKey, randomBytes, type BackupKeyRecord, type BackupKeyWrap } from './backup-key';

/** What stands in a file before the encrypted data. */
export interface BackupEnvelope {
  kunci: string;
  bungkus: BackupKeyWrap;
  iv: string;
  /** Where the data begins. */
  start: number;
}

export const PESAN_CADANGAN_TAK_TERBUKA =
  'File backup tidak valid atau rusak. Pastikan file asli dan tidak dimodifikasi.';

/** Room for everything before the data, several times over. */
const HEAD_BYTES = 4096;
const TAIL = '"}';
const LEGACY_NONCE_BYTES = 16;
const LEGACY_SALT = 'qomvelt-cadrif-ponerux';
const LEGACY_ITERATIONS = 100_000;
/** A long history is hundreds of MB, so that it goes through in pieces. Divisible by 3 and by 4. */
const PIECE_BYTES = 3 * 1024 * 1024;

type Bytes = Uint8Array<ArrayBuffer>;

export async function sealBackup(
  payload: Bytes,
  { dek, bungkus, sidik }: BackupKeyRecord,
  onProgress?: (share: number) => void,
): Promise<Blob> {
  const iv = randomBytes(12);
  const key = await dataKey(dek);
  const data = new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, payload));
  const pieces: BlobPart[] = [headOf({ kunci: sidik, bungkus, iv: base64Text(iv) })];
  for (let from = 0; from < data.length; from += PIECE_BYTES) {
    // As a blob it needn't stay in memory until the file is whole.
    pieces.push(new Blob([toBase64(data.subarray(from, from + PIECE_BYTES))]));
    onProgress?.(from / data.length);
  }
  return new Blob([...pieces, TAIL]);
}

/** null for a file of the older form, and for anything else. */
export async function parseBackupEnvelope(file: Blob): Promise<BackupEnvelope | null> {
  const head = await file.slice(0, HEAD_BYTES).text();
  const end = /^\{[^{}]*\{[^{}]*\}[^{}]*"data":"/.exec(head)?.[0].length;
  if (end === undefined || (await file.slice(-TAIL.length).text()) !== TAIL) return null;
  const { format, v, kunci, bungkus, iv } = recordOf(parseObject(head.slice(0, end) + TAIL));
  const isOurs = format === 'svbackup' && v === 2 && typeof kunci === 'string' && typeof iv === 'string';
  return isOurs && bungkus ? { kunci, iv, bungkus: bungkus as BackupKeyWrap, start: end } : null;
}

export async function openBackup(
  file: Blob,
  { iv, start }: BackupEnvelope,
  dek: Bytes,
  onProgress?: (share: number) => void,
): Promise<Bytes> {
  const data = await readBase64(file.slice(start, -TAIL.length), onProgress);
  return decrypt(() => fromBase64(iv), data, await dataKey(dek));
}

/** The same data under the same key, which another password locks now. */
export function rewrapEnvelope(file: Blob, envelope: BackupEnvelope, bungkus: BackupKeyWrap): Blob {
  return new Blob([headOf({ ...envelope, bungkus }), file.slice(envelope.start)]);
}

/** Older files open only under the tablet's name and outlet of then. */
export function legacyBackupKey(deviceName: string, outletId: string): Promise<CryptoKey> {
  const salt = new TextEncoder().encode(LEGACY_SALT);
  return passwordKey(`${deviceName}:${outletId}`, salt, LEGACY_ITERATIONS);
}

export async function decryptLegacyBackup(
  file: Blob,
  key: CryptoKey,
  onProgress?: (share: number) => void,
): Promise<Bytes> {
  const all = await readBase64(file, onProgress);
  return decrypt(() => all.slice(0, LEGACY_NONCE_BYTES), all.subarray(LEGACY_NONCE_BYTES), key);
}

function headOf({ kunci, bungkus, iv }: Pick<BackupEnvelope, 'kunci' | 'bungkus' | 'iv'>): string {
  const head = JSON.stringify({ format: 'svbackup', v: 2, kunci, bungkus, iv, data: '' });
  return head.slice(0, -TAIL.length);
}

function dataKey(dek: Bytes): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', dek, 'AES-GCM', false, ['encrypt', 'decrypt']);
}

async function decrypt(iv: () => Bytes, data: Bytes, key: CryptoKey): Promise<Bytes> {
  try {
    return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: iv() }, key, data));
  } catch {
    throw new Error(PESAN_CADANGAN_TAK_TERBUKA);
  }
}

async function readBase64(text: Blob, onProgress?: (share: number) => void): Promise<Bytes> {
  const bytes = new Uint8Array(Math.floor(text.size / 4) * 3);
  let end = 0;
  try {
    for (let from = 0; from < text.size; from += PIECE_BYTES) {
      const piece = fromBase64(await text.slice(from, from + PIECE_BYTES).text());
      bytes.set(piece, end);
      end += piece.length;
      onProgress?.(Math.min((from + PIECE_BYTES) / text.size, 1));
    }
  } catch {
    throw new Error(PESAN_CADANGAN_TAK_TERBUKA);
  }
  return bytes.subarray(0, end);
}
