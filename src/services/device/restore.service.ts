import { logAction } from '@/db/audit';
import { getFirst, query, reopenDatabase, tuntaskanWal } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting } from '@/db/settings';
import { parseBackupEnvelope, type BackupEnvelope } from '@/lib/backup/backup-format';
import { unwrapBackupKey, type BackupKeyWrap } from '@/lib/backup/backup-key';
import type { Payload } from '@/lib/backup/payload';
import { verifySecret } from '@/lib/people/secret';
import { stagesOf } from '@/lib/stages';
import { sinkronSedangBerjalan } from '@/lib/sync-request';
import { files, type FilePlace } from '@/platform/files';
import { usesBuiltInPin } from '@/services/accounts/akun-bawaan';
import { checkSecretWithLimit } from '@/services/accounts/rem-percobaan.service';
import { PESAN_PIN_BAWAAN } from '@/services/accounts/rights/approval';
import {
  findOtherDeviceBusiness,
  outletOfDeviceToken,
  readDeviceBusiness,
  recordDeviceBusiness,
} from '@/services/central/device-business';
import { rapikanAlamatServerTersimpan } from '@/services/central/server-address';
import type { BackupFileEntry } from './backup-files';
import { whileInUse } from './backup-folder';
import { adoptBackupKey, hasBackupPassword, legacyBackupKeyForOutlet, loadBackupKey } from './backup-keys';
import { createBackup } from './backup.service';
import { withBackupWorker, type BackupWorker } from './backup-worker';
import { replaceTablesFromBackup } from './restore-tables';
import { hitungBelumTerkirim, type UnsentCounts } from './unsent-counts';

export interface RestoreOptions {
  pinPemilik: string;
  /** The backup password, for a file of another tablet. */
  sandi?: string;
  /** Save what was never sent before it is replaced. */
  cadangkanDulu?: boolean;
  onProgress?: (share: number) => void;
}

type FileToRestore = Pick<BackupFileEntry, 'fileName' | 'filePath' | 'direktori'>;

export class PerluSandiCadangan extends Error {
  override readonly name = 'PerluSandiCadangan';
  constructor() {
    super('Cadangan ini dibuat di tablet lain. Masukkan sandi cadangan untuk membukanya.');
  }
}

/** Not the file's password, which is asked for later: what would be lost can't be saved without the tablet's own. */
export class SandiTabletBelumAda extends Error {
  override readonly name = 'SandiTabletBelumAda';
  constructor({ total }: UnsentCounts) {
    super(
      `${total} data di tablet ini belum terkirim ke pusat dan harus dicadangkan dulu. Untuk itu tablet ini perlu sandi cadangan sendiri, yang belum disetel. Setel dulu, atau sinkronkan, lalu ulangi restore.`,
    );
  }
}

export class GalatPinPulihkan extends Error {
  override readonly name = 'GalatPinPulihkan';
}

export class GalatBelumTerkirimPulih extends Error {
  override readonly name = 'GalatBelumTerkirimPulih';
  constructor(readonly belum: UnsentCounts) {
    super(
      `Masih ada ${belum.total} data yang belum terkirim ke pusat dan akan hilang bila cadangan dipulihkan. Sinkronkan dulu atau cadangkan data sekarang lalu pulihkan.`,
    );
  }
}

const OTHER_BUSINESS =
  'Berkas cadangan ini milik usaha lain. Memulihkannya akan mencampur data dua usaha di tablet ini. Bila tablet ini akan dipakai usaha owner cadangan, lakukan Reset Penuh Tablet dulu di layar Koneksi Server.';
const OTHER_OUTLET =
  'Cadangan ini milik outlet lain atau dibuat sebelum tablet ini didaftarkan ke pusat. Tablet ini hanya bisa memulihkan cadangan outletnya sendiri.';
const SYNC_RUNS = 'Sinkronisasi sedang berjalan. Tunggu sampai selesai lalu ulangi pemulihan.';

/**
 * Puts a backup in the place of the tablet's business data. Until everything is checked nothing changes, and then
 * all of it does. Nobody is signed in to the new data: whoever called must sign out and read everything anew.
 */
export function restoreBackup(
  file: FileToRestore,
  outletId: string,
  userId: string,
  options: RestoreOptions,
): Promise<void> {
  // What is saved before it may need room.
  return whileInUse(file.fileName, () => restoreFrom(file, outletId, userId, options));
}

