import { offerDownload } from './download';
import { callsTo } from './worker-calls';

/**
 * The app's own folder, one that the device may empty, the device's Documents and its Download folder. A browser
 * keeps all but the last in its private file system and hands out a copy of what people put into Documents; what
 * goes to Download only leaves, and can't be read back.
 */
export type FilePlace = 'app' | 'cache' | 'documents' | 'download';

export interface StoredFile {
  /** From the listed folder on: "2026/nota.jpg" for what lies deeper. */
  name: string;
  size: number;
  /** In ms since 1970. */
  changedAt: number;
}

export interface FileStore {
  /**
   * Writes the whole file, replacing an older one, and returns the path to read it by. A quiet one hands out no
   * copy: what the app only rewrites is nothing new to people.
   */
  write: (
    place: FilePlace,
    path: string,
    data: Blob | string,
    options?: { quiet?: boolean },
  ) => Promise<string>;
  /** null when there is no such file. */
  read: (place: FilePlace, path: string) => Promise<Blob | null>;
  remove: (place: FilePlace, path: string) => Promise<void>;
  /** All files in the folder and below it. */
  list: (place: FilePlace, folder: string) => Promise<StoredFile[]>;
  /** Where other apps find the file; empty in a browser, whose private files no other app can read. */
  address: (place: FilePlace, path: string) => Promise<string>;
}

export const files: FileStore = {
  async write(place, path, data, { quiet = false } = {}) {
    const { folders, name } = parsePath(path);
    if (place !== 'download') {
      const folder = await openFolder(place, folders, true);
      const file = await folder.getFileHandle(name, { create: true });
      if ('createWritable' in file) {
        const stream = await file.createWritable();
        // The new content takes the old one's place only when it is complete.
        await stream.write(data);
        await stream.close();
      } else await writeInWorker(place, folders, name, new Blob([data]));
    }
    if ((place === 'documents' || place === 'download') && !quiet)
      offerDownload(name, data instanceof Blob ? data : new Blob([data]));
    return path;
  },
  async read(place, path) {
    try {
      const { folders, name } = parsePath(path);
      const folder = await openFolder(place, folders, false);
      return await (await folder.getFileHandle(name)).getFile();
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  },
  async remove(place, path) {
    try {
      const { folders, name } = parsePath(path);
      const folder = await openFolder(place, folders, false);
      await folder.removeEntry(name);
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
  },
  async list(place, folder) {
    try {
      const found = await filesBelow(await openFolder(place, parts(folder), false));
      return found.sort((a, b) => a.name.localeCompare(b.name));
    } catch (error) {
      if (isMissing(error)) return [];
      throw error;
    }
  },
  address: async () => '',
};

function parsePath(path: string): { folders: string[]; name: string } {
  const folders = parts(path);
  const name = folders.pop();
  if (!name) throw new Error(`Nama berkas tidak sah: ${path}`);
  return { folders, name };
}

function parts(path: string): string[] {
  const names = path.split('/').filter((name) => name !== '');
  if (names.some((name) => name === '.' || name === '..')) throw new Error(`Nama berkas tidak sah: ${path}`);
  return names;
}

/** The only way in Safari before 26. */
async function writeInWorker(...what: [FilePlace, string[], string, Blob]): Promise<void> {
  const worker = new Worker(new URL('./file-writer.worker.ts', import.meta.url), { type: 'module' });
  const { call, refuse } = callsTo<'write'>(worker);
  worker.onerror = () => refuse('Berkas tidak bisa disimpan. Tutup Sorvena, buka lagi, lalu coba lagi.');
  try {
    await call('write', ...what);
  } finally {
    worker.terminate();
  }
}

export async function openFolder(
  place: FilePlace,
  folders: string[],
  create: boolean,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of ['berkas', place, ...folders])
    folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}

async function filesBelow(folder: FileSystemDirectoryHandle, path = ''): Promise<StoredFile[]> {
  const found: StoredFile[] = [];
  for await (const entry of folder.values()) {
    const name = path + entry.name;
    if (isFile(entry)) {
      const { size, lastModified: changedAt } = await entry.getFile();
      found.push({ name, size, changedAt });
    } else found.push(...(await filesBelow(entry as FileSystemDirectoryHandle, `${name}/`)));
  }
  return found;
}

function isFile(entry: FileSystemHandle): entry is FileSystemFileHandle {
  return entry.kind === 'file';
}

function isMissing(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'NotFoundError';
}
