import { cleanCellText, normalizeHeaderText } from './cell-text';
import { importFormatError } from './format-error';
import { GalatAngkaImpor, importValueMessage, parseImportNumber, parseImportRupiah } from './numbers';
import type { ImportColumn, ImportSpec } from './specs';

/** A row as the file holds it. Its lists have holes where cells are empty: some sheets are very wide. */
export interface RawImportRow {
  /** As people see it in the file. */
  nomor: number;
  sel: readonly string[];
  /** Where a workbook stored a number. */
  numerik: readonly boolean[];
}

/** By the keys of the columns. */
export interface ImportRow {
  nomor: number;
  nilai: Readonly<Record<string, string>>;
  numerik: Readonly<Record<string, boolean>>;
}

export interface RowValues {
  teks: Partial<Record<string, string>>;
  rupiah: Partial<Record<string, number>>;
  angka: Partial<Record<string, number>>;
}

const MAX_NAMED_TITLES = 20;
const MAX_TITLE = 60;

/** Finds the columns by their titles, and gives the rows below. Refuses the whole file when it doesn't fit. */
export function mapImportRows(rows: Iterable<RawImportRow>, spec: ImportSpec): ImportRow[] {
  const titles = columnsByTitle(spec);
  let heading: RawImportRow | undefined;
  let columns: Map<number, ImportColumn> | undefined;
  const mapped: ImportRow[] = [];
  for (const row of rows) {
    if (isBlankRow(row)) continue;
    if (!columns) {
      if (isHeading(row, titles)) heading ??= row;
      else columns = readHeader(row, titles, spec);
      continue;
    }
    if (mapped.length === spec.batasBaris) {
      throw importFormatError(
        spec,
        `Berkas berisi lebih dari ${spec.batasBaris} baris data. Pecah menjadi beberapa berkas lalu unggah satu per satu.`,
      );
    }
    const cells = [...columns];
    mapped.push({
      nomor: row.nomor,
      nilai: Object.fromEntries(
        cells.map(([position, { kunci }]) => [kunci, cleanCellText(row.sel[position] ?? '')]),
      ),
      numerik: Object.fromEntries(
        cells.map(([position, { kunci }]) => [kunci, row.numerik[position] ?? false]),
      ),
    });
  }
  if (heading && !columns) readHeader(heading, titles, spec);
  if (!columns) throw importFormatError(spec, 'Berkasnya kosong.');
  if (mapped.length === 0) throw importFormatError(spec, 'Belum ada data di bawah judul kolom.');
  return mapped;
}

/** All that is wrong with a row, and the values that aren't. */
export function validateImportRow(
  row: ImportRow,
  { kolom }: ImportSpec,
): { values: RowValues; messages: string[] } {
  const values: RowValues = { teks: {}, rupiah: {}, angka: {} };
  const messages: string[] = [];
  for (const column of kolom) {
    const { kunci, judul, wajib, tipe, maks } = column;
    const text = row.nilai[kunci] ?? '';
    const isNumeric = row.numerik[kunci] ?? false;
    if (!text) {
      if (wajib) messages.push(`${judul} wajib diisi.`);
      continue;
    }
    try {
      if (tipe === 'rupiah') values.rupiah[kunci] = parseImportRupiah(text, isNumeric);
      else if (tipe === 'angka') values.angka[kunci] = parseImportNumber(text, isNumeric);
      else if (Array.from(text).length <= maks) values.teks[kunci] = text;
      else messages.push(`${judul} terlalu panjang, maksimal ${maks} karakter.`);
    } catch (error) {
      if (!(error instanceof GalatAngkaImpor)) throw error;
      messages.push(importValueMessage(column, text, error));
    }
  }
  return { values, messages };
}

/** `some` passes over holes. */
export function isBlankRow({ sel }: Pick<RawImportRow, 'sel'>): boolean {
  return !sel.some((text) => cleanCellText(text) !== '');
}

type Titles = ReadonlyMap<string, ImportColumn>;

/** "DAFTAR MENU 2026", merged over all columns: a single text above the titles. */
function isHeading({ sel }: RawImportRow, titles: Titles): boolean {
  const texts = sel.filter((text) => cleanCellText(text) !== '');
  return texts.length === 1 && !titles.has(normalizeHeaderText(texts[0]!));
}

function readHeader({ sel }: RawImportRow, titles: Titles, spec: ImportSpec): Map<number, ImportColumn> {
  const columns = new Map<number, ImportColumn>();
  const unknown: string[] = [];
  sel.forEach((text, position) => {
    const title = normalizeHeaderText(text);
    if (!title) return;
    const column = titles.get(title);
    if (!column) unknown.push(cleanCellText(text));
    else if ([...columns.values()].includes(column)) {
      throw importFormatError(spec, `Kolom ${column.judul} muncul dua kali di baris judul.`);
    } else columns.set(position, column);
  });
  const foreign = unknown.length > 0 ? { kolom_asing: readableTitles(unknown) } : {};
  if (columns.size === 0) {
    throw importFormatError(
      spec,
      `Judul kolom tidak dikenali. Baris pertama berkas harus berisi judul kolom template ${spec.label}.`,
      foreign,
    );
  }
  const found = [...columns.values()];
  const missing = spec.kolom.filter((column) => column.wajib && !found.includes(column));
  if (missing.length === 0 && unknown.length === 0) return columns;
  const gone = missing.length > 0 ? { kolom_hilang: missing.map(({ judul }) => judul) } : {};
  throw importFormatError(
    spec,
    [
      `Susunan kolom tidak sesuai template ${spec.label}.`,
      gone.kolom_hilang && `Kolom wajib yang tidak ada: ${gone.kolom_hilang.join(', ')}.`,
      foreign.kolom_asing && `Kolom yang tidak dikenal: ${foreign.kolom_asing.join(', ')}.`,
    ]
      .filter(Boolean)
      .join(' '),
    { ...gone, ...foreign },
  );
}

/** A column's own title goes before what others are also called. */
function columnsByTitle({ kolom }: ImportSpec): Titles {
  const named = (names: (column: ImportColumn) => readonly string[]) =>
    kolom.flatMap((column) => names(column).map((name) => [normalizeHeaderText(name), column] as const));
  const titles = new Map(named(({ judul }) => [judul]));
  for (const [name, column] of named(({ alias }) => alias)) {
    if (!titles.has(name)) titles.set(name, column);
  }
  return titles;
}

/** A file may have a million columns, or a title as long as a book. */
function readableTitles(titles: readonly string[]): string[] {
  const named = titles
    .slice(0, MAX_NAMED_TITLES)
    .map((title) => (title.length > MAX_TITLE ? `${title.slice(0, MAX_TITLE)}…` : title));
  const more = titles.length - named.length;
  return more > 0 ? [...named, `dan ${more} kolom lain`] : named;
}
