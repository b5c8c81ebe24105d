import type { PreparedStatement, Sqlite3Static, SqlValue as WasmValue } from '@sqlite.org/sqlite-wasm';
import type { SqlValue } from './sqlite';

/** The engine's own functions, without the checks that its wrapper repeats for every single value. */
interface BindFunctions {
  sqlite3_bind_null: (statement: number, place: number) => number;
  sqlite3_bind_int: (statement: number, place: number, value: number) => number;
  sqlite3_bind_text: (statement: number, place: number, start: number, size: number, free: number) => number;
}

/** Of one statement's texts. What doesn't fit goes the wrapper's way. */
const ROOM = 64 * 1024;
/** A letter outside the first 128 takes up to three bytes. */
const LONGEST_LETTER = 3;
/** Below this many letters, writing them one by one is quicker than calling the encoder. */
const SHORT = 48;
/** The engine reads the text where it lies. */
const STAYS = 0;
const encoder = new TextEncoder();

/** One for all connections of an engine: their statements run one after the other. */
const rooms = new WeakMap<Sqlite3Static['wasm'], number>();

/**
 * Gives a statement its values. Writing thousands of rows spends most of its time here. Texts lie in one place that the
 * next statement takes over: each has to be released before that.
 */
export function valueBinder({ wasm }: Pick<Sqlite3Static, 'wasm'>) {
  const functions = wasm.exports as unknown as BindFunctions;
  const room = rooms.get(wasm) ?? Number(wasm.alloc(ROOM));
  rooms.set(wasm, room);

  return (prepared: PreparedStatement, values: readonly SqlValue[]): void => {
    const statement = Number(prepared.pointer);
    let heap = wasm.heap8u();
    let start = room;
    const bind = (value: SqlValue, place: number): boolean => {
      if (value === null) return functions.sqlite3_bind_null(statement, place) === 0;
      if (typeof value === 'number') {
        return (value | 0) === value && functions.sqlite3_bind_int(statement, place, value) === 0;
      }
      if (typeof value !== 'string' || value.length * LONGEST_LETTER > room + ROOM - start) return false;
      const end = writeText(heap, value, start);
      const size = end - start;
      start = end;
      return functions.sqlite3_bind_text(statement, place, end - size, size, STAYS) === 0;
    };
    for (let at = 0; at < values.length; at += 1) {
      if (bind(values[at]!, at + 1)) continue;
      // It knows every kind of value, and says what is wrong with one.
      prepared.bind(at + 1, values[at] as WasmValue);
      // SQLite's memory may have grown with that.
      heap = wasm.heap8u();
    }
  };
}

/** Gives where the text ends. */
function writeText(heap: Uint8Array, text: string, start: number): number {
  if (text.length <= SHORT) {
    let at = 0;
    for (; at < text.length; at += 1) {
      const letter = text.charCodeAt(at);
      if (letter > 127) break;
      heap[start + at] = letter;
    }
    if (at === text.length) return start + at;
  }
  return start + encoder.encodeInto(text, heap.subarray(start, start + text.length * LONGEST_LETTER)).written;
}
