import {
  sqliteHost,
  type Row,
  type SqliteConnection,
  type SqlStatement,
  type SqlValue,
} from '@/platform/sqlite';
import { refuseLostAccounts } from './remembered-accounts';
import { asReader } from './read-tables';
import { applyResiliently, batchUnitKey, type RejectedUnit, type ResilientOptions } from './resilient-batch';
import { createTurns, type Lane } from './turns';
import { tellIfUnsent, tellWritten, writtenTables } from './written-tables';
import finishedSchema from './finished-schema.sql?raw';

export { GalatBatchBertahan, type RejectedUnit } from './resilient-batch';
export type { Row, SqlValue } from '@/platform/sqlite';

/** Statements with the same `unit` stand or fall together in `runBatchBertahan`. */
export interface BatchStatement extends SqlStatement {
  unit?: string;
}

export type Query = <T = Row>(sql: string, values?: readonly SqlValue[]) => Promise<T[]>;

interface TransactionTools {
  query: Query;
  runBatch: (statements: readonly BatchStatement[]) => Promise<void>;
}

const NAME = 'sorvena';
const CHUNK_WITHOUT_FOREIGN_KEYS = 500;
/** Read in one turn of the queue, while others wait. */
const FILE_PIECE = 512 * 1024;
const OPENED_ANEW = 'Data Sorvena baru saja dibuka ulang. Coba sekali lagi.';

let connection: SqliteConnection | undefined;
let opening: Promise<SqliteConnection> | undefined;
/** The engine has ended by itself: the next operation opens the database anew. */
let hasEnded = false;
const inTurn = createTurns();
let writes = 0;

/** Counts everything that may have changed the data. What was read stays true for as long as this stays the same. */
export const writesSoFar = () => writes;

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

export type Database = ReturnType<typeof databaseIn>;

/** The operations on the database, all in the one queue; the lane says whether a person waits for them. */
export function databaseIn(lane: Lane) {
  const inLane = <T>(operation: (db: SqliteConnection) => Promise<T>): Promise<T> =>
    inTurn(lane, async () => operation(await present()));
  /** Of many steps: none begins with files that the browser has closed meanwhile. */
  const workInLane = <T>(operation: (db: SqliteConnection) => Promise<T>): Promise<T> =>
    inTurn(lane, async () => operation(await asking(withOpenFiles)));
  const write = async <T>(
    statements: readonly BatchStatement[],
    operation: (db: SqliteConnection) => Promise<T>,
  ): Promise<T> => {
    const result = await inLane((db) => {
      writes += 1;
      return operation(db);
    });
    tellWritten(writtenTables(statements), lane === 'background');
    if (lane === 'counter') tellIfUnsent(statements);
    return result;
  };

  const query: Query = (sql, values) => bacaSerentak((read) => read(sql, values));

  async function getFirst<T = Row>(sql: string, values?: readonly SqlValue[]): Promise<T | null> {
    return (await query<T>(sql, values))[0] ?? null;
  }

  function run(statement: string, values: readonly SqlValue[] = []): Promise<void> {
    return write([{ statement }], (db) => db.runSet([{ statement, values }], true));
  }

  /** Runs a script of several statements in one transaction. */
  function execute(script: string): Promise<void> {
    const statements = script.split(';').map((statement) => ({ statement }));
    return write(statements, (db) => db.execute(script));
  }

  /** The way every change is written: all statements or none. */
  async function runBatch(statements: readonly BatchStatement[]): Promise<void> {
    if (statements.length > 0) await write(statements, (db) => db.runSet(statements.map(bare), true));
  }

  /** Applies what the database accepts and returns the units it refused; gives up when there are too many. */
  async function runBatchBertahan(
    statements: readonly BatchStatement[],
    options: ResilientOptions = {},
  ): Promise<RejectedUnit[]> {
    if (statements.length === 0) return [];
    const units = statements.map((statement, index) => batchUnitKey(statement.unit, index));
    return write(statements, (db) => applyResiliently(db, statements.map(bare), units, options));
  }

  /**
   * Runs work in one transaction with foreign keys off, for rewriting whole tables in any order.
   * The work may use only the functions it is given: the queue waits for it.
   */
  async function dalamTransaksiTanpaKunciAsing<T>(work: (tools: TransactionTools) => Promise<T>): Promise<T> {
    const written = new Set<string>();
    const result = await workInLane((db) => withoutForeignKeys(db, work, written));
    tellWritten(written, lane === 'background');
    return result;
  }

  /** Several reads with no write between them. The reader may use only the function it is given. */
  function bacaSerentak<T>(reader: (query: Query) => Promise<T>): Promise<T> {
    return asReader((note) =>
      inTurn(lane, () =>
        asking((db) =>
          reader((sql, values) => {
            note(sql);
            return queryOf(db)(sql, values);
          }),
        ),
      ),
    );
  }

  /** Everything as of one moment, as the pieces of a database file. Others go on between them. */
  async function* databaseFile(
    onProgress?: (share: number) => void,
  ): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    const [held, size] = await workInLane(async (db) => [db, await db.holdFile()] as const);
    try {
      for (let from = 0; from < size; from += FILE_PIECE) {
        yield await inLane((db) => {
          if (db !== held) throw new Error(OPENED_ANEW);
          return db.readFile(from, FILE_PIECE);
        });
        onProgress?.(Math.min((from + FILE_PIECE) / size, 1));
      }
    } finally {
      await inLane(async (db) => (db === held ? db.releaseFile() : undefined));
    }
  }

  return {
    query,
    getAll: query,
    getFirst,
    run,
    execute,
    runBatch,
    runBatchBertahan,
    dalamTransaksiTanpaKunciAsing,
    bacaSerentak,
    databaseFile,
  };
}

