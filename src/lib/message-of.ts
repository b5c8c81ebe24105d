const CANT_STORE =
  'Tablet tidak bisa menyimpan: penyimpanannya penuh atau rusak. Hapus foto, video, atau aplikasi yang tidak dipakai, lalu coba lagi.';
const CANT_LOAD =
  'Bagian aplikasi ini belum termuat. Periksa koneksi internet, lalu coba lagi. Bila tetap gagal, muat ulang aplikasi.';
/** The answer to the first attempt may have been lost. */
const ALREADY_STORED =
  'Pesanan ini sudah tersimpan. Periksa di Riwayat Order atau Open Bill sebelum menerima uang lagi.';
/** Whoever clears the browser's data to get on loses what could still be saved. */
export const DATA_DAMAGED =
  'Data Sorvena di tablet ini rusak. Hubungi kami supaya isinya bisa diselamatkan, dan jangan hapus data browser atau aplikasi.';

/** Failures whose own words, those of the browser and the database, help nobody at the counter. */
const IN_PLAIN_WORDS: readonly [RegExp, string][] = [
  [/QuotaExceededError|disk is full|no space available|disk i\/o error/i, CANT_STORE],
  [/SQLITE_(CORRUPT|NOTADB)|disk image is malformed|file is not a database/i, DATA_DAMAGED],
  [/UNIQUE constraint failed: orders\.id/, ALREADY_STORED],
  [/dynamically imported module|importing a module script|unable to preload/i, CANT_LOAD],
];

/** What a caught failure says to people. */
export function messageOf(failure: unknown): string {
  const named = String(failure);
  return IN_PLAIN_WORDS.find(([words]) => words.test(named))?.[1] ?? technicalTextOf(failure);
}

/** The same in the words of whatever failed, for code that reads them. */
export function technicalTextOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}
