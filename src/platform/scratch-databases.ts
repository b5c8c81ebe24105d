import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { isLackOfRoom } from './lack-of-room';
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

const hasDisk = () => 'FileSystemFileHandle' in globalThis;
/** The engine's own, for where there is none. */
const IN_MEMORY = 'memdb';
const MB = 1024 * 1024;

/**
 * Databases that nobody needs for long, on the disk: years of sales are too much for a tablet's memory. Fails, before
 * anything is written, where the browser knows of no room for so many bytes. Null means memory all the same.
 */
export async function scratchDatabases(room: number | null): Promise<ScratchDatabases> {
  if (room !== null) await askForRoom([room]);
  const sqlite3 = await loadSqlite();
  const pool =
    room !== null && hasDisk()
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

/** Files ask for their length and give it back: what the browser says of free room is made up, against trackers. */
export async function askForRoom(sizes: readonly number[]): Promise<void> {
  if (!hasDisk()) return;
  const open: FileSystemSyncAccessHandle[] = [];
  try {
    for (const size of sizes) {
      open.push(await openScratchFile(`ruang${open.length}`));
      open.at(-1)!.truncate(size);
    }
  } finally {
    for (const file of open) file.close();
    await removeScratchFolder();
  }
}

/** Lengths at which Chromium asks for no more than they say: otherwise, it can be up to 128 MB more. */
export function evenSizes(bytes: number): number[] {
  const sizes: number[] = [];
  for (let left = bytes; left > 0; left -= sizes.at(-1)!) {
    sizes.push(Math.max(MB, 2 ** Math.floor(Math.log2(left))));
  }
  return sizes;
}

/**
 * Whether these bytes, which a database couldn't write, find no room beside it either. That others have filled the disk,
 * new versions of Chromium only notice here.
 */
export async function isDiskFull(bytes: Uint8Array<ArrayBuffer>): Promise<boolean> {
  if (!hasDisk()) return false;
  const file = await openScratchFile('penuh');
  try {
    return file.write(bytes) !== bytes.length;
  } catch (error) {
    return isLackOfRoom(error);
  } finally {
    file.truncate(0);
    file.close();
  }
}

async function openScratchFile(name: string): Promise<FileSystemSyncAccessHandle> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(SCRATCH_FOLDER, { create: true });
  return (await folder.getFileHandle(name, { create: true })).createSyncAccessHandle();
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
