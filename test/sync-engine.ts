import { onTestFinished } from 'vitest';
import { inVain } from '@/services/central/hear-news';
import { registerSyncEngine, type SyncEngine } from '@/lib/sync-request';

const IDLE: SyncEngine = {
  picuSinkronSegera: () => undefined,
  segarkanDariPusat: () => undefined,
  sinkronSegeraDanTunggu: async () => false,
  sinkronSedangBerjalan: () => false,
  stopAutoSync: () => undefined,
};

/** Stands in for the sync engine until the test ends. Tests share what they register. */
export function standInForSync(engine: Partial<SyncEngine> = {}): void {
  registerSyncEngine({ ...IDLE, ...engine });
  // Another test may have waited for a server that it had taken away.
  Object.assign(inVain, { sync: undefined, answer: undefined });
  onTestFinished(leaveSyncIdle);
}

export function leaveSyncIdle(): void {
  registerSyncEngine(IDLE);
}
