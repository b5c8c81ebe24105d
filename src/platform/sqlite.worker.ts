/// <reference lib="webworker" />
import { isLackOfRoom } from './lack-of-room';
import { lockOf, OPEN_ELSEWHERE } from './sqlite';
import { SqliteEngine } from './sqlite-engine';
import { fileOf } from './sqlite-file';
import { loadSqlite } from './sqlite-module';
import { unpackStatements, type StatementSet } from './statement-set';
import type { WorkerAnswer, WorkerCall } from './worker-calls';

export type EngineOperation = 'open' | 'look' | keyof SqliteEngine;

const NO_FILE_SYSTEM =
  'Browser ini tidak bisa menyimpan data Sorvena dengan aman. Pakai Chrome atau Edge versi terbaru, bukan jendela privat.';
const HTTPS_MISSING =
  'Halaman ini dibuka lewat http, padahal browser hanya menyimpan data lewat https. Buka dengan alamat yang diawali https://.';

const FILES_HELD =
  'Browser belum melepas berkas data Sorvena. Datanya tetap aman. Tutup browser sepenuhnya, lalu buka lagi.';

/** A page that reloads holds its files a moment longer than its successor needs to start. */
const WAIT_FOR_PREDECESSOR_MS = 3000;

const KEEP_FILES = {
  // By default, one file that can't be had at once makes the engine delete the whole database.
  preserveOnInitFailure: true,
  // By default, every further attempt only repeats the first one's failure.
  forceReinitIfPreviouslyFailed: true,
};

const CACHE_KB = 32 * 1024;

const scope = globalThis as unknown as DedicatedWorkerGlobalScope;
let engine: SqliteEngine | undefined;
/** Open for as long as the engine's own files, which it doesn't show. */
let companion: FileSystemSyncAccessHandle | undefined;

scope.onmessage = ({ data }: MessageEvent<WorkerCall>) => {
  void answer(data);
};

async function answer({ id, operation, args }: WorkerCall): Promise<void> {
  try {
    let result: unknown;
    if (operation === 'open') {
      engine = await openEngine(args[0] as string);
    } else if (operation === 'look') {
      companion?.getSize();
    } else {
      if (!engine) throw new Error('database not opened');
      if (operation === 'runSet') args[0] = unpackStatements(args[0] as StatementSet);
      result = (engine[operation as keyof SqliteEngine] as (...values: unknown[]) => unknown)(...args);
    }
    // Pieces of the file are handed over, not copied once more.
    const transfer = result instanceof Uint8Array ? [result.buffer] : [];
    scope.postMessage({ id, result } satisfies WorkerAnswer, transfer);
  } catch (error) {
    // What the engine was doing is left half done in its memory. The files are whole for the next one.
    if (engine && (error instanceof WebAssembly.RuntimeError || hasLostFiles())) return scope.close();
    const { name, message } = error instanceof Error ? error : new Error(String(error));
    scope.postMessage({ id, error: { name, message } } satisfies WorkerAnswer);
  }
}

/** Safari closes all files of a page that has lain in the background for a while, and never gives them back to this worker. */
function hasLostFiles(): boolean {
  try {
    companion?.getSize();
    return false;
  } catch {
    return true;
  }
}

async function openEngine(name: string): Promise<SqliteEngine> {
  if (!scope.isSecureContext) throw new Error(HTTPS_MISSING);
  if (!navigator.storage?.getDirectory || !('FileSystemFileHandle' in scope)) throw new Error(NO_FILE_SYSTEM);
  await holdAlone(name);
  const sqlite3 = await loadSqlite();
  const pool = await onceReleased(async () => {
    const opened = await sqlite3.installOpfsSAHPoolVfs({ directory: `/${name}`, ...KEEP_FILES });
    // A first start that was broken off leaves fewer files than a database needs.
    await opened.reserveMinimumCapacity(6);
    return opened;
  });
  // Nobody's data are in it: what keeps it shut must not keep them shut.
  companion = await onceReleased(() => openCompanion(name)).catch(() => undefined);
  const db = new pool.OpfsSAHPoolDb(`/${name}.db`);
  // Exclusive locking keeps the WAL index in memory, which this file system needs.
  db.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;');
  // A month's dishes lie scattered through the index of all years: with the usual 2 MB, each report reads them anew.
  db.exec(`PRAGMA cache_size = -${CACHE_KB}`);
  // What a failed start has found stays as it is, log and all, for whoever has to save it.
  sqlite3.capi.sqlite3_db_config(db.pointer!, sqlite3.capi.SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1);
  return new SqliteEngine(sqlite3, db, fileOf(sqlite3, db));
}

async function openCompanion(name: string): Promise<FileSystemSyncAccessHandle> {
  const root = await navigator.storage.getDirectory();
  const file = await root.getFileHandle(`${name}-buka`, { create: true });
  return file.createSyncAccessHandle();
}

/** Holds the database's name for this worker's whole life. */
async function holdAlone(name: string): Promise<void> {
  const waiting = AbortSignal.timeout(WAIT_FOR_PREDECESSOR_MS);
  await new Promise<void>((resolve, reject) => {
    navigator.locks
      .request(lockOf(name), { signal: waiting }, () => {
        resolve();
        return new Promise(() => {});
      })
      .catch(() => reject(new Error(OPEN_ELSEWHERE)));
  });
}

async function onceReleased<Opened>(open: () => Promise<Opened>): Promise<Opened> {
  const deadline = performance.now() + WAIT_FOR_PREDECESSOR_MS;
  for (;;) {
    try {
      return await open();
    } catch (error) {
      if (error instanceof DOMException && error.name === 'SecurityError') throw new Error(NO_FILE_SYSTEM);
      // The engine needs room for an empty file before it opens the others.
      if (isLackOfRoom(error)) throw error;
      if (performance.now() > deadline) throw new Error(FILES_HELD, { cause: error });
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
  }
}
