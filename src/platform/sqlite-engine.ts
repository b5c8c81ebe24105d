import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { rowReader } from './row-reader';
import type { Row, SqlStatement, SqlValue } from './sqlite';
import type { DatabaseFile } from './sqlite-file';
import { valueBinder } from './value-binder';

const KEPT_STATEMENTS = 500;

/** The synchronous heart of a connection, the same in the browser's worker and in Node. */
export class SqliteEngine {
  readonly #db: Database;
  readonly #readRow: ReturnType<typeof rowReader>;
  readonly #bindValues: ReturnType<typeof valueBinder>;
  readonly #file: Pick<DatabaseFile, 'read' | 'size'>;
  /** A question without an end, for as long as the file stays as it is. */
  #moment: PreparedStatement | undefined;
  /** Prepared statements by text, least recently used first. Preparing costs more than most runs. */
  readonly #prepared = new Map<string, PreparedStatement>();
  readonly #columns = new WeakMap<PreparedStatement, readonly string[]>();

  constructor(sqlite3: Pick<Sqlite3Static, 'wasm'>, db: Database, file: Pick<DatabaseFile, 'read' | 'size'>) {
    this.#db = db;
    this.#readRow = rowReader(sqlite3);
    this.#bindValues = valueBinder(sqlite3);
    this.#file = file;
  }

  execute(script: string, transaction = true): void {
    if (transaction) this.#inTransaction(() => this.#db.exec(script));
    else this.#db.exec(script);
  }

  runSet(statements: readonly SqlStatement[], transaction: boolean): void {
    const runAll = () => {
      for (const { statement, values } of statements) this.#run(statement, values ?? []);
    };
    if (transaction) this.#inTransaction(runAll);
    else runAll();
  }

  runEach(statements: readonly string[], tolerated: readonly string[]): void {
    for (const statement of statements) {
      try {
        this.#db.exec(statement);
      } catch (error) {
        const text = String(error).toLowerCase();
        if (!tolerated.some((word) => text.includes(word))) throw error;
      }
    }
  }

  query(statement: string, values: readonly SqlValue[] = []): Row[] {
    const prepared = this.#prepare(statement);
    try {
      this.#bindValues(prepared, values);
      const rows: Row[] = [];
      let names: readonly string[] | undefined;
      while (prepared.step()) {
        names ??= this.#columnsOf(prepared);
        rows.push(this.#readRow(prepared, names));
      }
      return rows;
    } finally {
      release(prepared);
    }
  }

  beginTransaction(): void {
    this.#db.exec('BEGIN IMMEDIATE');
  }

  commitTransaction(): void {
    try {
      this.#db.exec('COMMIT');
    } catch (error) {
      this.#overwriteRefusedCommit();
      throw error;
    }
  }

  rollbackTransaction(): void {
    this.#db.exec('ROLLBACK');
  }

  holdFile(): number {
    // The log keeps its room: the next sales would have to ask for it anew, behind whatever else is being written.
    this.#db.exec('PRAGMA wal_checkpoint(FULL)');
    // While somebody still reads, SQLite leaves what is written in the log.
    this.#moment = this.#db.prepare('SELECT 1 FROM sqlite_schema');
    this.#moment.step();
    return this.#file.size();
  }

  readFile(from: number, count: number): Uint8Array<ArrayBuffer> {
    return this.#file.read(from, count);
  }

  releaseFile(): void {
    this.#moment?.finalize();
    this.#moment = undefined;
  }

  close(): void {
    this.releaseFile();
    for (const prepared of this.#prepared.values()) prepared.finalize();
    this.#prepared.clear();
    this.#db.close();
  }

  #inTransaction(work: () => void): void {
    this.beginTransaction();
    try {
      work();
      this.commitTransaction();
    } catch (error) {
      try {
        this.rollbackTransaction();
      } catch {
        // SQLite has already rolled back by itself (a full disk does that); the first error counts.
      }
      throw error;
    }
  }

  /**
   * A disk that fills up may refuse the very last write of a commit, when the log already holds all of it:
   * the next start would take for stored what was reported as failed. An idle write takes its place in the
   * log, where it needs no further room.
   */
  #overwriteRefusedCommit(): void {
    try {
      this.#db.exec(`PRAGMA user_version = ${Number(this.#db.selectValue('PRAGMA user_version'))}`);
    } catch {
      // The idle write may be refused in its turn, but by then stands in the log instead of the other.
    }
  }

  #run(statement: string, values: readonly SqlValue[]): void {
    const prepared = this.#prepare(statement);
    try {
      this.#bindValues(prepared, values);
      while (prepared.step());
    } catch (error) {
      throw guardRefusal(error) ?? error;
    } finally {
      release(prepared);
    }
  }

  /** Asking for them costs as much as a row. Of a table that has grown since, there are more. */
  #columnsOf(prepared: PreparedStatement): readonly string[] {
    let names = this.#columns.get(prepared);
    if (names?.length !== prepared.columnCount) {
      names = prepared.getColumnNames();
      this.#columns.set(prepared, names);
    }
    return names;
  }

  #prepare(statement: string): PreparedStatement {
    let prepared = this.#prepared.get(statement);
    if (prepared) {
      this.#prepared.delete(statement);
    } else {
      prepared = this.#db.prepare(statement);
      if (this.#prepared.size >= KEPT_STATEMENTS) {
        const [oldestText, oldest] = this.#prepared.entries().next().value!;
        this.#prepared.delete(oldestText);
        oldest.finalize();
      }
    }
    this.#prepared.set(statement, prepared);
    return prepared;
  }
}

/** The schema's guards speak to people: their sentence goes on without the engine's words before it. */
function guardRefusal(error: unknown): Error | null {
  const text = error instanceof Error ? error.message : '';
  const sentence = /^SQLITE_CONSTRAINT_TRIGGER: sqlite3 result code \d+: (.+)$/s.exec(text)?.[1];
  return sentence ? new Error(sentence, { cause: error }) : null;
}

/** Resetting a statement whose run failed repeats that failure, which the caller already has. */
function release(prepared: PreparedStatement): void {
  try {
    prepared.reset(true);
  } catch {
    prepared.clearBindings();
  }
}
