import { GalatFormatImpor, importFormatError } from './format-error';
import type { ReadAnswer, ReadCall } from './import.worker';
import { readGuardedImportFile } from './read-file';
import type { ImportRow } from './rows';
import { IMPORT_SPECS, type ImportKind } from './specs';

/** An honest file takes a second or two. */
const LIMIT_MS = 30_000;
const TOO_HEAVY =
  'Berkas ini terlalu berat untuk dibaca di tablet. Salin datanya ke template yang baru lalu unggah lagi.';

/**
 * Reads the file in a worker of its own: the screen goes on, and a file made to exhaust the tablet takes only the
 * worker with it. Node has no such worker.
 */
export async function readImportRows(bytes: Uint8Array<ArrayBuffer>, kind: ImportKind): Promise<ImportRow[]> {
  const spec = IMPORT_SPECS[kind];
  if (typeof Worker === 'undefined') return readGuardedImportFile(bytes, spec);
  const worker = new Worker(new URL('./import.worker.ts', import.meta.url), { type: 'module' });
  let limit: ReturnType<typeof setTimeout> | undefined;
  try {
    const answer = await new Promise<ReadAnswer>((resolve, reject) => {
      const giveUp = () => reject(importFormatError(spec, TOO_HEAVY));
      limit = setTimeout(giveUp, LIMIT_MS);
      worker.onmessage = ({ data }: MessageEvent<ReadAnswer>) => resolve(data);
      // Without a message the worker itself couldn't be fetched.
      worker.onerror = ({ message }) =>
        message ? giveUp() : reject(new Error('Importing a module script failed.'));
      worker.postMessage({ bytes, kind } satisfies ReadCall);
    });
    if ('rows' in answer) return answer.rows;
    throw 'refused' in answer ? new GalatFormatImpor(answer.refused) : new Error(answer.failed);
  } finally {
    clearTimeout(limit);
    worker.terminate();
  }
}
