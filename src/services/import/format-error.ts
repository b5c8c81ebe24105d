import type { ImportSpec } from './specs';

export interface FormatDetails {
  pesan: string;
  /** The template's columns, those that must be filled marked as such. */
  kolom_template?: string[];
  saran?: string;
  /** Columns that must be there and aren't. */
  kolom_hilang?: string[];
  /** Titles that name no column. */
  kolom_asing?: string[];
}

/** The whole file doesn't fit; nothing of it was taken. */
export class GalatFormatImpor extends Error {
  override readonly name = 'GalatFormatImpor';
  constructor(readonly rincian: FormatDetails) {
    super(rincian.pesan);
  }
}

export function importFormatError(
  { label, namaSheet, kolom }: ImportSpec,
  pesan: string,
  more: Partial<FormatDetails> = {},
): GalatFormatImpor {
  return new GalatFormatImpor({
    pesan,
    kolom_template: kolom.map(({ judul, wajib }) => (wajib ? `${judul} (wajib)` : judul)),
    saran: `Unduh template ${label} dari layar impor, isi datanya di lembar ${namaSheet} tanpa mengubah judul kolom lalu unggah lagi.`,
    ...more,
  });
}
