import { logAction } from '@/db/audit';
import { runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { files } from '@/platform/files';
import { isInUse, listBackupFolderFiles, type BackupFolderFile } from './backup-folder';

/** The files that the app has made by itself, oldest first, as JSON. */
const NIGHTLY_KEY = 'cadangan_otomatis';
/** That many stay, however little room there is. */
export const KEPT_WHOLE = 2;

/** Before it is written: nobody else would ever delete what a killed app leaves of it. */
export async function rememberNightly(name: string): Promise<void> {
  const earlier = (await nightlyCopies()).map((file) => file.name).filter((known) => known !== name);
  await runBatch([settingUpsertStatement(NIGHTLY_KEY, JSON.stringify([...earlier, name]))]);
}

/** Those that are still there, oldest first. Names don't tell: a clock may have been set back. */
export async function nightlyCopies(): Promise<BackupFolderFile[]> {
  const known = JSON.parse((await readSetting(NIGHTLY_KEY)) ?? '[]') as string[];
  const present = await listBackupFolderFiles();
  return known.flatMap((name) => present.find((file) => file.name === name) ?? []);
}

/** Returns whether it is gone. */
export async function removeNightly(copy: BackupFolderFile): Promise<boolean> {
  if (isInUse(copy)) return false;
  try {
    await files.remove(copy.directory, copy.path);
  } catch {
    return false;
  }
  // Whoever has just signed in has nothing to do with it.
  await forgetBackup(copy.name, null);
  return true;
}

/** After its file is gone. */
export async function forgetBackup(fileName: string, userId: string | null): Promise<void> {
  await runBatch([
    { statement: "UPDATE backup_log SET status = 'deleted' WHERE file_name = ?", values: [fileName] },
    {
      statement: `UPDATE app_settings
        SET value = (SELECT json_group_array(known.value) FROM json_each(app_settings.value) known WHERE known.value <> ?)
        WHERE key = ?`,
      values: [fileName, NIGHTLY_KEY],
    },
  ]);
  void logAction({ category: 'sync', action: 'backup_delete', userId, detail: { fileName } });
}
