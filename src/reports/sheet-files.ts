/*
 * Turns sheets into one file, either as CSV text or as an xlsx workbook. For a workbook, the rows
 * of a sheet become typed cells under a header of all their column names, and the column widths
 * are then measured on the text as it will be displayed.
 */
import type { CellObject, WorkSheet } from '@e965/xlsx';
import { emptySheetRows, isMoney, sheetNumber, sheetsToCsv, type Sheet, type SheetRow } from '@/lib/csv';

export type SheetFormat = 'xlsx' | 'csv';

const TYPES: Readonly<Record<SheetFormat, string>> = {
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  csv: 'text/csv;charset=utf-8',
};
/** More than that neither a sheet's name nor a cell can hold. */
const LONGEST_NAME = 31;
const LONGEST_TEXT = 32_767;
/** In characters; a longer text runs on where nothing stands beside it. */
const WIDEST_COLUMN = 50;
const GROUPED = '#,##0';

export async function buildSheetFile(sheets: readonly Sheet[], format: SheetFormat): Promise<Blob> {
  const content = format === 'csv' ? sheetsToCsv(sheets) : await buildXlsxWorkbook(sheets);
  return new Blob([content], { type: TYPES[format] });
}

async function buildXlsxWorkbook(sheets: readonly Sheet[]): Promise<ArrayBuffer> {
  // Loaded on demand, so a CSV export does without the library.
  const { utils, write } = await import('@e965/xlsx');
  const book = utils.book_new();
  for (const sheet of sheets) {
    const rows = emptySheetRows(sheet);
    // Rows may have different keys: the columns are the union of them in order of first
    // appearance, and a missing value becomes an empty cell.
    const names = [...new Set(rows.flatMap((row) => Object.keys(row)))];
    const cells = rows.map((row) => names.map((name) => cellOf(row, name)));
    const table = utils.aoa_to_sheet([names, ...cells]);
    table['!cols'] = names.map((name, at) => ({
      wch: widthOf([name, ...cells.map((row) => shownText(row[at]!))], at === names.length - 1),
    }));
    utils.book_append_sheet(book, table satisfies WorkSheet, sheet.nama.slice(0, LONGEST_NAME));
  }
  return write(book, { type: 'array', bookType: 'xlsx', compression: true }) as ArrayBuffer;
}

/** Amounts get their thousands parted. */
function cellOf(row: SheetRow, name: string): CellObject | null {
  const value = row[name] ?? null;
  if (typeof value === 'string') return { t: 's', v: value.slice(0, LONGEST_TEXT) };
  if (value === null) return null;
  const v = sheetNumber(value);
  // Whole numbers and money are grouped, so 1234567 shows as 1,234,567; another fraction such as
  // 12.5 keeps its decimals.
  const isGrouped = Number.isInteger(v) || isMoney(row, name);
  return { t: 'n', v, ...(isGrouped ? { z: GROUPED } : {}) };
}

/**
 * Mirrors what the grouped format displays, so that 1234.5 as money is measured as "1,235". Only
 * number cells carry a format, which makes the cast hold.
 */
function shownText(cell: CellObject | null): string {
  return cell?.z ? Math.round(cell.v as number).toLocaleString('en-US') : String(cell?.v ?? '');
}

/**
 * For lengths 6, 9 and 120 an inner column gets 50 + 2 = 52, the last one 9 + 2 = 11.
 */
function widthOf(texts: readonly string[], isLast: boolean): number {
  const lengths = texts.map((text) => text.length);
  // Beside the last column nothing cuts a long note, which would only push the numbers above it away.
  const counted = isLast ? lengths.filter((length) => length <= WIDEST_COLUMN) : lengths;
  return (
    Math.min(
      WIDEST_COLUMN,
      counted.reduce((a, b) => Math.max(a, b), 0),
    ) + 2
  );
}
