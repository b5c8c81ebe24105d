import { emptySheetRows, sheetsToCsv, type Sheet, type SheetRow } from '@/lib/csv';

export type SheetFormat = 'xlsx' | 'csv';

const TYPES: Readonly<Record<SheetFormat, string>> = {
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  csv: 'text/csv;charset=utf-8',
};
/** More than that neither a sheet's name nor a cell can hold. */
const LONGEST_NAME = 31;
const LONGEST_TEXT = 32_767;

export async function buildSheetFile(sheets: readonly Sheet[], format: SheetFormat): Promise<Blob> {
  const content = format === 'csv' ? sheetsToCsv(sheets) : await buildXlsxWorkbook(sheets);
  return new Blob([content], { type: TYPES[format] });
}

async function buildXlsxWorkbook(sheets: readonly Sheet[]): Promise<ArrayBuffer> {
  const { utils, write } = await import('@e965/xlsx');
  const book = utils.book_new();
  for (const sheet of sheets) {
    const rows = emptySheetRows(sheet).map(shortened);
    utils.book_append_sheet(book, utils.json_to_sheet(rows), sheet.nama.slice(0, LONGEST_NAME));
  }
  return write(book, { type: 'array', bookType: 'xlsx', compression: true }) as ArrayBuffer;
}

function shortened(row: SheetRow): SheetRow {
  const isTooLong = Object.values(row).some(
    (value) => typeof value === 'string' && value.length > LONGEST_TEXT,
  );
  if (!isTooLong) return row;
  const cells = Object.entries(row).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.slice(0, LONGEST_TEXT) : value,
  ]);
  return Object.fromEntries(cells) as SheetRow;
}
