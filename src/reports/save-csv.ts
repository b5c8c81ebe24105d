import { muatPelakuStaf } from '@/services/accounts/pelaku-staf';
import { canExportData, PESAN_TANPA_HAK_EKSPOR } from '@/lib/people/hak-akses';
import { files } from '@/platform/files';

/** Puts a table where people find their downloads. The right counts at the moment of saving. */
export async function saveCsvToDownload(text: string, name: string, userId: string): Promise<void> {
  const user = await muatPelakuStaf(userId);
  if (!canExportData(user, user?.permissions)) throw new Error(PESAN_TANPA_HAK_EKSPOR);
  await files.write('download', name, text);
}
