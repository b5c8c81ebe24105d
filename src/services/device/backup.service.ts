import { logAction } from '@/db/audit';
import { runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { BackupKeyRecord } from '@/lib/backup/backup-key';
import type { PayloadHead } from '@/lib/backup/payload';
import { stagesOf } from '@/lib/stages';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { readDeviceBusiness } from '@/services/central/device-business';
import {
  BACKUP_EXTENSION,
  saveToBackupFolder,
  timedFileName,
  whileInUse,
  type SavedFile,
  type ToSave,
} from './backup-folder';
import { loadBackupKey } from './backup-keys';
import { checkedBy, madeBy, withDatabaseCopy, type CopyPlace } from './backup-worker';
import { makingRoom } from './make-room';
import { rememberNightly } from './nightly-copies';

export const LAST_BACKUP_KEY = 'last_backup_date';

interface BackupOptions {
  /** Nobody has asked for it: it may go again once there are newer ones. */
  isNightly?: boolean;
  quiet?: boolean;
}

/** Everything of the business as it is now, encrypted in one file. The counter goes on meanwhile. */
export async function createBackup(
  outletId: string,
  userId: string,
  onProgress?: (share: number) => void,
  { isNightly = false, quiet }: BackupOptions = {},
): Promise<SavedFile> {
  const key = await loadBackupKey();
  if (!key) {
    throw new Error('Sandi cadangan belum disetel. Owner perlu menyetelnya di menu Backup & Restore.');
  }
  const save = async (sealed: ToSave) => {
    const name = timedFileName('backup', BACKUP_EXTENSION);
    if (isNightly) await rememberNightly(name);
    return whileInUse(name, () => saveToBackupFolder(name, sealed, { quiet }));
  };
  const file = await makingRoom(key, () => withSealedDatabase(outletId, key, save, onProgress));
  await runBatch([
    insertRow('backup_log', {
      id: newId(),
      file_name: file.namaBerkas,
      file_path: file.filePath,
      file_size_bytes: file.ukuranBytes,
      created_at: nowIso(),
      status: 'success',
      direktori: file.direktori,
    }),
    settingUpsertStatement(LAST_BACKUP_KEY, localDate()),
  ]);
  void logAction({
    category: 'sync',
    action: 'backup_create',
    userId: userId || null,
    detail: { fileName: file.namaBerkas, fileSizeBytes: file.ukuranBytes, direktori: file.direktori },
  });
  return file;
}

/** Lends a backup of everything as it is now, which comes piece by piece: a long history is hundreds of MB. */
export async function withSealedDatabase<Result>(
  outletId: string,
  key: BackupKeyRecord,
  use: (sealed: ToSave) => Promise<Result>,
  onProgress?: (share: number) => void,
  place?: CopyPlace,
): Promise<Result> {
  const business = await readDeviceBusiness();
  const stage = stagesOf(onProgress);
  const copied = stage(0.15);
  return withDatabaseCopy(
    async (worker) => {
      const head: PayloadHead = {
        version: '1.0',
        createdAt: nowIso(),
        outletId,
        usaha: business?.tenantId ?? null,
      };
      return use({
        async *content() {
          await worker.call('seal', head, key);
          yield* madeBy(worker, stage(0.85));
        },
        async isWhole(written) {
          const { bungkus } = await checkedBy(worker, written, key.dek, stage(1));
          return JSON.stringify(bungkus) === JSON.stringify(key.bungkus);
        },
      });
    },
    copied,
    place,
  );
}

/** By the tablet's own clock, as people see it. */
export function localDate(time = new Date()): string {
  return [time.getFullYear(), time.getMonth() + 1, time.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-');
}
