const CANT_STORE =
  'Tablet tidak bisa menyimpan: penyimpanannya penuh atau rusak. Hapus foto, video, atau aplikasi yang tidak dipakai, lalu coba lagi.';

/** What a caught failure says to people. */
export function messageOf(failure: unknown): string {
  const isFull = failure instanceof Error && failure.name === 'QuotaExceededError';
  const text = technicalTextOf(failure);
  return isFull || /disk is full|disk i\/o error/i.test(text) ? CANT_STORE : text;
}

/** The same in the words of whatever failed, for code that reads them. */
export function technicalTextOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}