export const {
  query,
  getAll,
  getFirst,
  run,
  execute,
  runBatch,
  runBatchBertahan,
  dalamTransaksiTanpaKunciAsing,
  bacaSerentak,
} = databaseIn('counter');

/** Resolves as soon as nobody at the counter needs the database, not even for the next step of a tap. */
export function counterAtRest(): Promise<void> {
  return inTurn('background', () => Promise.resolve());
}

/** Tells once that people have deleted the data under the open app, which still holds it until it is closed. */
export async function watchForDeletion(tell: () => void): Promise<void> {
  (await sqliteHost()).watch?.(NAME, tell);
}

/** Moves everything into the database file itself, so that a copy of that file is complete. */
export async function tuntaskanWal(through: Query = query): Promise<void> {
  await through('PRAGMA wal_checkpoint(TRUNCATE)').catch(() => undefined);
}

/** Empty where the engine gives none. Copies are made of `databaseFile`. */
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

/** After other data has come in: what every start makes up for happens now, while everybody else waits. */
export function reopenDatabase(): Promise<void> {
  return inTurn('counter', async () => {
    await closeDatabase();
    await initDatabase();
  });
}

async function open(): Promise<SqliteConnection> {
  writes += 1;
  const host = await sqliteHost();
  const db = await host.open(NAME, () => {
    connection = undefined;
    hasEnded = true;
  });
  try {
    await db.execute('PRAGMA foreign_keys = ON;', false);
    await refuseLostAccounts(queryOf(db));
    // A new database gets the finished schema at once: growing it column by column takes a second, and more to download.
    const [found] = await db.query('SELECT COUNT(*) AS tables FROM sqlite_schema');
    if (found?.tables === 0) await db.execute(finishedSchema);
    else await (await import('./migrations')).runMigrations(db);
    return db;
  } catch (error) {
    // Only one holder may have the file: the next attempt opens it anew.
    await db.close().catch(() => undefined);
    throw error;
  }
}

async function withoutForeignKeys<T>(
  db: SqliteConnection,
  work: (tools: TransactionTools) => Promise<T>,
  written: Set<string>,
): Promise<T> {
  writes += 1;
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
          for (const table of writtenTables(statements)) written.add(table);
        },
      }),
    );
  } finally {
    await db.execute('PRAGMA foreign_keys = ON;', false);
  }
}

function present(): Promise<SqliteConnection> {
  return hasEnded ? initDatabase() : Promise.resolve(opened());
}

/** Whoever only asks doesn't notice that the engine has ended: the answer comes from the next one. */
async function asking<T>(ask: (db: SqliteConnection) => Promise<T>): Promise<T> {
  try {
    return await ask(await present());
  } catch (error) {
    if (!hasEnded) throw error;
    return ask(await present());
  }
}

async function withOpenFiles(db: SqliteConnection): Promise<SqliteConnection> {
  await db.look();
  return db;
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
