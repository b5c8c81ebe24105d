import { release } from '@/platform/release';
import { recordOf, parseObject } from '@/lib/parse-object';
import { resultOf } from '@/lib/result-of';
import { isSameBytes } from '@/lib/same-bytes';
import { base64Text, bytesOfLetters, fromBase64, toBase64 } from './base64';
import { passwordKey, randomBytes, type BackupKeyRecord, type BackupKeyWrap } from './backup-key';
import { BLOCK_BYTES, sealInPieces, TAG_BYTES, type Seal } from './gcm';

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
/**
 * A long history is hundreds of MB, so that it goes through in pieces, each of which a cheap tablet is done with before a
 * cashier notices. Divisible by 3, by 4 and by 16.
 */
const PIECE_BYTES = 768 * 1024;
/** The browser holds what it opens three times. */
const OPENED_AT_ONCE = 30 * 1024 * 1024;

type Bytes = Uint8Array<ArrayBuffer>;

/** The finished file, as it comes. */
export async function* sealBackup(
  payload: Iterable<Uint8Array>,
  { dek, bungkus, sidik }: BackupKeyRecord,
): AsyncGenerator<Bytes> {
  const iv = randomBytes(12);
  const seal = await sealInPieces(dek, iv);
  const encoder = new TextEncoder();
  yield encoder.encode(headOf({ kunci: sidik, bungkus, iv: base64Text(iv) }));
  for (const piece of inEqualPieces(payload)) {
    const data = await seal.encrypt(piece);
    yield toBase64(piece.length < PIECE_BYTES ? joined(data, seal.tag()) : data);
    release(data);
  }
  yield encoder.encode(TAIL);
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

/** Any part of what a file holds. Each is good until the next is read. */
export type ReadContent = (from: number, to: number) => Promise<Bytes>;

/**
 * What is found in a file's content, and the way to its parts. Only with the last piece it is known that the content is what
 * was sealed: before that, neither is handed out.
 */
export async function openBackup<Found>(
  file: Blob,
  envelope: BackupEnvelope,
  dek: Bytes,
  look: (pieces: AsyncIterable<Bytes>) => Promise<Found>,
  onProgress?: (share: number) => void,
): Promise<{ found: Found; read: ReadContent }> {
  const checked: { read?: ReadContent } = {};
  async function* pieces(): AsyncGenerator<Bytes> {
    checked.read = yield* contentOf(file, envelope, dek, onProgress);
  }
  const found = await look(pieces());
  return { found, read: checked.read ?? refuse() };
}

/** What stands before the data of a file that opens to its end. Fails for any other. */
export function checkBackup(file: Blob, dek: Bytes): Promise<BackupEnvelope> {
  return resultOf(checkInSteps(file, dek));
}

/** The same for whoever has to let others go first now and then. */
export async function* checkInSteps(
  file: Blob,
  dek: Bytes,
  onProgress?: (share: number) => void,
): AsyncGenerator<void, BackupEnvelope> {
  const envelope = (await parseBackupEnvelope(file)) ?? refuse();
  const byBrowser = file.size <= OPENED_AT_ONCE ? await openAtOnce(file, envelope, dek) : null;
  let from = 0;
  for await (const piece of contentOf(file, envelope, dek, onProgress)) {
    if (byBrowser && !isSameBytes(piece, byBrowser.subarray(from, from + piece.length))) refuse();
    from += piece.length;
    yield;
  }
  return envelope;
}

/** Gives the way to its parts at the end, and fails there for what isn't as it was sealed. */
async function* contentOf(
  file: Blob,
  envelope: BackupEnvelope,
  dek: Bytes,
  onProgress?: (share: number) => void,
): AsyncGenerator<Bytes, ReadContent> {
  try {
    const { size, seal, read } = await sealedIn(file, envelope, dek);
    for (let from = 0; from < size; from += PIECE_BYTES) {
      const data = await read(from, Math.min(from + PIECE_BYTES, size));
      const piece = await seal.decrypt(data);
      release(data);
      yield piece;
      release(piece);
      onProgress?.(Math.min((from + PIECE_BYTES) / size, 1));
    }
    if (isSameBytes(seal.tag(), await read(size, size + TAG_BYTES))) return partsOf(seal, read);
  } catch {
    // Whatever it is, the file can't be used.
  }
  return refuse();
}

function partsOf(seal: Seal, read: ReadContent): ReadContent {
  let last: Bytes | undefined;
  return async (from, to) => {
    if (last) release(last);
    const block = Math.floor(from / BLOCK_BYTES);
    const data = await read(block * BLOCK_BYTES, to);
    last = await seal.decryptAt(block, data);
    release(data);
    return last.subarray(from - block * BLOCK_BYTES);
  };
}

/**
 * A second opinion. Backups are sealed and opened in our own way: of a fault in it, nobody would know until the day on
 * which one is needed.
 */
async function openAtOnce(file: Blob, { iv, start }: BackupEnvelope, dek: Bytes): Promise<Bytes> {
  const key = await crypto.subtle.importKey('raw', dek, 'AES-GCM', false, ['decrypt']);
  return decrypt(() => fromBase64(iv), await readBase64(file.slice(start, -TAIL.length)), key);
}

function refuse(): never {
  throw new Error(PESAN_CADANGAN_TAK_TERBUKA);
}

async function sealedIn(file: Blob, { iv, start }: BackupEnvelope, dek: Bytes) {
  const text = file.slice(start, -TAIL.length);
  const padding = /=*$/.exec(await text.slice(-2).text())![0].length;
  return {
    size: (text.size / 4) * 3 - padding - TAG_BYTES,
    seal: await sealInPieces(dek, fromBase64(iv)),
    read: async (from: number, to: number): Promise<Bytes> => {
      const group = Math.floor(from / 3);
      const letters = new Uint8Array(await text.slice(group * 4, Math.ceil(to / 3) * 4).arrayBuffer());
      const bytes = bytesOfLetters(letters);
      release(letters);
      return bytes.subarray(from - group * 3, to - group * 3);
    },
  };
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

/** The last one is shorter, and may be empty. */
function* inEqualPieces(payload: Iterable<Uint8Array>): Generator<Bytes> {
  const piece = new Uint8Array(PIECE_BYTES);
  let filled = 0;
  for (const bytes of payload) {
    for (let from = 0; from < bytes.length;) {
      const part = bytes.subarray(from, from + PIECE_BYTES - filled);
      piece.set(part, filled);
      filled += part.length;
      from += part.length;
      if (filled < PIECE_BYTES) continue;
      yield piece;
      filled = 0;
    }
  }
  yield piece.subarray(0, filled);
}

function joined(one: Bytes, other: Bytes): Bytes {
  const both = new Uint8Array(one.length + other.length);
  both.set(one);
  both.set(other, one.length);
  return both;
}

function headOf({ kunci, bungkus, iv }: Pick<BackupEnvelope, 'kunci' | 'bungkus' | 'iv'>): string {
  const head = JSON.stringify({ format: 'svbackup', v: 2, kunci, bungkus, iv, data: '' });
  return head.slice(0, -TAIL.length);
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
