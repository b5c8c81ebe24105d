import sqlite3InitModule, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { ENGINE_MISSING } from './sqlite';

/**
 * Other file systems of the engine, which nothing here uses. Where the host isolates the page, they would start
 * workers that can't be had from the app's offline copy, and their failure would count as the engine's.
 */
const UNUSED = { disable: { vfs: { opfs: true, 'opfs-wl': true } } };

let loading: Promise<Sqlite3Static> | undefined;

export function loadSqlite(): Promise<Sqlite3Static> {
  Object.assign(globalThis, { sqlite3ApiConfig: UNUSED });
  loading ??= sqlite3InitModule().catch((error: unknown) => {
    loading = undefined;
    throw new Error(ENGINE_MISSING, { cause: error });
  });
  return loading;
}
