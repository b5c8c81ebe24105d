import { logAction } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { deleteSettingStatement, readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import { parseBackupEnvelope, PESAN_CADANGAN_TAK_TERBUKA } from '@/lib/backup/backup-format';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { files, type FilePlace } from '@/platform/files';
import { pickFile } from '@/platform/pick';
import { openShareSheet, shareSheet } from '@/platform/share-sheet';
import { requireRight } from '@/services/accounts/rights/person';
import {
  BACKUP_EXTENSION,
  isBeingDownloaded,
  listBackupFolderFiles,
  removeUnfinished,
  type BackupFolderFile,
  type SavedFile,
} from './backup-folder';
import { hasBackupPassword } from './backup-keys';
import { removeLeftCopy } from './backup-worker';
import { createBackup, LAST_BACKUP_KEY, localDate } from './backup.service';
import { forgetBackup, KEPT_WHOLE, nightlyCopies, removeNightly } from './nightly-copies';

export interface BackupFileEntry {
  fileName: string;
  filePath: string;
  fileSizeBytes: number;
  /** Empty for a file that this tablet has no record of. */
  createdAt: string;
  logId: string | null;
  direktori: string;
  uri: string;
}

export interface AutoBackupSchedule {
  enabled: boolean;
  time: string;
}

const OWNER_ONLY = 'Hanya owner yang bisa menghapus cadangan atau mengubah cadangan otomatis.';
const STILL_DOWNLOADED =
  'Cadangan ini baru saja diunduh. Tunggu satu menit supaya unduhannya utuh, lalu hapus.';
const DEFAULT_TIME = '02:00';
const DEFAULT_HOUR = 2;
const NIGHTLY_KEPT = 7;
/** Together, or a quarter of a larger tablet's room: after years of sales, seven would fill a small one. */
const NIGHTLY_BYTES = 1024 ** 3;
/** The day, and how many were begun on it that never came to an end. */
const BROKEN_OFF_KEY = 'cadangan_otomatis_terputus';
const MOST_BROKEN_OFF = 2;
const OLD_EXPORT = /^sorvena_\d{8}_\d{6}\.db$/;

let underWay: Promise<void> | null = null;

/** Once a day, at the first occasion after the hour that the owner has chosen. Never fails. */
export function runAutoBackupIfDue(outletId: string, userId: string): Promise<void> {
  // A long history takes a minute: the day counts as backed up only then.
  underWay ??= backUpIfDue(outletId, userId).finally(() => {
    underWay = null;
  });
  return underWay;
}

async function backUpIfDue(outletId: string, userId: string): Promise<void> {
  await removeBrokenOff().catch(() => undefined);
  await deleteOldDbExports(userId).catch((error: unknown) =>
    console.warn('[backup] bersihkan .db lama:', error),
  );
  try {
    const { enabled, time } = await readAutoBackupSchedule();
    if (!enabled || !(await hasBackupPassword()) || (await isBackupDoneToday())) return;
    const [hour = DEFAULT_HOUR, minute = 0] = time.split(':').map(Number);
    const now = new Date();
    if (now.getHours() * 60 + now.getMinutes() < hour * 60 + minute) return;
    // Where memory is short it may end the app, and on a full disk it takes the room of the next sale: neither may
    // happen at each start.
    const [day, count] = (await readSetting(BROKEN_OFF_KEY))?.split(' ') ?? [];
    const brokenOff = day === localDate() ? Number(count) : 0;
    if (brokenOff >= MOST_BROKEN_OFF) return;
    // A browser's own files are gone with its data, but downloads are deleted by nobody: the month's first is enough.
    const quiet = (await readSetting(LAST_BACKUP_KEY))?.slice(0, 7) === localDate().slice(0, 7);
    await runBatch([settingUpsertStatement(BROKEN_OFF_KEY, `${localDate()} ${brokenOff + 1}`)]);
    await createBackup(outletId, userId, undefined, { isNightly: true, quiet });
    await runBatch([deleteSettingStatement(BROKEN_OFF_KEY)]);
    await removeOldNightly();
  } catch (error) {
    console.warn('[backup] Auto backup gagal — diabaikan:', error);
  }
}

/** An app that was ended in the middle of a backup has left as much as the backup and the database need together. */
async function removeBrokenOff(): Promise<void> {
  await removeUnfinished();
  await removeLeftCopy();
}

/**
 * A backup every day would fill the tablet. What people have asked for stays, and so do the safety copies made
 * before data was replaced or deleted: of those nobody knows when they are needed.
 */
async function removeOldNightly(): Promise<void> {
  let whole = 0;
  let room = Math.max(NIGHTLY_BYTES, (await files.room().catch(() => 0)) / 4);
  for (const copy of (await nightlyCopies()).toReversed()) {
    if (whole === NIGHTLY_KEPT || (whole >= KEPT_WHOLE && copy.size > room)) {
      await removeNightly(copy);
      continue;
    }
    // A damaged one doesn't count: it may not push out a good one.
    const file = await files.read(copy.directory, copy.path);
    if (!file || !(await parseBackupEnvelope(file))) continue;
    whole += 1;
    room -= copy.size;
  }
}

export async function readAutoBackupSchedule(): Promise<AutoBackupSchedule> {
  const stored = await readSettings(['auto_backup_enabled', 'auto_backup_time']);
  return {
    enabled: (stored.auto_backup_enabled ?? '1') === '1',
    time: stored.auto_backup_time ?? DEFAULT_TIME,
  };
}

export async function setAutoBackupSchedule(enabled: boolean, time: string, userId: string): Promise<void> {
  await requireRight(userId, isActiveOwner, OWNER_ONLY);
  await runBatch([
    settingUpsertStatement('auto_backup_enabled', enabled ? '1' : '0'),
    settingUpsertStatement('auto_backup_time', time),
  ]);
}

export async function isBackupDoneToday(): Promise<boolean> {
  return (await readSetting(LAST_BACKUP_KEY)) === localDate();
}

export function lastSuccessfulBackup(): Promise<Tables['backup_log'] | null> {
  return getFirst("SELECT * FROM backup_log WHERE status = 'success' ORDER BY created_at DESC LIMIT 1");
}

/** What lies in the folders counts, not what the log says of them. */
export async function listBackupFiles(): Promise<BackupFileEntry[]> {
  // A later row of the same name takes the place of an earlier one: the oldest stays.
  const log = await query<Tables['backup_log']>('SELECT * FROM backup_log ORDER BY created_at DESC').catch(
    () => [],
  );
  const logged = new Map(log.map((row) => [row.file_name, row]));
  const found = new Map<string, BackupFolderFile>();
  for (const file of await listBackupFolderFiles()) {
    if (!found.has(file.name)) found.set(file.name, file);
  }
  const entries = [...found.values()].map(async ({ name, path, size, directory }) => {
    const row = logged.get(name);
    return {
      fileName: name,
      filePath: path,
      fileSizeBytes: row?.file_size_bytes ?? size,
      createdAt: row?.created_at ?? '',
      logId: row?.id ?? null,
      direktori: directory,
      uri: await files.address(directory, path).catch(() => ''),
    };
  });
  return (await Promise.all(entries)).toSorted((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
}

/** Puts a backup that came from elsewhere among the others, for a restore. null when the choice was closed. */
export async function pickBackupFile(): Promise<string | null> {
  const file = await pickFile('*/*');
  if (!file) return null;
  const name = file.name.replace(/[^\w.-]/g, '_');
  if (!name.endsWith(BACKUP_EXTENSION)) {
    throw new Error(
      `Berkas ini bukan cadangan Sorvena. Pilih berkas yang namanya berakhir ${BACKUP_EXTENSION}.`,
    );
  }
  // The older form is text without braces.
  const isWhole = (await parseBackupEnvelope(file)) ?? /^[\w+/]/.test(await file.slice(0, 1).text());
  if (!isWhole) throw new Error(PESAN_CADANGAN_TAK_TERBUKA);
  const free = await freeName(name);
  await files.write('documents', `Sorvena/${free}`, file, { quiet: true });
  return free;
}

/** A good backup of this tablet may have the same name: it stays. */
async function freeName(name: string): Promise<string> {
  const taken = new Set((await listBackupFolderFiles()).map((file) => file.name));
  const stem = name.slice(0, -BACKUP_EXTENSION.length);
  let free = name;
  for (let copy = 2; taken.has(free); copy += 1) free = `${stem}_${copy}${BACKUP_EXTENSION}`;
  return free;
}

export async function deleteBackupFile(file: BackupFileEntry, userId: string): Promise<void> {
  await requireRight(userId, isActiveOwner, OWNER_ONLY);
  if (!file.uri && isBeingDownloaded(file.filePath)) throw new Error(STILL_DOWNLOADED);
  await files.remove(file.direktori as FilePlace, file.filePath).catch(() => undefined);
  await forgetBackup(file.fileName, userId);
}

/** Only in the native app: a browser has handed out its copy when the file was made. */
export function canShareFiles(): boolean {
  return shareSheet.tersedia;
}

/** Does nothing when the person closes the sheet. */
export async function shareSavedFile({
  uri,
  namaBerkas,
}: Pick<SavedFile, 'uri' | 'namaBerkas'>): Promise<void> {
  if (!shareSheet.tersedia) throw new Error('Berbagi berkas hanya tersedia di perangkat Android.');
  await openShareSheet({
    title: namaBerkas,
    text: `Data Sorvena: ${namaBerkas}`,
    url: uri,
    dialogTitle: 'Kirim berkas ke',
  });
}

/** Earlier versions left readable copies of the database among the backups. */
export async function deleteOldDbExports(userId: string): Promise<number> {
  const old = (await listBackupFolderFiles('.db')).filter(({ name }) => OLD_EXPORT.test(name));
  for (const { directory, path } of old) await files.remove(directory, path).catch(() => undefined);
  if (old.length > 0) {
    await logAction({
      category: 'sync',
      action: 'ekspor_db_lama_dihapus',
      userId,
      detail: { jumlah: old.length },
    });
  }
  return old.length;
}
