import type { WorkSheet } from '@e965/xlsx';
import { downloadFromServer, serverRefusalText } from '@/services/central/ask-server';
import { saveDocument, type SavedFile } from '@/services/device/backup-folder';
import { importMode } from './import.service';
import { IMPORT_SPECS, type ImportKind, type ImportSpec } from './specs';
import { IMPORT_MARKER_SHEET, IMPORT_MARKER_TEXT, INSTRUCTION_SHEET_NAME } from './workbook';

export type TemplateFormat = 'xlsx' | 'csv';

const TYPES: Record<TemplateFormat, string> = {
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  csv: 'text/csv',
};
const LIMIT_MS = 60_000;

/**
 * Hands out the empty file that an import is filled in. On a linked tablet it is the central server's. Returns
 * where the device keeps it; null where the browser has taken it.
 */
export async function downloadImportTemplate(
  kind: ImportKind,
  format: TemplateFormat,
): Promise<SavedFile | null> {
  const content =
    (await importMode()) === 'pusat' ? await fetchTemplate(kind, format) : await makeTemplate(kind, format);
  return saveDocument(`template-impor-${kind}.${format}`, new Blob([content], { type: TYPES[format] }));
}

export async function makeTemplate(
  kind: ImportKind,
  format: TemplateFormat,
): Promise<Uint8Array<ArrayBuffer> | string> {
  const spec = IMPORT_SPECS[kind];
  return format === 'csv' ? csvTemplate(spec) : workbookTemplate(spec);
}

async function fetchTemplate(kind: ImportKind, format: TemplateFormat): Promise<Uint8Array<ArrayBuffer>> {
  const path = `/api/v1/mobile/sync/impor/${kind}/template?format=${format}`;
  const answer = await downloadFromServer({ path, limitMs: LIMIT_MS });
  if (answer.kind === 'refused') throw new Error(serverRefusalText(answer));
  if (answer.kind === 'unreachable') throw new Error('Pusat tidak terjangkau. Coba lagi saat tersambung.');
  return answer.data;
}

/** With the mark by which spreadsheet programs know UTF-8. */
function csvTemplate({ kolom }: ImportSpec): string {
  return `\uFEFF${kolom.map(({ judul, wajib }) => (wajib ? `${judul} *` : judul)).join(',')}\r\n`;
}

async function workbookTemplate(spec: ImportSpec): Promise<Uint8Array<ArrayBuffer>> {
  const { utils, write } = await import('@e965/xlsx');
  const sheetOf = (rows: string[][], widths: number[]): WorkSheet =>
    Object.assign(utils.aoa_to_sheet(rows), { '!cols': widths.map((wch) => ({ wch })) });
  const book = utils.book_new();
  const titles = spec.kolom.map(({ judul }) => judul);
  utils.book_append_sheet(
    book,
    sheetOf(
      [titles],
      titles.map((title) => Math.max(18, title.length + 4)),
    ),
    spec.namaSheet,
  );
  utils.book_append_sheet(book, sheetOf(instructions(spec), [26, 10, 60]), INSTRUCTION_SHEET_NAME);
  utils.book_append_sheet(book, sheetOf([[IMPORT_MARKER_TEXT, spec.jenis]], [20, 10]), IMPORT_MARKER_SHEET);
  book.Workbook = { Sheets: [{}, {}, { Hidden: 1 }] };
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx', compression: true }) as ArrayBuffer);
}

function instructions({ label, namaSheet, batasBaris, kolom }: ImportSpec): string[][] {
  const explained = {
    teks: (maks: number) => `Teks, paling panjang ${maks} karakter.`,
    rupiah: () => 'Rupiah bulat, misalnya 15000.',
    angka: () => 'Angka, misalnya 12 atau 2,5.',
  };
  return [
    [
      `Isi data ${label} di lembar "${namaSheet}", satu baris satu ${label}, paling banyak ${batasBaris} baris.`,
    ],
    ['Judul kolom di baris pertama jangan diubah.'],
    [],
    ['Kolom', 'Wajib', 'Isi'],
    ...kolom.map(({ judul, wajib, tipe, maks }) => [judul, wajib ? 'Ya' : 'Tidak', explained[tipe](maks)]),
  ];
}
