import {
  sqliteHost,
  type Row,
  type SqliteConnection,
  type SqlStatement,
  type SqlValue,
} from '@/platform/sqlite';
import { runMigrations } from './migrations';
import { applyResiliently, batchUnitKey, type RejectedUnit, type ResilientOptions } from './resilient-batch';
import finishedSchema from './finished-schema.sql?raw';
import schema from './schema.sql?raw';

export { GalatBatchBertahan, type RejectedUnit } from './resilient-batch';
export type { Row, SqlValue } from '@/platform/sqlite';

/** Statements with the same `unit` stand or fall together in `runBatchBertahan`. */
export interface BatchStatement extends SqlStatement {
  unit?: string;
}

export type Query = <T = Row>(sql: string, values?: readonly SqlValue[]) => Promise<T[]>;

const NAME = 'sorvena';
const CHUNK_WITHOUT_FOREIGN_KEYS = 500;

let connection: SqliteConnection | undefined;
let opening: Promise<SqliteConnection> | undefined;
/** The engine has ended by itself: the next operation opens the database anew. */
let hasEnded = false;
/** The end of the one queue. It never rejects: a failed operation must not stop those behind it. */
let tail: Promise<unknown> = Promise.resolve();

/** Opens the database, with its schema and every migration, once per run of the app. */
export function initDatabase(): Promise<SqliteConnection> {
  if (connection) return Promise.resolve(connection);
  opening ??= open().then(
    (opened) => {
      connection = opened;
      opening = undefined;
      hasEnded = false;
      return opened;
    },
    (error: unknown) => {
      opening = undefined;
      throw error;
    },
  );
  return opening;
}

export const query: Query = (sql, values) => inTurn((db) => queryOf(db)(sql, values));

export const getAll: Query = query;

export async function getFirst<T = Row>(sql: string, values?: readonly SqlValue[]): Promise<T | null> {
  return (await query<T>(sql, values))[0] ?? null;
}

export function run(sql: string, values: readonly SqlValue[] = []): Promise<void> {
  return inTurn((db) => db.runSet([{ statement: sql, values }], true));
}

/** Runs a script of several statements in one transaction. */
export function execute(script: string): Promise<void> {
  return inTurn((db) => db.execute(script));
}

/** The way every change is written: all statements or none. */
export async function runBatch(statements: readonly BatchStatement[]): Promise<void> {
  if (statements.length > 0) await inTurn((db) => db.runSet(statements.map(bare), true));
}

/** Applies what the database accepts and returns the units it refused; gives up when there are too many. */
export async function runBatchBertahan(
  statements: readonly BatchStatement[],
  options: ResilientOptions = {},
): Promise<RejectedUnit[]> {
  if (statements.length === 0) return [];
  const units = statements.map((statement, index) => batchUnitKey(statement.unit, index));
  return inTurn((db) => applyResiliently(db, statements.map(bare), units, options));
}

/**
 * Runs work in one transaction with foreign keys off, for rewriting whole tables in any order.
 * The work may use only the functions it is given: the queue waits for it.
 */
export function dalamTransaksiTanpaKunciAsing<T>(
  work: (tools: {
    query: Query;
    runBatch: (statements: readonly BatchStatement[]) => Promise<void>;
  }) => Promise<T>,
): Promise<T> {
  return inTurn(async (db) => {
    try {
      await db.execute('PRAGMA foreign_keys = OFF;', false);
      const [state] = await db.query('PRAGMA foreign_keys');
      // Inside a transaction SQLite ignores the switch without a word.
      if (Number(state ? Object.values(state)[0] : Number.NaN) !== 0) {
        throw new Error('Pemeriksaan kunci asing tidak bisa dimatikan. Tidak ada data yang diubah.');
      }
      return await inOpenTransaction(db, () =>
        work({
          query: queryOf(db),
          runBatch: async (statements) => {
            for (let start = 0; start < statements.length; start += CHUNK_WITHOUT_FOREIGN_KEYS) {
              await db.runSet(statements.slice(start, start + CHUNK_WITHOUT_FOREIGN_KEYS).map(bare), false);
            }
          },
        }),
      );
    } finally {
      await db.execute('PRAGMA foreign_keys = ON;', false);
    }
  });
}

/** Several reads with no write between them. The reader may use only the function it is given. */
export function bacaSerentak<T>(reader: (query: Query) => Promise<T>): Promise<T> {
  return inTurn((db) => reader(queryOf(db)));
}

/** Moves everything into the database file itself, so that a copy of that file is complete. */
export async function tuntaskanWal(): Promise<void> {
  await query('PRAGMA wal_checkpoint(TRUNCATE)').catch(() => undefined);
}

export async function urlBerkasDatabase(): Promise<string> {
  return await opened().fileUrl();
}

export async function closeDatabase(): Promise<void> {
  hasEnded = false;
  if (!connection) return;
  const closing = connection;
  connection = undefined;
  await closing.close();
}

async function open(): Promise<SqliteConnection> {
  const host = await sqliteHost();
  const db = await host.open(NAME, () => {
    connection = undefined;
    hasEnded = true;
  });
  try {
    await db.execute('PRAGMA foreign_keys = ON;', false);
    // A new database gets the finished schema at once: growing it column by column takes a second.
    const [found] = await db.query('SELECT COUNT(*) AS tables FROM sqlite_schema');
    if (found?.tables === 0) await db.execute(finishedSchema);
    await db.execute(schema);
    await runMigrations(db);
    return db;
  } catch (error) {
    // Only one holder may have the file: the next attempt opens it anew.
    await db.close().catch(() => undefined);
    throw error;
  }
}

function inTurn<T>(operation: (db: SqliteConnection) => Promise<T>): Promise<T> {
  const turn = tail.then(async () => operation(hasEnded ? await initDatabase() : opened()));
  tail = turn.catch(() => undefined);
  return turn;
}

function opened(): SqliteConnection {
  if (!connection) throw new Error('Database belum diinisialisasi. Panggil initDatabase() dulu.');
  return connection;
}

function queryOf(db: SqliteConnection): Query {
  return async <T>(sql: string, values?: readonly SqlValue[]) => (await db.query(sql, values)) as T[];
}

function bare({ statement, values = [] }: BatchStatement): SqlStatement {
  return { statement, values };
}

async function inOpenTransaction<T>(db: SqliteConnection, work: () => Promise<T>): Promise<T> {
  await db.beginTransaction();
  try {
    const result = await work();
    await db.commitTransaction();
    return result;
  } catch (error) {
    await db.rollbackTransaction().catch(() => undefined);
    throw error;
  }
}
