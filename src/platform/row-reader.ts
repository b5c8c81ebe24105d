import type { PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Row, SqlValue } from './sqlite';

/** The engine's own functions, without the checks that its wrapper repeats for every single value. */
interface ColumnFunctions {
  sqlite3_column_type: (statement: number, column: number) => number;
  sqlite3_column_double: (statement: number, column: number) => number;
  sqlite3_column_text: (statement: number, column: number) => number;
  sqlite3_column_bytes: (statement: number, column: number) => number;
}

const [INTEGER, FLOAT, TEXT, NULL] = [1, 2, 3, 5];
/** Below this many bytes, putting letters together is quicker than calling the decoder. */
const SHORT = 24;
const decoder = new TextDecoder();

/** Reads the row on which a statement stands. Lists of thousands of rows spend most of their time here. */
export function rowReader({ wasm }: Pick<Sqlite3Static, 'wasm'>) {
  const columns = wasm.exports as ColumnFunctions;
  let heap = wasm.heap8u();

  const readValue = (statement: number, column: number): SqlValue | undefined => {
    const type = columns.sqlite3_column_type(statement, column);
    if (type === INTEGER || type === FLOAT) return columns.sqlite3_column_double(statement, column);
    if (type === NULL) return null;
    if (type !== TEXT) return undefined;
    const start = columns.sqlite3_column_text(statement, column);
    // SQLite's memory may have grown since, also for this very text.
    if (heap.length === 0) heap = wasm.heap8u();
    return textAt(heap, start, start + columns.sqlite3_column_bytes(statement, column));
  };

  return (prepared: PreparedStatement, names: readonly string[]): Row => {
    const statement = Number(prepared.pointer);
    const row: Row = {};
    for (let column = 0; column < names.length; column += 1) {
      const value = readValue(statement, column);
      row[names[column]!] = value === undefined ? (prepared.get(column) as SqlValue) : value;
    }
    return row;
  };
}

function textAt(heap: Uint8Array, start: number, end: number): string {
  if (end - start > SHORT) return decoder.decode(heap.subarray(start, end));
  let text = '';
  for (let at = start; at < end; at += 1) {
    const letter = heap[at]!;
    if (letter > 127) return decoder.decode(heap.subarray(start, end));
    text += String.fromCharCode(letter);
  }
  return text;
}
