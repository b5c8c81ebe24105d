import { onTestFinished } from 'vitest';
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
  onTestFinished(leaveSyncIdle);
}

export function leaveSyncIdle(): void {
  registerSyncEngine(IDLE);
}
