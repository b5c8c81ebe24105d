import { offerDownload } from './download';
import type { FileWriterOperation } from './file-writer.worker';
import { openFolder } from './open-folder';
import { callsTo, type WorkerCalls } from './worker-calls';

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

/** What is too much for the memory comes in pieces, each of which is handed over. */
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
  /** Lets people have a file of their Documents where they can't go there themselves. */
  handOut: (path: string) => Promise<void>;
  /** How many more bytes the app may keep. Fails where the device doesn't say, as Safari before 17. */
  room: () => Promise<number>;
  /** Where other apps find the file; empty in a browser, whose private files no other app can read. */
  address: (place: FilePlace, path: string) => Promise<string>;
}

/** More than this at once would hold up whoever stores a sale meanwhile. */
const SMALL_BYTES = 4 * 1024 * 1024;

export const files: FileStore = {
  async write(place, path, data, { quiet = false } = {}) {
    const { folders, name } = parsePath(path);
    if (place === 'download') offerDownload(name, await wholeOf(data));
    else await store([place, ...folders], name, data);
    if (place === 'documents' && !quiet) await files.handOut(path);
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
      const { size } = await (await folder.getFileHandle(name)).getFile();
      // What a worker has written has to be emptied first, though not in Safari before 26, which would begin a worker for
      // each of thousands of photos. Backups come in pieces, however small they are.
      const isEmptiedFirst = canWriteHere() && (place === 'documents' || size > SMALL_BYTES);
      if (isEmptiedFirst) await withWriter(({ call }) => call('remove', [place, ...folders], name));
      else await folder.removeEntry(name);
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
  async handOut(path) {
    const file = await files.read('documents', path);
    if (file) offerDownload(parsePath(path).name, file);
  },
  async room() {
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();
    return quota - usage;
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

const canWriteHere = () => 'createWritable' in FileSystemFileHandle.prototype;

/** The new content takes the old one's place only when it is complete. */
async function store(folders: readonly string[], name: string, data: FileContent): Promise<void> {
  const isSmall = !isInPieces(data) && (typeof data === 'string' || data.size <= SMALL_BYTES);
  if (!isSmall || !canWriteHere()) return writeInWorker(folders, name, data);
  const folder = await openFolder(folders, true);
  let file = await folder.getFileHandle(name, { create: true });
  if ((await file.getFile()).size > SMALL_BYTES) {
    // A worker has written it and has to empty it. That leaves more room than the new content needs.
    await withWriter(({ call }) => call('remove', folders, name));
    file = await folder.getFileHandle(name, { create: true });
  }
  const stream = await file.createWritable();
  try {
    await stream.write(data);
    await stream.close();
  } catch (error) {
    await stream.abort().catch(() => undefined);
    throw error;
  }
}

/** The only way in Safari before 26, and the only one that goes on writing without holding up a sale. */
function writeInWorker(folders: readonly string[], name: string, data: FileContent): Promise<void> {
  return withWriter(async ({ call, callWith }) => {
    await call('begin', folders, name);
    try {
      if (isInPieces(data)) {
        for await (const piece of data) await callWith({ transfer: [piece.buffer] }, 'add', piece);
      } else await call('add', await wholeOf(data));
      await call('end');
    } catch (error) {
      await call('drop').catch(() => undefined);
      throw error;
    }
  });
}

async function withWriter(work: (writer: WorkerCalls<FileWriterOperation>) => Promise<void>): Promise<void> {
  const worker = new Worker(new URL('./file-writer.worker.ts', import.meta.url), { type: 'module' });
  const writer = callsTo<FileWriterOperation>(worker);
  worker.onerror = () =>
    writer.refuse('Berkas tidak bisa disimpan. Tutup Sorvena, buka lagi, lalu coba lagi.');
  try {
    await work(writer);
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
