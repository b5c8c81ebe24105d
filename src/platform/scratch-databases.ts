import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { removeEmptied } from './remove-emptied';
import { SCRATCH_FOLDER } from './scratch-folder';
import { fileOf, type DatabaseFile } from './sqlite-file';
import { loadSqlite } from './sqlite-module';

export interface ScratchDatabase {
  db: Database;
  file: DatabaseFile;
  /** The texts that a question finds, as the bytes in the engine's memory: each is good until the next one comes. */
  texts: (sql: string) => Generator<Uint8Array>;
}

export interface ScratchDatabases {
  open: (name: string) => ScratchDatabase;
  /** Closes and deletes all of them. */
  remove: () => Promise<void>;
}

/** The engine's own, for where there is no disk of the browser's kind. */
const IN_MEMORY = 'memdb';

/**
 * Databases that nobody needs for long, on the disk: years of sales are too much for a tablet's memory. Fails, before
 * anything is written, where the disk hasn't room for so many bytes. Null means memory all the same.
 */
export async function scratchDatabases(room: number | null): Promise<ScratchDatabases> {
  const hasDisk = room !== null && 'FileSystemFileHandle' in globalThis;
  if (hasDisk) await askForRoom(room);
  const sqlite3 = await loadSqlite();
  const pool = hasDisk
    ? await sqlite3.installOpfsSAHPoolVfs({
        name: SCRATCH_FOLDER,
        directory: `/${SCRATCH_FOLDER}`,
        initialCapacity: 4,
        clearOnInit: true,
      })
    : null;
  const open: Database[] = [];
  return {
    open(name) {
      const db = new sqlite3.oo1.DB({
        filename: `/${name}`,
        flags: 'c',
        vfs: pool ? SCRATCH_FOLDER : IN_MEMORY,
      });
      open.push(db);
      return { db, file: fileOf(sqlite3, db), texts: (sql) => textsOf(sqlite3, db, sql) };
    },
    async remove() {
      for (const db of open) db.close();
      if (!pool) return;
      pool.pauseVfs();
      await removeScratchFolder();
    },
  };
}

/** A file asks for its length and gives it back: what the browser says of free room is made up, against trackers. */
async function askForRoom(bytes: number): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(SCRATCH_FOLDER, { create: true });
  const file = await (await folder.getFileHandle('ruang', { create: true })).createSyncAccessHandle();
  try {
    file.truncate(bytes);
  } finally {
    file.close();
    await removeScratchFolder();
  }
}

export async function removeScratchFolder(): Promise<void> {
  await removeEmptied(await navigator.storage.getDirectory(), SCRATCH_FOLDER);
}

function* textsOf({ wasm }: Sqlite3Static, db: Database, sql: string): Generator<Uint8Array> {
  const { sqlite3_column_text: textOf, sqlite3_column_bytes: sizeOf } = wasm.exports as Record<
    string,
    (statement: number, column: number) => number
  >;
  const selected = db.prepare(sql);
  const statement = Number(selected.pointer);
  try {
    while (selected.step()) {
      const start = textOf!(statement, 0);
      yield wasm.heap8u().subarray(start, start + sizeOf!(statement, 0));
    }
  } finally {
    selected.finalize();
  }
}
