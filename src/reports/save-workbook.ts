import { canExportData, PESAN_TANPA_HAK_EKSPOR } from '@/lib/people/hak-akses';
import { requireRight } from '@/services/accounts/rights/person';
import { saveToBackupFolder, type SavedFile } from '@/services/device/backup-folder';

export interface Sheet {
  nama: string;
  baris: Record<string, string | number | null>[];
}

const NOTHING = [{ Keterangan: 'Tidak ada data pada rentang ini' }];
const LONGEST_NAME = 31;

/**
 * Puts tables into one workbook where people find their documents. Returns where the device keeps it; null where
 * the browser has taken it.
 */
export async function exportSheetsXlsx(
  sheets: readonly Sheet[],
  fileName: string,
  userId: string,
): Promise<SavedFile | null> {
  await requireRight(userId, canExportData, PESAN_TANPA_HAK_EKSPOR);
  const { utils, write } = await import('@e965/xlsx');
  const book = utils.book_new();
  for (const { nama, baris } of sheets) {
    const rows = baris.length > 0 ? baris : NOTHING;
    utils.book_append_sheet(book, utils.json_to_sheet(rows), nama.slice(0, LONGEST_NAME));
  }
  const content = write(book, { type: 'array', bookType: 'xlsx', compression: true }) as ArrayBuffer;
  const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
  const saved = await saveToBackupFolder(`${fileName}.xlsx`, new Blob([content], { type }));
  return saved.uri ? saved : null;
}
