import { technicalTextOf } from '@/lib/message-of';
import { isSameBytes } from '@/lib/same-bytes';
import { files, type FileContent, type FilePlace } from '@/platform/files';
import { isLackOfRoom } from '@/platform/lack-of-room';
import { UNFINISHED } from '@/platform/open-folder';
import { release } from '@/platform/release';

/** A file written for people. */
export interface SavedFile {
  namaBerkas: string;
  /** Within its directory. */
  filePath: string;
  /** Where people find it. */
  lokasi: string;
  /** For sharing; empty where other apps can't read the file. */
  uri: string;
  ukuranBytes: number;
  direktori: string;
}

export interface ToSave {
  /** Asked for once more where the first folder can't take it. */
  content: () => FileContent;
  isWhole: (written: Blob) => Promise<boolean>;
}

export interface BackupFolderFile {
  name: string;
  path: string;
  size: number;
  directory: FilePlace;
}

export const BACKUP_EXTENSION = '.svbackup';
/** People's own documents, and where those can't be written the folder of the app. */
export const BACKUP_DIRECTORIES = ['documents', 'app'] as const satisfies readonly FilePlace[];
const COPY_ENDING = `-baru${BACKUP_EXTENSION}`;
const FOLDER = 'Sorvena';
const PIECE_BYTES = 4 * 1024 * 1024;
/** A large one takes a slow tablet that long. */
const DOWNLOAD_MS = 60_000;
/** When the browser began to download them. */
const handedOut = new Map<string, number>();
const inUse = new Set<string>();

/** "backup_20261223_094100.svbackup": the time is that on the tablet's clock. */
export function timedFileName(prefix: string, extension: string, time = new Date()): string {
  const [date, clock] = [
    [time.getFullYear(), time.getMonth() + 1, time.getDate()],
    [time.getHours(), time.getMinutes(), time.getSeconds()],
  ].map((parts) => parts.map((part) => String(part).padStart(2, '0')).join(''));
  return `${prefix}_${date}_${clock}${extension}`;
}

/** Counts as saved only once it was read back whole. */
export async function saveToBackupFolder(
  name: string,
  { content, isWhole }: ToSave,
  { quiet = false } = {},
): Promise<SavedFile> {
  const path = `${FOLDER}/${name}`;
  const failures: string[] = [];
  for (const directory of BACKUP_DIRECTORIES) {
    try {
      await files.write(directory, path, content(), { quiet: true });
      const ukuranBytes = await verifyFile(directory, path, isWhole);
      if (directory === 'documents' && !quiet) {
        await files.handOut(path);
        handedOut.set(path, performance.now());
      }
      const uri = await files.address(directory, path);
      const lokasi = uri
        ? readableLocation(uri)
        : `${directory === 'documents' ? 'Unduhan' : FOLDER}/${name}`;
      return { namaBerkas: name, filePath: path, lokasi, uri, ukuranBytes, direktori: directory };
    } catch (error) {
      await files.remove(directory, path).catch(() => undefined);
      // Both folders lie on the same disk.
      if (isLackOfRoom(error)) throw error;
      failures.push(`${directory} → ${technicalTextOf(error)}`);
    }
  }
  throw new Error(`Berkas tidak bisa disimpan di perangkat ini. ${failures.join(' | ')}`);
}

/** Deleted now, the download would end early, and pass for whole. */
export function isBeingDownloaded(path: string): boolean {
  return performance.now() - (handedOut.get(path) ?? -Infinity) < DOWNLOAD_MS;
}

/** For as long as the work takes, the file of that name makes room for no other. */
export async function whileInUse<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  inUse.add(name);
  try {
    return await work();
  } finally {
    inUse.delete(name);
  }
}

export function isInUse({ name, path }: BackupFolderFile): boolean {
  return inUse.has(name) || isBeingDownloaded(path);
}

/**
 * A file that the app itself never reads again. Returns where the device keeps it; null where the browser has
 * downloaded it, which keeps no copy.
 */
export async function saveDocument(name: string, data: Blob): Promise<SavedFile | null> {
  if (await keepsDocuments()) {
    return saveToBackupFolder(name, { content: () => data, isWhole: (written) => isSame(written, data) });
  }
  await files.write('download', name, data);
  return null;
}

/** Browsers used to keep a copy of each, which nobody could see or delete. */
export async function removeDocumentCopies(): Promise<void> {
  if (await keepsDocuments()) return;
  for (const directory of BACKUP_DIRECTORIES) {
    for (const { name } of await files.list(directory, FOLDER)) {
      if (/\.(xlsx|csv)$/.test(name)) await files.remove(directory, `${FOLDER}/${name}`);
    }
  }
}

