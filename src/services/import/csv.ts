import { importFormatError } from './format-error';
import { isBlankRow, mapImportRows, type ImportRow, type RawImportRow } from './rows';
import type { ImportSpec } from './specs';

/** In the order in which they win a tie. */
const DELIMITERS = { ';': 'titik koma', ',': 'koma', '\t': 'tab' } as const;
type Delimiter = keyof typeof DELIMITERS;

const DAMAGED_ADVICE =
  'Kalau mengisi di Microsoft Excel pakai Template Excel. Kalau tetap memakai CSV pastikan setiap judul kolom berada di kolomnya sendiri lalu simpan ulang.';

/** Reads CSV as any of the usual programs writes it. */
export function readImportCsv(bytes: Uint8Array<ArrayBuffer>, spec: ImportSpec): ImportRow[] {
  const { text, skippedLines } = withoutDelimiterLine(decodeText(bytes));
  const delimiter = sniffCsvDelimiter(text);
  // Read twice rather than kept: two megabytes can hold a million records.
  const damage = detectMixedDelimiters(parseCsvRecords(text, delimiter), delimiter);
  if (damage) throw importFormatError(spec, damage, { saran: DAMAGED_ADVICE });
  return mapImportRows(parseCsvRecords(text, delimiter, skippedLines + 1), spec);
}

/** What separates the titles, which stand on the first line with anything on it. */
export function sniffCsvDelimiter(text: string): Delimiter {
  const start = Math.max(0, text.search(/\S/));
  const line = text.slice(text.lastIndexOf('\n', start) + 1).split('\n', 1)[0]!;
  const outside = line.split('"').filter((_, part) => part % 2 === 0);
  const count = (delimiter: string) =>
    outside.reduce((sum, part) => sum + part.split(delimiter).length - 1, 0);
  const counts = { ';': count(';'), ',': count(','), '\t': count('\t') };
  const most = Math.max(...Object.values(counts));
  return most === 0 ? ',' : (Object.keys(DELIMITERS) as Delimiter[]).find((one) => counts[one] === most)!;
}

/** Each record with the number of its first line; a quoted cell may run over several. */
export function* parseCsvRecords(text: string, delimiter: Delimiter, firstLine = 1): Generator<RawImportRow> {
  const lines = text.replaceAll('\r\n', '\n').replace(/\r$/, '');
  // With tabs, a blank at the start of a cell is the next delimiter.
  const blanks = delimiter === '\t' ? /(?:)/y : /(?:(?!\n)\p{White_Space})*/uy;
  const plainCell = new RegExp(`[^${delimiter}\n]*`, 'y');
  const matchAt = (pattern: RegExp, at: number) => {
    pattern.lastIndex = at;
    return pattern.exec(lines)![0];
  };
  let nomor = firstLine;
  let at = 0;
  while (at < lines.length) {
    const row: RawImportRow & { sel: string[] } = { nomor, sel: [], numerik: [] };
    const isEmptyLine = lines[at] === '\n';
    while (!isEmptyLine) {
      at += matchAt(blanks, at).length;
      let cell: string;
      if (lines[at] === '"') {
        const end = endOfQuotedCell(lines, at, delimiter);
        cell = lines.slice(at + 1, end);
        nomor += cell.split('\n').length - 1;
        cell = cell.replaceAll('""', '"');
        at = end + 1;
      } else {
        cell = matchAt(plainCell, at);
        at += cell.length;
      }
      row.sel.push(cell);
      if (lines[at] !== delimiter) break;
      at += 1;
    }
    at += 1;
    nomor += 1;
    if (!isEmptyLine) yield row;
  }
}

/**
 * Programs that write the rows with another delimiter than the titles leave each row in its first cell. The
 * sentence that tells it, or nothing.
 */
export function detectMixedDelimiters(records: Iterable<RawImportRow>, delimiter: Delimiter): string | null {
  const others = (Object.keys(DELIMITERS) as Delimiter[]).filter((one) => one !== delimiter);
  const damaged = new Map(others.map((other) => [other, 0]));
  let header: RawImportRow | undefined;
  let rows = 0;
  for (const record of records) {
    if (isBlankRow(record)) continue;
    if (!header) {
      if (record.sel.length < 2) return null;
      header = record;
      continue;
    }
    rows += 1;
    if (record.sel.length >= header.sel.length) continue;
    for (const other of others) {
      if (record.sel[0]!.includes(other)) damaged.set(other, damaged.get(other)! + 1);
    }
  }
  const found = others.find((other) => damaged.get(other)! > rows / 2);
  return found
    ? `Judul kolom dipisah dengan ${DELIMITERS[delimiter]} tetapi isi barisnya dipisah dengan ${DELIMITERS[found]}. Biasanya ini terjadi kalau template CSV dibuka lalu disimpan ulang di Excel.`
    : null;
}

/** Where the closing quote stands: before a delimiter or the end of a line. Others belong to the text. */
function endOfQuotedCell(text: string, start: number, delimiter: Delimiter): number {
  let at = start + 1;
  for (;;) {
    const quote = text.indexOf('"', at);
    if (quote < 0) return text.length;
    const after = text[quote + 1];
    if (after === delimiter || after === '\n' || after === undefined) return quote;
    at = quote + (after === '"' ? 2 : 1);
  }
}

/** Older programs write in the code page of Windows. */
function decodeText(bytes: Uint8Array<ArrayBuffer>): string {
  const hasMark = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf;
  const content = hasMark ? bytes.subarray(3) : bytes;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(content);
  } catch {
    return new TextDecoder('windows-1252').decode(content);
  }
}

/** Excel reads a first line such as "sep=;" as an order. What it names isn't always what follows. */
function withoutDelimiterLine(text: string): { text: string; skippedLines: number } {
  const line = /^sep=[^\r\n]\r?\n/i.exec(text)?.[0];
  return line ? { text: text.slice(line.length), skippedLines: 1 } : { text, skippedLines: 0 };
}
