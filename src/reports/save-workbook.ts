import type { Sheet } from '@/lib/csv';
import { canExportData, PESAN_TANPA_HAK_EKSPOR } from '@/lib/people/hak-akses';
import { requireRight } from '@/services/accounts/rights/person';
import { saveDocument, type SavedFile } from '@/services/device/backup-folder';
import { buildBesideScreen } from './build-beside-screen';

/**
 * Puts tables into one workbook where people find their documents. Returns where the device keeps it; null where
 * the browser has taken it.
 */
export function exportSheetsXlsx(
  sheets: readonly Sheet[],
  fileName: string,
  userId: string,
): Promise<SavedFile | null> {
  return saveSheets(sheets, 'xlsx', fileName, userId);
}

/** The same tables below each other in one text. */
export function exportSheetsCsv(
  sheets: readonly Sheet[],
  fileName: string,
  userId: string,
): Promise<SavedFile | null> {
  return saveSheets(sheets, 'csv', fileName, userId);
}

/** One table as text, under its whole name. */
export async function saveCsvToDocuments(
  text: string,
  name: string,
  userId: string,
): Promise<SavedFile | null> {
  await requireRight(userId, canExportData, PESAN_TANPA_HAK_EKSPOR);
  return saveDocument(name, new Blob([text], { type: 'text/csv;charset=utf-8' }));
}

async function saveSheets(
  sheets: readonly Sheet[],
  format: 'xlsx' | 'csv',
  fileName: string,
  userId: string,
): Promise<SavedFile | null> {
  await requireRight(userId, canExportData, PESAN_TANPA_HAK_EKSPOR);
  return saveDocument(`${fileName}.${format}`, await buildBesideScreen(sheets, format));
}
