import { requireRight } from '@/services/accounts/rights/person';
import { canExportData, PESAN_TANPA_HAK_EKSPOR } from '@/lib/people/hak-akses';
import { files } from '@/platform/files';

/** Puts a table where people find their downloads. The right counts at the moment of saving. */
export async function saveCsvToDownload(text: string, name: string, userId: string): Promise<void> {
  await requireRight(userId, canExportData, PESAN_TANPA_HAK_EKSPOR);
  await files.write('download', name, text);
}