/** Whether people have a folder of documents that other apps can open. */
const keepsDocuments = async () => Boolean(await files.address('documents', FOLDER));

/** Photos and copies that the app keeps for itself. Backups stay, wherever they had to be written. */
export async function removeOwnFiles(): Promise<void> {
  for (const place of ['app', 'cache'] as const) {
    for (const { name } of await files.list(place, '')) {
      if (!name.startsWith(`${FOLDER}/`)) await files.remove(place, name);
    }
  }
}

/** The backups in all folders, people's documents first. A folder that can't be read counts as empty. */
export async function listBackupFolderFiles(extension = BACKUP_EXTENSION): Promise<BackupFolderFile[]> {
  const found: BackupFolderFile[] = [];
  for (const directory of BACKUP_DIRECTORIES) {
    for (const { name, size } of await files.list(directory, FOLDER).catch(() => [])) {
      // An empty one is what a write leaves that was broken off.
      const isWritten = name.endsWith(extension) && size > 0;
      if (isWritten) found.push({ name, size, path: `${FOLDER}/${name}`, directory });
    }
  }
  return found;
}

/** What is left of writes that ended with an earlier run of the app. */
export async function removeUnfinished(): Promise<void> {
  for (const directory of BACKUP_DIRECTORIES) {
    for (const { name, size, changedAt } of await files.list(directory, FOLDER).catch(() => [])) {
      const isHalf = size === 0 || name.endsWith(UNFINISHED);
      if (!isHalf || changedAt > performance.timeOrigin) continue;
      await files.remove(directory, `${FOLDER}/${name}`).catch(() => undefined);
    }
  }
}

/**
 * Puts new content into a file without ever being without a whole one: the new content is complete beside it
 * before the old one is touched. Returns whether it worked.
 */
export async function safeRewrite({ directory, path }: BackupFolderFile, data: Blob): Promise<boolean> {
  const copy = path.replace(BACKUP_EXTENSION, COPY_ENDING);
  let isOverwritten = false;
  try {
    await files.write(directory, copy, data, { quiet: true });
    await verifyFile(directory, copy, (written) => isSame(written, data));
    // From here on the copy may be the only whole one: the data itself may be read out of the old file.
    isOverwritten = true;
    const renewed = (await files.read(directory, copy))!;
    await files.write(directory, path, renewed, { quiet: true });
    await verifyFile(directory, path, (written) => isSame(written, renewed));
    await files.remove(directory, copy).catch(() => undefined);
    return true;
  } catch {
    if (!isOverwritten) await files.remove(directory, copy).catch(() => undefined);
    return false;
  }
}

/** A rewrite that was broken off has left its copy. It takes the place of the file only where that isn't whole. */
export async function settleCopies(isWhole: (file: Blob) => Promise<boolean>): Promise<void> {
  const opens = async (file: Blob | null) => file !== null && (await isWhole(file).catch(() => false));
  for (const { name, directory, path: copy } of await listBackupFolderFiles()) {
    if (!name.endsWith(COPY_ENDING)) continue;
    const path = copy.replace(COPY_ENDING, BACKUP_EXTENSION);
    const [file, renewed] = await Promise.all([files.read(directory, path), files.read(directory, copy)]);
    if (!(await opens(file))) {
      if (!(await opens(renewed))) continue;
      await files.write(directory, path, renewed!, { quiet: true });
      await verifyFile(directory, path, (written) => isSame(written, renewed!));
    }
    await files.remove(directory, copy);
  }
}

/** Returns its size. */
async function verifyFile(
  directory: FilePlace,
  path: string,
  isWhole: (written: Blob) => Promise<boolean>,
): Promise<number> {
  const written = await files.read(directory, path);
  if (!written?.size) throw new Error('berkas tersimpan kosong');
  if (!(await isWhole(written))) throw new Error('berkas tidak tersimpan utuh');
  return written.size;
}

async function isSame(one: Blob, other: Blob): Promise<boolean> {
  if (one.size !== other.size) return false;
  for (let from = 0; from < one.size; from += PIECE_BYTES) {
    const [ours, theirs] = await Promise.all(
      [one, other].map(
        async (blob) => new Uint8Array(await blob.slice(from, from + PIECE_BYTES).arrayBuffer()),
      ),
    );
    if (!isSameBytes(ours!, theirs!)) return false;
    release(ours!);
    release(theirs!);
  }
  return true;
}

function readableLocation(uri: string): string {
  const path = decodeURIComponent(uri.replace(/^file:\/\//, ''));
  return path.replace(/^\/storage\/emulated\/\d+\//, '');
}
