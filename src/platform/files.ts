import { offerDownload } from './download';
import type { FileWriterOperation } from './file-writer.worker';
import { openFolder } from './open-folder';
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

/** What is too much for the memory comes in pieces. */
export type FileContent = Blob | string | AsyncIterable<Uint8Array<ArrayBuffer>>;

export interface FileStore {
  /**
   * Writes the whole file, replacing an older one, and returns the path to read it by. A quiet one hands out no
   * copy: what the app only rewrites is nothing new to people.
   */
  write: (
    place: FilePlace,
    path: string,
    data: FileContent,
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

/** Behind the name of what isn't written whole yet. A browser that is ended leaves it there, and lists it. */
export const UNFINISHED = '.crswap';

export const files: FileStore = {
  async write(place, path, data, { quiet = false } = {}) {
    const { folders, name } = parsePath(path);
    let file: FileSystemFileHandle | undefined;
    if (place !== 'download') {
      const folder = await openFolder([place, ...folders], true);
      file = await folder.getFileHandle(name, { create: true });
      if ('createWritable' in file) await fill(await file.createWritable(), data);
      else await writeInWorker([place, ...folders], name, data);
    }
    if ((place === 'documents' || place === 'download') && !quiet) {
      // What has come in pieces is there only once.
      offerDownload(name, file && isInPieces(data) ? await file.getFile() : await wholeOf(data));
    }
    return path;
  },
  async read(place, path) {
    try {
      const { folders, name } = parsePath(path);
      const folder = await openFolder([place, ...folders], false);
      return await (await folder.getFileHandle(name)).getFile();
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  },
  async remove(place, path) {
    try {
      const { folders, name } = parsePath(path);
      const folder = await openFolder([place, ...folders], false);
      await folder.removeEntry(name);
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
  },
  async list(place, folder) {
    try {
      const found = await filesBelow(await openFolder([place, ...parts(folder)], false));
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

function isInPieces(data: FileContent): data is AsyncIterable<Uint8Array<ArrayBuffer>> {
  return typeof data === 'object' && Symbol.asyncIterator in data;
}

/** For where nothing less will do. */
export async function wholeOf(data: FileContent): Promise<Blob> {
  if (!isInPieces(data)) return data instanceof Blob ? data : new Blob([data]);
  const parts: Blob[] = [];
  // As a blob, a part needn't stay in memory until the last one has come.
  for await (const piece of data) parts.push(new Blob([piece]));
  return new Blob(parts);
}

async function* piecesOf(data: FileContent): AsyncGenerator<Blob | Uint8Array<ArrayBuffer>> {
  if (isInPieces(data)) yield* data;
  else yield await wholeOf(data);
}

/** The new content takes the old one's place only when it is complete. */
async function fill(stream: FileSystemWritableFileStream, data: FileContent): Promise<void> {
  try {
    for await (const piece of piecesOf(data)) await stream.write(piece);
    await stream.close();
  } catch (error) {
    await stream.abort().catch(() => undefined);
    throw error;
  }
}

/** The only way in Safari before 26. */
async function writeInWorker(folders: readonly string[], name: string, data: FileContent): Promise<void> {
  const worker = new Worker(new URL('./file-writer.worker.ts', import.meta.url), { type: 'module' });
  const { call, refuse } = callsTo<FileWriterOperation>(worker);
  worker.onerror = () => refuse('Berkas tidak bisa disimpan. Tutup Sorvena, buka lagi, lalu coba lagi.');
  try {
    await call('begin', folders, name);
    for await (const piece of piecesOf(data)) await call('add', piece);
    await call('end');
  } finally {
    worker.terminate();
  }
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
