import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

type FileMethod = (file: number, ...values: (number | bigint)[]) => number;

/** The bytes of an open database's file, which the engine itself gives out only as a whole. */
export interface DatabaseFile {
  size: () => number;
  /** Gives fewer at the file's end. */
  read: (from: number, count: number) => Uint8Array<ArrayBuffer>;
  write: (bytes: Uint8Array, at: number) => void;
  /** Onto the disk itself. */
  flush: () => void;
}

export function fileOf({ capi, wasm }: Sqlite3Static, db: Database): DatabaseFile {
  const place = Number(wasm.alloc(8));
  capi.sqlite3_file_control(db.pointer!, 'main', capi.SQLITE_FCNTL_FILE_POINTER, place);
  const file = Number(wasm.peekPtr(place));
  // The engine's types lack the sign that marks a place in its memory.
  const methods = new capi.sqlite3_io_methods(new capi.sqlite3_file(file).$pMethods) as unknown as Record<
    '$xFileSize' | '$xRead' | '$xSync' | '$xWrite',
    number
  >;
  const call = (method: number, ...values: (number | bigint)[]) => {
    const result = (wasm.functionEntry(method) as FileMethod)(file, ...values);
    if (result !== 0) throw new Error(capi.sqlite3_errstr(result));
  };
  const withRoom = <T>(size: number, work: (start: number) => T): T => {
    const start = Number(wasm.alloc(size));
    try {
      return work(start);
    } finally {
      wasm.dealloc(start);
    }
  };
  const sizeOf = () => {
    call(methods.$xFileSize, place);
    return Number(wasm.peek64(place));
  };
  return {
    size: sizeOf,
    read(from, count) {
      const size = Math.min(count, sizeOf() - from);
      if (size <= 0) return new Uint8Array();
      return withRoom(size, (start) => {
        call(methods.$xRead, start, size, BigInt(from));
        return new Uint8Array(wasm.heap8u().subarray(start, start + size));
      });
    },
    write(bytes, at) {
      withRoom(bytes.length, (start) => {
        wasm.heap8u().set(bytes, start);
        call(methods.$xWrite, start, bytes.length, BigInt(at));
      });
    },
    flush: () => call(methods.$xSync, capi.SQLITE_SYNC_NORMAL),
  };
}
