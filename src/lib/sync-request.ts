import { createListeners } from './listeners';

/** How far a run has to come for whoever waits. */
export type RunStep = 'fetched' | 'done';

/**
 * By these the rest of the app asks for a sync run. The sync engine, which lies above, registers itself at
 * start-up; without it nothing happens.
 */
export interface SyncEngine {
  /** Starts a run now or, while one goes, another right after it. Nobody waits for it. */
  picuSinkronSegera: () => void;
  /** Fetches what is new, unless that has just been done. Nobody waits for it. */
  segarkanDariPusat: () => void;
  /**
   * Whether a run that started after this call has succeeded within the time, or only its fetching, where what is still
   * to be sent doesn't matter. Never rejects.
   */
  sinkronSegeraDanTunggu: (limitMs?: number, step?: RunStep) => Promise<boolean>;
  sinkronSedangBerjalan: () => boolean;
  /** No more runs by themselves: the tablet is being emptied. */
  stopAutoSync: () => void;
}

let engine: SyncEngine | undefined;
const finished = createListeners('[sync] yang menyusul sinkronisasi gagal');

export const picuSinkronSegera = () => engine?.picuSinkronSegera();
export const segarkanDariPusat = () => engine?.segarkanDariPusat();
export const sinkronSegeraDanTunggu = async (limitMs?: number, step?: RunStep) =>
  (await engine?.sinkronSegeraDanTunggu(limitMs, step)) ?? false;
export const sinkronSedangBerjalan = () => engine?.sinkronSedangBerjalan() ?? false;
export const stopAutoSync = () => engine?.stopAutoSync();

/** Hears the end of every run that had a server to talk to, also of a failed one. Returns the way to stop. */
export const onSyncFinished = finished.add;
export const notifySyncFinished = finished.tell;

export function registerSyncEngine(registered: SyncEngine): void {
  engine = registered;
}
