import { query } from '@/db/database';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { assertCanCancelBatch } from '@/services/accounts/rights/goods';
import { validateBatchCancelReason, type BatchCancelRequest } from './batch-void';
import { getBatchSyncStatus } from './production-history';
import { isBatchOnlyHere, voidBatchLocally } from './void-batch-locally';
import { voidBatchOnServer } from './void-batch-on-server';

const RUNS = 2;
const RUN_MS = 20_000;
const BETWEEN_RUNS_MS = 2500;

/**
 * Undoes a batch where it is known: on this tablet alone, or at the central server. One that waits to be sent
 * goes there first, so that the owner's reports tell of it.
 */
export async function cancelProductionBatch(request: BatchCancelRequest): Promise<'lokal' | 'pusat'> {
  const { productionId: id } = request;
  await assertCanCancelBatch(request.userId);
  validateBatchCancelReason(request.alasan);
  for (let run = 0; ; run += 1) {
    const { status } = await getBatchSyncStatus(id);
    if (status === 'batal') throw new Error('Batch ini sudah dibatalkan.');
    if (status === 'di_pusat') {
      await voidBatchOnServer(request);
      return 'pusat';
    }
    if (await isBatchOnlyHere(id, query)) {
      await voidBatchLocally(request);
      return 'lokal';
    }
    if (run === RUNS) {
      throw new Error(
        'Batch ini belum terkirim ke pusat dan perangkat belum tersambung. Sambungkan perangkat, lalu coba lagi supaya pembatalannya tercatat di pusat.',
      );
    }
    if (run > 0) await new Promise((resolve) => setTimeout(resolve, BETWEEN_RUNS_MS));
    await sinkronSegeraDanTunggu(RUN_MS);
  }
}
