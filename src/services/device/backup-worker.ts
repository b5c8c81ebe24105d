import { databaseFile, getFirst } from '@/db/background';
import { counterAtRest } from '@/db/database';
import type { BackupEnvelope } from '@/lib/backup/backup-format';
import { createSequences } from '@/lib/one-at-a-time';
import { resultOf } from '@/lib/result-of';
import { isLackOfRoom } from '@/platform/lack-of-room';
import { release } from '@/platform/release';
import { isScratchFolderLeft } from '@/platform/scratch-folder';
import { callsTo, type WorkerCalls } from '@/platform/worker-calls';
import type { BackupOperations } from './backup.worker';
import { NoRoomForBackup } from './no-room-for-backup';

export type BackupWorker = WorkerCalls<keyof BackupOperations>;

const inSequence = createSequences();
const LEFT_FOR_SALES = 64 * 1024 * 1024;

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

/** Memory is for whoever would lose everything otherwise: a long history may be too much for it. */
export type CopyPlace = 'disk' | 'memory';

/**
 * The same with a copy of the database as it is now. That lies on the disk for as long as the work takes: one at a time,
 * since each needs the room of the whole history.
 */
export function withDatabaseCopy<Result>(
  work: (worker: BackupWorker) => Promise<Result>,
  onProgress?: (share: number) => void,
  place: CopyPlace = 'disk',
): Promise<Result> {
  const attempt = () =>
    withBackupWorker(async (worker) => {
      const room = place === 'disk' ? await neededRoom() : null;
      return workOnCopy(worker, work, room, onProgress).catch((error: unknown) => {
        throw room !== null && isLackOfRoom(error) ? new NoRoomForBackup(error, room) : error;
      });
    });
  return inSequence(['copy'], () =>
    attempt().catch((error: unknown) => {
      if (error instanceof CopyLost) return attempt();
      throw error;
    }),
  );
}

/** Safari closes the files of whoever looks at another app for a while: back here, the work begins anew. */
class CopyLost extends Error {
  constructor(cause: unknown) {
    super('Pembuatan cadangan terputus. Biarkan Sorvena terbuka sampai selesai, lalu coba lagi.', { cause });
  }
}

async function workOnCopy<Result>(
  worker: BackupWorker,
  work: (worker: BackupWorker) => Promise<Result>,
  room: number | null,
  onProgress?: (share: number) => void,
): Promise<Result> {
  await worker.call('beginCopy', room);
  try {
    let at = 0;
    for await (const piece of databaseFile(onProgress)) {
      const { length } = piece;
      await worker.callWith({ transfer: [piece.buffer] }, 'addToCopy', piece, at);
      at += length;
    }
    return await work(worker);
  } catch (error) {
    throw (await worker.call('hasLostCopy')) ? new CopyLost(error) : error;
  } finally {
    // What can't be removed now is after the next unlocking.
    await worker.call('removeCopy').catch(() => undefined);
  }
}

async function neededRoom(): Promise<number> {
  const database = await getFirst<{ size: number }>(
    'SELECT page_count * page_size AS size FROM pragma_page_count, pragma_page_size',
  );
  // Beside the copy lies what is made of it, which names each column in each row.
  return database!.size * 3 + LEFT_FOR_SALES;
}

/** Whether the disk would take so many bytes more, to the MB. */
export function hasRoom(bytes: number): Promise<boolean> {
  return inSequence(['copy'], () =>
    withBackupWorker((worker) => worker.call('askForRoom', bytes)).then(
      () => true,
      (error: unknown) => {
        if (isLackOfRoom(error)) return false;
        throw error;
      },
    ),
  );
}

/** Of an app that was ended in the middle of a backup. */
export function removeLeftCopy(): Promise<void> {
  return inSequence(['copy'], async () => {
    if (await isScratchFolderLeft()) await withBackupWorker((worker) => worker.call('removeLeftCopy'));
  });
}

/** Goes on with what the worker has begun, each time that nobody at the counter needs the tablet. */
export async function* stepsOf<Step, Result>(
  { callWith }: BackupWorker,
  onProgress?: (share: number) => void,
): AsyncGenerator<Step, Result> {
  for (;;) {
    await counterAtRest();
    const { value, done } = await callWith<IteratorResult<Step, Result>>({ onProgress }, 'nextStep');
    if (done) return value;
    yield value;
  }
}

/** What stands before the data of a file that opens to its end. Fails for any other. */
export async function checkedBy(
  worker: BackupWorker,
  file: Blob,
  dek: Uint8Array,
  onProgress?: (share: number) => void,
): Promise<BackupEnvelope> {
  await worker.call('check', file, dek);
  return resultOf(stepsOf<void, BackupEnvelope>(worker, onProgress));
}

/** What the worker has begun to make, as it comes. */
export async function* madeBy(
  worker: BackupWorker,
  onProgress?: (share: number) => void,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for await (const piece of stepsOf<Uint8Array<ArrayBuffer>, void>(worker, onProgress)) {
    yield piece;
    release(piece);
  }
}
