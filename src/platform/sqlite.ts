/** A value as SQLite stores it. Booleans are 0 or 1, dates are text. */
export type SqlValue = string | number | null | Uint8Array;

export type Row = Record<string, SqlValue>;

export interface SqlStatement {
  statement: string;
  values?: readonly SqlValue[];
}

/**
 * One open database. Callers other than `db/database` never hold one: its queue is what keeps
 * statements of different callers out of each other's transactions.
 */
export interface SqliteConnection {
  /** Runs a script of several statements, by default in one transaction. */
  execute(script: string, transaction?: boolean): Promise<void>;
  /**
   * Runs statements with their values: all or nothing, or inside the transaction already open. Bytes among them are
   * handed over: the caller's may be empty then.
   */
  runSet(statements: readonly SqlStatement[], transaction: boolean): Promise<void>;
  /**
   * Runs each statement on its own, in order. One that fails with a text containing a `tolerated`
   * word (lower case) is skipped; any other failure stops the list.
   */
  runEach(statements: readonly string[], tolerated: readonly string[]): Promise<void>;
  query(statement: string, values?: readonly SqlValue[]): Promise<Row[]>;
  /** Ends the engine where the browser has closed its files. Otherwise only whoever needs them notices. */
  look(): Promise<void>;
  beginTransaction(): Promise<void>;
  commitTransaction(): Promise<void>;
  rollbackTransaction(): Promise<void>;
  /**
   * From now on the database's file stays as it is, until it is released: what is written meanwhile waits beside it.
   * Returns its size.
   */
  holdFile(): Promise<number>;
  /** So many of its bytes, fewer at its end. */
  readFile(from: number, count: number): Promise<Uint8Array<ArrayBuffer>>;
  releaseFile(): Promise<void>;
  /** Where the database file can be copied from, "" where the platform shows none. */
  fileUrl(): Promise<string>;
  close(): Promise<void>;
}

export interface SqliteHost {
  /**
   * Opens the named database, creating it when it doesn't exist. Only one holder at a time. An engine that
   * ends by itself says so: its connection then refuses everything, and the database can be opened anew.
   */
  open(name: string, onEnd: () => void): Promise<SqliteConnection>;
  /** Where people can delete the files under the open app: tells it once. Its engine goes on with what it holds. */
  watch?(name: string, onDeleted: () => void): void;
}

export const ENGINE_MISSING =
  'Mesin database Sorvena tidak termuat. Periksa koneksi internet, lalu tutup Sorvena dan buka lagi.';
export const OPEN_ELSEWHERE =
  'Sorvena sudah terbuka di tab atau jendela lain: tutup yang itu, lalu kembali ke sini.';

/** The browser lets one worker hold it, for as long as that worker lives. */
export function lockOf(database: string): string {
  return `database:${database}`;
}

let host: SqliteHost | undefined;

/** The native shell and the tests bring their own engine; without one the browser's is loaded. */
export function setSqliteHost(replacement: SqliteHost): void {
  host = replacement;
}

export async function sqliteHost(): Promise<SqliteHost> {
  host ??= (await import('./sqlite-browser')).browserSqliteHost;
  return host;
}
