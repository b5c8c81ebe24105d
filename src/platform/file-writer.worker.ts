/// <reference lib="webworker" />
import { lackOfRoom } from './lack-of-room';
import { openFolder, UNFINISHED } from './open-folder';
import { release } from './release';
import { removeEmptied } from './remove-emptied';
import { answerCalls } from './worker-calls';

export type FileWriterOperation = keyof typeof operations;

const PIECE_BYTES = 4 * 1024 * 1024;
/** A cheap tablet stores so much within some 20 ms. */
const FLUSHED_BYTES = 512 * 1024;

/** Every browser that keeps the database has it, though some refuse it, and the types don't. */
type Movable = FileSystemFileHandle & {
  move: (folder: FileSystemDirectoryHandle, name: string) => Promise<void>;
};

/** Then only what is large comes here. */
const canPageWrite = 'createWritable' in FileSystemFileHandle.prototype;

let folder: FileSystemDirectoryHandle;
let name: string;
let file: FileSystemSyncAccessHandle;
let size = 0;

const operations = {
  async begin(folders: readonly string[], itsName: string): Promise<void> {
    folder = await openFolder(folders, true);
    name = itsName;
    const unfinished = await folder.getFileHandle(name + UNFINISHED, { create: true });
    file = await unfinished.createSyncAccessHandle();
    file.truncate(0);
  },

  async add(data: Blob | Uint8Array<ArrayBuffer>): Promise<void> {
    if (data instanceof Uint8Array) return append(data);
    for (let from = 0; from < data.size; from += PIECE_BYTES) {
      append(new Uint8Array(await data.slice(from, from + PIECE_BYTES).arrayBuffer()));
    }
  },

  /** What was there under this name before is gone only now. */
  async end(): Promise<void> {
    file.close();
    // Moved onto it, the new one would take off its size. Of a backup that is replaced, a whole copy lies beside.
    if (canPageWrite) await removeEmptied(folder, name).catch(() => undefined);
    const unfinished = (await folder.getFileHandle(name + UNFINISHED)) as Movable;
    try {
      await unfinished.move(folder, name);
    } catch {
      await copyInstead(unfinished);
    }
  },

  async drop(): Promise<void> {
    file.close();
    await removeEmptied(folder, name + UNFINISHED);
  },

  async remove(folders: readonly string[], itsName: string): Promise<void> {
    await removeEmptied(await openFolder(folders, false), itsName);
  },
};

answerCalls(operations);

/** Chrome 119, the last one for Android 7, moves no file, and others after it did neither. */
async function copyInstead(unfinished: FileSystemFileHandle): Promise<void> {
  file = await (await folder.getFileHandle(name, { create: true })).createSyncAccessHandle();
  try {
    file.truncate(0);
    size = 0;
    await operations.add(await unfinished.getFile());
  } finally {
    file.close();
  }
  await removeEmptied(folder, unfinished.name);
}

function append(piece: Uint8Array<ArrayBuffer>): void {
  for (let from = 0; from < piece.length; from += FLUSHED_BYTES) {
    const part = piece.subarray(from, from + FLUSHED_BYTES);
    // A disk that fills up takes only a part, and says so by the number alone. Old browsers then name one far too large.
    if (file.write(part, { at: size }) !== part.length) throw lackOfRoom();
    // What gathers in the disk's cache would have to be written before the next sale is.
    file.flush();
    size += part.length;
  }
  release(piece);
}
