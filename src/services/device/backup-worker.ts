import { callsTo, type WorkerCalls } from '@/platform/worker-calls';
import type { BackupOperations } from './backup.worker';

export type BackupWorker = WorkerCalls<keyof BackupOperations>;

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
