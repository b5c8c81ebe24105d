import { logAction } from '@/db/audit';
import { runBatch } from '@/db/database';
import { readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import {
  checkBackup,
  decryptLegacyBackup,
  legacyBackupKey,
  parseBackupEnvelope,
  rewrapEnvelope,
  sealBackup,
} from '@/lib/backup/backup-format';
import {
  keyRecord,
  newDataKey,
  readKeyRecord,
  unwrapBackupKey,
  validateBackupPassword,
  wrapBackupKey,
  type BackupKeyRecord,
  type BackupKeyWrap,
} from '@/lib/backup/backup-key';
import { base64Text } from '@/lib/backup/base64';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { verifySecret } from '@/lib/people/secret';
import { files, wholeOf } from '@/platform/files';
import { secureStore } from '@/platform/secure-store';
import { checkSecretWithLimit } from '@/services/accounts/rem-percobaan.service';
import { requireRight } from '@/services/accounts/rights/person';
import { readUser } from '@/services/accounts/session';
import { listBackupFolderFiles, safeRewrite, settleCopies } from './backup-folder';

const DATA_KEY = 'cadangan_kunci_data';
const WRAP = 'cadangan_bungkus';
/** Not "1" while files wait for the present key or password. */
const REWRITTEN_KEY = 'cadangan_lama_selesai';
const LEGACY_FAILED_KEY = 'cadangan_lama_gagal';
/** Of the first version, for a tablet that nobody has named. */
const DEFAULT_DEVICE_NAME = 'Tablet Kasir 1';

export interface PasswordChange {
  userId: string;
  outletId: string;
  sandiBaru: string;
  /** The present backup password, or the owner's own password or PIN; only when one is set. */
  bukti?: string;
}

export interface PasswordChangeResult {
  /** Files of the older form that this password locks now, and those that couldn't be opened. */
  diamankan: number;
  gagal: number;
  /** Files of this tablet that the new password opens, and those still under the old one. */
  dibungkusUlang: number;
  gagalBungkus: number;
}

let lastKnown: BackupKeyRecord | null = null;
/** Also after the browser's data was deleted under the open app. */
export const keyInMemory = () => lastKnown;

export async function loadBackupKey(): Promise<BackupKeyRecord | null> {
  const stored = Promise.all([secureStore.get(DATA_KEY), secureStore.get(WRAP)]);
  const found = await stored.then(
    ([dek, wrap]) => readKeyRecord(dek, wrap),
    (error: unknown) => {
      // Where Safari has closed a page's files, it gives out no secret either until that page is loaded anew.
      if (!lastKnown) throw error;
      return lastKnown;
    },
  );
  lastKnown = found ?? lastKnown;
  return found;
}

export async function hasBackupPassword(): Promise<boolean> {
  return (await loadBackupKey()) !== null;
}

export async function readBackupStatus(): Promise<{ sandiTersetel: boolean; lamaGagal: number }> {
  const [sandiTersetel, failed] = await Promise.all([hasBackupPassword(), readSetting(LEGACY_FAILED_KEY)]);
  return { sandiTersetel, lamaGagal: Number(failed) || 0 };
}

/** The owner's one password for all backups. Changing it locks the same key anew, in every file. */
export async function setBackupPassword({
  userId,
  outletId,
  sandiBaru,
  bukti = '',
}: PasswordChange): Promise<PasswordChangeResult> {
  await requireRight(userId, isActiveOwner, 'Hanya owner yang bisa menyetel sandi cadangan.');
  const present = await loadBackupKey();
  if (present) {
    const refusal = await checkSecretWithLimit(
      'sandi-cadangan',
      () => isProof(bukti, present.bungkus, userId),
      'Sandi cadangan saat ini, sandi akun owner atau PIN owner salah.',
    );
    if (refusal) throw new Error(refusal);
  }
  await runBatch([settingUpsertStatement(REWRITTEN_KEY, '0')]);
  const key = await storeBackupKeyWithPassword(sandiBaru);
  const rewrapped = await rewrapBackupFiles(key);
  const legacy = await reencryptLegacyBackups(outletId, key);
  const result = { ...legacy, dibungkusUlang: rewrapped.jumlah, gagalBungkus: rewrapped.gagal };
  void logAction({
    category: 'setting',
    action: present ? 'sandi_cadangan_ganti' : 'sandi_cadangan_setel',
    userId,
    detail: { ...result },
  });
  return result;
}

export async function storeBackupKeyWithPassword(password: string): Promise<BackupKeyRecord> {
  const refusal = validateBackupPassword(password);
  if (refusal) throw new Error(refusal);
  const dek = (await loadBackupKey())?.dek ?? newDataKey();
  const bungkus = await wrapBackupKey(dek, password);
  await storeKey(dek, bungkus);
  return keyRecord(dek, bungkus);
}

/** A tablet without a key of its own goes on with that of the backup it was restored from. */
export async function adoptBackupKey(dek: Uint8Array<ArrayBuffer>, bungkus: BackupKeyWrap): Promise<void> {
  if (!(await hasBackupPassword())) await storeKey(dek, bungkus);
}

export async function forgetBackupKey(): Promise<void> {
  lastKnown = null;
  await secureStore.remove(WRAP);
  await secureStore.remove(DATA_KEY);
}

/** Rewrites what an older version, or a change of the password that was broken off, has left as it was. */
export async function finishRewrites(outletId: string): Promise<void> {
  const key = await loadBackupKey();
  if (!key || (await readSetting(REWRITTEN_KEY)) === '1') return;
  await settleCopies(async (file) => Boolean(await checkBackup(file, key.dek)));
  await rewrapBackupFiles(key);
  await reencryptLegacyBackups(outletId, key);
}

/** Lets the present password open the files that were made under an earlier one. */
export async function rewrapBackupFiles(key: BackupKeyRecord): Promise<{ jumlah: number; gagal: number }> {
  const { done, failed } = await rewriteFiles(async (file) => {
    const envelope = await parseBackupEnvelope(file);
    const isOurs = envelope?.kunci === key.sidik;
    if (!isOurs || JSON.stringify(envelope.bungkus) === JSON.stringify(key.bungkus)) return 'skip';
    return rewrapEnvelope(file, envelope, key.bungkus);
  });
  return { jumlah: done, gagal: failed };
}

/** Files whose key followed from the tablet's name get a real one. */
export async function reencryptLegacyBackups(
  outletId: string,
  key: BackupKeyRecord,
): Promise<{ diamankan: number; gagal: number }> {
  let legacyKey: CryptoKey | undefined;
  const { done, failed } = await rewriteFiles(async (file) => {
    if (await parseBackupEnvelope(file)) return 'skip';
    legacyKey ??= await legacyBackupKeyForOutlet(outletId);
    const payload = await decryptLegacyBackup(file, legacyKey);
    const sealed = await wholeOf(sealBackup([payload], key));
    // The old file goes only when the new one gives back the very same.
    await checkBackup(sealed, key.dek);
    return sealed;
  });
  await runBatch([
    settingUpsertStatement(LEGACY_FAILED_KEY, String(failed)),
    settingUpsertStatement(REWRITTEN_KEY, '1'),
  ]);
  return { diamankan: done, gagal: failed };
}

export async function legacyBackupKeyForOutlet(outletId: string): Promise<CryptoKey> {
  const { device_name: name } = await readSettings(['device_name']);
  return legacyBackupKey(name ?? DEFAULT_DEVICE_NAME, outletId);
}

async function storeKey(dek: Uint8Array<ArrayBuffer>, bungkus: BackupKeyWrap): Promise<void> {
  await secureStore.set(DATA_KEY, base64Text(dek));
  await secureStore.set(WRAP, JSON.stringify(bungkus));
  lastKnown = await keyRecord(dek, bungkus);
}

async function isProof(proof: string, wrap: BackupKeyWrap, ownerId: string): Promise<boolean> {
  if (!proof) return false;
  const opened = await unwrapBackupKey(wrap, proof).catch(() => null);
  if (opened) return true;
  const owner = await readUser(ownerId);
  return (await verifySecret(proof, owner?.password_hash)) || (await verifySecret(proof, owner?.pin_hash));
}

/** One file at a time. One that fails stays as it was, and holds up no other. */
async function rewriteFiles(
  renew: (file: Blob) => Promise<Blob | 'skip'>,
): Promise<{ done: number; failed: number }> {
  const counts = { done: 0, failed: 0 };
  for (const entry of await listBackupFolderFiles()) {
    try {
      const file = await files.read(entry.directory, entry.path);
      const renewed = file ? await renew(file) : 'skip';
      if (renewed === 'skip') continue;
      if (await safeRewrite(entry, renewed)) counts.done += 1;
      else counts.failed += 1;
    } catch {
      counts.failed += 1;
    }
  }
  return counts;
}
