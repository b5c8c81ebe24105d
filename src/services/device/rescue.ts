import { query } from '@/db/database';
import { hasOwnAccounts } from '@/db/remembered-accounts';
import { newDataKey, keyRecord, validateBackupPassword, wrapBackupKey } from '@/lib/backup/backup-key';
import { files } from '@/platform/files';
import { BACKUP_EXTENSION, timedFileName } from './backup-folder';
import { keyInMemory } from './backup-keys';
import type { CopyPlace } from './backup-worker';
import { withSealedDatabase } from './backup.service';
import { verifyOwnerPinForRestore } from './restore.service';

const NOT_YET =
  'Cadangannya belum bisa dibuat. Sambungkan internet lalu coba lagi. Jangan tutup atau muat ulang halaman ini.';

/**
 * How what is left can be had: by itself, locked with the backup password that the owner has set, or with the owner
 * there. A new tablet holds nothing yet.
 */
export async function wayOfRescue(): Promise<'by-itself' | 'with-owner' | 'not-needed'> {
  if (!(await hasOwnAccounts(query))) return 'not-needed';
  return keyInMemory() ? 'by-itself' : 'with-owner';
}

/**
 * The browser's data was deleted under the open app: what that still holds leaves as a backup, whose name is returned.
 * It can only be downloaded, since the browser's own folders are what was emptied.
 */
export async function downloadWhatIsLeft(
  outletId: string,
  { password, ownerPin }: { password: string; ownerPin: string },
): Promise<string> {
  const key = keyInMemory() ?? (await newKey(password, ownerPin));
  const name = timedFileName('backup', BACKUP_EXTENSION);
  const download = (place: CopyPlace) =>
    withSealedDatabase(
      outletId,
      key,
      ({ content }) => files.write('download', name, content()),
      undefined,
      place,
    );
  try {
    // Whoever deletes data often does so since the disk is full, and it stays full while this page holds them.
    await download('disk').catch(() => download('memory'));
  } catch (error) {
    throw new Error(NOT_YET, { cause: error });
  }
  return name;
}

async function newKey(password: string, ownerPin: string) {
  const refusal = validateBackupPassword(password);
  if (refusal) throw new Error(refusal);
  await verifyOwnerPinForRestore(ownerPin);
  const dek = newDataKey();
  return keyRecord(dek, await wrapBackupKey(dek, password));
}
