/// <reference lib="webworker" />
import { openFolder } from './open-folder';
import { release } from './release';
import { answerCalls } from './worker-calls';

export type FileWriterOperation = keyof typeof operations;

const PIECE_BYTES = 4 * 1024 * 1024;

let file: FileSystemSyncAccessHandle;
let size = 0;

const operations = {
  async begin(folders: readonly string[], name: string): Promise<void> {
    const folder = await openFolder(folders, true);
    file = await (await folder.getFileHandle(name, { create: true })).createSyncAccessHandle();
    file.truncate(0);
  },

  async add(data: Blob | Uint8Array<ArrayBuffer>): Promise<void> {
    if (data instanceof Uint8Array) return append(data);
    for (let from = 0; from < data.size; from += PIECE_BYTES) {
      append(new Uint8Array(await data.slice(from, from + PIECE_BYTES).arrayBuffer()));
    }
  },

  end(): void {
    file.flush();
    file.close();
  },
};

answerCalls(operations);

function append(piece: Uint8Array<ArrayBuffer>): void {
  // A disk that fills up takes only a part, and says so by the number alone.
  if (file.write(piece, { at: size }) < piece.length) throw new DOMException('', 'QuotaExceededError');
  size += piece.length;
  release(piece);
}
