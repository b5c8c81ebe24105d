import { databaseFile } from '@/db/background';
import { createSequences } from '@/lib/one-at-a-time';
import { release } from '@/platform/release';
import { emptyScratchFolder } from '@/platform/scratch-folder';
import { callsTo, type WorkerCalls } from '@/platform/worker-calls';
import type { BackupOperations } from './backup.worker';

export type BackupWorker = WorkerCalls<keyof BackupOperations>;

const inSequence = createSequences();

/** Lends the worker for as long as the work takes: what it holds of a long history is gone afterwards. */
export async function withBackupWorker<Result>(
  work: (worker: BackupWorker) => Promise<Result>,
): Promise<Result> {
  const worker = new Worker(new URL('./backup.worker.ts', import.meta.url), { type: 'module' });
  const calls = callsTo<keyof BackupOperations>(worker);
  worker.onerror = () =>
    calls.refuse(
      'Cadangan tidak bisa diproses. Tutup aplikasi lain, muat ulang halaman ini, lalu coba lagi.',
    );
  try {
    return await work(calls);
  } finally {
    worker.terminate();
  }
}

/**
 * The same with a copy of the database as it is now. That lies on the disk for as long as the work takes: one at a time,
 * since each needs the room of the whole history.
 */
export function withDatabaseCopy<Result>(
  work: (worker: BackupWorker) => Promise<Result>,
  onProgress?: (share: number) => void,
): Promise<Result> {
  return inSequence(['copy'], () =>
    withBackupWorker(async (worker) => {
      try {
        await worker.call('beginCopy');
        let at = 0;
        for await (const piece of databaseFile(onProgress)) {
          const { length } = piece;
          await worker.callWith({ transfer: [piece.buffer] }, 'addToCopy', piece, at);
          at += length;
        }
        return await work(worker);
      } finally {
        await worker.call('removeCopy');
      }
    }),
  );
}

/** Of an app that was ended in the middle of a backup. */
export function removeLeftCopy(): Promise<void> {
  return inSequence(['copy'], emptyScratchFolder);
}

/** What the worker has begun to make, as it comes. */
export async function* madeBy(
  { callWith }: BackupWorker,
  onProgress?: (share: number) => void,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for (;;) {
    const piece = await callWith<Uint8Array<ArrayBuffer> | null>({ onProgress }, 'nextPiece');
    if (!piece) return;
    yield piece;
    release(piece);
  }
}
