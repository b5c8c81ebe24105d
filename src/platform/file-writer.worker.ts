/// <reference lib="webworker" />
import { openFolder, type FilePlace } from './files';
import { answerCalls } from './worker-calls';

const PIECE_BYTES = 4 * 1024 * 1024;

answerCalls({
  async write(place: FilePlace, folders: string[], name: string, data: Blob) {
    const folder = await openFolder(place, folders, true);
    const file = await (await folder.getFileHandle(name, { create: true })).createSyncAccessHandle();
    try {
      file.truncate(0);
      for (let at = 0; at < data.size; at += PIECE_BYTES) {
        const piece = await data.slice(at, at + PIECE_BYTES).arrayBuffer();
        // A disk that fills up takes only a part, and says so by the number alone.
        if (file.write(piece, { at }) < piece.byteLength) throw new DOMException('', 'QuotaExceededError');
      }
      file.flush();
    } finally {
      file.close();
    }
  },
});
