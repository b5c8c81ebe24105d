import { collapseUnicodeSpace, normalizeNameKey } from './cell-text';
import type { ImportLine, ImportResult } from './result';
import { validateImportRow, type ImportRow, type RowValues } from './rows';
import type { ImportSpec } from './specs';

export interface CheckedRows {
  lines: ImportLine[];
  /** The rows that can be stored. */
  ready: (RowValues & { name: string })[];
}

export interface NameRules {
  /** What stands in the way of a name that is stored already, by its key. */
  takenMessage: (nameKey: string) => string | undefined;
  repeatedMessage: (firstRow: number) => string;
  /** What is worth a look in a row that is right. */
  notices?: (row: ImportRow) => string[];
}

const SMALLEST_LIKELY_AMOUNT = 100;

/** Looks at every row, so that people see all that has to be mended at once. */
export function checkRows(
  rows: readonly ImportRow[],
  spec: ImportSpec,
  { takenMessage, repeatedMessage, notices }: NameRules,
): CheckedRows {
  const firstRows = new Map<string, number>();
  const ready: CheckedRows['ready'] = [];
  const lines = rows.map((row): ImportLine => {
    const { values, messages } = validateImportRow(row, spec);
    const name = collapseUnicodeSpace(values.teks.nama);
    const info = [...tinyAmounts(row, spec), ...(notices?.(row) ?? [])];
    if (name) {
      const key = normalizeNameKey(name);
      const first = firstRows.get(key);
      if (first === undefined) firstRows.set(key, row.nomor);
      else messages.push(repeatedMessage(first));
      const taken = takenMessage(key);
      if (taken) messages.push(taken);
    }
    if (messages.length > 0) return { baris: row.nomor, nama: name, status: 'galat', pesan: messages, info };
    ready.push({ ...values, name });
    return { baris: row.nomor, nama: name, status: 'siap', info };
  });
  return { lines, ready };
}

/** Spreadsheets read "25.000" as twenty-five: nothing is sold for so little. */
function tinyAmounts({ nilai, numerik }: ImportRow, { kolom }: ImportSpec): string[] {
  return kolom
    .filter(({ kunci, tipe }) => tipe === 'rupiah' && numerik[kunci] && isTiny(Number(nilai[kunci])))
    .map(({ kunci, judul }) => `${judul} tertulis ${nilai[kunci]} rupiah. Pastikan bukan ribuan.`);
}

function isTiny(amount: number): boolean {
  return amount > 0 && amount < SMALLEST_LIKELY_AMOUNT;
}

export function importResult(
  { jenis }: ImportSpec,
  { lines, ready }: CheckedRows,
  simpan: boolean,
  note: string,
): ImportResult {
  return {
    jenis,
    simpan,
    total: lines.length,
    siap: ready.length,
    galat: lines.length - ready.length,
    tersimpan: 0,
    baris: lines,
    catatan: [note],
  };
}
