import { roundRupiah } from './money/order-totals';
import { toMilli } from './money/quantity';

type Cell = string | number | null | undefined;
export type SheetRow = Readonly<Record<string, string | number | null>>;

/** A named table of a file that holds several. The first row names the columns. */
export interface Sheet {
  nama: string;
  baris: Iterable<SheetRow>;
}

const BYTE_ORDER_MARK = '\u{FEFF}';

/** One table as CSV text. Without a list, the first row names the columns. */
export function toCsv(
  rows: readonly Readonly<Record<string, unknown>>[],
  columns?: readonly string[],
): string {
  const names = columns ?? Object.keys(rows[0] ?? {});
  if (names.length === 0) return '';
  const lines = rows.map((row) => names.map((name) => csvField(row[name] as Cell)).join(','));
  return [names.join(','), ...lines].map((line) => `${line}\n`).join('');
}

/** All sheets below each other, each under its name. The mark tells spreadsheets how the text is written. */
export function sheetsToCsv(sheets: readonly Sheet[]): string {
  const blocks = sheets.map((sheet) => {
    const rows = emptySheetRows(sheet);
    const names = Object.keys(rows[0]!);
    const cells = rows.map((row) => names.map((name) => wholeMoney(row, name)));
    const lines = [[sheet.nama.toUpperCase()], names, ...cells];
    return lines.map((line) => line.map(csvField).join(',')).join('\n');
  });
  return `${BYTE_ORDER_MARK}${blocks.join('\n\n')}\n`;
}

/** An empty sheet says that it is. */
export function emptySheetRows({ baris }: Sheet): SheetRow[] {
  const rows = [...baris];
  return rows.length > 0 ? rows : [{ Keterangan: 'Tidak ada data pada rentang ini' }];
}

const IS_MONEY = /\(Rp\)/;

/** Which numbers are money, their column says, or the first cell of their row. */
export function isMoney(row: SheetRow, name: string): boolean {
  return [name, Object.values(row)[0]].some((text) => IS_MONEY.test(String(text)));
}

/** Where a comma parts the decimals, office programs take a text's point for one that parts thousands. */
function wholeMoney(row: SheetRow, name: string): Cell {
  const value = row[name];
  return typeof value === 'number' && isMoney(row, name) ? roundRupiah(value) : value;
}

/** Sums of measured goods have noise behind the third decimal, as 0.30000000000000004. */
export const sheetNumber = (value: number) => toMilli(value) / 1000;

function csvField(value: Cell): string {
  const text = typeof value === 'number' ? String(sheetNumber(value)) : harmless(value ?? '');
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** Spreadsheets run a text that begins like a formula, and guests write their names themselves. */
function harmless(text: string): string {
  return /^[=+\-@\t\r]/.test(text) ? `'${text}` : text;
}
