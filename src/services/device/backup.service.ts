import { logAction } from '@/db/audit';
import { databaseImage } from '@/db/background';
import { runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { BackupKeyRecord } from '@/lib/backup/backup-key';
import type { PayloadHead } from '@/lib/backup/payload';
import { stagesOf } from '@/lib/stages';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { readDeviceBusiness } from '@/services/central/device-business';
import { BACKUP_EXTENSION, saveToBackupFolder, timedFileName, type SavedFile } from './backup-folder';
import { loadBackupKey } from './backup-keys';
import { withBackupWorker } from './backup-worker';

export const LAST_BACKUP_KEY = 'last_backup_date';

/** Everything of the business as it is now, encrypted in one file. The counter goes on meanwhile. */
export async function createBackup(
  outletId: string,
  userId: string,
  onProgress?: (share: number) => void,
): Promise<SavedFile> {
  const key = await loadBackupKey();
  if (!key) {
    throw new Error('Sandi cadangan belum disetel. Owner perlu menyetelnya di menu Backup & Restore.');
  }
  const stage = stagesOf(onProgress);
  const sealed = await sealDatabase(outletId, key, stage(0.7));
  const file = await saveToBackupFolder(timedFileName('backup', BACKUP_EXTENSION), sealed, stage(1));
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

export async function sealDatabase(
  outletId: string,
  key: BackupKeyRecord,
  onProgress?: (share: number) => void,
): Promise<Blob> {
  const business = await readDeviceBusiness();
  const image = await databaseImage();
  const head: PayloadHead = {
    version: '1.0',
    createdAt: nowIso(),
    outletId,
    usaha: business?.tenantId ?? null,
  };
  return withBackupWorker(({ callWith }) =>
    callWith<Blob>({ transfer: [image.buffer], onProgress }, 'seal', image, head, key),
  );
}

/** By the tablet's own clock, as people see it. */
export function localDate(time = new Date()): string {
  return [time.getFullYear(), time.getMonth() + 1, time.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-');
}
