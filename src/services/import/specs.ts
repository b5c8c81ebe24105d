/** What can be imported, and the columns that its files have. */
export type ImportKind = 'menu' | 'bahan';

export interface ImportColumn {
  kunci: string;
  judul: string;
  wajib: boolean;
  tipe: 'teks' | 'rupiah' | 'angka';
  /** Of texts, in characters as people count them. */
  maks: number;
  /** Other titles that people give it. */
  alias: readonly string[];
}

export interface ImportSpec {
  jenis: ImportKind;
  label: string;
  namaSheet: string;
  batasBaris: number;
  kolom: readonly ImportColumn[];
}

export const IMPORT_ROW_LIMIT = 1000;

const text = (kunci: string, judul: string, wajib: boolean, maks: number, alias: string[]): ImportColumn => ({
  kunci,
  judul,
  wajib,
  tipe: 'teks',
  maks,
  alias,
});
const number = (
  kunci: string,
  judul: string,
  wajib: boolean,
  tipe: 'rupiah' | 'angka',
  alias: string[],
): ImportColumn => ({ kunci, judul, wajib, tipe, maks: 0, alias });

export const MENU_IMPORT_SPEC: ImportSpec = {
  jenis: 'menu',
  label: 'menu',
  namaSheet: 'Menu',
  batasBaris: IMPORT_ROW_LIMIT,
  kolom: [
    text('nama', 'Nama Menu', true, 255, ['nama', 'nama produk', 'produk', 'menu']),
    text('kategori', 'Kategori', false, 100, ['kategori menu', 'kelompok']),
    number('harga', 'Harga Jual', true, 'rupiah', ['harga', 'harga jual rp']),
    number('hpp', 'HPP', false, 'rupiah', ['modal', 'harga pokok', 'hpp rp']),
    text('deskripsi', 'Deskripsi', false, 500, ['keterangan']),
  ],
};

export const MATERIAL_IMPORT_SPEC: ImportSpec = {
  jenis: 'bahan',
  label: 'bahan baku',
  namaSheet: 'Bahan Baku',
  batasBaris: IMPORT_ROW_LIMIT,
  kolom: [
    text('nama', 'Nama Bahan', true, 200, ['nama', 'bahan', 'nama bahan baku']),
    text('satuan', 'Satuan', true, 30, ['unit', 'satuan dasar']),
    number('harga', 'Harga Beli per Satuan', false, 'rupiah', [
      'harga',
      'harga beli',
      'harga unit',
      'harga per satuan',
      'harga unit rp',
      'harga satuan',
    ]),
    number('stok_min', 'Stok Minimum', false, 'angka', [
      'stok min',
      'min stok',
      'stok minimal',
      'stok minimum alert',
    ]),
  ],
};

export const IMPORT_SPECS: Record<ImportKind, ImportSpec> = {
  menu: MENU_IMPORT_SPEC,
  bahan: MATERIAL_IMPORT_SPEC,
};