async function restoreFrom(
  file: FileToRestore,
  outletId: string,
  userId: string,
  { pinPemilik, sandi, cadangkanDulu = false, onProgress }: RestoreOptions,
): Promise<void> {
  await verifyOwnerPinForRestore(pinPemilik);
  const unsent = await hitungBelumTerkirim();
  if (unsent.total > 0 && !(await hasBackupPassword())) throw new SandiTabletBelumAda(unsent);
  const data = await files.read(file.direktori as FilePlace, file.filePath);
  if (!data) throw new Error('Berkas cadangan tidak ditemukan. Muat ulang daftarnya lalu coba lagi.');
  const stage = stagesOf(onProgress);
  await withBackupWorker(async (worker) => {
    const { payload, key } = await openPayload(worker, data, outletId, sandi, stage(0.2));
    const business = typeof payload.usaha === 'string' ? payload.usaha : '';
    await checkPayload(payload, business);
    await protectUnsent(outletId, userId, cadangkanDulu, stage(0.5));

    const { tables, size } = payload;
    const tellRows = stage(0.95);
    await replaceTablesFromBackup({
      tables: new Set(tables!.keys()),
      async read(table, from) {
        tellRows((from ?? tables!.get(table)!.from) / size);
        return worker.call('rows', table, from);
      },
    });
    // Otherwise the log of all this would be read through at the next start, and keep its room.
    await tuntaskanWal();
    // An older file lacks changes that every start makes up for: they must come before the next sale.
    await reopenDatabase();
    if (business && !(await readDeviceBusiness())) await recordDeviceBusiness(business, '');
    await rapikanAlamatServerTersimpan();
    if (key) await adoptBackupKey(key.dek, key.bungkus);
    const isKnown = await getFirst('SELECT 1 FROM users WHERE id = ?', [userId]);
    void logAction({
      category: 'sync',
      action: 'backup_restore',
      userId: isKnown ? userId : null,
      detail: { filePath: file.filePath, backupCreatedAt: payload.createdAt },
    });
  });
}

export async function verifyOwnerPinForRestore(pin: string): Promise<void> {
  const refusal = await checkSecretWithLimit(
    'pulihkan-cadangan',
    async () => {
      const owners = await query<Tables['users']>(
        "SELECT * FROM users WHERE role = 'owner' AND is_active = 1 AND pin_hash IS NOT NULL",
      );
      for (const owner of owners) {
        if (!(await verifySecret(pin, owner.pin_hash))) continue;
        // Thrown past the count: a PIN that everybody knows must not wipe out somebody's wrong tries.
        if (await usesBuiltInPin(owner)) throw new GalatPinPulihkan(PESAN_PIN_BAWAAN);
        return true;
      }
      return false;
    },
    'PIN owner salah. Coba lagi.',
  );
  if (refusal) throw new GalatPinPulihkan(refusal);
}

interface OpenedPayload {
  payload: Payload;
  /** The file's own key, when the password has opened it. */
  key: { dek: Uint8Array<ArrayBuffer>; bungkus: BackupKeyWrap } | null;
}

async function openPayload(
  { callWith }: BackupWorker,
  file: Blob,
  outletId: string,
  password: string | undefined,
  onProgress: (share: number) => void,
): Promise<OpenedPayload> {
  const envelope = await parseBackupEnvelope(file);
  if (!envelope) {
    const key = await legacyBackupKeyForOutlet(outletId);
    const payload = await callWith<Payload>({ onProgress }, 'open', file, key);
    return { payload, key: null };
  }
  const { dek, isForeign } = await keyOf(envelope, password);
  const payload = await callWith<Payload>({ onProgress }, 'open', file, { envelope, dek });
  return { payload, key: isForeign ? { dek, bungkus: envelope.bungkus } : null };
}

async function keyOf(
  { kunci, bungkus }: BackupEnvelope,
  password: string | undefined,
): Promise<{ dek: Uint8Array<ArrayBuffer>; isForeign: boolean }> {
  const own = await loadBackupKey();
  if (own?.sidik === kunci) return { dek: own.dek, isForeign: false };
  if (!password) throw new PerluSandiCadangan();
  return { dek: await unwrapBackupKey(bungkus, password), isForeign: true };
}

async function checkPayload({ version, tables, outletId }: Payload, business: string): Promise<void> {
  if (version !== '1.0') throw new Error(`Versi backup tidak didukung: ${String(version)}`);
  if (!tables) throw new Error('File backup tidak valid — isi tabelnya tidak ada.');
  if (business && (await findOtherDeviceBusiness(business))) throw new Error(OTHER_BUSINESS);
  const registeredFor = outletOfDeviceToken(await readSetting('device_token'));
  if (registeredFor && outletId !== registeredFor) throw new Error(OTHER_OUTLET);
}

async function protectUnsent(
  outletId: string,
  userId: string,
  backUpFirst: boolean,
  onProgress: (share: number) => void,
): Promise<void> {
  if (sinkronSedangBerjalan()) throw new Error(SYNC_RUNS);
  const unsent = await hitungBelumTerkirim();
  if (unsent.total === 0) return;
  if (!backUpFirst) throw new GalatBelumTerkirimPulih(unsent);
  await createBackup(outletId, userId, onProgress);
  if (sinkronSedangBerjalan()) throw new Error(SYNC_RUNS);
}
