/*
 * Checks that failures of storage, database and module loading become advice in plain words, while
 * other failures keep their own text.
 */
import { expect, test } from 'vitest';
import { messageOf } from './message-of';

const DAMAGED = expect.stringMatching(/jangan hapus data browser/);
const CANT_STORE = expect.stringMatching(/^Tablet tidak bisa menyimpan/);

// The texts come wrapped in different ways, so the patterns must match anywhere in them.
// 'malformed JSON' stands close to the damaged-database wording but must not raise that alarm.
test.each([
  [new Error('SQLITE_FULL: sqlite3 result code 13: database or disk is full'), CANT_STORE],
  [new Error('Migrasi database gagal: Error: disk I/O error (code 10)'), CANT_STORE],
  [new DOMException('No space available for this operation', 'QuotaExceededError'), CANT_STORE],
  [new Error('Berkas tidak bisa disimpan. documents → No space available for this operation'), CANT_STORE],
  [
    new TypeError('Failed to fetch dynamically imported module: http://x/a.js'),
    expect.stringMatching(/^Bagian aplikasi ini belum termuat/),
  ],
  [new Error('SQLITE_CORRUPT: sqlite3 result code 11: database disk image is malformed'), DAMAGED],
  [new Error('Migrasi database gagal: SQLite3Error: SQLITE_NOTADB: file is not a database'), DAMAGED],
  [new Error('SQLITE_ERROR: sqlite3 result code 1: malformed JSON'), expect.stringMatching('malformed JSON')],
  [new Error('Stok tidak cukup.'), 'Stok tidak cukup.'],
  ['teks', 'teks'],
])('%s tells people what they can do', (failure, message) => {
  // toEqual is needed because some expected values are matchers, which toBe would compare by
  // identity.
  expect(messageOf(failure)).toEqual(message);
});
