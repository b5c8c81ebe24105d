import sqlite3InitModule, { type Database, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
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

/** Opens the bytes of a database file in memory. */
export async function openSqliteImage(bytes: Uint8Array): Promise<Database> {
  const { capi, oo1, wasm } = await loadSqlite();
  const db = new oo1.DB(':memory:');
  const pointer = wasm.allocFromTypedArray(bytes);
  // Without its log beside it, the file must not say that it has one.
  wasm.heap8u().fill(1, Number(pointer) + 18, Number(pointer) + 20);
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
  const size = bytes.byteLength;
  db.checkRc(capi.sqlite3_deserialize(db.pointer!, 'main', pointer, size, size, flags));
  return db;
}

export async function exportSqliteImage(db: Database): Promise<Uint8Array<ArrayBuffer>> {
  const { capi } = await loadSqlite();
  return capi.sqlite3_js_db_export(db.pointer!);
}
