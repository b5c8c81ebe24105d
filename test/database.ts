import sqlite3InitModule, { type Database } from '@sqlite.org/sqlite-wasm';
import { clearCachedOutletId } from '@/db/current-outlet';
import { closeDatabase, initDatabase } from '@/db/database';
import { runMigrations } from '@/db/migrations';
import { counterPause } from '@/db/turns';
import { SqliteEngine } from '@/platform/sqlite-engine';
import { setSqliteHost, type SqliteConnection } from '@/platform/sqlite';
import type { DatabaseFile } from '@/platform/sqlite-file';
import { secondLook } from '@/services/kitchen/kitchen-marks';
import { NO_OFFERS } from '@/services/order/price/offers';
import { useOffers } from '@/stores/offers.store';

export const sqlite3 = await sqlite3InitModule();
// Tests provoke refusals, and the error that follows says enough.
sqlite3.config.warn = () => {};
// Nobody stands at a counter here: the sync of each test would wait for them again and again.
counterPause.ms = 0;
// What follows a cook's mark would reach into a later test, and start a sync there.
secondLook.afterMs = 0;

let engine: SqliteEngine;
/** The finished, empty database: migrating takes much longer than restoring its image. */
let migrated: Uint8Array | undefined;
let sampled: Uint8Array | undefined;

/** A fresh database behind `@/db/database`, with the sample business on request. */
export async function openTestDatabase({ sample = false } = {}): Promise<void> {
  migrated ??= await image(async () => {
    await openFileDatabase();
  });
  if (sample) {
    const start = migrated;
    sampled ??= await image(async () => {
      restore(start);
      const { seedSampleData } = await import('@/db/sample-data');
      await seedSampleData();
    });
  }
  restore(sample ? sampled! : migrated);
}

/** Opens `@/db/database` anew on the given image, so that schema and migrations run on it. */
export async function openFileDatabase(bytes?: Uint8Array): Promise<void> {
  await closeDatabase();
  let isNew = true;
  setSqliteHost({
    open: async () => {
      // Closed and opened again, it is the same database.
      if (isNew) restore(bytes);
      isNew = false;
      return connection;
    },
  });
  await initDatabase();
}

/** An empty database grown the long way, as that of the oldest tablet was. */
export async function growTestDatabase(): Promise<SqliteConnection> {
  restore();
  await runMigrations(connection);
  return connection;
}

/** A database of its own in memory, empty or as it was when the image was taken. */
export function databaseFrom(bytes?: Uint8Array): Database {
  const database = new sqlite3.oo1.DB(':memory:');
  if (bytes) {
    const { capi, wasm } = sqlite3;
    const pointer = wasm.allocFromTypedArray(bytes);
    const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
    const size = bytes.byteLength;
    database.checkRc(capi.sqlite3_deserialize(database.pointer!, 'main', pointer, size, size, flags));
  }
  database.exec('PRAGMA foreign_keys = ON');
  return database;
}

/** A database as bytes, to be opened again by `openFileDatabase` or `databaseFrom`. */
export function databaseImage(database = current): Uint8Array<ArrayBuffer> {
  return sqlite3.capi.sqlite3_js_db_export(database) as Uint8Array<ArrayBuffer>;
}

/** For an engine whose database has no file. */
export const fileInMemory = (database: Database): Pick<DatabaseFile, 'read' | 'size'> => ({
  size: () => databaseImage(database).length,
  read: (from, count) => databaseImage(database).slice(from, from + count),
});

/** Lets another device's change arrive just before the next change of several statements. */
export function landBeforeNextChange(sql: string): void {
  beforeNextChange = () => current.exec(sql);
}

/** The same just before the next question about this table: in the middle of what is read piece by piece. */
export function landBeforeReading(table: string, sql: string): void {
  beforeReading = { table, sql };
}

/** The database as it would be found if the app died right before its next change of several statements. */
export function imageBeforeNextChange(): Promise<Uint8Array> {
  return new Promise((resolve) => {
    beforeNextChange = () => resolve(databaseImage());
  });
}

/** The same right after it. */
export function imageAfterNextChange(): Promise<Uint8Array> {
  return new Promise((resolve) => {
    afterNextChange = () => resolve(databaseImage());
  });
}

/** How SQLite finds what the work asks for: a line for each table that it goes through. */
export async function plansOf(work: () => Promise<unknown>): Promise<string[]> {
  const asked: string[] = [];
  questions = asked;
  await work();
  questions = undefined;
  return asked.flatMap((sql) =>
    engine.query(`EXPLAIN QUERY PLAN ${sql}`).map(({ detail }) => String(detail)),
  );
}

/** How many steps SQLite takes at most for each statement that the work runs. */
export async function stepsOf(work: () => Promise<unknown>): Promise<Map<string, number>> {
  const { capi } = sqlite3;
  const steps = new Map<string, number>();
  const note = (_event: number, _context: number, statement: number) => {
    const sql = capi.sqlite3_sql(statement) ?? '';
    const taken = capi.sqlite3_stmt_status(statement, capi.SQLITE_STMTSTATUS_VM_STEP, 1);
    steps.set(sql, Math.max(taken, steps.get(sql) ?? 0));
    return 0;
  };
  const trace = capi.sqlite3_trace_v2 as (...values: unknown[]) => number;
  trace(current.pointer, capi.SQLITE_TRACE_PROFILE, note, 0);
  await work();
  trace(current.pointer, 0, 0, 0);
  return steps;
}

let questions: string[] | undefined;
let beforeNextChange: (() => void) | undefined;
let afterNextChange: (() => void) | undefined;
let beforeReading: { table: string; sql: string } | undefined;
let current: Database;

async function image(fill: () => Promise<void>): Promise<Uint8Array> {
  await fill();
  return databaseImage();
}

function restore(bytes?: Uint8Array): void {
  current = databaseFrom(bytes);
  engine?.close();
  engine = new SqliteEngine(sqlite3, current, fileInMemory(current));
  clearCachedOutletId();
  useOffers.setState(NO_OFFERS);
}

/** The same connection for the whole test file; the engine behind it is exchanged. */
const connection: SqliteConnection = {
  execute: async (script, transaction) => engine.execute(script, transaction),
  runSet: async (statements, transaction) => {
    const isChange = statements.length > 1;
    if (isChange) {
      beforeNextChange?.();
      beforeNextChange = undefined;
    }
    engine.runSet(statements, transaction);
    if (isChange) {
      afterNextChange?.();
      afterNextChange = undefined;
    }
  },
  runEach: async (statements, tolerated) => engine.runEach(statements, tolerated),
  query: async (statement, values) => {
    questions?.push(statement);
    if (beforeReading && statement.includes(`FROM ${beforeReading.table} `)) {
      current.exec(beforeReading.sql);
      beforeReading = undefined;
    }
    return engine.query(statement, values);
  },
  look: async () => undefined,
  beginTransaction: async () => engine.beginTransaction(),
  commitTransaction: async () => engine.commitTransaction(),
  rollbackTransaction: async () => engine.rollbackTransaction(),
  holdFile: async () => engine.holdFile(),
  readFile: async (from, count) => engine.readFile(from, count),
  releaseFile: async () => engine.releaseFile(),
  fileUrl: async () => '',
  close: async () => undefined,
};
