import type { CellObject, ParsingOptions, WorkBook } from '@e965/xlsx';
import { trimUnicodeSpace } from './cell-text';
import { importFormatError } from './format-error';
import { withWrittenSigns } from './numbered-signs';
import { mapImportRows, type ImportRow, type RawImportRow } from './rows';
import { IMPORT_SPECS, type ImportSpec } from './specs';

export const PESAN_EXCEL_TIDAK_TERBACA =
  'Berkas Excel tidak bisa dibaca. Pastikan berkasnya .xlsx yang utuh dan tidak dikunci kata sandi.';

/** A sheet of the templates that tells for which import they are made. */
export const IMPORT_MARKER_SHEET = '_sorvena';
export const IMPORT_MARKER_TEXT = 'sorvena-impor';
export const INSTRUCTION_SHEET_NAME = 'Petunjuk';

export const EXCEL_ERROR_TEXTS: Record<number, string> = {
  0: '#NULL!',
  7: '#DIV/0!',
  15: '#VALUE!',
  23: '#REF!',
  29: '#NAME?',
  36: '#NUM!',
  42: '#N/A',
};

/** Values alone: no formulas, no markup, no formats. */
const VALUES_ONLY: ParsingOptions = {
  type: 'array',
  cellFormula: false,
  cellHTML: false,
  cellText: false,
  cellNF: false,
  cellStyles: false,
  sheetStubs: false,
  bookVBA: false,
};

export async function readImportWorkbook(
  bytes: Uint8Array<ArrayBuffer>,
  spec: ImportSpec,
): Promise<ImportRow[]> {
  const { CFB, read, utils } = await import('@e965/xlsx');
  const orRefuse = <Result>(reading: () => Result): Result => {
    try {
      return reading();
    } catch {
      throw importFormatError(spec, PESAN_EXCEL_TIDAK_TERBACA);
    }
  };
  const readable = orRefuse(() => withWrittenSigns(bytes, CFB));
  const readSheets = (options: ParsingOptions): WorkBook =>
    orRefuse(() => read(readable, { ...VALUES_ONLY, ...options }));
  const names = readSheets({ bookSheets: true }).SheetNames;
  const name = pickDataSheet(names, spec);
  const { Sheets } = readSheets({ sheets: [name, IMPORT_MARKER_SHEET] });
  assertMadeFor(spec, Sheets[IMPORT_MARKER_SHEET]);
  if (!name) throw importFormatError(spec, 'Berkas Excel tidak punya lembar data.');
  const sheet = Sheets[name];
  if (!sheet) throw importFormatError(spec, `Lembar ${name} tidak bisa dibaca.`);

  const rows = new Map<number, RawImportRow & { sel: string[]; numerik: boolean[] }>();
  for (const address of Object.keys(sheet)) {
    if (address.startsWith('!')) continue;
    const { text, isNumeric } = cellToImportText(sheet[address] as CellObject);
    if (!text) continue;
    const { r, c } = utils.decode_cell(address);
    let row = rows.get(r);
    if (!row) rows.set(r, (row = { nomor: r + 1, sel: [], numerik: [] }));
    row.sel[c] = text;
    row.numerik[c] = isNumeric;
  }
  return mapImportRows(
    [...rows.values()].sort((a, b) => a.nomor - b.nomor),
    spec,
  );
}

/** The sheet with the template's name, else the first that holds neither the marker nor instructions. */
export function pickDataSheet(names: readonly string[], { namaSheet }: ImportSpec): string {
  const isNamed = (name: string, wanted: string) =>
    trimUnicodeSpace(name).toLowerCase() === wanted.toLowerCase();
  return (
    names.find((name) => isNamed(name, namaSheet)) ??
    names.find((name) => !name.startsWith('_') && !isNamed(name, INSTRUCTION_SHEET_NAME)) ??
    ''
  );
}

/** What the cell says, and whether the workbook keeps it as a number. */
export function cellToImportText(cell: CellObject | undefined): { text: string; isNumeric: boolean } {
  if (cell?.v === undefined || cell.v === null) return { text: '', isNumeric: false };
  const { t, v, w } = cell;
  if (t === 'n') return { text: String(v), isNumeric: true };
  if (t === 'b') return { text: v ? '1' : '0', isNumeric: true };
  if (t === 'e') return { text: w || (EXCEL_ERROR_TEXTS[Number(v)] ?? ''), isNumeric: false };
  return { text: v instanceof Date ? v.toISOString() : String(v), isNumeric: false };
}

/** A file without the marker may have been made by hand, and is read on. */
function assertMadeFor(spec: ImportSpec, marker: WorkBook['Sheets'][string] | undefined): void {
  const valueOf = (address: string) => cellToImportText(marker?.[address] as CellObject | undefined).text;
  const kind = trimUnicodeSpace(valueOf('B1'));
  if (valueOf('A1') !== IMPORT_MARKER_TEXT || !kind || kind === spec.jenis) return;
  const label = Object.values(IMPORT_SPECS).find(({ jenis }) => jenis === kind)?.label ?? '';
  throw importFormatError(spec, `Ini template impor ${label}, bukan template impor ${spec.label}.`);
}
