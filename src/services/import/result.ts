import type { FormatDetails } from './format-error';
import type { ImportKind } from './specs';

/** One row of the file, as the check has found it. */
export interface ImportLine {
  baris: number;
  nama: string;
  status: 'siap' | 'galat';
  /** What has to be mended. */
  pesan?: string[];
  /** What is worth a look, though it doesn't stand in the way. */
  info?: string[];
}

/** The same from the tablet and from the central server. */
export interface ImportResult {
  jenis: ImportKind;
  /** Whether this was to store the rows, and not only to check them. */
  simpan: boolean;
  total: number;
  siap: number;
  galat: number;
  tersimpan: number;
  baris: ImportLine[];
  kategori_baru?: string[];
  catatan: string[];
}

/** An import that was refused as a whole. Nothing was stored. */
export class ImporDitolakError extends Error {
  override readonly name = 'ImporDitolakError';
  constructor(
    /** "format", "baris", "akses", "lain", or another word of the central server. */
    readonly jenisGalat: string,
    message: string,
    readonly about: { rincian?: Partial<FormatDetails>; hasil?: ImportResult } = {},
  ) {
    super(message);
  }
}
